/*
 * Builds the account page from the current session, in a narrow and a wide layout. The screen
 * waits for a session, then passes a copy of it and the theme mode to one of two page builders.
 * Both builders take most of their rows from the same helper, which turns paths and coroutines
 * into tap actions and gives an empty view for a row that does not apply. The free functions at
 * the top are actions behind those rows and the profile header, such as sharing the profile or
 * asking for support.
 */
#include "app/account/change_code.h"
#include "app/account/legal_notice.h"
#include "app/account/pages.h"
#include "app/core/app_settings.h"
#include "app/core/destinations.h"
#include "app/core/media_url.h"
#include "app/core/my_shops.h"
#include "app/core/openers.h"
#include "app/core/outside_links.h"
#include "app/core/phone_numbers.h"
#include "app/core/platform_services.h"
#include "app/core/preferences.h"
#include "app/frame/frame_parts.h"
#include "app/frame/sign_out.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/avatars.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/photo_viewer.h"
#include "app/kit/screen.h"
#include "app/network/services/shops.h"
#include "engine/channels/channel_names.h"
#include "engine/views/lasting.h"

namespace {

void tellFailure(const Context& from, const QString& title) { showToast(from, {.title = title, .isFailure = true}); }

// The context is taken by value because the coroutine still needs it after the wait, when a
// caller's object could be gone.
Task<void> contactSupport(Context from) {
    if (!co_await openWhatsAppChat(supportPhone())) tellFailure(from, "WhatsApp n’est pas disponible ici.");
}

// A plain function, not a coroutine: it builds the whole text at once and returns the task of the
// sharing call.
Task<void> shareProfile(Context from, UtilisateurModel user) {
    QStringList lines{user.nom + " — revendeur sur Tolvi", user.telephone};
    const auto& shop = from.read(myShopProvider);
    // The link is added only when the shop has been loaded and exists; otherwise the name and the
    // number go out alone. For a shop with the id 12, the third line is the site address followed
    // by "/boutiques/12".
    if (shop.hasData() && *shop) lines << siteAddress() + QString{"/boutiques/%1"}.arg((*shop)->id);
    return shareWithOthers(from, lines.join('\n'));
}

Task<void> openCodeChange(Context from) { co_await showAdaptiveSheet<Nothing>(from, ChangeCodeSheet{}); }

// --- where one can go from here

struct Entries {
    // Both members refer to arguments of the page builder, so an Entries may be used only during a
    // build. Whatever runs later has to hold copies.
    const Context& page;
    const SessionModel& session;

    static ActionTile tile(const QString& title, const QString& icon, std::function<void()> onTap,
                           const QString& subtitle = {}) {
        return {.icon = icon, .title = title, .subtitle = subtitle, .hasChevron = true, .onTap = std::move(onTap)};
    }
    std::function<void()> linkTo(const QString& path) const { return wayTo(page, path); }
    // Takes a plain function pointer, so an action must be a function with exactly this signature.
    // The context is copied into the lambda, because the tap comes after the build, when the
    // reference in `page` may no longer be valid.
    std::function<void()> task(Task<void> (*work)(Context)) const {
        return [page = page, work] { start(work(page)); };
    }

    View otherShop() const {
        const auto& spaces = session.espaces;
        // With fewer than two spaces there is nothing to change to, so the row is left out.
        if (spaces.size() < 2) return {};
        // The subtitle is the name of the active shop. Without an active shop the search is for
        // the id 0, and when no space matches, the row shows the number of spaces instead: three
        // of them give "3 boutiques".
        const auto active = std::ranges::find(spaces, session.boutiqueActive.value_or(0), &EspaceCompte::boutiqueId);
        const QString where = active == spaces.end() ? QString{"%1 boutiques"}.arg(spaces.size()) : active->nom;
        return tile("Changer de compte", "repeat", linkTo("/espaces"), where);
    }
    View newShop() const {
        if (!mayOpenShop(session)) return {};
        return tile("Ajouter une boutique", "store", task(openNewShopDialog), "Avec un stock à elle");
    }
    View invoicePreview() const {
        // The same condition as for a new shop, so these two rows appear and disappear together.
        if (!mayOpenShop(session)) return {};
        return tile("Aperçu de ma facture", "receipt-text", task(openInvoiceTemplatePreview),
                    "Ce que reçoit votre client");
    }
    View computer() const {
        // The sign-in begins by scanning a code on the computer's screen, so the row depends on
        // the camera being offered here.
        if (!isOffered(page, cameraChannel)) return {};
        return tile("Connecter un ordinateur", "monitor", task(openComputerSignIn),
                    "Scannez le code affiché sur l’ordinateur");
    }
    // Built without tile(), because it ends in an icon for the present mode where tile() would set
    // a chevron.
    View appearance(ModeTheme mode) const {
        return ActionTile{.icon = "palette",
                          .title = "Apparence",
                          .subtitle = labelOf(mode),
                          .trailing = Icon{mode == ModeTheme::sombre ? "moon" : "sun", 16},
                          .onTap = task(showAppearanceSheet)};
    }
    // For pages that are not open to everybody: the path is checked against the session first, so
    // that no row leads to a page this user may not open.
    View menuTile(const QString& title, const QString& icon, const QString& path) const {
        return canAccess(path, session) ? tile(title, icon, linkTo(path)) : View{};
    }
    View terms() const { return tile("Conditions d’utilisation", "file-text", linkTo("/conditions")); }
    View support() const { return tile("Contacter Tolvi", "message-circle", task(contactSupport)); }
    View deletion(const QString& subtitle = {}) const {
        return ActionTile{.icon = "trash-2",
                          .title = "Supprimer mon compte",
                          .subtitle = subtitle,
                          .isDestructive = true,
                          .onTap = task(openAccountDeletion)};
    }
};

// --- a narrow window

View portrait(const Context& context, const UtilisateurModel& user) {
    const View avatar = InitialsAvatar{.name = user.nom, .photo = user.photo.value_or(QString{}), .size = 92};
    const auto address = resolveMediaUrl(user.photo);
    // Without a resolved address there is nothing to enlarge, so the avatar is returned without a
    // tap action.
    if (!address) return avatar;
    // The radius of 46 is half of the avatar's size of 92, which makes the tap area the same
    // circle. Change both together.
    return Tap{.onTap = [context, address] { start(showGalleryViewer(context, {*address})); },
               .spokenLabel = "Voir ma photo de profil",
               .hidesChildText = true,
               .radius = 46,
               .child = avatar};
}

View profileHeader(const Context& context, const UtilisateurModel& user) {
    const Theme& theme = themeOf(context);
    const TextStyle muted{.color = theme.mutedText, .maxLines = 1, .align = TextAlign::Center};
    // The town decides whether the address is shown at all: a district without a town is dropped
    // further down. "Dakar" with "Médina" reads "Dakar · Médina", and "Dakar" alone stays as it
    // is.
    const QString town = user.ville.value_or(QString{}), district = user.quartier.value_or(QString{});
    const View address = Row{.gap = gap4,
                             .children = {Icon{"map-pin", 14, theme.mutedText},
                                          Shrinking{Text{district.isEmpty() ? town : town + " · " + district, muted}}}};
    // Trimmed before the test for emptiness, so that a description made only of spaces takes no
    // room in the header.
    const QString about = user.description.value_or(QString{}).trimmed();
    // Only the name may shrink. A long one gives way on its single line, and the verification mark
    // keeps its place beside it.
    const View name =
        Row{.gap = gap4,
            .children = {Shrinking{Text{user.nom, {.size = theme.text.extraLarge, .weight = 700, .maxLines = 1}}},
                         user.estVerifie ? View{VerifiedMark{VerifiedMark::Size::Entete}} : View{}}};
    const View buttons =
        buttonRow({{.label = "Modifier",
                    .look = ButtonLook::Secondary,
                    .icon = "pencil",
                    .onTap = wayTo(context, "/compte/modifier")},
                   {.label = "Partager", .look = ButtonLook::Secondary, .icon = "share-2", .onTap = [context, user] {
                        start(shareProfile(context, user));
                    }}});
    const View texts =
        Column{.gap = gap4,
               .across = Across::Center,
               .children = {portrait(context, user), name, Text{formatPhone(user.telephone), muted},
                            town.isEmpty() ? View{} : address,
                            about.isEmpty() ? View{} : Text{about, {.maxLines = 3, .align = TextAlign::Center}}}};
    return Column{.gap = gap16, .children = {texts, buttons}};
}

View narrowPage(const Context& context, const SessionModel& session, ModeTheme mode) {
    const Entries entries{context, session};
    // The order in this list is the order on the page. Rows that do not apply are empty views, so
    // the list itself needs no conditions.
    const View all =
        TileGroup{Dividers::Indented,
                  {entries.otherShop(), entries.newShop(), entries.invoicePreview(),
                   Entries::tile("Changer mon code secret", "lock", entries.linkTo("/compte/mot-de-passe"),
                                 "Vos autres appareils seront déconnectés"),
                   entries.computer(), entries.appearance(mode),
                   entries.menuTile("Parrainer un ami", "user-plus", "/parrainage"), entries.terms(), entries.support(),
                   Entries::tile("Politique de confidentialité", "shield-check", openPrivacyPageFrom(context)),
                   entries.menuTile("Mon équipe", "users", "/equipe"), entries.deletion()}};
    const View signOut = AppButton{.label = "Se déconnecter",
                                   .look = ButtonLook::DestructiveGhost,
                                   .icon = "log-out",
                                   .isWide = true,
                                   .onTap = entries.task(confirmSignOut)};
    return TitledSection{
        .title = "Mon compte",
        .body = PageBody{Column{
            .gap = gap24,
            .children = {lasting("profil", ProfileCard{profileHeader(context, session.utilisateur)}), all, signOut}}}};
}

// --- a wide one, whose menu leads to the other pages

View securityCard(const Context& context, const Entries& entries) {
    const View heading = Box{.padding = {gap16, gap12}, .child = RowContent{"Sécurité et compte"}};
    // Two actions differ from the narrow page. The code is changed in a sheet over this page,
    // where the narrow one goes to "/compte/mot-de-passe", and signing out calls
    // signOutFromPages() in place of confirmSignOut().
    return TileGroup{
        .tiles = {
            heading,
            Entries::tile("Code secret", "lock", entries.task(openCodeChange),
                          "Le changer déconnecte vos autres appareils"),
            ActionTile{.icon = "log-out", .title = "Se déconnecter", .onTap = [context] { signOutFromPages(context); }},
            entries.deletion("Définitif : vos factures restent chez vos confrères")}};
}

View widePage(const Context& context, const SessionModel& session, ModeTheme mode, double width) {
    const Entries entries{context, session};
    // The return type is written out as View so that the conditional further down can convert its
    // Row branch to the same type. With a Column here, the two branches would have no common type.
    const auto column = [](double gap, std::vector<View> children) -> View {
        return Column{.gap = gap, .children = std::move(children)};
    };
    const View own = column(gap16, {lasting("profil", ProfileCard{}), securityCard(context, entries), PrivacyLink{}});
    const View others = TileGroup{.tiles = {entries.otherShop(), entries.newShop(), entries.invoicePreview(),
                                            entries.appearance(mode), entries.terms(), entries.support()}};
    // `width` is compared with the margins included: 640 for the content and one pageMargin on
    // each side. At exactly this width there are already two columns.
    constexpr double enoughForTwo = 640 + 2 * pageMargin;
    // The second figure in Expanded is the share of the room. Of 900 units to divide, the user's
    // own cards get 600 and the other rows 300.
    const View content =
        width < enoughForTwo
            ? column(gap16, {own, others})
            : Row{.gap = gap16, .across = Across::Start, .children = {Expanded{own, 2}, Expanded{others, 1}}};
    return HeaderPage{.header = PageHeader{"Mon profil", "Votre carte de visite et vos accès."},
                      .body = PageBody{content},
                      .maxWidth = widestPage};
}

}  // namespace

View AccountScreen::build(Context& context) const {
    // Watched, not just read, so that the page is built again when the session changes, for
    // instance after the profile has been edited.
    const auto& session = context.watch(sessionProvider).session;
    if (!session) return LoadingView{};
    const ModeTheme mode = currentThemeMode(context);
    // Measured as a whole, so that what is typed stays when the window gets wider or narrower.
    return Measured{[session = *session, mode](Context& context, QSizeF room) {
        // The layout is chosen by the context, and the measured width only settles the number of
        // columns inside the wide page. The lambda owns copies of the session and the mode,
        // because it can run after the outer build has returned.
        return isWideLayout(context) ? widePage(context, session, mode, room.width())
                                     : narrowPage(context, session, mode);
    }};
}
