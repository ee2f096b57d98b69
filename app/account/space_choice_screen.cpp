/*
 * Lists the shops of the session and switches to the one that is tapped. leaveFor first asks
 * whether the open pages may close, then enter awaits switchSpace. Afterwards opening_ tells
 * whether this is still the latest choice, and the Awaited whether the user still waits for it. So
 * a choice ends on the dashboard, in a toast, or in silence when another choice or another session
 * has overtaken it.
 */
#include "app/account/entry_parts.h"
#include "app/account/pages.h"
#include "app/core/destinations.h"
#include "app/core/openers.h"
#include "app/frame/sign_out.h"
#include "app/kit/avatars.h"
#include "app/kit/screen.h"
#include "engine/views/awaited.h"

namespace {

QString roleLabel(const QString& role) {
    if (role == u"proprietaire") return "Ma boutique";
    // Any role that isn't known here reads "Employé", the one with the least rights to promise.
    return role == u"gerant" ? "Gérant" : "Employé";
}

struct SpaceTile {
    EspaceCompte space;
    bool isSelected = false, isBusy = false;
    std::function<void()> onTap;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QString role = roleLabel(space.role);
        // Busy goes before selected, so tapping the current shop shows the spinner in place of its
        // check mark.
        const View mark = isBusy       ? View{Spinner{18, theme.accent}}
                          : isSelected ? Icon{"check", 18, theme.accent}
                                       : Icon{"chevron-right", 18, theme.mutedText};
        const View names =
            Column{.children = {Text{space.nom, {.weight = 600, .maxLines = 2}},
                                Text{role, {.size = theme.text.small, .color = theme.mutedText, .maxLines = 1}}}};
        const View content =
            Row{.gap = gap12,
                .children = {InitialsAvatar{.name = space.nom, .photo = space.logo.value_or(""), .size = 52},
                             Expanded{names}, mark}};
        // The spoken label already holds the name and the role, so the texts inside are hidden to
        // keep them from being read twice.
        const View surface = Tap{.onTap = onTap,
                                 .spokenLabel = space.nom + ", " + role,
                                 .hidesChildText = true,
                                 .radius = theme.cardRadius,
                                 .child = Box{.padding = gap12, .child = content}};
        const FocusLine line{theme.foreground};  // the focus line differs from the border of the chosen shop
        return Box{.fill = theme.card,
                   .border = {isSelected ? theme.accent : theme.border, isSelected ? 2.0 : 1.0},
                   .radius = theme.cardRadius,
                   .child = Provide<FocusLine>{line, surface}};
    }
};

QString greeting(const QString& name) {
    // Skips empty parts, so that leading or doubled spaces do no harm: "  Awa  Diop" gives "Awa".
    // A name that is empty or made of spaces gets the greeting without one.
    const QString firstName = name.section(' ', 0, 0, QString::SectionSkipEmpty);
    return firstName.isEmpty() ? "Où travaillez-vous maintenant ?"
                               : "Salam " + firstName + ", où travaillez-vous maintenant ?";
}

}  // namespace

class SpaceChoiceScreen::State final : public ViewState<SpaceChoiceScreen> {
    // Pages that hold something typed ask first, since it belongs to the shop that the user leaves.
    void leaveFor(qint64 shop) {
        // May run much later, when the question has been answered. The copied context is therefore
        // asked first, before anything of this State is touched.
        const auto again = [this, context = context(), shop] {
            if (context.isShown()) leaveFor(shop);
        };
        // When the pages can't close yet, nothing starts here; the action handed over can try
        // again.
        if (mayCloseAllPages(providers(), again)) start(enter(shop));
    }

    // User and shop together, so that a sign-in by somebody else shows up as well as a change of
    // shop.
    auto userAndShop() const {
        return std::pair{providers().read(currentUserProvider), providers().read(currentShopProvider)};
    }

    // Whoever chooses again meanwhile means the other shop.
    Task<void> enter(qint64 shop) {
        // A second tap on the shop that is opening does nothing. A tap on another one replaces
        // opening_ and starts its own run.
        if (opening_ == shop) co_return;
        opening_ = shop;
        // Taken before switchSpace begins, to tell at the end whether anything has changed.
        const auto before = userAndShop();
        rebuild();
        Awaited entry{context()};
        QString failure;
        try {
            // The reference stays valid because entry lives in this coroutine's frame for the
            // whole wait.
            co_await switchSpace(providers(), shop, [&entry] { return entry.isWanted(); });
        } catch (...) {
            failure = failureMessage(std::current_exception(), "Pas de réseau : réessayez dans un instant.");
        }
        // After a tap on shop 3 and then on shop 8, opening_ holds 8 when the answer for 3 comes.
        // That run ends here and leaves the spinner of 8 alone.
        if (opening_ != shop) co_return;
        opening_.reset();
        if (isShown()) rebuild();
        // A failure is told in its own words just while the user still waits for the shop.
        // Otherwise it goes on to the checks below.
        if (entry.isWanted() && !failure.isEmpty())
            co_return showToast(context(), {.title = failure, .isFailure = true});
        if (entry.arrives()) co_return navigateTo(providers(), dashboardPath);
        // Whoever has turned to something else stays in its shop, and may think otherwise.
        const Toast told{.title = "Vous n’avez pas changé de boutique.",
                         .description = "Vous avez fait autre chose avant la réponse de Tolvi.",
                         .isFailure = true};
        // With another user or shop by now, saying that nothing has changed would be untrue. The
        // page may have closed meanwhile, hence orWindow.
        if (userAndShop() == before) showToast(orWindow(context()), told);
    }

    View build(Context& context) override {
        const auto& session = context.watch(sessionProvider).session;
        // The session can end while this page is still shown, and then there are no shops to list.
        if (!session) return nullptr;
        const auto current = context.watch(currentShopProvider);
        Column tiles{.gap = gap12};
        for (const EspaceCompte& space : session->espaces) {
            const qint64 id = space.boutiqueId;
            // An empty opening_ equals no id, so no tile is busy until one is tapped. The action
            // takes the id by value, since the loop variable is gone when it runs.
            tiles.children.push_back(SpaceTile{space, id == current, id == opening_, [this, id] { leaveFor(id); }});
        }
        const View another = AppButton{.label = "Ajouter une boutique",
                                       .look = ButtonLook::Ghost,
                                       .icon = "plus",
                                       .isWide = true,
                                       .onTap = [this, context] { start(openNewShopDialog(context)); }};
        const auto back = [context] { popOrGoDashboard(context); };
        // With no page behind this one there is no way back, so signing out is offered in its
        // place.
        return CentredPage{
            .title = "Choisir un compte",
            .subtitle = greeting(session->utilisateur.nom),
            .onBack = actionIf(canPop(context), back),
            .children = {tiles, mayOpenShop(session) ? another : View{}, canPop(context) ? View{} : SignOutButton{}}};
    }

    std::optional<qint64> opening_;
};
OpenedPart SpaceChoiceScreen::open() { return openState<SpaceChoiceScreen>(); }
