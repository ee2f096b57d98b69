#include "app/core/navigation.h"
#include "app/kit/buttons.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/network/parts/network_marks.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/shops.h"
#include "app/network/shops/shop_showcase.h"
#include "app/openers/messages.h"
#include "app/openers/shops.h"
#include "engine/views/layout.h"

namespace {

struct ShopPage {
    qint64 id = 0;
    QString name;  // until it is loaded
    class State;
};

class ShopPage::State final : public ViewState<ShopPage> {
    void opened() override { reload(); }  // what is known may be old
    void reload() { providers().invalidate(shopPageProvider, view().id); }

    Task<void> write(ProprietaireModel owner, QString shop) {
        become(true);
        co_await writeTo(context(), owner.id, shop);
        become(false);
    }
    void become(bool isWriting) {
        isWriting_ = isWriting;
        if (isShown()) rebuild();
    }

    // Nobody needs them for their own shop.
    View waysTo(const VitrineModel& page) {
        if (context().watch(readerProvider).ownsShop(page.boutique.id)) return {};
        Row ways{.gap = gap8, .children = {Expanded{FollowButton{page}}}};
        if (const auto& owner = page.proprietaire)
            ways.children.push_back(
                Expanded{AppButton{.label = isWriting_ ? "Ouverture…" : "Message",
                                   .look = ButtonLook::Outline,
                                   .icon = "message-circle",
                                   .isBusy = isWriting_,
                                   .isWide = true,
                                   .onTap = [this, owner, name = page.boutique.nom] { start(write(*owner, name)); }}});
        return ways;
    }

    View build(Context& context) override {
        const auto& page = context.watch(shopPageProvider, view().id);
        const QString name = view().name.isEmpty() ? "Boutique" : view().name;
        if (!page.hasData())
            return RecordPage{.title = name,
                              .sections = {whileLoading(loadStateOf(page, "Cette boutique n’a pas pu être chargée."),
                                                        [this] { reload(); })}};
        return RecordPage{.title = page->boutique.nom, .sections = {ShopShowcase{*page, waysTo(*page)}}};
    }

    bool isWriting_ = false;
};

}  // namespace

Task<void> openShopPage(Context from, qint64 shop, QString name) { co_await pushPage(from, ShopPage{shop, name}); }
