/*
 * Shows one product of the stock as a page that follows its providers. Once the detail is loaded,
 * build() splits on whether the product is tracked by IMEI: tracked ones get a searchable list of
 * lots and react to scans, the others a note on counting with their photos. Typing and scanning
 * both end in search(), which keeps the text in the state and rebuilds, so that the loaded lots
 * are filtered afresh. The actions are coroutines handed to start(); they work on copies of the
 * product data, because the page may be rebuilt while a sheet or form is open.
 */
#include "app/shop/stock/pages.h"

#include "app/core/destinations.h"
#include "app/kit/code_scan.h"
#include "app/kit/figures.h"
#include "app/kit/landmark.h"
#include "app/kit/photos.h"
#include "app/kit/screen.h"
#include "app/kit/search_field.h"
#include "app/shop/parts/device_selection.h"
#include "app/shop/services/basket_lines.h"
#include "app/shop/stock/device_card.h"
#include "app/shop/stock/stock_actions.h"
#include "app/shop/stock/stock_detail_views.h"
#include "app/shop/stock/stock_edit_forms.h"
#include "app/shop/stock/stock_rows.h"
#include "app/shop/stock/transfer_sheet.h"

namespace {

// Keeps 0 to 9 and drops the rest, so "35 693-8" becomes "356938". Both sides of the comparison in
// lotsWith() go through here, so spacing never decides whether a number is found.
QString digitsOf(const QString& text) {
    QString digits;
    std::ranges::copy_if(text, std::back_inserter(digits), [](QChar c) { return c >= u'0' && c <= u'9'; });
    return digits;
}

// Keeps the devices whose number contains these digits, and the lots that have any. Without digits nothing changes.
std::vector<LotModel> lotsWith(const QString& digits, std::vector<LotModel> lots) {
    // Each text contains the empty one, so no device would be dropped without this return, but the
    // last step would still remove lots that list no devices.
    if (digits.isEmpty()) return lots;
    // A device goes only when neither number contains the digits. A missing number counts as empty
    // text and can't match, since digits isn't empty here.
    const auto isOther = [&](const AppareilModel& device) {
        return !digitsOf(device.numeroImei.value_or(QString{})).contains(digits) &&
               !digitsOf(device.imeiSecondaire.value_or(QString{})).contains(digits);
    };
    // Devices go first, because a lot can only be seen to be empty afterwards. The lot's own
    // counts stay as they were, so during a search its heading still speaks of the whole lot.
    for (LotModel& lot : lots) std::erase_if(lot.appareils, isOther);
    std::erase_if(lots, [](const LotModel& lot) { return lot.appareils.empty(); });
    return lots;
}

// A minimum of 0 means that there is no alert, even with nothing in stock. Otherwise reaching the
// minimum is enough: with a minimum of 3, a count of 3 is low and 4 is not.
RecordFigures figuresOf(const ResumeArticleModel& summary, bool seesCost) {
    const bool isLow = summary.quantiteMinimale > 0 && summary.quantite <= summary.quantiteMinimale;
    RecordFigures figures{
        {{.label = "En stock",
          .value = formatCount(summary.quantite),
          .caption = summary.quantiteReservee > 0 ? formatCount(summary.quantiteReservee) + " réservé(s)" : QString{},
          .tone = isLow ? FigureTone::Alerte : FigureTone::Accent}}};
    // Average cost and value are added only for those who may see them; the others get the count
    // alone.
    if (!seesCost) return figures;
    figures.figures.push_back({"Coût moyen", formatMoney(summary.coutMoyen)});
    figures.figures.push_back({"Valeur", formatMoney(summary.valeur)});
    return figures;
}

// --- a product without numbers

View photosOf(const QStringList& paths, const Theme& theme) {
    if (paths.isEmpty()) return {};
    Wrap photos{.gap = gap8, .rowGap = gap8};
    for (const QString& path : paths)
        photos.children.push_back(
            NetworkPhoto{.path = path, .width = 120, .height = 120, .radius = theme.controlRadius});
    return photos;
}

// The article is empty until its provider has data. The section then stands with its text and
// without photos.
View countedOnly(const std::optional<ArticleStockModel>& article, const Theme& theme) {
    const char* meaning =
        "Cette référence n’a pas d’IMEI : elle est suivie par quantité et coût moyen, pas appareil par appareil.";
    return PageSection{{.title = "Suivi par quantité"},
                       Column{.gap = gap16,
                              .children = {photosOf(article ? article->photos : QStringList{}, theme),
                                           Text{meaning, {.size = theme.text.small, .color = theme.mutedText}}}}};
}

// --- how it has moved

struct LatestMovements {
    qint64 productId = 0;

    // The title stays in place while the content below it changes from loading to rows.
    View build(Context& context) const { return PageSection{{.title = "Derniers mouvements"}, content(context)}; }

    View content(Context& context) const {
        // Movements load apart from the detail, so a failure here replaces this section's content
        // and leaves the rest of the page usable.
        const auto& movements = context.watch(referenceMovementsProvider, productId);
        if (!movements.hasData())
            return whileLoading(context, "Les mouvements n’ont pas pu être chargés.", referenceMovementsProvider,
                                productId);
        const Theme& theme = themeOf(context);
        if (movements->empty())
            return Text{"Aucun mouvement enregistré pour cette référence.",
                        {.size = theme.text.small, .color = theme.mutedText}};
        TileGroup rows;
        for (const MouvementStockModel& movement : *movements) rows.tiles.push_back(StockMovementRow{movement});
        return rows;
    }
};

}  // namespace

// Keeps what must outlast a rebuild: the search text and the two landmarks. What is known of the
// product is read from the providers at each build.
class StockReferenceScreen::State : public ViewState<StockReferenceScreen> {
    qint64 id() const { return view().productId; }

    // The retry of a failed load. The movements are dropped along with the detail so that both are
    // fetched again.
    void reload() {
        providers().invalidate(articleDetailProvider, id());
        providers().invalidate(referenceMovementsProvider, id());
    }

    // --- what can be done with it

    Task<void> sell(DetailArticleModel detail) {
        // Takes the detail by value, since it has to last until the picker closes. Without an
        // answer from the picker no sale is opened.
        const auto leaving =
            co_await openDevicePicker(context(), formatProductLabel(detail.produit), freeDevices(detail, {}));
        if (leaving) co_await sellFromStock(context(), detail.produit, *leaving);
    }

    // Opens the card of one device and goes on to a sale only if the card closes with that result.
    // Each wait can end without a value, and the rest is then skipped.
    Task<void> showDevice(ProduitModel product, AppareilModel device) {
        const auto depot = co_await depotInUse(context());
        if (!depot) co_return;
        const auto result = co_await openDeviceCard(context(), depot->id, product, device);
        if (result != DeviceCardResult::vente) co_return;
        if (const auto now = co_await awaitForTap(context(), asItIsNow(device)))
            co_await sellFromStock(context(), product, {*now});
    }

    // The user may have noted the device's number on its card, so the device is looked up again.
    Task<AppareilModel> asItIsNow(AppareilModel device) {
        // The devices are compared by id, because the number is the very thing that may have
        // changed. If no lot holds the device any more, the copy that was passed in is returned.
        const DetailArticleModel detail = co_await providers().load(articleDetailProvider, id());
        for (const LotModel& lot : detail.lots)
            for (const AppareilModel& each : lot.appareils)
                if (each.id == device.id) co_return each;
        co_return device;
    }

    Task<void> edit(ArticleStockModel article) {
        if (co_await openArticleEditForm(context(), article)) showToast(context(), {.title = "Article modifié."});
    }

    // The callback holds its own copy of the detail: it runs on a later tap, when the reference
    // given to build() may be gone.
    AppButton sellButton(const DetailArticleModel& detail) {
        return {.label = "Vendre", .icon = "shopping-cart", .onTap = [this, detail] { start(sell(detail)); }};
    }

    // Gives no action when there is nothing to send, or no other shop to send it to.
    std::function<void()> sending(const DetailArticleModel& detail) {
        const auto& depot = context().watch(selectedStockProvider);
        const auto& shops = context().watch(transferDestinationsProvider);
        // The order matters: hasData() comes before each dereference, and a loaded depot can
        // itself be empty when the shop has none. The empty function returned here tests as false,
        // which is how waysOn() and summary() know to leave the action out.
        if (detail.resume.quantite < 1 || !depot.hasData() || !*depot || !shops.hasData() || shops->empty()) return {};
        const TransferStart transfer{(*depot)->id, detail.resume.quantite, detail.produit, *shops};
        return [this, transfer] { start(openTransferSheet(context(), transfer)); };
    }

    std::vector<Action> waysOn(const DetailArticleModel& detail, const std::optional<ArticleStockModel>& article) {
        std::vector<Action> ways;
        const auto add = [&](const char* label, const char* icon, std::function<void()> onTap) {
            ways.push_back({label, icon, std::move(onTap)});
        };
        // Makes the callback for one direction of movement. It copies the product, because it is
        // called long after waysOn() has returned.
        const auto moving = [&](SensMouvement way) {
            return [this, way, product = detail.produit] { start(moveStock(context(), way, product)); };
        };
        // Tracked products get no such entry. For the others the callback dereferences the
        // article, so the action depends on it being loaded.
        if (!detail.produit.suiviImei)
            add("Modifier", "pencil", actionIf(article.has_value(), [this, article] { start(edit(*article)); }));
        if (const auto send = sending(detail)) add("Envoyer", "send", send);
        add("Inventaire", "clipboard-check", moving(SensMouvement::ajuster));
        add("Sortie", "package-minus", moving(SensMouvement::sortir));
        add("Entrée", "package-plus", moving(SensMouvement::entrer));
        return ways;
    }

    // The transfer is offered here as well as among the actions, under the same conditions,
    // because both ask sending().
    View summary(const DetailArticleModel& detail) {
        const auto send = sending(detail);
        const View button = AppButton{
            .label = "Envoyer à une autre boutique", .look = ButtonLook::Outline, .icon = "send", .onTap = send};
        const View figures = figuresOf(detail.resume, seesMargins(context().watch(sessionProvider)));
        const QString depot = depotNote(context());
        const View place = depot.isEmpty() ? View{} : Text{depot, {.color = themeOf(context()).mutedText}};
        return Column{.gap = gap12, .children = {place, figures, send ? View{Row{.children = {button}}} : View{}}};
    }

    // --- its devices

    View devices(const DetailArticleModel& detail) {
        const ResumeArticleModel& summary = detail.resume;
        // Missing numbers take precedence in the title: of 5 devices with 2 lacking a number it
        // says "2 sans IMEI", and only when none lacks one does it say "5 suivi(s)".
        const QString count = summary.sansImei > 0 ? formatCount(summary.sansImei) + " sans IMEI"
                                                   : formatCount(summary.appareils) + " suivi(s)";
        return PageSection{{.title = "Appareils · " + count},
                           Column{.gap = gap16, .children = {Landmark{field_, searchField()}, lots(detail)}}};
    }

    // The text is handed back from search_, so a number scanned anywhere on the page also appears
    // in the field.
    View searchField() {
        return SearchField{.hint = "Chercher un IMEI…",
                           .text = search_,
                           .followsText = true,
                           .takesScans = true,
                           .onChanged = [this](const QString& text) { search(text); }};
    }
    void search(const QString& text) {
        // The text is kept as typed apart from the outer blanks, since the message for no result
        // quotes it. lots() takes the digits out of it.
        search_ = text.trimmed();
        rebuild();
        afterFrame([this] {  // in a low window what is found stands below the edge
            // The result is revealed first and the field second, so the field has the last word.
            // The check is needed because found_ has no place on screen when the product has no
            // devices at all.
            for (const auto& landmark : {found_, field_})
                if (landmark->isShown()) reveal(*landmark->part());
        });
    }

    // Tells apart a product without lots, a search that finds nothing, and a list to show. A text
    // without digits, such as "abc", filters nothing and gives the full list.
    View lots(const DetailArticleModel& detail) {
        if (detail.lots.empty())
            return MessageState{.icon = "smartphone",
                                .title = "Aucun appareil en stock",
                                .message =
                                    "Les appareils de cette référence sont tous sortis, ou aucun n’a encore été "
                                    "enregistré."};
        // The rows are built after this method has returned, so the row callback shares ownership
        // of the filtered list instead of referring to a local.
        const auto found = std::make_shared<const std::vector<LotModel>>(lotsWith(digitsOf(search_), detail.lots));
        // The message carries the same landmark as the first lot would, so search() can bring it
        // into view too.
        if (found->empty())
            return Landmark{found_,
                            MessageState{.icon = "search",
                                         .title = "Aucun IMEI ne répond",
                                         .message = "Aucun appareil de cette référence n’a un numéro contenant « " +
                                                    search_ + " »."}};
        const auto onDevice = [this, product = detail.produit](const AppareilModel& device) {
            start(showDevice(product, device));
        };
        return LazyColumn{
            .count = int(found->size()), .gap = gap24, .usualHeight = 160, .row = [this, found, onDevice](int index) {
                // Only the first lot is marked, since found_ stands for one place; the other rows
                // get a null landmark.
                return Landmark{index == 0 ? found_ : nullptr, LotSummary{(*found)[index], onDevice}};
            }};
    }

    View build(Context& context) override {
        const auto& detail = context.watch(articleDetailProvider, id());
        // Loading and failure both end here, and nothing below may run before this test because it
        // dereferences the detail.
        if (!detail.hasData())
            return recordWhileLoading("Référence",
                                      loadStateOf(detail, "Le détail de cette référence n’a pas pu être chargé."),
                                      [this] { reload(); });

        const bool isTracked = detail->produit.suiviImei;
        // Stays empty for a tracked product, and for a counted one until its article has loaded.
        // The edit actions below rely on that.
        std::optional<ArticleStockModel> article;
        if (!isTracked)
            if (const auto& known = context.watch(stockArticleProvider, id()); known.hasData()) article = *known;

        // The latest movements give way during a search, which leaves the found devices alone on
        // the page.
        RecordPage page{.title = formatProductLabel(detail->produit),
                        .summary = {summary(*detail)},
                        .sections = {isTracked ? devices(*detail) : countedOnly(article, themeOf(context)),
                                     search_.isEmpty() ? View{LatestMovements{id()}} : View{}},
                        .recordActions = waysOn(*detail, article)};
        const bool maySell = canAccess("/ventes", context.watch(sessionProvider).session);
        // Selling needs both the right to open sales and at least one free device. Failing that,
        // the bottom button offers editing if the article is known; a tracked product then has no
        // bottom button.
        if (maySell && !freeDevices(*detail, {}).empty()) {
            const AppButton button = sellButton(*detail);
            page.actions = {button};
            page.bottom = BottomActionButton{.label = button.label, .onTap = button.onTap};
        } else if (article) {
            page.bottom = BottomActionButton{.label = "Modifier", .onTap = [this, article] { start(edit(*article)); }};
        }
        // A counted product has no list to search, so it doesn't listen for scans.
        if (!isTracked) return page;
        return ScanListener{[this](const QString& number) { search(number); }, page};
    }

    QString search_;
    // Shared with the views, which mark their place in them. They are made once, so search() and
    // the views of each rebuild speak of the same two places.
    const std::shared_ptr<Context> field_ = std::make_shared<Context>(), found_ = std::make_shared<Context>();
};
OpenedPart StockReferenceScreen::open() { return openState<StockReferenceScreen>(); }
