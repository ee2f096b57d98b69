/*
 * Draws the form of a sale from the state in an OpenSale and hands taps, typing and scans back to
 * it, so the draft is read here but changed only through that object. SaleForm wraps
 * SaleInProgress, which calls saleFormPage as its look at each build; that function sets the
 * devices beside the exchange, client, discount and payment, or stacks them on a narrow window.
 * openSaleForm shows the whole as a sheet or a page and hands back the recorded sale, which close
 * passes to the one that is open. The callbacks hold the OpenSale by reference, so it has to
 * outlive the views built from it.
 */
#include "app/shop/counter/sale_form.h"

#include "app/core/phone_numbers.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/badges.h"
#include "app/kit/choice_field.h"
#include "app/kit/code_scan.h"
#include "app/kit/collapsible.h"
#include "app/kit/landmark.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/counter/discount_and_tax.h"
#include "app/shop/counter/sale_line_card.h"
#include "app/shop/counter/sale_lines.h"
#include "app/shop/counter/scanned_imei_entry.h"
#include "app/shop/counter/stock_aids.h"
#include "engine/views/stage.h"

namespace {

// Callers push their content behind the title row. Without an action the label is empty and the
// handler holds no function.
Column section(const QString& title, const QString& action = {}, std::function<void()> onAction = {}) {
    return {.gap = gap8,
            .children = {SectionTitleRow{.title = title, .linkLabel = action, .onLink = std::move(onAction)}}};
}

View wayOn(const QString& label, const char* icon, bool isWindowWide, std::function<void()> onTap) {
    return AppButton{
        .label = label, .look = ButtonLook::Outline, .icon = icon, .isWide = !isWindowWide, .onTap = std::move(onTap)};
}

// The stock that the user has asked to see doesn't stay away in silence.
struct NothingToPickFrom {
    View build(Context& context) const {
        // Without data the stock may still be loading or may have failed, and whileLoading shows
        // which. Watching the provider brings the sentence below once the stock has arrived.
        if (!context.watch(stockToSellProvider).hasData())
            return whileLoading(context, "Le stock n’a pas pu être chargé.", stockToSellProvider);
        return Text{"Rien à vendre en stock.", {.color = themeOf(context).mutedText}};
    }
};

View devices(OpenSale& sale, bool isWide) {
    const std::function<void()> add = [&sale] { sale.addByHand(); };
    Column devices = section("Appareils vendus", "Ajouter", add);
    // Once an exchange is agreed on, the card is told so, because the lines then need no price of
    // their own.
    const auto card = [&sale](const BasketLine& line) -> View {
        return SaleLineCard{&sale, line, sale.draft().deal.has_value(), sale.marksMissingPrices()};
    };
    constexpr double cardHeight = 217;  // the first phone has its room from the scan on
    // The skeleton stands in only for the first phone: as soon as there is a line, the list is
    // shown and further scans on their way get no placeholder here. With neither, the place stays
    // empty.
    devices.children.push_back(!sale.draft().lines.empty()           ? View{SaleLines{&sale, card}}
                               : !sale.phones.onTheirWay().isEmpty() ? CardSkeleton{cardHeight}
                                                                     : View{});
    // On a narrow window the panel is there unasked, so an empty stock leaves it blank. On a wide
    // one the user has opened it and gets an answer.
    const View inStock = InStockModelPanel{.onPick = [&sale](const auto& article) { sale.pickFromStock(article); },
                                           .search = sale.stockSearch,
                                           .whenEmpty = isWide ? View{NothingToPickFrom{}} : View{}};
    const char* choose = "Choisir dans le stock";
    const auto searchStock = [&sale](bool isOpen) { isOpen ? sale.stockSearch.focus() : void(); };
    // A search text that is already set asks for the section to be open. showInStock relies on
    // this: it sets the text, takes the focus and rebuilds.
    devices.children.push_back(isWide ? View{DetailsSection{.closedLabel = choose,
                                                            .openLabel = choose,
                                                            .isOpen = !sale.stockSearch.text().isEmpty(),
                                                            .onToggled = searchStock,
                                                            .child = inStock}}
                                      : inStock);
    devices.children.push_back(wayOn(isWide ? "Autre appareil" : "Scanner ou autre appareil", "plus", isWide, add));
    return devices;
}

View tradedIn(OpenSale& sale, const TradeInPhone& phone, const Theme& theme) {
    const QString imei = phone.imei.value_or(QString{});
    const View texts = Column{.children = {Text{formatProductLabel(phone.product), {.weight = 500, .maxLines = 2}},
                                           Text{imei.isEmpty() ? "Sans IMEI" : "IMEI " + imei,
                                                {.size = theme.text.small, .color = theme.mutedText}}}};
    // The phone is captured by value, since the vector it comes from is local to exchange() and
    // gone by the time of the tap. Its key is what remove() looks for in the deal.
    const View remove = IconOnlyButton{.icon = "x",
                                       .label = "Retirer " + formatProductLabel(phone.product),
                                       .size = ButtonSize::Small,
                                       .onTap = [&sale, phone] { sale.remove(phone); }};
    const Row row{.gap = gap8, .children = {Expanded{texts}, remove}};
    return keyed(phone.key, BorderedCard{.padding = {gap12, gap8}, .child = row});
}

// Three cases: without a deal there is only the button to begin one; with a deal and its phones, a
// card for each and the way to edit; with a deal whose phones are unknown, it can be taken off as
// a whole or entered anew.
View exchange(OpenSale& sale, const Theme& theme) {
    const std::function<void()> edit = [&sale] { sale.editTradeIn(); };
    const std::vector<TradeInPhone> phones = tradeInsWithValues(sale.draft());
    const auto remove = [&sale] { sale.changeDraft([](SaleDraft& draft) { draft.deal.reset(); }); };
    // A corrected sale doesn't tell which phones were traded in.
    const bool isUntold = sale.draft().deal && phones.empty();
    Column exchange = isUntold ? section("Échange", "Retirer l’échange", remove)
                               : section("Échange", "Modifier", phones.empty() ? nullptr : edit);
    for (const TradeInPhone& phone : phones) exchange.children.push_back(tradedIn(sale, phone, theme));
    if (sale.draft().deal)
        exchange.children.push_back(Text{"Le client ajoute " + formatMoney(sale.draft().deal->complement) + "."});
    // The button has no action while the sale has no lines, because the editor starts from the
    // total of the goods.
    if (phones.empty())
        exchange.children.push_back(wayOn("Le client donne son téléphone", "arrow-left-right", !theme.isTouch,
                                          actionIf(!sale.draft().lines.empty(), edit)));
    return exchange;
}

View buyer(OpenSale& sale, const Theme& theme) {
    const auto& client = sale.draft().client;
    // A client without a phone number can leave this note empty; the second row is then dropped
    // instead of leaving a blank one.
    const QString note =
        client ? formatPhone(client->telephone) : QString{"Facultatif, sauf si le client vous doit de l’argent"};
    const TextStyle second{.size = theme.text.small, .color = theme.mutedText, .maxLines = 2};
    const View texts =
        Column{.children = {Text{client ? client->nom : "Client de passage", {.weight = 500, .maxLines = 1}},
                            note.isEmpty() ? View{} : Text{note, second}}};
    const View card = BorderedCard{
        .padding = {gap12, gap8},
        .borderColor = sale.needsClient() ? theme.destructive : QColor{},
        .onTap = [&sale] { sale.chooseClient(); },
        .spokenLabel = client ? "Changer de client : " + client->nom : "Choisir le client",
        .child = Row{.gap = gap8, .children = {Expanded{texts}, Icon{"chevron-right", 16, theme.mutedText}}}};
    const auto takeOff = [&sale] { sale.changeDraft([](SaleDraft& draft) { draft.client.reset(); }); };
    Column buyer = client ? section("Client", "Retirer le client", takeOff) : section("Client");
    // The landmark lets the state give the focus to this card when a debt is refused for want of a
    // client, or when the payment sheet is closed to choose one.
    buyer.children.push_back(Landmark{sale.clientCard, card});
    if (sale.needsClient()) buyer.children.push_back(DestructiveAlert{debtNeedsClient});
    return buyer;
}

View payment(OpenSale& sale) {
    // The amount due is only a hint, not a value: the field stays empty, which means that all is
    // paid. An amount below zero is shown as 0.
    const View amount = AmountInputField{.label = "Montant payé",
                                         .control = sale.amountPaid,
                                         .hint = QString::number(std::max<qint64>(0, amountDueNow(sale.draft()))),
                                         .help = "Laissez vide si le client paie tout.",
                                         .onChanged = [&sale](auto&) { sale.typed(); },
                                         .onSubmitted = [&sale] { sale.record(); }};
    using Method = std::optional<ModePaiement>;
    // The inner lambda may hold the method by reference, as changeDraft runs it before it returns.
    // While the sale is busy it isn't run at all, and the choice stays as it was.
    const auto chosen = [&sale](const Method& method) {
        sale.changeDraft([&method](SaleDraft& draft) { draft.method = method; });
    };
    ChoiceField<Method> method{.label = "Mode de paiement", .choice = {sale.draft().method, chosen}};
    for (const ModePaiement each : membersOf<ModePaiement>()) method.options.push_back({each, labelOf(each)});
    Column payment = section("Encaissement");
    payment.children.push_back(Column{.gap = gap24, .children = {amount, method}});
    return payment;
}

// Whatever is scanned, what is agreed on with the client stays where it is.
View sideBySide(const View& entry, const View& phones, const View& terms) {
    // In the sheet of 880 that openSaleForm asks for, the terms take 340, which leaves the phones
    // at most 540. The fixed height gives the expanded list a measure to fill below the entry.
    constexpr double height = 580, termsWidth = 340, margin = 20;
    const View left =
        Column{.children = {Box{.padding = {margin, gap4, margin, gap12}, .child = entry}, Expanded{PageBody{phones}}}};
    return Box{.height = height,
               .child = Row{.across = Across::Stretch,
                            .children = {Expanded{left}, Box{.width = termsWidth, .child = PageBody{terms}}}}};
}

// Called by the key that ends a sale at the counter. When the payment is already typed into the form, it isn't asked
// for again.
void endSale(OpenSale& sale) {
    // Cash with an empty amount is what a new sale starts with, so it tells nothing and leads to
    // the payment sheet. A typed amount, or a method other than cash, counts as told. A correction
    // is recorded directly in either case.
    const bool isPaymentTold = !sale.amountPaid.text().isEmpty() || sale.draft().method != ModePaiement::especes;
    sale.isCorrection() || isPaymentTold ? sale.record() : sale.checkOut();
}

// What is recorded as paid is in sight where the sale is recorded.
QString paymentOf(const OpenSale& sale) {
    const auto& method = sale.draft().method;
    const std::optional<qint64> paid = sale.amountPaid.number();
    // With 100 due, 60 typed adds the amount behind the method, while 100 or an empty field shows
    // the method alone. Without a method nothing is shown, not even a typed amount.
    const bool isInPart = paid && *paid < amountDueNow(sale.draft());
    return method ? " · " + labelOf(*method) + (isInPart ? " " + formatMoney(*paid) : "") : QString{};
}

QString captionOf(const SaleDraft& draft) {
    if (draft.deal) return "Complément, échange déduit";
    return QString{"%1 appareil(s)"}.arg(draft.lines.size()) + (draft.hasTax ? ", TTC" : "");
}

struct SaleForm {
    SaleFormStart start;

    // Static, so that the callback in build() needs only its copy of the context and not this
    // view, which may have been replaced by then. The sale is passed on as the result that
    // openSaleForm waits for.
    static void close(const Context& within, const VenteModel& sale) {
        if (within.find<PageFrame>().isInDialog)
            closeOverlay(within, sale);
        else
            popPage(within, sale);
    }

    View build(Context& context) const {
        return SaleInProgress{.start = start,
                              .look = saleFormPage,
                              .onRecorded = [context](auto&, const VenteModel& sale) { close(context, sale); }};
    }
};

}  // namespace

View saleFormPage(OpenSale& sale) {
    const Context& context = sale.context();
    const Theme& theme = themeOf(context);
    const bool isWide = isWideLayout(context), isCorrection = sale.isCorrection();
    const bool isLow = context.part()->stage().height() < 600;  // the phones have the room
    const bool canRecord = !sale.draft().lines.empty() && !sale.isBusy();
    // In an exchange the goods' total would mislead, since the phones cover part of it; what is
    // due now is shown instead, and the caption says so.
    const QString amount =
        formatMoney(sale.draft().deal ? amountDueNow(sale.draft()) : saleFormTotals(sale.draft()).total());
    const std::function<void()> record = actionIf(canRecord, [&sale] { sale.record(); });

    // The refusal for want of a client already stands at the client's card, so it isn't repeated
    // below the terms.
    const bool hasError = !sale.error().isEmpty() && !sale.needsClient();
    const View entry = ScannedImeiEntry{&sale}, phones = devices(sale, isWide);
    const View terms = Column{.gap = isWide ? gap16 : gap24,
                              .children = {exchange(sale, theme), buyer(sale, theme), discountSection(sale),
                                           payment(sale), hasError ? View{DestructiveAlert{sale.error()}} : View{}}};
    const View body =
        isWide ? sideBySide(entry, phones, terms) : PageBody{Column{.gap = gap24, .children = {entry, phones, terms}}};
    const View bottom = TotalActionBar{.amount = amount,
                                       .caption = captionOf(sale.draft()) + paymentOf(sale),
                                       .label = isCorrection ? "Enregistrer" : "Enregistrer la vente",
                                       .isBusy = sale.isEnding(),
                                       .onTap = record};
    // The button here and the one in the bottom bar share one action, which is absent while the
    // sale is empty or busy.
    std::vector<View> actions = buildFormActions({.label = isCorrection ? "Enregistrer" : "Vendre",
                                                  .total = amount + paymentOf(sale),
                                                  .isBusy = sale.isEnding(),
                                                  .onCancel = [context] { leaveSheet(context); },
                                                  .onSave = record});
    actions.push_back(AppBadge{.label = "F2", .variant = BadgeVariant::Contour});
    const TitledSection page{.title = isCorrection ? "Modifier la vente" : "Nouvelle vente",
                             .subtitle = sale.isLookedFor() ? lostSaleIsLookedFor
                                         : isCorrection ? "Elle sera remplacée par une vente corrigée, à la même date."
                                         : isLow ? ""
                                                 : "Le stock sort et la marge se calcule.",
                             .actions = actions,
                             .body = lockedWhile(sale.isBusy(), body),
                             .bottom = bottom};
    // F2 doesn't depend on canRecord: endSale can be reached with an empty sale, and the methods
    // behind it make their own checks.
    return ScanListener{[&sale](const QString& code) { sale.phones.add(code); },
                        Shortcuts{{{Qt::Key_F2, [&sale] { endSale(sale); }}}, page}};
}

// The parameters are taken by value because the coroutine goes on after its caller has returned.
Task<std::optional<VenteModel>> openSaleForm(Context from, SaleFormStart start) {
    // Read before start is moved into the form; afterwards it could no longer be relied on.
    const bool isCorrection = start.corrected.has_value();
    const SaleForm form{std::move(start)};
    const auto sale = isWideLayout(from) ? co_await showAdaptiveSheet<VenteModel>(from, form, {.dialogWidth = 880})
                                         : co_await pushPage<VenteModel>(from, UnsavedInputGuard{form});
    // Only a new sale opens its details, and only if the place it was opened from is still shown.
    // The task isn't waited for, so the caller gets the sale at once. The leading :: is needed
    // because the parameter hides the function of that name.
    if (sale && !isCorrection && from.isShown()) ::start(openSaleDetail(from, sale->id));
    co_return sale;
}
