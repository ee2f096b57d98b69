/*
 * Shows one shop to a visitor, or to someone who belongs to it. The page is loaded by the shop's
 * id; until it arrives, the name given to openShopPage() is the title in a narrow window. build()
 * then chooses between two pages: a visitor gets the contact buttons and a menu of further
 * actions, while the shop's own people get neither, and at most the button to edit. Both go
 * through frame(), which puts the wide or the narrow header around them.
 */
#include "app/core/app_settings.h"
#include "app/core/my_shops.h"
#include "app/core/openers.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/popovers.h"
#include "app/kit/screen.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/parts/reports.h"
#include "app/network/services/listing_facts.h"
#include "app/network/shops/shop_showcase.h"

namespace {

// The shop's own number comes first, then its owner's. Both are trimmed, so a number made of
// spaces counts as none: "  " for the shop and "77 123 45 67" for the owner gives the owner's. If
// neither has one the result is empty, and contactButtons() leaves out the call.
QString phoneOf(const VitrineModel& page) {
    const QString own = page.boutique.telephone.value_or(QString{}).trimmed();
    if (!own.isEmpty() || !page.proprietaire) return own;
    return page.proprietaire->telephone.value_or(QString{}).trimmed();
}

// A visitor's further actions, apart from writing, calling and following.
std::vector<Action> optionsFor(const Context& from, const VitrineModel& page) {
    // arg() fills in the path alone, before the two are joined, so a percent sign in the site's
    // address would stay untouched. Shop 12 gives a path of "/boutiques/12".
    const QString name = page.boutique.nom, address = siteAddress() + QString{"/boutiques/%1"}.arg(page.boutique.id);
    std::vector<Action> options{{.label = "Partager la boutique", .icon = "share-2", .onTap = [from, name, address] {
                                     start(shareWithOthers(from, name + " — sa vitrine sur Tolvi\n" + address));
                                 }}};
    // A review and a report both concern the owner's account. Without an owner, sharing is all
    // that remains.
    if (!page.proprietaire) return options;
    const qint64 owner = page.proprietaire->id;
    options.push_back({.label = "Donner un avis",
                       .icon = "star",
                       .onTap = [from, owner, name] { start(openOrdersToReview(from, owner, name)); },
                       .subtitle = "Sur une commande livrée avec lui"});
    options.push_back({.label = "Signaler ce compte",
                       .icon = "flag",
                       .onTap = [from, owner, name] { start(openAccountReport(from, owner, name)); },
                       .subtitle = "Tolvi examinera le signalement",
                       .isDestructive = true});
    return options;
}

// Also legible on the photo behind the shop's name.
View onPhoto(View menu, const Theme& theme) {
    return Box{.fill = faded(theme.background, 0.85),
               .radius = 18,
               .shadow = {faded(Qt::black, 0.08), 8, 2},
               .child = std::move(menu)};
}

struct ShopPage {
    qint64 id = 0;
    QString name;  // shown until the shop is loaded
    class State;
};

class ShopPage::State final : public ViewState<ShopPage> {
    // Drops the loaded page of this shop only. build() watches the same provider with the same id,
    // so it sees the new attempt.
    void reload() { providers().invalidate(shopPageProvider, view().id); }

    View contactButtons(const VitrineModel& page) {
        const QString phone = phoneOf(page), name = page.boutique.nom;
        const auto& owner = page.proprietaire;
        // The message button stays in place without an owner, but has no action, and its tooltip
        // says why. The lambda holds its own copy of the owner, as the page it came from may be
        // replaced before the tap.
        std::vector<AppButton> buttons{{.label = "Message",
                                        .look = ButtonLook::Outline,
                                        .icon = "message-circle",
                                        .tooltip = owner ? "" : "Cette boutique n’a pas de responsable joignable.",
                                        .onTap = actionIf(owner.has_value(), [this, owner, name] {
                                            start(writeTo(context(), owner->id, name));
                                        })}};
        if (!phone.isEmpty())
            buttons.push_back(
                {.label = "Appeler", .look = ButtonLook::Outline, .icon = "phone", .onTap = [this, phone] {
                     start(callNumber(context(), phone));
                 }});
        const View follow = FollowButton{page};
        // In a narrow window the follow button has a line to itself above the others. In a wide
        // one it joins them, and is inserted at the front so that it comes first in both.
        if (!isWideLayout(context())) return Column{.gap = gap8, .children = {follow, buttonRow(buttons)}};
        constexpr double followWidth = 112;  // the button keeps this width whatever it says
        Row row{.gap = gap8, .children = keepingFocus(buttons)};
        row.children.insert(row.children.begin(), Box{.width = followWidth, .child = follow});
        return row;
    }

    // In a wide window the shop's name isn't the title, since it stands below the photo.
    View frame(const QString& name, View body, const std::vector<View>& menu = {}) {
        const std::function<void()> leave = [from = context()] { popOrGoDashboard(from); };
        // The wide header isn't given the menu. build() lays it on the cover there, so a menu
        // passed here shows only in the narrow top bar.
        if (isWideLayout(context()))
            return HeaderPage{.header = PageHeader{.title = "Boutique", .onBack = leave},
                              .body = std::move(body),
                              .maxWidth = readableWidth};
        return Column{
            .children = {ScreenTopBar{.title = name, .onBack = leave, .actions = menu}, Expanded{std::move(body)}}};
    }

    View build(Context& context) override {
        const auto& page = context.watch(shopPageProvider, view().id);
        if (!page.hasData())
            return frame(view().name.isEmpty() ? "Boutique" : view().name,
                         showcaseWhileLoading(loadStateOf(page, "Cette boutique n’a pas pu être chargée."),
                                              [this] { reload(); }));
        const QString name = page->boutique.nom;
        if (context.watch(readerProvider).ownsShop(view().id)) {
            const auto& owned = context.watch(myShopsProvider);
            // Belonging to the shop isn't enough to edit it: it must also be in the user's own
            // list of shops. While that list loads, the page shows without the button, which joins
            // it once the shop is found.
            const bool isOwner = owned.hasData() && std::ranges::count(*owned, view().id, &BoutiqueModel::id) > 0;
            const View edit = isOwner ? View{EditShowcaseButton{page->boutique}} : View{};
            return frame(name, PageBody{ShopShowcase{.page = *page, .actions = edit}});
        }
        const bool isWide = isWideLayout(context);
        const View menu = ActionsMenuButton{optionsFor(context, *page), "Plus d’options", isWide};
        // The menu has one place per layout: on the cover when wide, in the top bar when narrow.
        // Filling onCover in both would show it twice in a narrow window.
        const View onCover = isWide ? onPhoto(menu, themeOf(context)) : View{};
        return frame(name, PageBody{ShopShowcase{.page = *page, .actions = contactButtons(*page), .onCover = onCover}},
                     {menu});
    }
};

}  // namespace

Task<void> openShopPage(Context from, qint64 shop, QString name) { co_await pushPage(from, ShopPage{shop, name}); }
