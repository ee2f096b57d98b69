/*
 * Lets the user correct a listing that already exists. The form is filled from the copy at hand,
 * if there is one, and again from a fresh load unless something was typed meanwhile. The listing
 * last filled in is the baseline: comparing it with what is typed tells whether there are changes,
 * and it goes along with the new values when saving. Photos stand apart from this: removing one
 * takes effect at the service straight away, without waiting for the form to be saved.
 */
#include <set>

#include "app/kit/field_pair.h"
#include "app/kit/form_sheet.h"
#include "app/kit/photo_picker.h"
#include "app/kit/screen.h"
#include "app/network/listings/pages.h"
#include "app/network/parts/emojis.h"
#include "app/network/parts/listing_form.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/listings.h"
#include "app/network/services/own_listings.h"

namespace {

QString discountHelp(std::optional<qint64> price, std::optional<qint64> discount) {
    // Without a price of at least 1 there is nothing to reduce, so even a discount out of range
    // gets the general help. Past this line, no result from reducedPrice is shown as a percentage
    // out of range.
    if (price.value_or(0) < 1 || !discount) return "Facultatif. Vide pour retirer la remise.";
    const auto reduced = reducedPrice(price, discount);
    if (!reduced) return "Entre 1 et 90 %.";
    return "Affiché " + formatMoney(double(*reduced)) + " au lieu de " + formatMoney(double(*price)) + ".";
}

struct ListingEditScreen {
    qint64 id = 0;
    class State;
};

class ListingEditScreen::State final : public ViewState<ListingEditScreen> {
    void opened() override {
        form_.onEntry([this] { rebuild(); });
        const auto* listing = providers().peek(listingProvider, view().id);
        // A copy already loaded fills the form at once, so the user needn't wait for the service.
        if (listing && listing->hasData()) fill(**listing);
        reload();
    }

    void reload() {
        // The copy at hand is given up before the load is asked for, as the load is meant to bring
        // the newest state. This is also what the retry on the loading page runs.
        providers().invalidate(listingProvider, view().id);
        start(beginFromNewest());
    }

    // Another device may have changed the listing, or sold some of it.
    Task<void> beginFromNewest() {
        try {
            const PublicationModel newest = co_await providers().load(listingProvider, view().id);
            // The wait may have outlasted the page, a save may be under way, or the user may have
            // typed: in these cases the newest copy is dropped, so it can't overwrite their words.
            // With no listing filled in yet hasChanges is false, and the first one to arrive gets
            // in.
            if (isShown() && !form_.isSaving() && !hasChanges()) fill(newest);
        } catch (const ApiException&) {  // when the page has nothing to show, it tells the failure itself
        }
    }

    void fill(const PublicationModel& listing) {
        // Set before the fields and the rebuild, since it is what hasChanges compares with and
        // what build needs to show the form.
        listing_ = listing;
        const ListingEdit known = editOf(listing);
        title_.setText(known.title);
        text_.setText(known.text);
        town_.setText(known.town);
        price_.setNumber(known.price);
        discount_.setNumber(known.discount);
        quantity_.setNumber(known.quantity);
        battery_.setNumber(known.battery);
        isNegotiable_.set(known.isNegotiable);
        isFlashSale_.set(known.isFlashSale);
        rebuild();
    }

    // Needs a listing, so it may be called only after the first fill. The same holds for typed,
    // which asks it.
    bool isWantedAd() const { return isWanted(*listing_); }
    // The test of listing_ has to come first, as typed reads through it.
    bool hasChanges() const { return listing_ && typed() != editOf(*listing_); }

    ListingEdit typed() const {
        // A wanted ad has neither discount nor flash sale, so both are left out whatever their
        // fields hold.
        return {.title = title_.trimmed(),
                .text = text_.trimmed(),
                .town = town_.trimmed(),
                .price = price_.number(),
                .discount = isWantedAd() ? std::nullopt : discount_.number(),
                .battery = battery_.number(),
                .quantity = quantity_.number(),
                .isNegotiable = *isNegotiable_,
                .isFlashSale = !isWantedAd() && *isFlashSale_};
    }

    Task<void> save() {
        const ListingEdit edit = typed();
        const bool isOffer = listing_->type == u"vente";
        // An empty text means that the field is accepted. The price is checked for a listing of
        // type "vente" alone, the title and the battery whatever the type.
        if (!form_.accepts({{title_, whyNotTitle(edit.title)},
                            {price_, isOffer ? whyNotPrice(edit.price) : QString{}},
                            {battery_, whyNotBattery(edit.battery)}}))
            co_return;
        // The edit is captured by value, so what was checked is what is sent, even if the fields
        // change during the wait.
        const auto send = [this, edit] { return saveListing(providers(), *listing_, edit); };
        // A failed save leaves the page open with what was typed. After a successful one the page
        // may already be gone, and then there is nothing to close.
        if (!co_await form_.save(send) || !isShown()) co_return;
        showToast(context(), {"Annonce mise à jour."});
        popPage(context());
    }

    // --- photos

    // The photo disappears at once, and comes back when the service refuses to delete it.
    Task<void> remove(qint64 photo) {
        removed_.insert(photo);
        rebuild();
        try {
            co_await deletePhoto(providers(), *listing_, photo);
        } catch (const ApiException& failure) {
            // Taken back before asking whether the page is shown, so the set is right either way.
            // Only the rebuild and the message need the page.
            removed_.erase(photo);
            if (!isShown()) co_return;
            rebuild();
            showToast(context(), {.title = failure.message, .isFailure = true});
        }
    }

    View photos(const Theme& theme) {
        Wrap tiles{.gap = gap12, .rowGap = gap12};
        // Goes through the listing as it was filled in and skips the photos in removed_. The
        // photo's id is the tile's key, so a tile stays tied to its photo when one before it goes.
        for (const MediaModel& photo : photoRecordsOf(*listing_))
            if (!removed_.contains(photo.id))
                tiles.children.push_back(
                    keyed(quint64(photo.id), RemovablePhoto{.photo = serviceThumbnail(photo.url),
                                                            .label = "Retirer cette photo",
                                                            .onRemove = [this, photo] { start(remove(photo.id)); }}));
        // Without tiles the warning and the label go as well.
        if (tiles.children.empty()) return {};
        const Text warning{"Une photo retirée disparaît du réseau tout de suite : cela ne se rattrape pas.",
                           {.size = theme.text.small, .color = theme.mutedText}};
        const View all = Column{.gap = gap12, .children = {warning, tiles}};
        return FieldWithError{.label = "Photos", .field = all};
    }

    // --- the form

    View switches() {
        return BorderedCard{.padding = {gap16, gap4},
                            .child = Column{.children = {switchRow("Prix négociable", isNegotiable_),
                                                         switchRow("Vente flash", isFlashSale_)}}};
    }

    View build(Context& context) override {
        const char* pageTitle = "Modifier l’annonce";
        // Watched before the test below, so the page follows the load while it has no listing.
        // Once the form is filled it stays, even if a later load fails.
        const auto& loaded = context.watch(listingProvider, view().id);
        if (!listing_)
            return RecordPage{.title = pageTitle,
                              .sections = {whileLoading(loadStateOf(loaded, "Cette annonce n’a pas pu être chargée."),
                                                        [this] { reload(); })}};
        // The help is worked out again on each rebuild, and an entry in the form causes one, so it
        // follows the price and the discount as they are typed.
        const View price = priceField(price_, isWantedAd()),
                   discount = discountField(discount_, discountHelp(price_.number(), discount_.number()));
        const View quantity = LabelledTextField{.label = "Quantité",
                                                .control = quantity_,
                                                .help = "Zéro affiche « épuisé » sans retirer l’annonce.",
                                                .formatters = {keepDigits(), atMost(6)}};
        const View title =
            LabelledTextField{.label = "Titre", .control = title_, .hint = "iPhone 13 128 Go, très bon état"};
        const View text = LabelledTextField{.label = "Description",
                                            .control = text_,
                                            .hint = "Batterie 89%, aucune rayure, avec chargeur.",
                                            .lines = 3,
                                            .trailing = QuickEmojiButton{text_}};
        const View town = LabelledTextField{.label = "Ville", .control = town_, .hint = "Dakar"};
        return FormPage{.title = pageTitle,
                        .subtitle = listing_->titre + " · " + stateOf(*listing_),
                        .fields = {title, isWantedAd() ? price : FieldPair{price, discount},
                                   FieldPair{quantity, batteryField(battery_)}, text, town,
                                   isWantedAd() ? View{} : switches(), photos(themeOf(context))},
                        .form = form_,
                        .onSave = [this] { start(save()); },
                        .holdsEntry = hasChanges(),
                        .maxWidth = 672};
    }

    // Declared before the fields, which are built with it: members are set up in the order of
    // their declaration.
    FormState form_{[this] { rebuild(); }};
    const FormText title_{form_, "titre"}, text_{form_, "contenu"}, town_{form_, "ville"};
    const FormNumber price_{form_, "prix"}, discount_{form_, "promotion"}, quantity_{form_, "quantite"},
        battery_{form_, "batterie"};
    const FormChoice<bool> isNegotiable_{form_, "negociable"}, isFlashSale_{form_, "vente_flash"};
    std::optional<PublicationModel> listing_;
    // Ids of photos taken away here. They stay until the page closes, so a listing filled in later
    // that still names one doesn't show it again.
    std::set<qint64> removed_;
};

}  // namespace

Task<void> openListingEdit(Context from, qint64 listing) { co_await pushPage(from, ListingEditScreen{listing}); }
