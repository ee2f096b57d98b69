/*
 * Shows one account to support: who it is, its figures, some of the screens it opens, what may be
 * done to it and how to reach its holder. openAccount discards the cached file and pushes the
 * page, whose build watches the file by id and chooses between deleted, not loaded and the full
 * record. A gesture goes from its tile through carryOut, which asks, runs the service call and
 * reports a failure; its caller then tells the result. busy_ is shared by the gestures: it names
 * the call under way, and the matching tile shows a spinner.
 */
#include "app/admin/account_screen.h"

#include "app/admin/console_parts.h"
#include "app/admin/message_form.h"
#include "app/admin/services/accounts.h"
#include "app/core/navigation.h"
#include "app/kit/avatars.h"
#include "app/kit/badges.h"
#include "app/kit/cards.h"
#include "app/kit/code_entry.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "app/kit/toast.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"

namespace {

// Suspension outranks verification: an account that is both shows the suspended badge alone, and
// one that is neither shows nothing.
View stateOf(const AccountFile& file) {
    if (file.isSuspended()) return AppBadge{.label = "Compte suspendu", .variant = BadgeVariant::Destructif};
    return file.estVerifie ? View{AppBadge{.label = "Compte vérifié", .icon = "badge-check"}} : View{};
}

// The state stands beside the name where there is room.
View identity(const Context& context, const AccountFile& file) {
    const bool isWide = isWideLayout(context);
    // The line break belongs to the shop part, so an account without a shop does not begin with an
    // empty line.
    const QString shop = file.boutique ? "Boutique : " + *file.boutique + "\n" : "";
    const QString dates = "Inscrit le " + formatDateDayMonthYear(file.inscritLe) + " · vu " + formatSeenTime(file.vu);
    const Theme& theme = themeOf(context);
    return Column{.gap = gap12,
                  .across = Across::Stretch,
                  .children = {SubjectCard{.leading = InitialsAvatar{.name = file.nom},
                                           .title = file.nom,
                                           .facts = {file.telephone, file.email, file.ville},
                                           .otherwise = "Aucune coordonnée",
                                           .trailing = isWide ? stateOf(file) : View{}},
                               isWide ? View{} : Row{.children = {stateOf(file)}},
                               Text{shop + dates, {.size = theme.text.small, .color = theme.mutedText}}}};
}

View figures(const Context& context, const AccountFile& file) {
    return fourFigures(context, {{.label = "Ventes", .value = formatCount(file.ventes)},
                                 {.label = "En stock", .value = formatCount(file.appareils)},
                                 {.label = "Clients", .value = formatCount(file.clients)},
                                 {.label = "Factures", .value = formatCount(file.factures)}});
}

View habits(const AccountFile& file, const Theme& theme) {
    constexpr size_t most = 5;
    TileGroup screens;
    // Takes the first five in the order received, with no sorting here: seven habits give five
    // tiles, two give two.
    for (const ScreenHabit& habit : file.habitudes | std::views::take(most))
        screens.tiles.push_back(RecordListRow{.title = screenName(habit.ecran),
                                              .subtitle = QString{"%1 jours sur 30 · %2 ouvertures"}.arg(
                                                  QString::number(habit.jours), formatCount(habit.ouvertures))});
    return PageSection{
        {.title = "Ce qu’il ouvre"},
        screens.tiles.empty() ? View{Text{"Rien de noté sur 30 jours.", {.color = theme.mutedText}}} : View{screens}};
}

std::vector<Action> waysToReach(const Context& page, qint64 id, const AccountFile& file) {
    // The handlers copy the name and phone, because file is a reference to watched data that may
    // be replaced before the tap.
    std::vector<Action> ways{{"Écrire dans Tolvi", "message-square",
                              [page, id, name = file.nom] { start(writeToAccount(page, id, name)); }}};
    // A number made of nothing but spaces counts as none, which leaves writing in Tolvi as the one
    // way.
    if (!file.telephone.trimmed().isEmpty())
        ways.push_back({"Appeler ou WhatsApp", "phone", [page, name = file.nom, phone = file.telephone] {
                            start(showContactSheet(page, name, phone));
                        }});
    return ways;
}

// An exception_ptr cannot be looked into, so the failure is thrown again to learn its type. An
// ApiException with status 404 means the account is gone; another status or another type gives
// false.
bool isGone(const std::exception_ptr& failure) {
    constexpr int notFound = 404;
    try {
        // rethrow_exception must not be given a null pointer; without a failure the code falls
        // through to false.
        if (failure) std::rethrow_exception(failure);
    } catch (const ApiException& refusal) {
        return refusal.statusCode == notFound;
    } catch (...) {
    }
    return false;
}

struct AccountPage {
    qint64 id;
    class State;
};

// Work is a plain function pointer so that the running call can be kept in busy_ and compared with
// ==. A lambda that captures something does not fit it.
class AccountPage::State final : public ViewState<AccountPage> {
    using Work = Task<QString> (*)(Providers, qint64);

    // What came of it, unless it wasn't confirmed or has failed.
    Task<std::optional<QString>> carryOut(Work work, Question question) {
        // Read from left to right: with a call under way no question is asked, and isShown comes
        // last because the page may have been closed while the question was open.
        if (busy_ || !co_await showConfirmDialog(context(), question) || !isShown()) co_return std::nullopt;
        std::optional<QString> outcome;
        Toast failure{.isFailure = true};
        // Must come before rebuild, which reads it to put the spinner on the right tile.
        busy_ = work;
        rebuild();
        try {
            outcome = co_await work(providers(), view().id);
        } catch (...) {
            // Kept for later instead of shown at once, since the page may have gone while the call
            // ran.
            failure.title = failureMessage(std::current_exception(), "Le geste n'a pas pu être fait.");
        }
        // Reached after success and failure alike, as the catch lets nothing through. Left set, it
        // would keep the spinner turning and turn later gestures away.
        busy_ = nullptr;
        // Even a successful outcome is dropped here, so that callers do not use the context of a
        // closed page.
        if (!isShown()) co_return std::nullopt;
        rebuild();
        if (!outcome) showToast(context(), failure);
        co_return std::optional{outcome};
    }

    Task<void> change(Work work, Question question) {
        const auto told = co_await carryOut(work, question);
        // An empty text is still a success and gets a general sentence. An empty optional stays
        // silent: carryOut has already shown any failure that could be shown.
        if (told) showToast(context(), {told->isEmpty() ? "C’est fait." : *told});
    }

    // The name is taken by value so that the task keeps its own copy while it waits.
    Task<void> createCode(QString name) {
        const auto code =
            co_await carryOut(createOneTimeCode,
                              {.title = "Créer un code provisoire ?",
                               .message = "Son code actuel ne marchera plus, et ses sessions ouvertes se ferment. Vous "
                                          "dictez le code à " +
                                          name + ".",
                               .confirmLabel = "Créer"});
        // The text this call returns is the code itself, so it goes into a dialog to be noted, not
        // into a toast as in change.
        if (code)
            co_await showCodeToNote(context(), {.title = "Code provisoire",
                                                .subtitle = "Montré une seule fois : dictez-le maintenant.",
                                                .code = *code});
    }

    View tile(ActionTile tile, Work work) {
        // At rest busy_ is null and matches no tile.
        if (busy_ == work) tile.trailing = Spinner{16, themeOf(context()).mutedText};
        return tile;
    }

    View gestures(const AccountFile& file) {
        // Makes a handler without running anything; the question is asked at the tap. Both
        // arguments are copied into it because they are gone once gestures has returned.
        const auto changing = [this](Work work, Question question) -> std::function<void()> {
            return [this, work, question] { start(change(work, question)); };
        };
        const View code = tile({.icon = "key-round",
                                .title = "Code provisoire",
                                .subtitle = "Pour un code oublié",
                                .onTap = [this, name = file.nom] { start(createCode(name)); }},
                               createOneTimeCode);
        const View verification =
            tile({.icon = "badge-check",
                  .title = "Vérifier le compte",
                  .subtitle = "Un vrai commerce : le badge s’affiche",
                  .onTap = changing(verifyAccount, {.title = "Vérifier " + file.nom + " ?",
                                                    .message = "Le badge vérifié s’affiche sur son profil.",
                                                    .confirmLabel = "Vérifier"})},
                 verifyAccount);
        const View suspension =
            tile({.icon = "ban",
                  .title = "Suspendre le compte",
                  .isDestructive = true,
                  .onTap = changing(suspendAccount, {.title = "Suspendre " + file.nom + " ?",
                                                     .message = "Il est déconnecté partout et ne peut plus entrer.",
                                                     .confirmLabel = "Suspendre",
                                                     .isDestructive = true})},
                 suspendAccount);
        const View reactivation =
            tile({.icon = "lock-open",
                  .title = "Réactiver le compte",
                  .onTap = changing(reactivateAccount, {.title = "Réactiver " + file.nom + " ?",
                                                        .message = "Il pourra de nouveau se connecter.",
                                                        .confirmLabel = "Réactiver"})},
                 reactivateAccount);
        // Suspending and reactivating are two sides of one state, so one of them is listed;
        // verification drops out once the account has it.
        return PageSection{{.title = "Gestes du support"},
                           TileGroup{.tiles = {code, file.estVerifie ? View{} : verification,
                                               file.isSuspended() ? reactivation : suspension}}};
    }

    View build(Context& context) override {
        const auto& file = context.watch(accountFileProvider, view().id);
        // Tested before hasData, so a 404 is told as a deleted account even if an earlier file is
        // still held, and is not treated as a load to try again.
        if (isGone(file.failure))
            return TitledSection{
                .title = "Compte",
                .body = MessageState{.icon = "user-x",
                                     .title = "Compte supprimé",
                                     .message = "Ce compte n’existe plus. Revenez à la liste : elle est à jour."}};
        if (!file.hasData())
            return TitledSection{
                .title = "Compte",
                .body = whileLoading(loadStateOf(file, "Ce compte n'a pas pu être chargé."), [context, id = view().id] {
                    // Discards the file of this id alone, which makes the watch in build load it
                    // anew.
                    context.providers().invalidate(accountFileProvider, id);
                })};
        return RecordPage{.title = "Compte",
                          .sections = {identity(context, *file), figures(context, *file), gestures(*file),
                                       habits(*file, themeOf(context))},
                          .ways = waysToReach(context, view().id, *file)};
    }

    Work busy_ = nullptr;  // nothing else is done meanwhile
};

// from is copied into the coroutine, which goes on after openAccount has returned; a reference
// could outlive what it points to.
Task<void> openPage(Context from, qint64 id) { co_await pushPage(from, AccountPage{id}); }

}  // namespace

void openAccount(const Context& from, qint64 id) {
    from.providers().invalidate(accountFileProvider, id);  // what is known may be old
    start(openPage(from, id));
}
