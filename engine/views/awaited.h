#pragma once

#include <QKeyEvent>
#include <QPointer>

#include "engine/views/view.h"

// What a key or a click has asked for, and what needs an answer before it is there: a dialog about a record, say, or
// the end of a sale. Whoever asked goes on typing meanwhile. Those keys are meant for what comes: they wait behind it,
// and go on in their order once it is there. The control that was pressed stays pressed, and takes no second click.
//
//     Awaited dialog{context()};
//     const auto debt = co_await providers().load(debtProvider, id);
//     if (dialog.arrives()) co_await showAdaptiveSheet<bool>(context(), DebtSheet{debt});
//
// Whoever presses Escape, clicks elsewhere or opens another page has turned to something else: then it comes no more,
// and the keys behind it are forgotten. So they are when it is refused, which is when this ends without `arrives`.
class Awaited {
public:
    explicit Awaited(const Context& from, std::function<void()> onGivenUp = {});
    Awaited();  // what nobody can call off, such as a save
    ~Awaited();
    Awaited(const Awaited&) = delete;

    bool arrives();  // it opens or closes right after this call, or not at all when it isn't wanted any more
    bool isWanted() const;
    bool hasLostKeys() const;  // something was typed for it before it was called off

    struct Wait;

private:
    std::shared_ptr<Wait> wait_;
};

// The same for a dialog or page that only has to read something first. Gives nothing when it isn't wanted any more.
//     const auto member = co_await awaited(context(), providers().load(memberProvider, id));
template <class T>
Task<std::optional<T>> awaited(Context from, Task<T> answer) {
    Awaited next{from};
    std::optional<T> value{co_await std::move(answer)};
    if (!next.arrives()) value.reset();
    co_return value;
}

// Whether a part is what the user works with: on the uppermost page, and below no dialog. What opens by itself asks for
// this, as isShown() also holds for a page that another one covers.
bool isInFront(const Context& part);

// Whether a scan gun has typed some of the keys that wait: the next thing is at hand already.
bool isScanWaiting();

// A press that was refused at once leads to the field at fault. What the same hand still types was meant for something
// else: it is forgotten, up to the next pause.
void forgetRestOfHand();

// Calls with the keys that were forgotten, for whoever knows what may not go without a word.
[[nodiscard]] Subscription onKeysForgotten(std::function<void(const std::vector<const QKeyEvent*>& keys)> call);

// --- for controls

// Lives while a control does what it was pressed for.
class Pressing {
public:
    explicit Pressing(QWidget& control);
    ~Pressing();
    Pressing(const Pressing&) = delete;

private:
    const QPointer<QWidget> before_;
};
bool isAwaitedBy(const QWidget& control);  // which gets a ReadOnlyChange whenever this changes

// --- for the stage and its pages

bool keepsForLater(const QEvent& typing);  // on its way to who has the focus
void notePress(const QWidget* meant);
void notePageCame();
bool isPressedTooEarly(const QWidget* meant);  // something is awaited, and this asks nothing on the way to it
