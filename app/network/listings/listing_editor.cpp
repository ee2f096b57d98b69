/*
 * Writes a new listing, keeps it as a draft on this computer, sends it, and takes in photos that
 * other programs share. ListingEntry ties the form's fields to a ListingDraft: it fills them,
 * reads them back, and narrows the result to what the chosen kind asks for. The editor first
 * restores a kept draft, then adds waiting photos, and from then on saves shortly after entries.
 * Sending has two steps, creation and publication, and made_ remembers that the first is done. The
 * intake at the end stores shared photos in a provider and opens the editor, which fetches them
 * from there.
 */
#include "app/network/listings/listing_editor.h"

#include "app/core/destinations.h"
#include "app/core/my_shops.h"
#include "app/core/openers.h"
#include "app/core/redirect_guard.h"
#include "app/kit/choice_field.h"
#include "app/kit/collapsible.h"
#include "app/kit/defects_field.h"
#include "app/kit/field_pair.h"
#include "app/kit/form_sheet.h"
#include "app/kit/landmark.h"
#include "app/kit/photo_picker.h"
#include "app/kit/screen.h"
#include "app/network/parts/emojis.h"
#include "app/network/parts/listing_form.h"
#include "app/network/services/listing_draft_store.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/own_listings.h"
#include "app/network/services/shared_photos.h"
#include "engine/channels/channel_names.h"
#include "engine/views/spoken.h"

namespace {

// All that a listing is written with, and what its kind asks for. What isn't asked for stays until the kind is chosen
// again.
struct ListingEntry {
    // Comes first because the fields below are built with it. It is only a reference, so the form
    // has to outlive the entry.
    FormState& form;

    ListingDraft draft() const;  // all that was typed
    ListingDraft asked() const;  // without what its kind doesn't ask for
    void fill(const ListingDraft& draft) const;
    void add(const std::vector<ListingPhoto>& more) const;  // as many as there is room for
    // Pairs of a field and what is wrong with it. An empty text stands for a field that is in
    // order.
    std::vector<std::pair<FormField, QString>> refusals() const;

    bool asksForLock() const;  // of the device's account
    bool hasDetails() const;   // what most listings do without
    bool areDetailsRefused() const;

    const FormChoice<TypeAnnonce> kind{form, "type"};
    const FormText title{form, "titre"}, text{form, "contenu"};
    const FormNumber price{form, "prix"}, discount{form, "promotion"}, quantity{form, "quantite", 1},
        battery{form, "batterie"};
    const FormChoice<BrandChoice> brand{form, "marque_id"};
    const FormChoice<PickedPhotos> photos{form, "medias"};
    const TypedLot lot{form};
    const TypedDefects defects{form};
    const FormChoice<std::optional<QString>> sim{form, "type_sim"}, lock{form, "icloud"};
    const FormChoice<bool> isNegotiable{form, "negociable"}, isFlashSale{form, "vente_flash"},
        takesExchange{form, "echange_possible"}, isDelivered{form, "livraison"};
};

// The limit on photos holds in three places: the picker, ListingEntry::add and the reading of
// shared files.
constexpr int mostListingPhotos = 10, listingPhotoWidth = 1600;

bool namesAppleDevice(const QString& title) {
    static const QStringList names{"iphone", "ipad", "apple", "macbook", "airpods", "imac", "promax", "pro max"};
    // A name counts anywhere in the title and in any case, so "Coque iPhone 13" names an Apple
    // device too. The brand field isn't looked at.
    return std::ranges::any_of(names,
                               [&title](const QString& name) { return title.contains(name, Qt::CaseInsensitive); });
}

std::vector<ListingPhoto> photosIn(const PickedPhotos& picked) {
    std::vector<ListingPhoto> photos;
    for (const FormPart& photo : picked.added) photos.push_back({photo.fileName, photo.bytes});
    return photos;
}

ListingDraft ListingEntry::draft() const {
    // Prices, quantity, battery and discount are kept as the text typed, not as numbers, so
    // half-finished or wrong input comes back with the draft just as it was.
    ListingDraft draft{.type = nameOf(*kind),
                       .titre = title.text(),
                       .description = text.text(),
                       .prix = price.text(),
                       .quantite = quantity.text(),
                       .batterie = battery.text(),
                       .promotion = discount.text(),
                       .venteFlash = *isFlashSale,
                       .negociable = *isNegotiable,
                       .echangePossible = *takesExchange,
                       .livraison = *isDelivered,
                       .lignes = lot.texts(),
                       .typeSim = *sim,
                       .icloud = *lock,
                       .marque = *brand,
                       .photos = photosIn(*photos)};
    // Takes the defect lines in their order, blank ones included.
    for (const FormText& defect : *defects.lines) draft.defauts += defect.text();
    return draft;
}

ListingDraft ListingEntry::asked() const {
    // Works on a copy, so the fields keep what is dropped here and show it again if the user goes
    // back to the former kind. An arrival loses its description, battery, defects and lock, and
    // counts as one; a wanted ad loses battery, defects, lock and photos; an offer can lose only
    // the lock, when its title names no Apple device.
    ListingDraft asked = draft();
    if (*kind == TypeAnnonce::arrivage) asked.description = {}, asked.quantite = "1";
    if (*kind != TypeAnnonce::vente) asked.batterie = {}, asked.defauts = {};
    if (*kind == TypeAnnonce::recherche) asked.photos = {};
    if (!asksForLock()) asked.icloud = {};
    return asked;
}

void ListingEntry::fill(const ListingDraft& draft) const {
    kind.set(draft.kind());
    title.setText(draft.titre);
    text.setText(draft.description);
    price.setText(draft.prix);
    discount.setText(draft.promotion);
    // An empty quantity becomes 1. The form read back can therefore differ from the draft given,
    // which matters to whoever compares the two.
    quantity.setText(draft.quantite.isEmpty() ? "1" : draft.quantite);
    battery.setText(draft.batterie);
    brand.set(draft.marque);
    // The photos are emptied first because add appends to what is there and counts it against the
    // limit. The lot and the defects are emptied for the same reason: their lines are added one by
    // one.
    photos.set({});
    add(draft.photos);
    while (!lot.lines->empty()) lot.remove(0);
    for (const ListingLotLine& line : draft.lignes) lot.add(line);
    while (!defects.lines->empty()) defects.remove(0);
    // A draft with more defects than the form takes loses the last ones.
    for (const QString& defect : draft.defauts.mid(0, TypedDefects::most)) defects.add(defect);
    sim.set(draft.typeSim);
    lock.set(draft.icloud);
    isNegotiable.set(draft.negociable);
    isFlashSale.set(draft.venteFlash);
    takesExchange.set(draft.echangePossible);
    isDelivered.set(draft.livraison);
}

void ListingEntry::add(const std::vector<ListingPhoto>& more) const {
    // Changes a copy and sets it in one go. The room is counted again for each photo, so with
    // eight picked and five arriving the first two get in and the others are dropped without a
    // word.
    PickedPhotos picked = *photos;
    for (const ListingPhoto& photo : more)
        if (picked.count() < mostListingPhotos) picked.added.push_back({.fileName = photo.nom, .bytes = photo.bytes});
    photos.set(std::move(picked));
}

std::vector<std::pair<FormField, QString>> ListingEntry::refusals() const {
    constexpr int longestDefect = 80;
    // The title is checked for all kinds. After it an arrival is asked for its lot and a wanted ad
    // for its quantity, and both return early, so a wrong value left in a field they don't show
    // can't block them.
    std::vector<std::pair<FormField, QString>> refusals{{title, whyNotTitle(title.trimmed())}};
    if (*kind == TypeAnnonce::arrivage) {
        const auto isNamed = [](const TypedLot::Line& line) { return !line.model.trimmed().isEmpty(); };
        // True for no lines at all as well as for lines without a model. One named line is enough.
        const bool isEmpty = std::ranges::none_of(*lot.lines, isNamed);
        refusals.push_back({lot.lines, isEmpty ? "Listez au moins un téléphone de l’arrivage." : ""});
        return refusals;
    }
    // An empty field has no number, which compares as less than 0, so it is refused just as 0 is.
    refusals.push_back({quantity, quantity.number() > 0 ? "" : "La quantité doit être d’au moins 1."});
    if (*kind == TypeAnnonce::recherche) return refusals;

    const auto percent = discount.number();
    // Either a brand chosen from the known ones, which has an id, or a name that isn't blank.
    const bool isBranded = brand->id || !brand->nom.value_or(QString{}).trimmed().isEmpty();
    // The discount may stay empty; if given, 1 and 90 pass while 0 and 91 don't.
    refusals.insert(
        refusals.end(),
        {{brand, isBranded ? "" : "Choisissez la marque : sans elle, votre annonce ne sort dans aucune catégorie."},
         {price, whyNotPrice(price.number())},
         {discount, percent && (*percent < 1 || *percent > 90) ? "La remise est un pourcentage, entre 1 et 90." : ""},
         {battery, whyNotBattery(battery.number())}});
    // The refusal is tied to the line itself, so the message belongs to the defect that is too
    // long. Eighty characters still pass, not counting blanks at either end.
    for (const FormText& defect : *defects.lines)
        if (defect.trimmed().size() > longestDefect)
            refusals.push_back({defect, "Un défaut se dit en quatre-vingts caractères au plus."});
    return refusals;
}

// Decides both whether the question is shown and whether its answer is sent, so the two can't
// drift apart. It follows the title as it is typed: an answer already given is kept but not sent
// while the title names no such device.
bool ListingEntry::asksForLock() const { return *kind == TypeAnnonce::vente && namesAppleDevice(title.text()); }

bool ListingEntry::hasDetails() const {
    // Tells whether a restored draft has something to show in the folded section. Switches count
    // only when on, the SIM type and the lock only when chosen.
    return !text.trimmed().isEmpty() || *sim || *lock || !battery.trimmed().isEmpty() || !defects.texts().isEmpty() ||
           *isNegotiable || *isFlashSale || *takesExchange || *isDelivered;
}

bool ListingEntry::areDetailsRefused() const {
    const auto isRefused = [](const FormField& field) { return !field.error().isEmpty(); };
    // Looks at the list of defects as a field of its own, then at its lines, since either can
    // carry an error.
    return std::ranges::any_of(std::vector<FormField>{text, sim, lock, battery, defects.lines}, isRefused) ||
           std::ranges::any_of(*defects.lines, isRefused);
}

constexpr auto pageTitle = "Publier une annonce";
constexpr auto editorPath = "/publier";

const QStringList defectsOnOffer{"Écran rayé",          "Écran fissuré",        "Dos rayé",          "Dos fissuré",
                                 "Batterie faible",     "Face ID hors service", "Bouton défectueux", "Châssis cabossé",
                                 "Appareil photo rayé", "Haut-parleur faible",  "Déjà réparé"};

struct RestoredNotice {
    std::function<void()> onClear;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // Captures copies of the context and of onClear rather than this, so a tap doesn't depend
        // on this notice object still being there. The form's entry is forgotten before the fields
        // are put back.
        const auto clear = [context, onClear = onClear] {
            forgetEntry(context);
            onClear();
        };
        return LiveRegion{Box{
            .padding = {gap12, gap4, gap4, gap4},
            .fill = mixed(theme.accent, theme.background, 0.1),
            .radius = theme.controlRadius,
            .child = Row{
                .gap = gap8,
                .children = {
                    Icon{"pencil", 16, theme.accent},
                    Expanded{Text{"Brouillon restauré", {.weight = 500, .maxLines = 2}}},
                    AppButton{
                        .label = "Effacer", .look = ButtonLook::Ghost, .size = ButtonSize::Small, .onTap = clear}}}}};
    }
};

Task<bool> offerToShare(Context from) {
    return showConfirmDialog(std::move(from), {.title = "Votre annonce est en ligne",
                                               .message = "La partager sur WhatsApp, Facebook… ?",
                                               .confirmLabel = "Partager",
                                               .refusalLabel = "Plus tard"});
}

}  // namespace

class ListingEditor::State final : public ViewState<ListingEditor> {
    void opened() override {
        const auto& wanted = view().begunWith;
        // The key is taken once, at opening, and ties the draft to the user and to what the editor
        // was begun with. Type "recherche" and title " iPhone 13 " give "recherche iPhone 13"; a
        // plain start gives an empty text, so the two keep separate drafts.
        key_ = {providers().read(currentUserProvider), wanted ? wanted->type + ' ' + wanted->titre.trimmed() : ""};
        // Comes before onEntry, so this first filling isn't taken for something the user typed.
        beginDraft();
        // An entry puts a new timer of 600 ms in keeping_. If one is still running when the editor
        // closes, there are words not yet saved, and closed saves them at once.
        form_.onEntry([this] { keeping_ = after(600ms, [this] { saveDraft(); }); });
        for (const TextControl& field : std::initializer_list<TextControl>{entry_.title, entry_.price, entry_.discount})
            // The questions and the preview depend on these fields.
            typing_.push_back(field.listen([this] { rebuild(); }));
        form_.prepareBy([this] { return prepareListing(providers()); });
        // Comes last: the restoring compares the form with kept_, which beginDraft has set.
        start(restoreAndTakeShared());
    }

    void closed() override {
        if (keeping_.isRunning()) saveDraft();
    }

    // --- the draft on this computer

    // The user who began it may have left when the last words are kept.
    ListingDraftStore store() const { return providers().read(listingDraftStoreProvider, key_); }

    void beginDraft() {
        entry_.fill(view().begunWith.value_or(ListingDraft{}));
        // Read back from the form rather than copied from the draft given, because filling may
        // change it: an empty quantity turns into 1 and surplus photos are dropped. Otherwise an
        // untouched form would look changed.
        kept_ = entry_.draft();
    }

    void saveDraft() {
        keeping_.stop();
        const ListingDraft draft = entry_.draft();
        // Once the service has the listing no draft may be written again. A draft equal to the
        // last one kept is skipped too, which is also how a timer set off by filling in the form
        // comes to nothing.
        if (made_ || draft.isSameAs(kept_)) return;
        kept_ = draft;
        ::start(store().save(draft), "Brouillon d’annonce non enregistré : ");
    }

    void discardDraft() {
        // The timer is stopped first; if it ran out later, it would write the draft back after it
        // was cleared.
        keeping_.stop();
        ::start(store().clear(), "Brouillon d’annonce non effacé : ");
    }

    Task<void> restoreAndTakeShared() {
        // The order matters. Filling in a draft empties the photos, so shared ones added before
        // would be lost; they would also make the form differ from kept_, and restore would then
        // leave the draft aside.
        co_await restore();
        if (!isShown()) co_return;
        takeShared();
        // Listens only from here on, so photos that arrive during the restoring wait for the call
        // above.
        sharing_ = providers().listen([this] { takeShared(); }, sharedPhotosProvider);
    }

    Task<void> restore() {
        std::optional<ListingDraft> draft;
        try {
            draft = co_await store().read();
        } catch (const std::exception& failure) {
            // A draft that can't be read is only logged. The editor then goes on as if there were
            // none.
            qDebug().noquote() << "Brouillon d’annonce illisible :" << failure.what();
        }
        // If the user typed something during the reading, the form no longer matches kept_ and
        // what they typed wins over the old draft.
        if (!isShown() || !draft || !entry_.draft().isSameAs(kept_)) co_return;
        entry_.fill(*draft);
        // The restored state becomes the new baseline, so it isn't saved again until something
        // changes.
        kept_ = entry_.draft();
        rebuildFields(true);
    }

    void clear() {
        form_.forgetErrors();
        // Goes back to what the editor was begun with, which needn't be blank. The filling may set
        // off the timer for saving, so the draft is discarded after it and not before.
        beginDraft();
        discardDraft();
        rebuildFields(false);
    }

    void rebuildFields(bool isRestored) {
        isRestored_ = isRestored;
        // The section starts open only after a restoring that brought details, so that they aren't
        // hidden from the user. The SIM question is shown whenever there is an answer to it.
        areDetailsOpen_ = isRestored && entry_.hasDetails();
        asksForSim_ = (*entry_.sim).has_value();
        // The brand field and the details section have this number in their keys. A new number
        // makes new ones, which start from the fields as they are now instead of from their
        // earlier state.
        ++generation_;
        rebuild();
    }

    void takeShared() {
        const std::vector<ListingPhoto> shared = waitingPhotos(providers());
        // Another user may have signed in since the editor opened. The photos then stay where they
        // are rather than end up in the draft of the one before.
        const bool isOwn = providers().read(currentUserProvider) == key_.user;
        if (shared.empty() || !isOwn) return;
        // Emptied before the photos are added, so they are taken once. The change may call this
        // method again through the subscription, and it then finds nothing and returns.
        providers().set(sharedPhotosProvider, {});
        entry_.add(shared);
    }

    // --- sending it

    QString town(const BoutiqueModel& shop) const {
        // The user's own town comes first, the shop's when that is missing or blank, and otherwise
        // the text is empty.
        const auto& session = providers().read(sessionProvider).session;
        const QString own = session ? session->utilisateur.ville.value_or(QString{}).trimmed() : QString{};
        return own.isEmpty() ? shop.ville.value_or(QString{}) : own;
    }

    // Once the service has it the draft is gone: what is left to do is done with the listing itself.
    Task<void> send(NewListing listing, bool isPublic) {
        // Guards against a second listing. If creation fails, made_ stays empty and the draft is
        // kept; if only the publication fails, the next attempt skips creation and goes straight
        // to publishing.
        if (!made_) {
            made_ = co_await createListing(providers(), listing);
            discardDraft();
        }
        if (!isPublic) co_return;
        co_await republishListing(providers(), *made_);
        // Noted here by hand, as the answer to the publication isn't read. savedMessage relies on
        // it to say that the listing is online.
        made_->statut = "active";
    }

    Task<void> submit(BoutiqueModel shop, bool isPublic) {
        // Checked only before creation: afterwards a message stands in place of the fields, and a
        // refusal couldn't be corrected there.
        if (!made_ && !form_.accepts(entry_.refusals())) co_return;
        // Sends asked, not draft, so leftovers from another kind stay out. The town isn't typed in
        // the form and is added below.
        NewListing listing{shop.id, entry_.asked(), form_.begun()};
        listing.draft.ville = town(shop);
        // The listing is captured by value, since the sending outlasts this line. After a failure
        // the page stays as it is, so the user can try again.
        if (!co_await form_.save([=, this] { return send(listing, isPublic); }) || !isShown()) co_return;
        // Sharing is offered only for a listing that went online, and only while this page is in
        // front.
        const bool isShared = isPublic && isInFront(context()) && co_await offerToShare(context());
        if (isShared && isShown()) co_await openListingPicture(context(), *made_);
        // Asked again because the dialog and the picture page both wait for the user, and the
        // editor may have closed in the meantime.
        if (!isShown()) co_return;
        showToast(context(), {isPublic ? "Annonce en ligne : le réseau la voit." : "Annonce gardée en brouillon."});
        // Goes back if there is a page below; an editor that is the first page leads to the
        // dashboard instead.
        if (canPop(context())) co_return popPage(context());
        navigateTo(providers(), dashboardPath);
    }

    // --- what is asked for

    View kindFields() {
        // An arrival gives its goods line by line, so it has no price or quantity of its own here.
        // A wanted ad stops at the two amounts; only an offer goes on to the discount.
        if (*entry_.kind == TypeAnnonce::arrivage) return LotField{&entry_.lot};
        const View quantity =
            LabelledTextField{.label = "Quantité", .control = entry_.quantity, .formatters = {keepDigits(), atMost(6)}};
        const bool isWish = *entry_.kind == TypeAnnonce::recherche;
        const FieldPair amounts{priceField(entry_.price, isWish), quantity};
        if (isWish) return amounts;
        const View discount =
            discountField(entry_.discount, "Facultatif, de 1 à 90 %. Le prix barré apparaît sur la carte.");
        const std::optional<qint64> full = entry_.price.number(), percent = entry_.discount.number();
        // Shown only while price and discount give a reduced price. It keeps up with the typing
        // because opened listens to both fields.
        const View preview = reducedPrice(full, percent) ? View{DiscountPreview{full, percent}} : View{};
        return Column{.gap = gap24, .children = {amounts, Column{.gap = gap8, .children = {discount, preview}}}};
    }

    View photos() {
        const char* help = *entry_.kind == TypeAnnonce::arrivage
                               ? "Une photo du lot suffit. Facultative, dix au maximum."
                               : "Une annonce avec photos reçoit bien plus de réponses. Dix au maximum.";
        return PhotoPicker{.photos = entry_.photos,
                           .most = mostListingPhotos,
                           .label = "Photos",
                           .help = help,
                           .greatestWidth = listingPhotoWidth};
    }

    View details() {
        const bool isOffer = *entry_.kind == TypeAnnonce::vente;
        const View text = LabelledTextField{
            .label = "Description",
            .control = entry_.text,
            .hint = isOffer ? "Batterie 89%, aucune rayure, avec chargeur." : "Pour un client, paiement comptant.",
            .lines = 3,
            .trailing = QuickEmojiButton{entry_.text}};
        // The landmark surrounds whichever of the two is shown, so simField_ points to the same
        // place before and after the change between them.
        Column fields{.gap = gap24, .children = {text, Landmark{simField_, asksForSim_ ? simChoice() : simButton()}}};
        if (isOffer) fields.children.push_back(condition());
        Column switches{};
        if (isOffer)
            switches.children = {switchRow("Prix négociable", entry_.isNegotiable),
                                 switchRow("Vente flash", entry_.isFlashSale)};
        switches.children.push_back(switchRow("Échange possible", entry_.takesExchange));
        switches.children.push_back(switchRow("Livraison possible", entry_.isDelivered));
        fields.children.push_back(BorderedCard{.padding = {gap16, gap4}, .child = switches});
        // A refused field inside forces the section open, whatever the user last chose, since its
        // message would be hidden otherwise. The toggle only records the user's choice.
        const DetailsSection section{.closedLabel = "Plus de détails",
                                     .openLabel = "Moins de détails",
                                     .isOpen = areDetailsOpen_ || entry_.areDetailsRefused(),
                                     .isButton = true,
                                     .closedHint = "Description, type de SIM, état, options. Tout est facultatif.",
                                     .onToggled = [this](bool isOpen) { areDetailsOpen_ = isOpen; },
                                     .child = Box{.padding = {0, gap16, 0, 0}, .child = fields}};
        return keyed(QString{"détails %1"}.arg(generation_), section);
    }

    // Most listings do without.
    View simButton() {
        const AppButton add{.label = "Type de SIM",
                            .look = ButtonLook::Outline,
                            .icon = "plus",
                            .spokenLabel = "Ajouter : Type de SIM",
                            .onTap = [this] { askForSim(true); }};
        return Row{.children = {add}};
    }
    View simChoice() {
        const ChoiceField<std::optional<QString>> choice{.label = "Type de SIM",
                                                         .choice = entry_.sim,
                                                         .options = {{"sim", simText("sim")},
                                                                     {"esim", simText("esim")},
                                                                     {"sim_esim", simText("sim_esim")},
                                                                     {std::nullopt, "Non précisé"}}};
        const AppButton remove{.label = "Retirer",
                               .look = ButtonLook::Ghost,
                               .size = ButtonSize::Small,
                               .trailingIcon = "x",
                               .spokenLabel = "Retirer le type de SIM",
                               .onTap = [this] {
                                   // The answer is cleared before the question is hidden; else a
                                   // type that is no longer shown would still be sent.
                                   entry_.sim.choose({});
                                   askForSim(false);
                               }};
        return Row{.gap = gap12, .across = Across::Start, .children = {Expanded{choice}, remove}};
    }
    void askForSim(bool isAsked) {
        asksForSim_ = isAsked;
        rebuild();
        // The control just pressed is replaced in the rebuild. The focus is therefore given after
        // the frame, when the new one is in its place.
        afterFrame([this] { giveFocus(*simField_); });
    }

    View condition() {
        const std::optional<QString> none;
        const View lock =
            ChoiceField<std::optional<QString>>{.label = "iCloud",
                                                .choice = entry_.lock,
                                                .options = {{"off", icloudText("off")},
                                                            {"on", icloudText("on")},
                                                            {"bypass", icloudText("bypass")},
                                                            {none, "Non précisé"}},
                                                .help = "La première question posée sur un iPhone d’occasion."};
        const View heading =
            FieldWithError{.label = "Préciser l’état",
                           .help = "Facultatif, mais ce sont les questions que le réseau posera de toute façon."};
        const bool areNone = entry_.defects.lines->empty();
        const DefectsField defects{.typed = &entry_.defects,
                                   .usual = defectsOnOffer,
                                   .help = areNone ? "Les taire ne les cache pas : cela fait renégocier sur place."
                                                   : "Dix au maximum. Nommez le défaut, puis ce qu’il en est.",
                                   .addLabel = areNone ? "Défauts à signaler" : "Un autre défaut"};
        // The lock question comes and goes with the title, and the animated height around these
        // facts softens the jump.
        const View facts =
            Column{.gap = gap24, .children = {batteryField(entry_.battery), entry_.asksForLock() ? lock : View{}}};
        return Column{.gap = gap24, .children = {heading, defects, AnimatedHeight{.child = facts}}};
    }

    std::vector<View> fields(const BoutiqueModel& shop) {
        const TypeAnnonce kind = *entry_.kind;
        const bool isArrival = kind == TypeAnnonce::arrivage, isWish = kind == TypeAnnonce::recherche;
        const View brand = keyed(generation_, BrandField{entry_.brand, isArrival ? "Marque (facultatif)" : "Marque"});
        // What a kind doesn't ask for is replaced by an empty view instead of being left out, so
        // the remaining fields keep their places in the list when the kind changes.
        return {isRestored_ ? View{RestoredNotice{[this] { clear(); }}} : View{},
                ListingKindField{entry_.kind},
                LabelledTextField{
                    .label = "Titre",
                    .control = entry_.title,
                    .hint = isArrival ? "Arrivage du 12 : iPhone et Samsung" : "iPhone 13 128 Go, très bon état"},
                isWish ? View{} : brand,
                AnimatedHeight{.time = 240ms, .child = kindFields()},
                isWish ? View{} : photos(),
                isArrival ? View{} : details(),
                ListingTown{town(shop)}};
    }

    // Stands in place of the form when the listing was saved but its publication has failed.
    MessageState savedMessage() const {
        // The first case shows after the publication, for instance behind the offer to share. The
        // second covers a listing that was created but isn't online.
        if (made_->statut == u"active") return {.icon = "circle-check", .message = "Votre annonce est en ligne"};
        return {
            .icon = "circle-check",
            .title = "Votre annonce est enregistrée",
            .message = "Elle n’est pas encore en ligne. Vous la gardez en brouillon, même si vous quittez cette page."};
    }

    std::vector<AppButton> actions(const BoutiqueModel& shop) {
        // The shop is captured by value because the callback runs later than this build. Both
        // buttons depend on the form not being busy, so a second press doesn't send twice.
        const auto submitting = [this, shop](bool isPublic) {
            return actionIf(!form_.isSaving(), [this, shop, isPublic] { start(submit(shop, isPublic)); });
        };
        return {{.label = "Brouillon", .look = ButtonLook::Outline, .onTap = submitting(false)},
                {.label = form_.isSaving() ? "Envoi…" : "Mettre en ligne",
                 .isBusy = form_.isSaving(),
                 .onTap = submitting(true)}};
    }

    View build(Context& context) override {
        const auto& shop = context.watch(myShopProvider);
        // The order of the tests matters: first whether the shop has loaded, then whether there is
        // one. Only after both may it be read through, as the form below does.
        if (!shop.hasData())
            return RecordPage{
                .title = pageTitle,
                .sections = {whileLoading(context, "Votre boutique n’a pas pu être chargée.", myShopsProvider)}};
        if (!*shop)
            return RecordPage{
                .title = pageTitle,
                .sections = {MessageState{.icon = "store",
                                          .title = "Aucune boutique",
                                          .message = "Rattachez-en une à votre compte avant de publier une annonce."}}};
        // Once made_ is set the fields give way to the message and holdsEntry is false, as the
        // listing is with the service and leaving loses nothing.
        return FormPage{
            .title = pageTitle,
            .subtitle = "À vendre, je cherche ou arrivage : seules les questions utiles à chaque nature.",
            .fields = made_ ? std::vector<View>{savedMessage()} : fields(**shop),
            .form = form_,
            .holdsEntry = made_ ? std::optional{false} : std::nullopt,
            .leaveQuestion = Question{.title = "Quitter cette annonce ?",
                                      .message = "Son brouillon reste sur cet ordinateur : vous le retrouverez ici.",
                                      .confirmLabel = "Quitter",
                                      .refusalLabel = "Continuer"},
            .maxWidth = 672,
            .actions = actions(**shop)};
    }

    FormState form_{[this] { rebuild(); }};
    // Stands after form_, to which it keeps a reference.
    const ListingEntry entry_{form_};
    ListingDraftKey key_;
    ListingDraft kept_;  // the draft as it lies on the disk, or as the form was when it opened
    // Empty until the service has created the listing. From then on no draft is saved, nothing is
    // created again and the fields are no longer shown.
    std::optional<PublicationModel> made_;
    Timer keeping_;
    std::vector<Subscription> typing_;
    Subscription sharing_;
    quint64 generation_ = 1;
    bool isRestored_ = false, areDetailsOpen_ = false, asksForSim_ = false;
    // Shared so that the landmark can hold it as well; askForSim reads it to find where the focus
    // goes.
    const std::shared_ptr<Context> simField_ = std::make_shared<Context>();
};
OpenedPart ListingEditor::open() { return openState<ListingEditor>(); }

// --- photos from other programs

class SharedPhotosIntake::State final : public ViewState<SharedPhotosIntake> {
    void opened() override {
        answerChannel(sharingEventsChannel, [this](const QString&, const Json& shared, const Reply& reply) {
            // The reading is started and the answer given straight away, so the sender isn't kept
            // waiting for the photos to be read.
            start(receive(jsonAt(shared, "files")));
            reply.success();
        });
        // Photos can arrive while no user is signed in. They wait in the provider, and a change of
        // the session tries the editor again.
        signingIn_ = providers().listen([this] { openEditorForShared(); }, sessionProvider);
    }
    // The handler holds this, so it has to be taken off the channel before the state goes.
    void closed() override { answerChannel(sharingEventsChannel, {}); }

    Task<void> receive(Json files) {
        std::vector<ListingPhoto> photos;
        for (const FormPart& photo : co_await readPhotos(context(), files, mostListingPhotos, listingPhotoWidth))
            photos.push_back({photo.fileName, photo.bytes});
        // Files that yield no photo change nothing and don't open the editor.
        if (photos.empty()) co_return;
        // Stored before the editor is asked for, since openEditorForShared does nothing when no
        // photos wait.
        sharePhotos(providers(), std::move(photos));
        openEditorForShared();
    }

    void openEditorForShared() {
        if (waitingPhotos(providers()).empty()) return;  // else a starting program would go on to the editor
        // Goes on only if the redirect rules leave the editor's path as it is. Otherwise the
        // photos stay where they are until the session changes.
        if (redirectedLocation(providers(), editorPath) == editorPath) goOrPush(providers(), editorPath);
    }

    // Draws nothing; it is in the tree only to listen for as long as it is there.
    View build(Context&) override { return nullptr; }

    Subscription signingIn_;
};
OpenedPart SharedPhotosIntake::open() { return openState<SharedPhotosIntake>(); }
