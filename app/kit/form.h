#pragma once

#include "app/core/api_client.h"
#include "engine/views/awaited.h"
#include "engine/views/field.h"

// A form while it is filled in and saved, held by a state. What it asks for is bound once to the name that the service
// has for it. Whatever shows a field is given the binding, and finds there what it holds and why it is refused:
//
//     FormState form_{[this] { rebuild(); }};
//     const FormText name_{form_, "nom"};
//     const FormNumber amount_{form_, "montant"};
//     const FormChoice<ModePaiement> method_{form_, "mode"};

class FormState;

// Kept while something is found out that belongs into a form: see FormState::postpones.
using PendingInput = std::shared_ptr<const void>;

// The common part of all fields. A copy is the same field; one that belongs to no form is refused by nobody.
class FormField {
public:
    FormField() = default;
    FormField(FormState& form, const QString& name);

    QString error() const;
    void refuse(const QString& why) const;  // until it holds something else
    void forgetError() const { refuse({}); }
    void rename(const QString& name) const;  // for lists, whose entries are named by their index: "defauts.2"
    void showIn(const Context& part, const QString& label) const;
    [[nodiscard]] PendingInput pendingLookUp() const;  // for its form

protected:
    friend FormState;
    void changed() const;
    struct Shared;
    std::shared_ptr<Shared> field_;
};

class FormText : public TextControl, public FormField {
public:
    FormText(FormState& form, const QString& name);
    FormText(TextControl text) : TextControl{std::move(text)} {}
    QString trimmed() const { return text().trimmed(); }
};

// Francs or pieces. What can't be read as a number is refused with the form, and never taken for none.
class FormNumber : public FormText {
public:
    FormNumber(FormState& form, const QString& name, std::optional<qint64> number = {});
    std::optional<qint64> number() const;  // none while it is empty
    void setNumber(std::optional<qint64> number) const;
};

// A value that is chosen instead of typed. `onChosen` is for what else follows from a choice; the form is built again
// by itself.
template <class T>
class FormChoice : public FormField {
public:
    using Listener = std::function<void(const T& value)>;
    FormChoice(FormState& form, const QString& name, T value = {}, Listener onChosen = {})
        : FormField{form, name}, value_{hold(std::move(value))}, onChosen_{std::move(onChosen)} {}
    FormChoice(T value, Listener onChosen)  // for a value that is kept elsewhere
        : value_{hold(std::move(value))}, onChosen_{std::move(onChosen)} {}

    const T& operator*() const { return *value_; }
    const auto* operator->() const {  // of an optional choice: the chosen value
        if constexpr (requires { value_->has_value(); })
            return &**value_;
        else
            return value_.get();
    }
    void set(T value) const {  // by the program
        *value_ = std::move(value);
        changed();
    }
    void choose(T value) const {
        set(std::move(value));
        if (onChosen_) onChosen_(*value_);
    }

private:
    static std::shared_ptr<T> hold(T value) { return std::make_shared<T>(std::move(value)); }
    std::shared_ptr<T> value_;
    Listener onChosen_;
};

class FormState {
public:
    explicit FormState(std::function<void()> onChange) : onChange_{std::move(onChange)} {}
    FormState(const FormState&) = delete;

    const DateTime& begun() const { return begun_; }  // for writes that may be lost, see write_once.h
    bool isSaving() const { return isSaving_; }
    bool isWaiting() const {  // to save: see postpones
        return std::ranges::any_of(postponed_, [](const Postponed& each) { return each.next != nullptr; });
    }
    bool isBusy() const { return isSaving() || isWaiting(); }
    const QString& error() const { return error_; }             // of no field in sight
    QString allErrors() const;                                  // for a user who has left the form meanwhile
    bool isInDoubt() const { return isSaving_ || isInDoubt_; }  // nobody can tell whether what was saved is recorded

    // Begins when something is typed or chosen, and again when that was a while ago: what a save has to know beforehand
    // is then at hand.
    void prepareBy(std::function<Task<void>()> prepareSave) { prepareSave_ = std::move(prepareSave); }

    // Each time something is typed or chosen, by the program too.
    void onEntry(std::function<void()> call) { onEntry_ = std::move(call); }

    // The program's own checks; empty messages are no refusals. True when nothing is refused, else the first field that
    // is takes the focus.
    bool accepts(const std::vector<std::pair<FormField, QString>>& refusals = {});
    void refuse(const std::exception_ptr& failure);
    void forgetErrors();
    void beginAnew() { isInDoubt_ = false, forgetErrors(); }  // with something else to save

    // A press on the button that saves waits for input that is on its way. True while somebody keeps a PendingInput:
    // `action` is then called once the last of them is let go, unless the user has turned to something else. What is
    // typed meanwhile is meant for what it leads to, see awaited.h.
    bool postpones(const Context& page, std::function<void()> action);
    bool postponesScan(const Context& page, std::function<void()> action);  // the same for the next one: others go on
    void dropPostponed();  // the user has to see something first: why a phone was refused, say
    // Something that only helps, such as a model's name, is awaited for a moment at most. What must not be missing,
    // such as a phone that was scanned, is awaited however long it takes.
    [[nodiscard]] PendingInput pendingLookUp();
    [[nodiscard]] PendingInput pendingAddition();

    // True once the work is done, false when it was refused: the form then says why. While one save is under way
    // another does nothing.
    Task<bool> save(std::function<Task<void>()> work);

    // The same for work that gives something: none when it was refused.
    template <class Work>
        requires(!std::same_as<std::invoke_result_t<Work>, Task<void>>)
    auto save(Work work) {
        return saveFor<typename std::invoke_result_t<Work>::value_type>(std::move(work));
    }

    // The same for what has to be read before a save: it settles no doubt.
    template <class Work>
    auto look(Work work) {
        isLook_ = true;
        return save(std::move(work));
    }

private:
    friend FormField;
    template <class T>
    Task<std::optional<T>> saveFor(std::function<Task<T>()> work) {
        const auto result = std::make_shared<std::optional<T>>();
        co_await save([=] { return keepResult(work(), result); });
        co_return *result;
    }
    void entryChanged();
    struct Pending;
    struct Postponed {
        Context page;
        std::shared_ptr<Awaited> next;
        std::function<void()> action;
    };
    void pendingEnded();
    std::vector<std::shared_ptr<FormField::Shared>> fields() const;
    void setErrors(const ApiException& refusal);
    void showRefusals();
    void focusRefused() const;
    void showHiddenErrors();

    const DateTime begun_ = now();
    const std::function<void()> onChange_;
    std::vector<std::weak_ptr<FormField::Shared>> fields_;
    const std::shared_ptr<FormState*> self_ = std::make_shared<FormState*>(this);
    std::function<Task<void>()> prepareSave_;
    std::function<void()> onEntry_;
    std::optional<double> preparedAt_;
    int pendingCount_ = 0;
    std::vector<Postponed> postponed_;
    QString error_;
    bool isSaving_ = false, isLook_ = false, isInDoubt_ = false;
};
