/*
 * Keeps the shared state of a form's fields, collects refusals and runs its saves. A field owns
 * its state and the form refers to it weakly, while fields and pending input reach the form
 * through a weak pointer that expires with it, so either may go first. A save clears old errors,
 * checks the numbers, runs the work and turns an exception into messages at the fields or on the
 * form itself. Pending input is counted, and actions that had to wait get their turn when the
 * count returns to zero.
 */
#include "app/kit/form.h"

#include <QDebug>

#include "app/kit/input_filters.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"
#include "app/kit/unsaved_input_guard.h"
#include "engine/views/stage.h"

struct FormField::Shared {
    QString name, error;
    std::weak_ptr<FormState*> form;
    std::optional<TextControl> number = {};  // where it is one
    Context part;                            // where it is shown
    QString label;
    Subscription typing;

    bool isReadable() const { return !number || number->text().isEmpty() || typedNumber(number->text()); }
    void entryChanged() const {
        if (const auto self = form.lock()) (*self)->entryChanged();
    }
    void changed() const {
        if (const auto self = form.lock()) (*self)->onChange_();
    }
};

// --- fields

FormField::FormField(FormState& form, const QString& name)
    : field_{std::make_shared<Shared>(Shared{.name = name, .form = form.self_})} {
    // Bindings that are gone, such as those of removed list entries, are swept out here, so the
    // list doesn't grow with each new one.
    std::erase_if(form.fields_, [](const auto& field) { return field.expired(); });
    form.fields_.push_back(field_);
}

QString FormField::error() const { return field_ ? field_->error : QString{}; }

void FormField::refuse(const QString& why) const {
    if (field_ && std::exchange(field_->error, why) != why) field_->changed();
}

void FormField::rename(const QString& name) const { field_->name = name; }

void FormField::showIn(const Context& part, const QString& label) const {
    if (!field_) return;
    field_->part = part, field_->label = label;
    noteForm(part, field_->form);
}

PendingInput FormField::pendingLookUp() const {
    const auto form = field_ ? field_->form.lock() : nullptr;
    return form ? (*form)->pendingLookUp() : nullptr;
}

void FormField::changed() const {
    if (!field_) return;
    field_->error.clear();
    field_->changed();
    field_->entryChanged();
}

FormText::FormText(FormState& form, const QString& name) : FormField{form, name} {
    // A raw pointer, since the subscription lives in the very state it points to and a shared one
    // would keep that state alive. onChange_ is called only if a message has to go, not at each
    // key.
    field_->typing = listen([field = field_.get()] {
        if (!std::exchange(field->error, {}).isEmpty()) field->changed();
        field->entryChanged();
    });
}

FormNumber::FormNumber(FormState& form, const QString& name, std::optional<qint64> number) : FormText{form, name} {
    setNumber(number);
    field_->number = *this;
}

std::optional<qint64> FormNumber::number() const { return typedNumber(text()); }

void FormNumber::setNumber(std::optional<qint64> number) const {
    setText(number ? groupDigitsWithDots(QString::number(*number)) : QString{});
}

// --- the whole

void FormState::entryChanged() {
    constexpr double aWhile = 15'000;
    if (onEntry_) onEntry_();
    if (!prepareSave_ || isSaving_ || (preparedAt_ && uptime() - *preparedAt_ < aWhile)) return;
    // Set before the work starts, so keys typed during it don't start it again. At 14 999 after
    // the last start nothing happens, at 15 000 it runs anew.
    preparedAt_ = uptime();
    start(prepareSave_(), "Enregistrement non préparé : ");
}

std::vector<std::shared_ptr<FormField::Shared>> FormState::fields() const {
    std::vector<std::shared_ptr<FormField::Shared>> fields;
    for (const auto& field : fields_)
        if (auto known = field.lock()) fields.push_back(std::move(known));
    return fields;
}

QString FormState::allErrors() const {
    QStringList errors{error_};
    for (const auto& field : fields()) errors += field->error;
    return joinKnown(errors, "\n");
}

bool FormState::accepts(const std::vector<std::pair<FormField, QString>>& refusals) {
    forgetErrors();
    for (const auto& field : fields())
        if (!field->isReadable()) field->error = "Ce nombre est trop grand.";
    // The first message for a field wins: an unreadable number keeps its own, and of two refusals
    // of one field the second is dropped. Each field named here must be bound, as its state is
    // written directly.
    for (const auto& [field, why] : refusals)
        if (field.error().isEmpty()) field.field_->error = why;
    const bool isAccepted = allErrors().isEmpty();
    showRefusals();
    return isAccepted;
}

void FormState::forgetErrors() {
    error_.clear();
    for (const auto& field : fields()) field->error.clear();
    onChange_();
}

// One wait, counted from construction until its end. Emptying the pointer makes it count down
// once, whether the timer or the destructor comes first.
struct FormState::Pending {
    explicit Pending(FormState& form) : form{form.self_} { ++form.pendingCount_; }
    Pending(const Pending&) = delete;
    ~Pending() { end(); }

    void end() {
        if (const auto self = std::exchange(form, {}).lock()) (*self)->pendingEnded();
    }

    std::weak_ptr<FormState*> form;
    Timer patience;
};

PendingInput FormState::pendingLookUp() {
    constexpr Millis patience = 8s;
    const auto help = std::make_shared<Pending>(*this);
    // The timer belongs to the object it points to; owning that object here would keep the wait
    // alive after the caller lets it go. After 8 s the count drops even if the caller still holds
    // the input.
    help->patience = after(patience, [help = help.get()] { help->end(); });
    return help;
}

PendingInput FormState::pendingAddition() { return std::make_shared<Pending>(*this); }

bool FormState::postpones(const Context& page, std::function<void()> action) {
    if (pendingCount_ == 0) return false;
    const auto giveUp = [form = std::weak_ptr{self_}] {
        if (const auto self = form.lock()) (*self)->dropPostponed();
    };
    postponed_.push_back({page, std::make_shared<Awaited>(page, giveUp), std::move(action)});
    onChange_();
    return true;
}

bool FormState::postponesScan(const Context& page, std::function<void()> action) {
    // An entry without an Awaited is a scan: isWaiting ignores it, so the form doesn't count as
    // busy, and dropPostponed leaves it.
    if (pendingCount_ > 0) postponed_.push_back({page, nullptr, std::move(action)});
    return pendingCount_ > 0;
}

// Scans that wait for their turn stay.
void FormState::dropPostponed() {
    std::vector<Postponed> scans = postponed_;
    std::erase_if(scans, [](const Postponed& each) { return each.next != nullptr; });
    if (std::exchange(postponed_, scans).size() > scans.size()) onChange_();
}

void FormState::pendingEnded() {
    if (--pendingCount_ > 0) return;
    // Taken out first, since an action may postpone again and must then join a fresh list instead
    // of the one being walked.
    const auto due = std::exchange(postponed_, {});
    if (due.empty()) return;
    onChange_();
    for (const auto& [page, next, action] : due)
        if (next ? next->arrives() : page.isShown())
            callSafely(action);  // and may have to wait again, for the next model say
}

Task<bool> FormState::save(std::function<Task<void>()> work) {
    // Read and reset before any return, or a look that is turned away would make the next save
    // count as a look.
    const bool isLook = std::exchange(isLook_, false);
    // Called without refusals, accepts wipes earlier messages and stops only at unreadable
    // numbers, so the caller's own checks have to be done before.
    if (isSaving_ || !accepts()) co_return false;
    isSaving_ = true;
    Awaited end;
    onChange_();
    std::exception_ptr failure;
    try {
        co_await work();
    } catch (...) {
        failure = std::current_exception();
    }
    isSaving_ = false;
    // Only a real save that succeeds ends a doubt: true & (false || false) gives false, while a
    // look gives true & true. After a failure, refuse has the last word.
    isInDoubt_ &= failure || isLook;
    onChange_();
    if (failure)
        refuse(failure);
    else
        end.arrives();
    co_return !failure;
}

void FormState::refuse(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const ApiException& refusal) {
        setErrors(refusal);
    } catch (const JsonFailure& failure) {
        isInDoubt_ = true;
        error_ = "La réponse de Tolvi est illisible : vérifiez si c’est enregistré avant de recommencer.";
        qWarning().noquote() << "Réponse illisible :" << failure.what();
    } catch (...) {
        error_ = "L’enregistrement a échoué. Réessayez.";
        qWarning().noquote() << "Enregistrement interrompu :" << failureText(failure);
    }
    showRefusals();
}

void FormState::setErrors(const ApiException& refusal) {
    const bool isAnswered = !refusal.isConnectivity && !(refusal.statusCode >= 500);
    // A 422 is an answer and ends an earlier doubt, unless the refusal is itself in doubt; a 503
    // or a lost connection leaves it standing.
    isInDoubt_ = refusal.isInDoubt || (isInDoubt_ && !isAnswered);
    QStringList others;
    for (const auto& [name, messages] : refusal.errors) {
        const auto all = fields();
        const auto field = std::ranges::find(all, name, &FormField::Shared::name);
        if (field == all.end())
            others += messages.value(0);
        else
            (*field)->error = messages.value(0);
    }
    error_ = joinKnown(others, "\n");
    if (allErrors().isEmpty()) error_ = refusal.message;
}

// A section opens when one of its fields is refused, so only after the next frame it is known which fields are in
// sight.
void FormState::showRefusals() {
    onChange_();
    focusRefused();
    const auto all = fields();
    const auto shown = std::ranges::find_if(all, [](const auto& field) { return field->part.isShown(); });
    if (shown == all.end()) return showHiddenErrors();
    (*shown)->part.part()->stage().afterFrame([form = std::weak_ptr{self_}] {
        const auto self = form.lock();
        if (!self) return;
        (*self)->showHiddenErrors();
        (*self)->focusRefused();
    });
}

// The one that stands first, whatever the order in which they were bound.
void FormState::focusRefused() const {
    const auto cornerOf = [](const auto& field) {
        const QPointF corner = field->part.bounds().topLeft();
        // Compared by height first, then from the left: a field at y 40, x 20 comes before one at
        // y 40, x 300.
        return std::pair{corner.y(), corner.x()};
    };
    auto refused = fields();
    std::erase_if(refused, [](const auto& field) { return field->error.isEmpty() || !field->part.isShown(); });
    if (refused.empty()) return;
    const auto& first = *std::ranges::min_element(refused, {}, cornerOf);
    giveFocus(first->part);
    if (first->number) first->number->selectAll();  // another one takes its place
}

void FormState::showHiddenErrors() {
    // Messages are moved, not copied, from fields out of sight to the form, with the label in
    // front. The list starts with the form's own error, even an empty one, so a size of 1 means
    // that nothing was hidden.
    QStringList hidden{error_};
    for (const auto& field : fields())
        if (!field->error.isEmpty() && !field->part.isShown())
            hidden += (field->label.isEmpty() ? "" : field->label + " : ") + std::exchange(field->error, {});
    if (hidden.size() == 1) return;
    error_ = joinKnown(hidden, "\n");
    onChange_();
}
