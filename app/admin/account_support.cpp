/*
 * Shows one account as a record page and lets the support act on it. The page watches the
 * account's file through accountFileProvider and builds its summary, habits, contact actions and
 * support tiles from it. A tap on a support tile leads through a question to the service call,
 * then to a toast or to the dialog with the code. While the call runs, busy_ holds its function,
 * and the tiles read it to show a spinner or to rest. Suspending, reactivating and verifying
 * change the watched file in the service, so no result is copied back into the page here.
 */
#include "app/admin/console_parts.h"
#include "app/admin/pages.h"
#include "app/admin/services/accounts.h"
#include "app/core/phone_numbers.h"
#include "app/kit/avatars.h"
#include "app/kit/code_entry.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "engine/views/layer.h"

namespace {

// Suspension wins over verification: an account that is both gets the suspended badge alone, and
// one that is neither gets an empty view.
View stateOf(const AccountFile& file) {
    if (file.isSuspended()) return AppBadge{.label = "Compte suspendu", .variant = BadgeVariant::Destructif};
    return file.estVerifie ? View{AppBadge{.label = "Compte vérifié", .icon = "badge-check"}} : View{};
}

View identity(const Context& context, const AccountFile& file) {
    // The shop text carries its own line break, so without a shop the text starts straight with
    // the dates and leaves no blank line.
    const QString shop = file.boutique ? "Boutique : " + *file.boutique + "\n" : "";
    const QString dates = "Inscrit le " + formatDateDayMonthYear(file.inscritLe) + " · vu " + formatSeenTime(file.vu);
    const Theme& theme = themeOf(context);
    return Column{.gap = gap12,
                  .children = {SubjectCard{.leading = InitialsAvatar{.name = file.nom},
                                           .title = file.nom,
                                           .facts = {formatPhone(file.telephone), file.email, file.ville},
                                           .otherwise = "Aucune coordonnée"},
                               Row{.children = {stateOf(file)}},
                               Text{shop + dates, {.size = theme.text.small, .color = theme.mutedText}}}};
}

RecordFigures figures(const AccountFile& file) {
    return {{{.label = "Ventes", .value = formatCount(file.ventes)},
             {.label = "En stock", .value = formatCount(file.appareils)},
             {.label = "Clients", .value = formatCount(file.clients)},
             {.label = "Factures", .value = formatCount(file.factures)}}};
}

// Takes the first five habits in the order of the file and sorts nothing itself. A shorter list is
// shown whole, and an empty one becomes a sentence instead of an empty group.
View habits(const AccountFile& file, const Theme& theme) {
    constexpr size_t most = 5;
    TileGroup screens;
    for (const ScreenHabit& habit : file.habitudes | std::views::take(most))
        screens.tiles.push_back(RecordListRow{.title = screenName(habit.ecran),
                                              .subtitle = formatCountOf(habit.jours, "jour") + " sur 30 · " +
                                                          formatCountOf(habit.ouvertures, "ouverture")});
    return PageSection{
        {.title = "Ce qu’il ouvre"},
        screens.tiles.empty() ? View{Text{"Rien de noté sur 30 jours.", {.color = theme.mutedText}}} : View{screens}};
}

// Writing is offered for every account, calling only when there is a phone number; a number made
// of spaces counts as none. The closures copy the name and the phone because file is a reference,
// and a tap comes long after this function has returned.
std::vector<Action> contactActions(const Context& page, qint64 id, const AccountFile& file) {
    std::vector<Action> actions{{"Écrire dans Tolvi", "message-square",
                                 [page, id, name = file.nom] { start(writeToAccount(page, id, name)); }}};
    if (!file.telephone.trimmed().isEmpty())
        actions.push_back({"Appeler ou WhatsApp", "phone", [page, name = file.nom, phone = file.telephone] {
                               start(showContactSheet(page, name, phone));
                           }});
    return actions;
}

// --- what the support can do

struct SupportAction {
    // A plain function pointer, because it also identifies the action: the page compares it with
    // busy_ and with createOneTimeCode. Two actions that shared one function would look busy
    // together.
    Task<QString> (*work)(Providers providers, qint64 account);
    ActionTile tile;
    Question question;
};

SupportAction codeCreation(const QString& name) {
    return {
        createOneTimeCode,
        {.icon = "key-round", .title = "Code provisoire", .subtitle = "Pour un code oublié"},
        {.title = "Créer un code provisoire ?",
         .message = "Son code actuel ne marchera plus, et ses sessions ouvertes se ferment. Vous dictez le code à " +
                    name + ".",
         .confirmLabel = "Créer"}};
}

SupportAction verification(const QString& name) {
    return {verifyAccount,
            {.icon = "badge-check", .title = "Vérifier le compte", .subtitle = "Un vrai commerce : le badge s’affiche"},
            {.title = "Vérifier " + name + " ?",
             .message = "Le badge vérifié s’affiche sur son profil.",
             .confirmLabel = "Vérifier"}};
}

SupportAction suspension(const QString& name) {
    return {suspendAccount,
            {.icon = "ban", .title = "Suspendre le compte", .isDestructive = true},
            {.title = "Suspendre " + name + " ?",
             .message = "Il est déconnecté partout et ne peut plus entrer.",
             .confirmLabel = "Suspendre",
             .isDestructive = true}};
}

SupportAction reactivation(const QString& name) {
    return {reactivateAccount,
            {.icon = "lock-open", .title = "Réactiver le compte"},
            {.title = "Réactiver " + name + " ?",
             .message = "Il pourra de nouveau se connecter.",
             .confirmLabel = "Réactiver"}};
}

// The code comes first, verification is there until the account has it, and suspension and
// reactivation exclude each other. An active account that isn't verified gets three tiles, a
// verified one two.
std::vector<SupportAction> supportActionsFor(const AccountFile& file) {
    std::vector<SupportAction> supportActions{codeCreation(file.nom)};
    if (!file.estVerifie) supportActions.push_back(verification(file.nom));
    supportActions.push_back(file.isSuspended() ? reactivation(file.nom) : suspension(file.nom));
    return supportActions;
}

struct AccountPage {
    qint64 id;
    class State;
};

class AccountPage::State final : public ViewState<AccountPage> {
    // Takes the action by value, so that the coroutine has its own copy across the awaits: setBusy
    // rebuilds the page, which replaces the tiles and the closures they hold.
    Task<void> carryOut(SupportAction action) {
        // The order matters: a running action turns a second one away before any question appears,
        // and isShown() is asked after the dialog because the page may have gone while it was
        // open.
        if (busy_ || !co_await showConfirmDialog(context(), action.question) || !isShown()) co_return;
        // Stays without a value only if the work throws. An empty string in it is a success for
        // which the service sent no words, and gets a standard sentence below.
        std::optional<QString> told;
        QString failure;
        setBusy(action.work);
        try {
            told = co_await action.work(providers(), view().id);
        } catch (...) {
            failure = failureMessage(std::current_exception(), "Le geste n’a pas pu être fait.");
        }
        // Stands after the try so that success and failure both reach it. Otherwise the other
        // tiles would go on resting, and after a code creation the page would stay locked.
        setBusy(nullptr);
        if (!told)
            showToast(context(), {.title = failure, .isFailure = true});
        else if (action.work != createOneTimeCode)
            showToast(context(), {told->isEmpty() ? "C’est fait." : *told});
        else if (isShown())
            co_await showCodeToNote(context(), {.title = "Code provisoire",
                                                .subtitle = "Montré une seule fois : dictez-le maintenant.",
                                                .code = *told});
    }

    // The field changes even when the page is no longer shown; only the rebuild depends on that. A
    // null pointer means that nothing is running.
    void setBusy(decltype(SupportAction::work) busy) {
        busy_ = busy;
        if (isShown()) rebuild();
    }

    // While suspendAccount runs, its tile shows the spinner, and the code and verification tiles
    // drop to half opacity and take no input. The running tile still takes taps, but carryOut
    // returns at once as long as busy_ is set.
    View supportActions(const AccountFile& file) {
        TileGroup group;
        for (const SupportAction& action : supportActionsFor(file)) {
            ActionTile tile = action.tile;
            tile.onTap = [this, action] { start(carryOut(action)); };
            if (busy_ == action.work) tile.trailing = Spinner{16, themeOf(context()).mutedText};
            const bool rests = busy_ && busy_ != action.work;
            group.tiles.push_back(Layer{.opacity = rests ? 0.5 : 1.0, .takesInput = !rests, .child = tile});
        }
        return PageSection{{.title = "Gestes du support"}, group};
    }

    View build(Context& context) override {
        const auto& file = context.watch(accountFileProvider, view().id);
        // Asked before hasData(), so that a deleted account gets this notice even if a file loaded
        // earlier is still there.
        if (file.failure && isMissing(file.failure))
            return TitledSection{
                .title = "Compte",
                .body = MessageState{.icon = "user-x",
                                     .title = "Compte supprimé",
                                     .message = "Ce compte n’existe plus. Revenez à la liste : elle est à jour."}};
        if (!file.hasData())
            return recordWhileLoading(context, "Compte", "Ce compte n’a pas pu être chargé.", accountFileProvider,
                                      view().id);
        const RecordPage page{.title = "Compte",
                              .summary = {identity(context, *file), figures(*file)},
                              .sections = {supportActions(*file), habits(*file, themeOf(context))},
                              .recordActions = contactActions(context, view().id, *file)};
        // The code is told once, and a user who leaves would never see it.
        return lockedWhile(busy_ == createOneTimeCode, page);
    }

    decltype(SupportAction::work) busy_ = nullptr;  // what is being done now, and keeps the other buttons from working
};

// The context comes by value because a coroutine keeps its parameters, while a reference could end
// before the page closes.
Task<void> openPage(Context from, qint64 id) { co_await pushPage(from, AccountPage{id}); }

}  // namespace

// Starts the task without waiting for it, so that plain tap handlers, which can't await, can open
// an account.
void openAccount(const Context& from, qint64 id) { start(openPage(from, id)); }
