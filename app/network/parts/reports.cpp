/*
 * Opens two sheets for reporting, one for an account and one for a listing. The account sheet
 * keeps no state, since a tap on a reason sends the report at once. The listing sheet gathers a
 * reason and optional details in a `FormState`, checks them, and closes only after the report was
 * saved. What went wrong or right is told in a toast or by the form.
 */
#include "app/network/parts/reports.h"

#include "app/kit/actions.h"
#include "app/kit/choice_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/toast.h"
#include "app/network/services/community.h"
#include "app/network/services/listings.h"

namespace {

struct AccountReport {
    Context page;
    qint64 user;
    QString name;

    View build(Context&) const {
        ActionRows reasons;
        for (const auto& [code, label] : accountReportReasons)
            reasons.actions.push_back({.label = label, .onTap = [report = *this, code = code] {
                                           start(tellOutcome(report.page, reportAccount(report.page, report.user, code),
                                                             "Signalement transmis. Merci."));
                                       }});
        return FormSheet{.title = "Signaler " + name,
                         .subtitle = "Choisissez ce qui ne va pas. Tolvi examinera le signalement.",
                         .fields = {reasons}};
    }
};

struct ReportForm {
    qint64 listing = 0;
    class State;
};

class ReportForm::State final : public ViewState<ReportForm> {
    Task<void> send() {
        // An empty text beside a field means that nothing is wrong with it. Without a reason the
        // task ends here and nothing is sent.
        if (!form_.accepts({{reason_, reason_->isEmpty() ? "Choisissez un motif." : ""}})) co_return;
        // Reason and details are copied now, so typing on while the report is sent does not change
        // it.
        const auto report = [this, reason = *reason_, details = details_.text()] {
            return reportListing(providers(), view().listing, reason, details);
        };
        // The user may close the sheet during the wait, so `context()` is used only after
        // `isShown()` was asked. A failed save leaves the sheet open with what was typed.
        if (!co_await form_.save(report) || !isShown()) co_return;
        showToast(context(), {"Signalement transmis. Merci."});
        closeOverlay(context());
    }

    View build(Context&) override {
        ChoiceField<QString> reasons{.label = "Motif", .choice = reason_};
        for (const auto& [code, label] : listingReportReasons) reasons.options.push_back({code, label});
        return FormSheet{.title = "Signaler cette annonce",
                         .subtitle = "Un administrateur va examiner votre signalement. L’auteur n’en sera pas informé.",
                         .fields = {reasons, LabelledTextField{.label = "Précisions (facultatif)",
                                                               .control = details_,
                                                               .hint = "Ce que vous avez constaté…",
                                                               .lines = 3}},
                         .form = &form_,
                         .saveLabel = form_.isSaving() ? "Envoi…" : "Envoyer le signalement",
                         .onSave = [this] { start(send()); }};
    }

    // `form_` must stay declared before the fields: they take it when they are built, and members
    // are built in the order of their declaration.
    FormState form_{[this] { rebuild(); }};
    const FormChoice<QString> reason_{form_, "motif"};
    const FormText details_{form_, "description"};
};

}  // namespace

Task<void> openAccountReport(Context from, qint64 user, QString name) {
    co_await showAdaptiveSheet<Nothing>(from, AccountReport{from, user, name}, {.guardsInput = false});
}

Task<void> openListingReport(Context from, qint64 listing) {
    co_await showAdaptiveSheet<Nothing>(from, ReportForm{listing});
}
