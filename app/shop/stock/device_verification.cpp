/*
 * Checks a device number and shows what is known of the device. Scans, typed numbers and a number
 * given on opening all end in checkNumber(), which refuses a malformed number on the spot, asks
 * the service about the others and keeps the verdict for the next build. The wide layout puts the
 * check in a card on the device park page. The narrow one adds the shop's own sale and purchase,
 * and a panel to take in a device that nobody holds; adding it runs the check again.
 */
#include "app/shop/stock/pages.h"

#include "app/core/phone_numbers.h"
#include "app/kit/code_scan.h"
#include "app/kit/device_number_field.h"
#include "app/kit/landmark.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/services/imei.h"
#include "app/shop/stock/device_park.h"
#include "app/shop/stock/intake_form.h"
#include "app/shop/stock/stock_actions.h"
#include "engine/views/scroll.h"
#include "engine/views/spoken.h"

namespace {

// Tells why a number can't be checked. The text is empty for a good one.
QString refusalOf(const QString& number) {
    if (number.isEmpty()) return "Scannez ou saisissez un numéro IMEI.";
    const QString refusal = validateImeiOrSerial(number);
    // Fifteen characters that aren't a serial number have the length of an IMEI, so a refusal is
    // put down to its check digit. After 49015420323751 the Luhn digit is 8: ending in 9, the
    // number has the right length but doesn't add up. A refused number of 14 characters keeps the
    // validator's own text.
    const bool isMisread = !refusal.isEmpty() && number.size() == 15 && !isSerialNumber(number);
    return isMisread ? "Ce numéro est incomplet ou mal lu : sa clé de contrôle ne tombe pas juste." : refusal;
}

QString statusLabel(const QString& code) {
    const QString label = deviceStatusLabel(code);
    // A label equal to its code means that deviceStatusLabel() had no words for it, so the raw
    // code isn't shown. The lost status is tested first because it gets a wider wording here than
    // elsewhere.
    return code == u"perdu" ? "Déclaré perdu ou volé" : label == code ? "Statut inconnu" : label;
}

View tinted(const QColor& tint, View child) {
    return Box{.padding = gap16, .fill = faded(tint, 0.1), .radius = 8, .child = std::move(child)};
}

// --- the verdict

struct Verdict {
    VerificationImeiModel device;
    bool operator==(const Verdict&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle small{.size = theme.text.small, .color = theme.mutedText};
        // An unknown device ends here, so the rest can speak of a known one.
        if (!device.connu)
            return tinted(theme.accents.amber,
                          Column{.gap = gap4,
                                 .children = {Text{"Appareil inconnu de Tolvi", {.weight = 500}},
                                              Text{"Aucun professionnel ne l’a déclaré. Cela ne prouve rien sur sa "
                                                   "provenance : demandez une preuve d’achat.",
                                                   small}}});
        const View known = AppBadge{.label = "Connu de la plateforme",
                                    .color = theme.accents.emerald,
                                    .variant = BadgeVariant::Doux,
                                    .icon = "check"};
        // The lost status alone gets the destructive colour, on the badge and on the warning. For
        // the others the QColor is left invalid, which stands for no colour of its own.
        const QColor alarm = device.statut == u"perdu" ? theme.destructive : QColor{};
        const AppBadge status{
            .label = statusLabel(device.statut.value_or("")), .color = alarm, .variant = BadgeVariant::Contour};
        const QString name = modelWithBrand(device.marque, device.produit);
        const auto entered = dateIn(device.premiereEntree);
        // A holder in the answer is shown as the shop itself; without one, the text says that the
        // holder isn't disclosed and gives no hint of who it is.
        const QString holder = device.detenteur ? "Détenteur : " + *device.detenteur + " (vous)"
                                                : "Le détenteur actuel n’est pas divulgué.";
        // French keeps the singular for zero as well as one, hence the test below 2: "0
        // transaction enregistrée", "1 transaction enregistrée", but "2 transactions
        // enregistrées".
        return BorderedCard{
            .child = Column{
                .gap = gap8,
                .children = {
                    Wrap{.gap = gap8, .rowGap = gap8, .children = {known, device.statut ? View{status} : View{}}},
                    Text{name.isEmpty() ? "Appareil" : name, {.weight = 500}},
                    entered ? View{Text{"Première entrée : " + formatDateDayMonthYear(entered), small}} : View{},
                    Text{
                        formatCount(device.nombreTransactions) +
                            (device.nombreTransactions < 2 ? " transaction enregistrée" : " transactions enregistrées"),
                        small},
                    Text{holder, small},
                    warning().isEmpty() ? View{} : Text{warning(), {.weight = 500, .color = alarm}}}}};
    }

    // An absent status equals neither code and gives an empty text, which build() turns into no
    // line at all.
    QString warning() const {
        if (device.statut == u"perdu")
            return "Cet appareil est déclaré perdu ou volé. Ne l’achetez pas sans vérification.";
        if (device.statut == u"vendu")
            return "Déclaré vendu à un client final. S’il vous est proposé, demandez d’où il vient.";
        return {};
    }
};

View fact(const QString& label, const QString& value) {
    return value.isEmpty() ? View{} : ActionTile{.title = label, .value = value};
}

View titledFacts(const QString& title, std::vector<View> facts, View note = {}) {
    // fact() gives an empty View for a missing value. These are taken out here so that the group
    // holds real tiles only, and callers can list each fact without testing it.
    std::erase_if(facts, [](const View& fact) { return !fact; });
    return Column{.gap = gap8,
                  .children = {Text{title, {.weight = 600}}, TileGroup{.tiles = std::move(facts)}, std::move(note)}};
}

// An absent date gives an empty text, which fact() then drops along with its label.
QString dayOf(const std::optional<QString>& date) {
    const auto day = dateIn(date);
    return day ? formatDateDayMonthYear(day) : "";
}
// An absent amount gives an empty text and not a price of zero: the two mean different things on a
// sale.
QString amountOf(const std::optional<qint64>& amount) { return amount ? formatMoney(*amount) : ""; }

struct MySaleSection {
    ImeiSaleSummary sale;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // An absent name and an empty one are treated alike: both show as a passing customer.
        const QString client = sale.clientNom.value_or(QString{});
        // Shown only when the device is no longer with that customer, which toujoursChezLeClient
        // tells.
        const View note = Text{"L’appareil est revenu depuis cette vente.", {.color = theme.mutedText}};
        return titledFacts(
            "Vous l’avez vendu",
            {fact("Client", client.isEmpty() ? "Client de passage" : client),
             fact("Téléphone", formatPhone(sale.clientTelephone)), fact("Vendu le", dayOf(sale.date)),
             fact("Prix", amountOf(sale.prix)), fact("Vente", sale.numeroVente.value_or(QString{})), guarantee(theme)},
            sale.toujoursChezLeClient ? View{} : note);
    }

    View guarantee(const Theme& theme) const {
        if (!sale.garantie) return {};
        const ImeiGuarantee& guarantee = *sale.garantie;
        const QString end = formatDateDayMonthYear(guarantee.fin);
        // Worked out in both cases but shown only while the guarantee runs: with 12 days left it
        // reads "En cours · 12 j". Once it has ended, the remaining days have no meaning and
        // "Terminée" takes their place.
        const QString left = "En cours · " + formatCount(guarantee.joursRestants) + " j";
        return ActionTile{
            .title = guarantee.libelle,
            .subtitle = (guarantee.enCours ? "Jusqu’au " : "Terminée le ") + end,
            .trailing = Text{guarantee.enCours ? left : "Terminée",
                             {.weight = 600, .color = guarantee.enCours ? theme.accent : theme.destructive}}};
    }
};

// Without hasPrice the amount becomes an empty text, so the row disappears and doesn't hint that a
// price exists.
View purchaseSection(const ImeiPurchaseSummary& purchase, bool hasPrice) {
    return titledFacts(
        purchase.horsStock ? "Vous l’aviez pris chez un autre vendeur" : "Vous l’aviez acheté",
        {fact("Fournisseur", purchase.fournisseur.value_or("Non noté")), fact("Entré le", dayOf(purchase.date)),
         fact("Prix d’achat", hasPrice ? amountOf(purchase.prix) : QString{})});
}

// --- a device that the shop may take in

struct NotInStockPanel {
    QString number;
    std::function<void()> onAdded;
    class State;
};

class NotInStockPanel::State final : public ViewState<NotInStockPanel> {
    // The model is looked up once for each panel state. A panel for another number therefore needs
    // a state of its own, which result() provides through its key.
    void opened() override { start(recognise()); }

    Task<void> recognise() {
        try {
            model_ = co_await recogniseModel(providers(), view().number);
        } catch (const std::exception&) {
            // A failed lookup is kept as a text for model() and goes no further: the button stays
            // in place, as the device can be added without knowing its model.
            failure_ = "Modèle non lu : " + failureMessage(std::current_exception(), "réponse inattendue.");
        }
        rebuild();
    }

    View build(Context& context) override {
        const View add = AppButton{.label = "Ajouter à mon stock",
                                   .icon = "package-plus",
                                   .isWide = themeOf(context).isTouch,
                                   .onTap = [this] { start(addToStock()); }};
        return BorderedCard{.title = "Pas dans votre stock",
                            .child = Column{.gap = gap12, .children = {model(themeOf(context)), add}}};
    }

    // Goes through three stages: a spinner while there is neither a model nor a failure, then a
    // sentence if the lookup failed or gave no name, or else the tiles. Past the test on the name
    // model_ is sure to be set, because without it the name is empty.
    View model(const Theme& theme) const {
        if (!model_ && failure_.isEmpty()) return Row{.along = Along::Center, .children = {Spinner{}}};
        const QString name = model_ ? model_->modele.value_or(QString{}) : QString{};
        const QString unknown = "Modèle inconnu de Tolvi : vous le choisirez à l’entrée.";
        if (name.isEmpty()) return Text{failure_.isEmpty() ? unknown : failure_, {.color = theme.mutedText}};
        // Sizes come from the variants first and then from the capacities, and one listed in both
        // is kept once. A variant with storage 128 and no unit gives "128 Go"; a capacity of 128
        // with the unit "Go" gives the same text, which removeDuplicates() drops.
        QStringList sizes;
        for (const ProduitModel& variant : model_->variantes)
            if (variant.stockage)
                sizes += QString{"%1 %2"}.arg(*variant.stockage).arg(variant.uniteStockage.value_or("Go"));
        for (const auto& [storage, unit] : model_->capacites) sizes += QString{"%1 %2"}.arg(storage).arg(unit);
        sizes.removeDuplicates();
        // At most six colours are listed: of eight, the last two are left out.
        std::vector<View> facts{fact("Modèle", joinKnown({model_->marque, name})), fact("Capacités", sizes.join(" · ")),
                                fact("Couleurs", model_->couleurs.mid(0, 6).join(", "))};
        std::erase_if(facts, [](const View& fact) { return !fact; });
        return TileGroup{.tiles = std::move(facts)};
    }

    Task<void> addToStock() {
        const std::optional<StockModel> stock = co_await depotInUse(context());
        if (!stock) co_return;
        IntakeStart begin{.stockId = stock->id, .number = view().number};
        // The product is filled in only when there is a single variant. With two or more, picking
        // one would be a guess, so the choice is left to the intake form.
        if (model_ && model_->variantes.size() == 1) begin.product = model_->variantes.front();
        const bool isAdded = co_await openStockIntakeForm(context(), begin);
        if (!isAdded || !isShown()) co_return;
        showToast(context(), {"Ajouté à votre stock."});
        // Comes last because it starts a new check, which clears the verdict and with it this
        // panel.
        view().onAdded();
    }

    std::optional<TacRecognition> model_;
    QString failure_;
};

}  // namespace

// --- The screen

class DeviceVerificationScreen::State final : public ViewState<DeviceVerificationScreen> {
    void opened() override { open(view().number); }
    void updated(const DeviceVerificationScreen& previous) override {
        // The screen can be handed new values while it is open. Without this test an update with
        // the same number would start the check again and overwrite what has been typed since.
        if (view().number != previous.number) open(view().number);
    }
    // The kind is set first so that the narrow page's field fits the number, and the text before
    // the check because checkNumber() reads it from the control. An empty number leaves the screen
    // as it is.
    void open(const QString& number) {
        if (number.isEmpty()) return;
        kind_ = isSerialNumber(normalizeDeviceIdentifier(number)) ? DeviceCode::SerialNumber : DeviceCode::Imei;
        number_.setText(number);
        start(checkNumber());
    }

    // Runs one check from the field to the verdict. State is changed before the wait, to show the
    // new number as pending, and after it only if no later check has begun.
    Task<void> checkNumber() {
        const QString number = normalizeDeviceIdentifier(number_.text());
        // Ignores a repeated request for the number already being checked, such as a second press
        // of Enter. Once the answer is there the same number may be checked again, which the panel
        // relies on after adding a device.
        if (isBusy_ && number == verified_) co_return;
        number_.selectAll();         // the next one takes its place
        // Say A is sent in round 1 and B in round 2. When the answer for A arrives late, 1 differs
        // from 2 and it is dropped, leaving the screen busy for B. The counter also moves on for a
        // refused number, so an answer still under way can't appear beneath the refusal.
        const int round = ++round_;  // only the answer for the last number counts
        verdict_.reset();
        // Kept apart from the field, whose text may change while the verdict is still on screen.
        verified_ = number;
        error_ = refusalOf(number);
        // A refused number never reaches the service: the error is drawn and the coroutine ends
        // below.
        isBusy_ = error_.isEmpty();
        rebuild();
        if (!isBusy_) co_return;
        // Answer and error stay in local variables until the round has been compared, so that an
        // outdated one touches nothing on screen.
        std::optional<VerificationImeiModel> verdict;
        QString error;
        try {
            verdict = co_await checkImei(providers(), number);
        } catch (const std::exception&) {
            error = failureMessage(std::current_exception(), "Ce numéro n’a pas pu être vérifié.");
        }
        if (round != round_) co_return;
        isBusy_ = false;
        error_ = error;
        verdict_ = verdict;
        rebuild();
        // The verdict has to be laid out before it can be scrolled to, hence the wait for the
        // frame. It is tested again because another check may have cleared it meanwhile, and its
        // place is tested because only the narrow page sets that landmark.
        afterFrame([this] {  // in a low window it stands below the edge
            if (verdict_ && verdictPart_->isShown()) reveal(*verdictPart_->part());
        });
    }
    std::function<void()> checking() {
        return [this] { start(checkNumber()); };
    }

    View build(Context& context) override {
        // A scan goes through open(), so it also switches the kind between IMEI and serial number
        // to match what was read.
        const auto takeScan = [this](const QString& code) { open(code); };
        return ScanListener{takeScan, isWideLayout(context) ? widePage(context) : narrowPage(context)};
    }

    View alert() const { return error_.isEmpty() ? View{} : DestructiveAlert{error_}; }

    // --- wide

    View widePage(Context& context) {
        ListPage page = deviceParkPage(context);
        page.title = "Suivi IMEI";
        page.subtitle =
            "Un numéro identifie un téléphone unique sur toute la plateforme : c’est ainsi qu’on repère un doublon.";
        page.lead = card(context);
        // The field of the card takes the focus, so that a hand scanner types there; the search of
        // the list below must not claim it as well.
        page.search.takesFocus = false;
        return page;
    }

    View card(Context& context) {
        const Theme& theme = themeOf(context);
        constexpr int shortest = 6;
        // Each change clears the old error and redraws, which also lets the button follow the
        // length of the text.
        const View input = TextInput{.field = {.control = number_,
                                               .hint = "Scannez ou tapez l’IMEI, puis Entrée",
                                               .formatters = deviceNumberFormatters(),
                                               .onChanged = [this](const QString&) { error_.clear(), rebuild(); },
                                               .onSubmitted = checking(),
                                               .takesFocus = true},
                                     .leading = Icon{"scan-barcode", 16, theme.mutedText}};
        // The button gets its action from the sixth character on. Enter isn't held to that limit:
        // a shorter text goes to checkNumber(), where refusalOf() answers it.
        const View button = AppButton{.label = "Vérifier",
                                      .isBusy = isBusy_,
                                      .onTap = actionIf(number_.text().size() >= shortest && !isBusy_, checking())};
        const View verdict = verdict_ ? View{LiveRegion{Verdict{*verdict_}}} : View{};
        return BorderedCard{
            .title = "Vérifier un appareil",
            .subtitle =
                "Scannez le code-barres à la douchette, ou composez *#06# sur le téléphone et tapez son IMEI "
                "ici avant d’acheter.",
            .child = Column{.gap = gap16,
                            .children = {Row{.gap = gap8, .children = {Expanded{input}, button}}, alert(), verdict}}};
    }

    // --- narrow

    View narrowPage(Context& context) {
        const bool asksSerial = kind_ == DeviceCode::SerialNumber;
        // Changing the kind empties the field and the error, as both belonged to the other sort of
        // number.
        const View kind =
            DeviceCodeChoice{.label = "L’appareil a :", .kind = kind_, .onChanged = [this](DeviceCode kind) {
                                 kind_ = kind;
                                 number_.setText({});
                                 error_.clear();
                                 rebuild();
                             }};
        const View hint = Text{asksSerial ? "Scannez le code-barres du numéro de série, ou tapez-le."
                                          : "Scannez le code-barres IMEI, ou saisissez les 15 chiffres à la main.",
                               {.color = themeOf(context).mutedText}};
        const View number = ImeiSerialField{.label = asksSerial ? "Numéro de série" : "Numéro IMEI",
                                            .control = number_,
                                            .kind = kind_,
                                            .takesFocus = true,
                                            .onScanned = [this](const QString&) { start(checkNumber()); },
                                            .onChanged = [this](const QString&) { error_.clear(), rebuild(); },
                                            .onSubmitted = checking()};
        // The landmark ties the verdict's place to verdictPart_, which checkNumber() uses to bring
        // it into view.
        const View verdict = verdict_ ? View{Landmark{verdictPart_, result(context)}} : View{};
        const View fields = Column{.gap = gap16, .children = {kind, hint, number, alert(), verdict}};
        const View check = BottomActionButton{
            .label = "Vérifier cet appareil", .busyLabel = "Vérification…", .isBusy = isBusy_, .onTap = checking()};
        return TitledSection{.title = "Vérifier un appareil", .body = PageBody{fields}, .bottom = check};
    }

    // Needs a verdict, which narrowPage() tests before calling. Below the facts comes one of three
    // things: a note that another seller holds the device, the panel to take it in, or nothing, as
    // for a device that the shop holds itself.
    View result(Context& context) {
        const VerificationImeiModel& device = *verdict_;
        const bool seesCost = seesMargins(context.watch(sessionProvider));
        // A lost device isn't offered for intake, even though no holder is given for it.
        const bool isFree = !device.detenteur && device.statut != u"perdu";
        View below;
        // Another seller's claim is tested first, because a device can lack a named holder and
        // still be in someone's stock. The panel is keyed by its number, so a new number gets a
        // fresh state and its own lookup and doesn't show the previous model.
        if (device.isHeldByAnotherSeller())
            below = elsewhere(themeOf(context));
        else if (isFree)
            below = keyed(verified_, NotInStockPanel{verified_, checking()});
        return Column{
            .gap = gap16,
            .children = {LiveRegion{Verdict{device}}, device.maVente ? View{MySaleSection{*device.maVente}} : View{},
                         device.monAchat ? purchaseSection(*device.monAchat, seesCost) : View{}, below}};
    }

    static View elsewhere(const Theme& theme) {
        const QColor tone = theme.accents.amber;
        return Row{
            .gap = gap8,
            .across = Across::Start,
            .children = {Icon{"store", 16, tone},
                         Expanded{Text{"Ce téléphone est dans le stock d’un autre vendeur Tolvi. Pour l’avoir "
                                       "chez vous, il doit vous le vendre ou le transférer dans Tolvi.",
                                       {.size = theme.text.small, .color = readableOn(theme.background, tone)}}}}};
    }

    TextControl number_;
    DeviceCode kind_ = DeviceCode::Imei;
    bool isBusy_ = false;
    QString error_, verified_;
    std::optional<VerificationImeiModel> verdict_;
    const std::shared_ptr<Context> verdictPart_ = std::make_shared<Context>();
    // Goes up with each check that starts and is never reset, so an older check can't match a
    // later one.
    int round_ = 0;
};
OpenedPart DeviceVerificationScreen::open() { return openState<DeviceVerificationScreen>(); }
