/*
 * Keeps a sheet or page from closing while it holds unsaved input. The guard's state shares one
 * Entry with its subtree through EntryNote; noteEntry, forgetEntry and noteForm change it from
 * within, and CloseGuard consults holds(). A refused close leads to a question, and a yes lets the
 * same close run again.
 */
#include "app/kit/unsaved_input_guard.h"

#include <set>

#include "app/kit/form.h"
#include "app/kit/theme.h"
#include "engine/views/close_guard.h"
#include "engine/views/field.h"

namespace {

struct Entry {
    bool isTouched = false;
    // owner_less orders by the shared owner, which stays the same after a form is gone; noting a
    // form twice keeps one entry. Forms that are gone count as not in doubt.
    std::set<std::weak_ptr<FormState*>, std::owner_less<>> forms = {};

    bool isInDoubt() const {
        return std::ranges::any_of(forms, [](const auto& each) {
            const auto form = each.lock();
            return form && (*form)->isInDoubt();
        });
    }
};

// Provided to all fields and choices within a guard.
struct EntryNote {
    std::shared_ptr<Entry> entry;
    bool operator==(const EntryNote&) const = default;
};

}  // namespace

// An empty note hides the guard's own, so noteEntry and the others find no entry and do nothing.
View outsideForms(View child) { return Provide<EntryNote>{{}, std::move(child)}; }

Question giveUpQuestion(bool isInDoubt) {
    return {.title = "Abandonner la saisie ?",
            .message = isInDoubt ? "La connexion a coupé : c’est peut-être déjà enregistré. Vérifiez la liste."
                                 : "Ce que vous avez tapé ne sera pas enregistré.",
            .confirmLabel = "Abandonner",
            .isDestructive = true};
}

void noteEntry(const Context& within) {
    if (const auto& entry = within.find<EntryNote>().entry) entry->isTouched = true;
}

void forgetEntry(const Context& within) {
    // Forms stay noted, so one in doubt still holds the guard.
    if (const auto& entry = within.find<EntryNote>().entry) entry->isTouched = false;
}

void noteForm(const Context& within, const std::weak_ptr<FormState*>& form) {
    if (const auto& entry = within.find<EntryNote>().entry) entry->forms.insert(form);
}

class UnsavedInputGuard::State final : public ViewState<UnsavedInputGuard> {
    void opened() override {
        afterFrame([this] { focusFirstField(context()); });
    }

    void updated(const UnsavedInputGuard&) override { isGivenUp_ = false; }

    // An explicit `holds` replaces the touched flag, but not the doubt of a form: even with false,
    // a form in doubt brings the question.
    bool holds() const { return !isGivenUp_ && (view().holds.value_or(entry_->isTouched) || entry_->isInDoubt()); }

    void refused(CloseBy how, const std::function<void()>& again) {
        const bool isSlip = how == CloseBy::ClickOutside && !isWideLayout(context());  // most of a sheet's window
        if (!isSlip && !isAsking_) start(askToLeave(again));
    }

    // `leave` is a copy, since the caller's reference may not last until the user answers.
    Task<void> askToLeave(std::function<void()> leave) {
        isAsking_ = true;
        const Question question = view().question.value_or(giveUpQuestion(entry_->isInDoubt()));
        const bool isGivenUp = co_await showConfirmDialog(context(), question);
        isAsking_ = false;
        if (!isGivenUp || !isShown()) co_return;
        entry_->isTouched = false;
        // Set before leave(), which would otherwise be refused again when `holds` is true or a
        // form is in doubt.
        isGivenUp_ = true;
        leave();
    }

    View build(Context&) override {
        return Provide<EntryNote>{
            {entry_},
            CloseGuard{[this] { return holds(); }, [this](CloseBy how, const auto& again) { refused(how, again); },
                       view().child}};
    }

    const std::shared_ptr<Entry> entry_ = std::make_shared<Entry>();
    bool isAsking_ = false, isGivenUp_ = false;
};
OpenedPart UnsavedInputGuard::open() { return openState<UnsavedInputGuard>(); }
