#include <QScopeGuard>

#include "app/kit/form_sheet.h"
#include "app/kit/screen_state.h"
#include "app/kit/toast.h"
#include "app/network/orders/order_steps.h"
#include "app/network/services/orders.h"

AppBadge statusBadge(const CommandeModel& order, const Theme& theme) {
    const auto colour = [&]() -> QColor {
        if (!statusOf(order)) return {};
        switch (phaseOf(order)) {
            case PhaseCommande::attente: return theme.accents.amber;
            case PhaseCommande::enCours: return theme.accents.sky;
            case PhaseCommande::aboutie: return theme.accents.emerald;
            case PhaseCommande::close: break;
        }
        return statusOf(order) == StatutCommande::refusee ? theme.accents.rose : QColor{};
    };
    return {statusLabel(order), colour()};
}

namespace {

struct RefusalSheet {
    QString reason;
    class State;
};

class RefusalSheet::State : public ViewState<RefusalSheet> {
    void opened() override { reason_.setText(view().reason); }

    View build(Context& context) override {
        const auto refuse = [this, context] { closeOverlay(context, reason_.text().trimmed()); };
        return FormSheet{
            .title = "Refuser la commande",
            .subtitle = "Dites pourquoi : sans un mot, le confrère relancera.",
            .fields = {LabelledTextField{.label = "Motif (facultatif)", .control = reason_, .hint = "Plus en stock"}},
            .saveLabel = "Refuser",
            .onSave = refuse};
    }

    TextControl reason_;
};

// The reason that was typed for a refusal that failed. The next attempt begins with it.
struct UnsentReason {
    qint64 order = 0;
    QString text;
    bool operator==(const UnsentReason&) const = default;
};
const Provider<UnsentReason> unsentReasonProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);  // another user doesn't see it
    return UnsentReason{};
}};

Task<std::optional<QString>> askWhy(Context page, qint64 order) {
    const UnsentReason unsent = page.read(unsentReasonProvider);
    const QString known = unsent.order == order ? unsent.text : QString{};
    co_return co_await showAdaptiveSheet<QString>(page, RefusalSheet{known});
}

// Gives nothing when the user decides against the step. Otherwise it gives the reason, which is empty for all steps but
// a refusal.
Task<std::optional<QString>> askAbout(Context page, qint64 order, SuiteCommande step) {
    if (step == SuiteCommande::refuser) co_return co_await askWhy(page, order);
    const Question cancelling{.title = "Annuler la commande",
                              .message = "Le vendeur en sera informé et les pièces réservées seront libérées.",
                              .confirmLabel = "Annuler la commande",
                              .isDestructive = true,
                              .refusalLabel = "Revenir"};
    if (step == SuiteCommande::annuler && !co_await showConfirmDialog(page, cancelling)) co_return std::nullopt;
    co_return QString{};
}

struct StepAtWork {
    qint64 order = 0;
    SuiteCommande step = {};
    bool operator==(const StepAtWork&) const = default;
};
const Provider<std::optional<StepAtWork>> stepAtWorkProvider{[](Ref&) { return std::optional<StepAtWork>{}; }};

Task<void> takeStep(Context page, qint64 order, SuiteCommande step) {
    const std::optional<QString> reason = co_await askAbout(page, order, step);
    const Providers providers = page.providers();
    if (!reason || providers.read(stepAtWorkProvider)) co_return;
    providers.set(stepAtWorkProvider, StepAtWork{order, step});
    const auto end = qScopeGuard([providers] { providers.set(stepAtWorkProvider, std::nullopt); });
    const OrderStep& details = detailsOf(step);
    Toast outcome{details.outcome};
    try {
        co_await takeStep(providers, order, step, *reason);
    } catch (...) {
        if (step == SuiteCommande::refuser) providers.set(unsentReasonProvider, {order, *reason});
        outcome = {.title = details.label,
                   .description = failureMessage(std::current_exception(),
                                                 "La réponse n’a pas pu être envoyée. Vérifiez la connexion."),
                   .isFailure = true};
    }
    showToast(page, outcome);
}

}  // namespace

std::vector<Action> stepActions(const Context& shown, const Context& page, const CommandeModel& order,
                                const std::vector<SuiteCommande>& steps) {
    const std::optional<StepAtWork> atWork = shown.watch(stepAtWorkProvider);
    std::vector<Action> actions;
    for (const SuiteCommande step : steps) {
        const bool isAnswer = step != SuiteCommande::refuser && step != SuiteCommande::annuler;
        actions.push_back({.label = detailsOf(step).label,
                           .icon = detailsOf(step).icon,
                           .onTap = actionIf(!atWork, [page, id = order.id, step] { start(takeStep(page, id, step)); }),
                           .isBusy = atWork == StepAtWork{order.id, step},
                           .isMain = isAnswer});
    }
    return actions;
}
