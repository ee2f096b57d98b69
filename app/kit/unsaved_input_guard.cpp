#include "app/kit/unsaved_input_guard.h"

#include "app/core/lost_write_search.h"
#include "app/kit/theme.h"
#include "engine/views/close_guard.h"
#include "engine/views/field.h"

namespace {

// Provided to all fields and choices within a guard.
struct EntryNote {
    std::shared_ptr<bool> isTouched;
    bool operator==(const EntryNote&) const = default;
};

}  // namespace

View outsideForms(View child) { return Provide<EntryNote>{{}, std::move(child)}; }

Task<bool> askToGiveUpEntry(Context from, DateTime begun) {
    const Providers providers = from.providers();
    const auto& doubt = providers.read(toldDoubtProvider);
    const bool isPerhapsDone = doubt && !doubt->isBefore(begun);
    const QString message = isPerhapsDone ? "La connexion a coupé : c’est peut-être déjà enregistré. Vérifiez la liste."
                                          : "Ce que vous avez tapé ne sera pas enregistré.";
    const Question question{
        .title = "Abandonner la saisie ?", .message = message, .confirmLabel = "Abandonner", .isDestructive = true};
    const bool isGivenUp = co_await showConfirmDialog(std::move(from), question);
    if (isGivenUp) providers.set(toldDoubtProvider, {});
    co_return isGivenUp;
}

void noteEntry(const Context& within) {
    if (const auto& isTouched = within.find<EntryNote>().isTouched) *isTouched = true;
}

void forgetEntry(const Context& within) {
    if (const auto& isTouched = within.find<EntryNote>().isTouched) *isTouched = false;
}

class UnsavedInputGuard::State final : public ViewState<UnsavedInputGuard> {
    void opened() override {
        afterFrame([this] { focusFirstField(context()); });
    }

    void updated(const UnsavedInputGuard&) override { isGivenUp_ = false; }

    bool holds() const { return view().holds ? *view().holds && !isGivenUp_ : *isTouched_; }

    void refused(CloseBy how, const std::function<void()>& again) {
        const bool isSlip = how == CloseBy::ClickOutside && !isWideLayout(context());  // most of a sheet's window
        if (!isSlip && !isAsking_) start(askToLeave(again));
    }

    Task<void> askToLeave(std::function<void()> leave) {
        isAsking_ = true;
        const auto question = view().question;
        const bool isGivenUp =
            co_await (question ? showConfirmDialog(context(), *question) : askToGiveUpEntry(context(), opened_));
        isAsking_ = false;
        if (!isGivenUp || !isShown()) co_return;
        *isTouched_ = false;
        isGivenUp_ = true;
        leave();
    }

    View build(Context&) override {
        return Provide<EntryNote>{
            {isTouched_},
            CloseGuard{[this] { return holds(); }, [this](CloseBy how, const auto& again) { refused(how, again); },
                       view().child}};
    }

    const DateTime opened_ = now();
    const std::shared_ptr<bool> isTouched_ = std::make_shared<bool>(false);
    bool isAsking_ = false, isGivenUp_ = false;
};
OpenedPart UnsavedInputGuard::open() { return openState<UnsavedInputGuard>(); }
