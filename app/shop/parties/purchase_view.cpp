#include "app/shop/parties/purchase_view.h"

#include "app/kit/buttons.h"
#include "app/kit/cards.h"
#include "app/kit/chips.h"
#include "app/kit/code_scan.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/device_number_field.h"
#include "app/kit/figures.h"
#include "app/kit/input_filters.h"
#include "app/kit/message_state.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"
#include "app/kit/tiles.h"
#include "app/kit/toast.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/purchases.h"
#include "engine/clock.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"

View purchaseBody(std::vector<View> sections, const QString& error, bool isSaving) {
    const View fields = Column{.gap = gap24, .across = Across::Stretch, .children = std::move(sections)};
    const View alert =
        error.isEmpty() ? View{} : Box{.padding = {20, gap8, 20, gap12}, .child = DestructiveAlert{error}};
    return Column{.across = Across::Stretch, .children = {Shrinking{PageBody{lockedWhile(isSaving, fields)}}, alert}};
}

namespace {

QString labelOf(const LigneAchat& line) {
    if (!line.produit) return {};
    return QStringList{line.produit->nom, line.produit->modele.value_or(QString{})}.join(' ').trimmed();
}
bool isTracked(const LigneAchat& line) { return line.produit && line.produit->suiviImei; }

struct PurchaseView {
    qint64 id;
    class State;
};

class PurchaseView::State final : public ViewState<PurchaseView> {
    void closed() override { pause_.stop(); }

    // The numbers of one line's devices.
    struct Numbers {
        TextControl next;
        QStringList taken;
        QString refusal;  // of the next one
    };

    const AchatModel& purchase() const { return *providers().read(purchaseProvider, view().id); }
    const LigneAchat* lineWith(qint64 id) const {
        const auto& lines = purchase().articles;
        const auto found = std::ranges::find(lines, id, &LigneAchat::id);
        return found == lines.end() ? nullptr : &*found;
    }
    bool isMissingNumbers(const LigneAchat& line) {
        return isTracked(line) && numbers_[line.id].taken.size() < line.quantite;
    }

    // --- numbers, typed or scanned one after the other

    // The line that was filled last, or the next one to fill.
    const LigneAchat* lineToFill() {
        const LigneAchat* last = lineWith(lastLine_);
        if (last && isMissingNumbers(*last)) return last;
        const auto& lines = purchase().articles;
        const auto next =
            std::ranges::find_if(lines, [this](const LigneAchat& line) { return isMissingNumbers(line); });
        return next == lines.end() ? nullptr : &*next;
    }

    void takeScan(const QString& code) {
        const LigneAchat* line = form_.isSaving() ? nullptr : lineToFill();
        if (!line) return showToast(context(), {.title = "Aucun numéro n’est attendu.", .isFailure = true});
        noteEntry(context());
        take(*line, scannedDeviceNumber(code));
    }

    // A scan gun goes on to Enter, and maybe to more digits.
    void numberTyped(qint64 line) {
        constexpr Millis untilGunIsDone = 80ms;
        constexpr int whole = 15;
        lastLine_ = line;
        pause_.stop();
        if (numbers_[line].next.text().size() == whole) pause_ = after(untilGunIsDone, [this, line] { submit(line); });
    }

    void submit(qint64 id) {
        pause_.stop();
        const LigneAchat* line = lineWith(id);
        const QString number = numbers_[id].next.text();
        if (line && !number.isEmpty()) take(*line, number);
    }

    void take(const LigneAchat& line, const QString& number) {
        Numbers& own = numbers_[line.id];
        lastLine_ = line.id;
        problem_.clear();
        own.refusal = refusalOf(number);
        own.next.setText(own.refusal.isEmpty() ? QString{} : number);
        if (own.refusal.isEmpty()) {
            own.taken += number;
            start(check(line.id, number));
        }
        const LigneAchat* next = lineToFill();
        (next ? numbers_[next->id].next : paid_).focus();
        if (!own.refusal.isEmpty()) own.next.selectAll();  // the next scan takes its place
        rebuild();
    }

    QString refusalOf(const QString& number) const {
        if (!isValidImei(number)) return "Le numéro IMEI " + number + " est incomplet ou mal lu.";
        const bool isKnown =
            std::ranges::any_of(numbers_, [&](const auto& line) { return line.second.taken.contains(number); });
        return isKnown ? "Ce numéro a déjà été saisi sur cet achat." : "";
    }

    Task<void> check(qint64 line, QString number) {
        const QString refusal = co_await imeiIntakeBlocker(providers(), number);
        if (refusal.isEmpty() || !isShown() || !numbers_[line].taken.removeOne(number)) co_return;
        numbers_[line].refusal = number + " : " + refusal;
        rebuild();
    }

    void remove(qint64 line, const QString& number) {
        numbers_[line].taken.removeOne(number);
        numbers_[line].refusal.clear();
        rebuild();
    }

    // --- what becomes of the purchase

    bool hasAllNumbers() {
        problem_.clear();
        for (const LigneAchat& line : purchase().articles) {
            if (!isMissingNumbers(line)) continue;
            Numbers& own = numbers_[line.id];
            problem_ = QString{"%1 : il faut %2 numéro(s) IMEI, %3 scanné(s)."}
                           .arg(labelOf(line))
                           .arg(line.quantite)
                           .arg(own.taken.size());
            own.next.focus();
            rebuild();
            return false;
        }
        return true;
    }

    Task<void> validate() {
        ReceivedGoods received{.paid = typedNumber(paid_.text()), .method = method_};
        for (const LigneAchat& line : purchase().articles)
            if (isTracked(line)) received.numbers[line.id] = numbers_[line.id].taken;
        const bool isTooMuch = received.paid.value_or(0) > purchase().total;
        if (form_.isSaving() || !hasAllNumbers() ||
            !form_.accepts({{"montant_paye", isTooMuch ? "Le montant payé dépasse le total de l'achat." : ""}}))
            co_return;
        co_await end([=, this] { return validatePurchase(providers(), view().id, received); },
                     "Achat validé : la marchandise est entrée en stock.");
    }

    Task<void> cancel() {
        if (!co_await confirmCancellation(context(), purchase()) || !isShown()) co_return;
        problem_.clear();
        co_await end([this] { return cancelPurchase(providers(), view().id); }, "Achat annulé.");
    }

    Task<void> end(std::function<Task<AchatModel>()> work, QString outcome) {
        const bool isDone = (co_await form_.save(std::move(work))).has_value();
        if (!isShown()) co_return;
        if (isDone) co_return closePurchasePage(context(), outcome);
        refusedIn_ = purchase().statut;
        providers().invalidate(purchaseProvider, view().id);  // somebody else may have changed it
    }

    // --- look

    View build(Context& context) override {
        const qint64 id = view().id;
        const auto& known = context.watch(purchaseProvider, id);
        if (!known.hasData())
            return TitledSection{
                .title = "Achat",
                .body = whileLoading(loadStateOf(known, "L'achat n'a pas pu être chargé."),
                                     [context, id] { context.providers().invalidate(purchaseProvider, id); })};
        return known->isPending() ? toValidate(context, *known) : summary(*known, themeOf(context));
    }

    View toValidate(const Context& context, const AchatModel& purchase) {
        const QString total = formatMoney(purchase.total);
        const std::function<void()> validate = actionIf(!form_.isSaving(), [this] { start(this->validate()); });
        const TitledSection page{
            .title = "Valider l’achat",
            .subtitle = "Total " + total + ". Ce que vous ne réglez pas maintenant devient une dette fournisseur.",
            .actions = buildFormActions({.label = "Valider et entrer en stock",
                                         .isBusy = form_.isSaving(),
                                         .onCancel = [context] { leaveSheet(context); },
                                         .onSave = validate}),
            .body = purchaseBody({subject(purchase), received(purchase), payment(), cancelButton()},
                                 problem_.isEmpty() ? form_.error() : problem_, form_.isSaving()),
            .bottom = TotalActionBar{.amount = total,
                                     .caption = "Total de l'achat",
                                     .label = "Valider et faire entrer le stock",
                                     .isBusy = form_.isSaving(),
                                     .onTap = validate}};
        return ScanListener{[this](const QString& code) { takeScan(code); }, page};
    }

    View cancelButton() {
        return Row{.children = {AppButton{.label = "Annuler l’achat",
                                          .look = ButtonLook::DestructiveGhost,
                                          .onTap = actionIf(!form_.isSaving(), [this] { start(cancel()); })}}};
    }

    static View subject(const AchatModel& purchase) {
        const bool isCancelled = !purchase.isPending() && !purchase.isValidated();
        return SubjectCard{
            .title = purchase.numero,
            .facts = {purchase.fournisseur.value_or(QString{}), formatDateDayMonthYear(purchase.purchaseDate())},
            .trailing = PurchaseTotal{purchase.total, isCancelled}};
    }

    struct PurchaseTotal {
        qint64 amount;
        bool isCancelled;
        View build(Context& context) const {
            const Theme& theme = themeOf(context);
            return Text{formatMoney(amount),
                        {.size = theme.text.large,
                         .weight = 700,
                         .color = isCancelled ? theme.mutedText : theme.foreground,
                         .equalFigures = true,
                         .isStruck = isCancelled}};
        }
    };

    View received(const AchatModel& purchase) {
        Column lines{.gap = gap8, .across = Across::Stretch};
        for (const LigneAchat& line : purchase.articles) lines.children.push_back(keyed(quint64(line.id), shown(line)));
        return PageSection{{.title = "Marchandise reçue"}, lines};
    }

    View shown(const LigneAchat& line) {
        const View heading =
            Row{.gap = gap12,
                .across = Across::Start,
                .children = {Expanded{Text{labelOf(line), {.weight = 500}}},
                             Text{"x " + formatCount(line.quantite), {.weight = 700, .equalFigures = true}}}};
        return BorderedCard{.padding = gap12,
                            .child = Column{.gap = gap12,
                                            .across = Across::Stretch,
                                            .children = {heading, isTracked(line) ? deviceNumbers(line) : View{}}}};
    }

    View deviceNumbers(const LigneAchat& line) {
        const Theme& theme = themeOf(context());
        const Numbers& own = numbers_[line.id];
        const qint64 id = line.id;
        const bool isComplete = !isMissingNumbers(line);
        const QColor ink = isComplete ? readableOn(theme.card, theme.accents.emerald) : theme.mutedText;
        const View counter = Row{.gap = gap8,
                                 .children = {Icon{isComplete ? "circle-check" : "scan-barcode", 16, ink},
                                              Text{QString{"%1 / %2 IMEI"}.arg(own.taken.size()).arg(line.quantite),
                                                   {.size = theme.text.small, .color = ink, .equalFigures = true}}}};
        const View field =
            FieldWithError{.field = CompactImeiSerialField{.label = "IMEI — " + labelOf(line),
                                                           .control = own.next,
                                                           .hasFailed = !own.refusal.isEmpty(),
                                                           .onScanned = [this, id](const QString&) { submit(id); },
                                                           .onChanged = [this, id](const QString&) { numberTyped(id); },
                                                           .onSubmitted = [this, id] { submit(id); }},
                           .error = own.refusal};
        Wrap taken{.gap = gap8, .rowGap = gap8};
        for (const QString& number : own.taken)
            taken.children.push_back(keyed(number, RemovableChip{number, [this, id, number] { remove(id, number); }}));
        return Column{.gap = gap12,
                      .across = Across::Stretch,
                      .children = {counter, isComplete ? View{} : field, taken.children.empty() ? View{} : taken}};
    }

    View payment() {
        const View amount = AmountInputField{.label = "Montant payé",
                                             .control = paid_,
                                             .help = "Vide : rien de payé, tout devient une dette fournisseur.",
                                             .error = form_.errorOf("montant_paye"),
                                             .onChanged = [this](const QString&) { form_.forget("montant_paye"); },
                                             .onSubmitted = [this] { start(validate()); }};
        const View method = PaymentMethodPicker{
            .method = method_, .error = form_.errorOf("mode_paiement"), .onChanged = [this](ModePaiement method) {
                method_ = method;
                form_.forget("mode_paiement");
                rebuild();
            }};
        return PageSection{{.title = "Règlement"},
                           Column{.gap = gap24, .across = Across::Stretch, .children = {amount, method}}};
    }

    // --- read again

    View summary(const AchatModel& purchase, const Theme& theme) {
        const bool isErrorOld = refusedIn_ != purchase.statut;  // what was in doubt has arrived
        const qint64 owed = amountOwedOn(purchase);
        const QString state = purchase.isValidated() ? "Cet achat est validé : la marchandise est entrée en stock."
                                                     : "Cet achat est annulé : rien n'est entré en stock.";
        const View figures = FigureTilesRow{.tiles = {{.label = "Payé", .value = formatMoney(purchase.montantPaye)},
                                                      {.label = "Reste à payer",
                                                       .value = formatMoney(owed),
                                                       .tone = owed > 0 ? FigureTone::Alerte : FigureTone::Neutre}},
                                            .note = state};
        TileGroup lines;
        for (const LigneAchat& line : purchase.articles)
            lines.tiles.push_back(
                RecordListRow{.title = labelOf(line),
                              .subtitle = formatCount(line.quantite) + " x " + formatMoney(line.prixUnitaire),
                              .amount = formatMoney(line.quantite * line.prixUnitaire)});
        const View goods = lines.tiles.empty()
                               ? View{Text{"Le détail des lignes n'est pas disponible.", {.color = theme.mutedText}}}
                               : lines;
        return TitledSection{
            .title = "Achat",
            .body = purchaseBody({subject(purchase), figures, PageSection{{.title = "Marchandise"}, goods},
                                  purchase.isValidated() ? cancelButton() : View{}},
                                 isErrorOld ? QString{} : form_.error(), form_.isSaving())};
    }

    std::map<qint64, Numbers> numbers_;  // by line
    qint64 lastLine_ = 0;
    Timer pause_;
    QString problem_;    // with the numbers
    QString refusedIn_;  // the state of the purchase when the service last refused something
    TextControl paid_;
    ModePaiement method_ = ModePaiement::especes;
    FormState form_{[this] { rebuild(); }, {{"montant_paye", paid_}, "mode_paiement"}};
};

}  // namespace

Task<void> openPurchase(Context from, AchatModel purchase) {
    from.providers().setData(purchaseProvider, purchase.id, purchase);
    from.providers().invalidate(purchaseProvider, purchase.id);  // what is known may be old
    const auto outcome = co_await showPurchasePage<QString>(from, PurchaseView{purchase.id});
    if (outcome) showToast(from, {*outcome});
}

Task<bool> confirmCancellation(Context from, AchatModel purchase) {
    return showConfirmDialog(
        from,
        {.title = "Annuler l’achat ?",
         .message = purchase.isValidated() ? "Ce qui est entré en stock en ressort, et la dette fournisseur tombe."
                                           : "Rien n'est encore entré en stock : l'achat sort simplement de la liste.",
         .confirmLabel = "Annuler l’achat",
         .isDestructive = true,
         .refusalLabel = "Revenir"});
}
