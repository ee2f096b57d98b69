/*
 * Ties the controls of the listing form to one FormState and moves their contents to and from a
 * ListingDraft. draft() reads the controls as they stand, asked() cuts that copy down to what the
 * chosen kind uses, and fill() writes a draft back, with add() for the photos. refusals() judges
 * the controls by the same kind and pairs them with messages, an empty message meaning no
 * objection.
 */
#include "app/network/listings/listing_entry.h"

namespace {

// Looks anywhere in the title, whatever the case: "IPHONE 13" matches, and so does "13 Pro Max",
// which names no brand. Both spellings of "pro max" are listed because the match is letter for
// letter.
bool namesAppleDevice(const QString& title) {
    static const QStringList names{"iphone", "ipad", "apple", "macbook", "airpods", "imac", "promax", "pro max"};
    return std::ranges::any_of(names,
                               [&title](const QString& name) { return title.contains(name, Qt::CaseInsensitive); });
}

std::vector<ListingPhoto> photosIn(const PickedPhotos& picked) {
    std::vector<ListingPhoto> photos;
    for (const FormPart& photo : picked.added) photos.push_back({photo.fileName, photo.bytes});
    return photos;
}

}  // namespace

ListingEntry::ListingEntry(FormState& form)
    : kind{form, "type"},
      title{form, "titre"},
      text{form, "contenu"},
      price{form, "prix"},
      discount{form, "promotion"},
      quantity{form, "quantite", 1},
      battery{form, "batterie"},
      brand{form, "marque_id"},
      photos{form, "medias"},
      lot{form},
      defects{form},
      sim{form, "type_sim"},
      lock{form, "icloud"},
      isNegotiable{form, "negociable"},
      isFlashSale{form, "vente_flash"},
      takesExchange{form, "echange_possible"},
      isDelivered{form, "livraison"} {}

// Texts go in as typed, neither trimmed nor parsed, so a half-written price comes back unchanged
// through fill(). The designated initialisers must keep the order in which ListingDraft declares
// its fields.
ListingDraft ListingEntry::draft() const {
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
    for (const FormText& defect : *defects.lines) draft.defauts += defect.text();
    return draft;
}

// Works on a copy, so the controls lose nothing. For a recherche titled "iPhone 12", the battery,
// defects, photos and lock are emptied, while the price, brand and quantity stay as typed.
ListingDraft ListingEntry::asked() const {
    ListingDraft asked = draft();
    // refusals() doesn't check the quantity of an arrivage, so what was left in that control must
    // not go out: "1" replaces it.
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
    quantity.setText(draft.quantite.isEmpty() ? "1" : draft.quantite);
    battery.setText(draft.batterie);
    brand.set(draft.marque);
    // add() appends to the photos already picked. Without this reset, filling the form twice would
    // double them.
    photos.set({});
    add(draft.photos);
    while (!lot.lines->empty()) lot.remove(0);
    for (const ListingLotLine& line : draft.lignes) lot.add(line);
    while (!defects.lines->empty()) defects.remove(0);
    // Defects beyond TypedDefects::most are dropped, the first ones being kept.
    for (const QString& defect : draft.defauts.mid(0, TypedDefects::most)) defects.add(defect);
    sim.set(draft.typeSim);
    lock.set(draft.icloud);
    isNegotiable.set(draft.negociable);
    isFlashSale.set(draft.venteFlash);
    takesExchange.set(draft.echangePossible);
    isDelivered.set(draft.livraison);
}

// Photos past the limit are left out without a message: with 8 picked and 5 more coming, the first
// 2 go in.
void ListingEntry::add(const std::vector<ListingPhoto>& more) const {
    PickedPhotos picked = *photos;
    for (const ListingPhoto& photo : more)
        if (picked.count() < mostListingPhotos) picked.added.push_back({.fileName = photo.nom, .bytes = photo.bytes});
    photos.set(std::move(picked));
}

// An arrivage is judged on its title and lot, a recherche on its title and quantity; any other
// kind goes through all the checks below.
std::vector<std::pair<FormField, QString>> ListingEntry::refusals() const {
    constexpr int longestDefect = 80;
    std::vector<std::pair<FormField, QString>> refusals{{title, whyNotTitle(title.trimmed())}};
    if (*kind == TypeAnnonce::arrivage) {
        const auto isNamed = [](const TypedLot::Line& line) { return !line.model.trimmed().isEmpty(); };
        const bool isEmpty = std::ranges::none_of(*lot.lines, isNamed);
        refusals.push_back({lot.lines, isEmpty ? "Listez au moins un téléphone de l’arrivage." : ""});
        return refusals;
    }
    // number() is empty when there is no number, and an empty optional compares as less than 0, so
    // a blank quantity is refused too.
    refusals.push_back({quantity, quantity.number() > 0 ? "" : "La quantité doit être d’au moins 1."});
    if (*kind == TypeAnnonce::recherche) return refusals;

    const auto percent = discount.number();
    // A brand is either a known one, with an id, or a name of its own; a name made of spaces
    // doesn't count.
    const bool isBranded = brand->id || !brand->nom.value_or(QString{}).trimmed().isEmpty();
    refusals.insert(
        refusals.end(),
        {{brand, isBranded ? "" : "Choisissez la marque : sans elle, votre annonce ne sort dans aucune catégorie."},
         {price, whyNotPrice(price.number())},
         {discount, percent && (*percent < 1 || *percent > 90) ? "La remise est un pourcentage, entre 1 et 90." : ""},
         {battery, whyNotBattery(battery.number())}});
    // The message goes to the line at fault, not to the whole list. Spaces at the ends aren't
    // counted: 80 characters pass, 81 don't.
    for (const FormText& defect : *defects.lines)
        if (defect.trimmed().size() > longestDefect)
            refusals.push_back({defect, "Un défaut se dit en quatre-vingts caractères au plus."});
    return refusals;
}

bool ListingEntry::asksForLock() const { return *kind == TypeAnnonce::vente && namesAppleDevice(title.text()); }

bool ListingEntry::hasDetails() const {
    return !text.trimmed().isEmpty() || *sim || *lock || !battery.trimmed().isEmpty() || !defects.texts().isEmpty() ||
           *isNegotiable || *isFlashSale || *takesExchange || *isDelivered;
}

// Reads the errors already set on the fields and works out none itself. Defects are asked for as a
// list and line by line, because refusals() ties its message to a single line.
bool ListingEntry::areDetailsRefused() const {
    const auto isRefused = [](const FormField& field) { return !field.error().isEmpty(); };
    return std::ranges::any_of(std::vector<FormField>{text, sim, lock, battery, defects.lines}, isRefused) ||
           std::ranges::any_of(*defects.lines, isRefused);
}
