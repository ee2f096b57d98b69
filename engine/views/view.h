#pragma once

#include <list>
#include <memory>
#include <QScopeGuard>
#include <vector>

#include "engine/providers.h"

// A screen is a function of its state: it returns a tree of descriptions. The engine compares the tree with the last
// one and touches only what differs.
//
// A description is a plain struct whose fields are its settings. What it shows comes from one of these:
//     View build(Context& context) const;   shown again whenever the description or something it watched changes
//     class State;                          a part with a life of its own: see ViewState
//     static OpenedPart open();             drawn by the engine: see part.h
// A description in a header whose State is defined in a source file declares both, and the source file says
//     OpenedPart DebtsScreen::open() { return openState<DebtsScreen>(); }

class Blueprint;
class Context;
class Part;
using OpenedPart = std::unique_ptr<Part>;

template <class Described>
OpenedPart openState();
template <class Described>
const Described& descriptionIn(const Blueprint& blueprint);

template <class T>
concept Description = requires { T::open(); } || requires { typename T::State; } ||
                      requires(const T& view, Context& context) { view.build(context); };

class View {
public:
    View() = default;
    View(std::nullptr_t) {}  // nothing: takes no room and no gap
    template <Description T>
    View(T description);

    explicit operator bool() const { return blueprint_ != nullptr; }
    bool isKeyed() const { return key_ != 0; }
    bool isSameKind(const View& other) const;  // and has the same key: one can take the other's part over

private:
    friend Part;
    friend View keyed(quint64 id, View view);
    std::shared_ptr<const Blueprint> blueprint_;
    quint64 key_ = 0;
};

// Keeps a part's widgets and state with its id when its neighbours come, go or move.
View keyed(quint64 id, View view);
View keyed(const QString& id, View view);

// The part that shows a description. It may be copied into callbacks, and stays safe to use after the part is gone.
class Context {
public:
    // Shared values; the part is built again when a watched one changes.
    template <class Source, class... Key>
    const typename Source::Value& watch(const Source& source, const Key&... key) const;
    template <class Source, class... Key>
    const typename Source::Value& read(const Source& source, const Key&... key) const {
        return providers().read(source, key...);
    }
    const Providers& providers() const;
    operator const Providers&() const { return providers(); }

    // The nearest `Provide<T>` above, or a T as it comes. The part is built again when it changes.
    template <class T>
    const T& find() const;

    bool isShown() const;
    QRectF bounds() const;  // within the window
    Part* part() const;     // null once the part is gone
    [[nodiscard]] Subscription onGone(std::function<void()> call) const;

private:
    friend Part;
    struct Anchor;
    std::shared_ptr<Anchor> anchor_;
};

// Hands a value down the tree.
template <class T>
struct Provide {
    T value;
    View child;
    static OpenedPart open();
};

// The life of one shown part. The engine makes it when the part appears and keeps it, with its last settings, until its
// own tasks have ended: after a wait ask `isShown()` before touching the screen.
class AnyViewState : public std::enable_shared_from_this<AnyViewState> {
public:
    virtual ~AnyViewState() = default;

    virtual void opened() {}  // before the first build
    virtual void closed() {}  // the part is gone from the screen
    virtual View build(Context& context) = 0;

    bool isShown() const { return context_.isShown(); }

protected:
    Context& context() { return context_; }
    const Providers& providers() const { return context_.providers(); }
    void rebuild();                                                        // this part only, before the next frame
    void start(Task<void> task, QString prefix = "Tâche interrompue : ");  // keeps this state until the task has ended
    void afterFrame(std::function<void()> action);  // once it is laid out, unless this part is gone by then

    // Marks something and shows so until the end of the scope, such as a button that is busy while a task runs. Of
    // several tasks the last to end clears the mark:
    //     const auto busy = markMeanwhile(isSending_);
    template <class T>
    [[nodiscard]] auto markMeanwhile(T& mark, std::type_identity_t<T> value = true) {
        mark = value;
        marked_.push_back(&mark);
        rebuild();
        return QScopeGuard{[this, &mark] {
            marked_.erase(std::ranges::find(marked_, &mark));
            if (!std::ranges::count(marked_, &mark)) mark = {};
            rebuild();
        }};
    }

private:
    friend class StatePart;
    virtual void updatedFrom(const Blueprint& previous) = 0;
    Context context_;
    std::vector<const void*> marked_;  // once for each task that still runs

protected:
    std::shared_ptr<const Blueprint> blueprint_;
};

template <class Described>
class ViewState : public AnyViewState {
public:
    // The part is shown with other settings.
    virtual void updated(const Described& /*previous*/) {}

protected:
    const Described& view() const { return descriptionIn<Described>(*blueprint_); }

private:
    void updatedFrom(const Blueprint& previous) final { updated(descriptionIn<Described>(previous)); }
};

#include "engine/views/view_impl.h"
