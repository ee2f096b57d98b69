/*
 * Composes an order as a basket of listings from one seller and sends it. Listings come from the
 * picker or from the one the form was opened with, and later changes go through add() and
 * changeQuantity(), which end in setRefusal() to show the result. A successful send() closes the
 * page with true, which openNewOrder() passes to its caller. If the answer holds changed lines
 * instead, they replace the basket and the user has to send again.
 */
#include "app/core/openers.h"
#include "app/kit/form_sheet.h"
#include "app/kit/option_picker.h"
#include "app/kit/photos.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/network/orders/pages.h"
#include "app/network/services/listings.h"
#include "app/network/services/orders.h"
#include "engine/views/spoken.h"

namespace {

using Line = NewOrder::Line;
using Listings = std::vector<PickerOption<PublicationModel>>;

// Offers that can't be ordered are left out. Each option carries its whole listing, since add()
// needs the seller and the available quantity. The parameters are copies because the search goes
// on after the caller has returned.
Task<Listings> searchListings(Providers providers, QString text) {
    Listings options;
    for (const PublicationModel& listing : co_await findOffers(providers, text))
        if (isOrderable(listing))
            options.push_back({listing, listing.titre, formatMoney(priceOf(listing)) + " · " + sellerOf(listing).name});
    co_return options;
}

// Serves twice: as the refusal when "plus" goes beyond the stock, and as the red text under a line
// that can't be had.
QString leftOf(const PublicationModel& listing) {
    if (!isOrderable(listing)) return "Cet appareil n’est plus disponible.";
    return "Il ne reste que " + formatCountOf(listing.quantiteDisponible, "pièce") + " de cet appareil.";
}

std::optional<qint64> sellerIdOf(const PublicationModel& listing) {
    return listing.auteur ? std::optional{listing.auteur->id} : std::nullopt;
}

}  // namespace

class OrderForm::State : public ViewState<OrderForm> {
    void opened() override {
        // A listing that can't be ordered leaves the basket empty, and the form then starts with
        // its invitation to choose one.
        if (view().listing && isOrderable(*view().listing)) lines_ = {{*view().listing}};
    }

    // --- the basket

    Task<void> choose() {
        // The search holds its own copy of the providers and not this, so it doesn't reach into
        // the form's state.
        const Picker<PublicationModel> picker{
            .title = "Choisir une annonce du réseau",
            .searchHint = "Modèle, boutique…",
            .search = [providers = providers()](QString text) { return searchListings(providers, text); }};
        const auto chosen = co_await pickOption(context(), picker);
        // Nothing is chosen when the picker is closed without a pick, and the form itself may be
        // gone by then.
        if (chosen && isShown()) add(chosen->value);
    }

    void add(const PublicationModel& listing) {
        const auto isSame = [&listing](const Line& line) { return line.listing.id == listing.id; };
        const auto known = std::ranges::find_if(lines_, isSame);
        // Choosing a listing again raises its quantity through changeQuantity(), so the stock
        // limit holds here too and the basket keeps one line for each listing.
        if (known != lines_.end()) return changeQuantity(known - lines_.begin(), +1);
        // Comparing with the first line is enough, because add() lets in no line of another
        // seller.
        const bool isSameSeller = lines_.empty() || sellerIdOf(lines_.front().listing) == sellerIdOf(listing);
        if (isSameSeller) lines_.push_back({listing});
        // Called in both cases: an empty text clears an earlier refusal, and the call also
        // rebuilds the form to show the new line.
        setRefusal(isSameSeller
                       ? ""
                       : "Une commande s’adresse à un seul vendeur. Envoyez celle-ci, puis composez la suivante.");
    }

    void changeQuantity(size_t index, int by) {
        Line& line = lines_[index];
        // The limit is for going up. A line that holds more than is left, as after a changed
        // answer, can still be lowered. With 3 available, a quantity of 3 refuses "plus" and stays
        // 3.
        if (by > 0 && line.quantity >= line.listing.quantiteDisponible) return setRefusal(leftOf(line.listing));
        line.quantity += by;
        // From 1, "minus" gives 0 and the line goes. After that the reference above no longer
        // stands for this line, so nothing below may use it.
        if (line.quantity < 1) lines_.erase(lines_.begin() + index);
        setRefusal({});
    }

    void setRefusal(const QString& refusal) {
        refusal_ = refusal;
        rebuild();
    }

    // --- sending

    NewOrder typed() const { return {lines_, message_.text(), form_.begun()}; }

    Task<void> send() {
        // build() shows refusal_ before the form's own error, so an old refusal would hide what
        // this attempt has to say.
        refusal_.clear();
        // typed() is called before the save begins, so what is sent is a copy that later changes
        // can't touch.
        const auto outcome = co_await form_.save([this, typed = typed()] { return placeOrder(providers(), typed); });
        if (!isShown()) co_return;
        // Two cases count as not sent: no outcome at all, and an outcome whose lines have changed.
        // The first leaves the basket as it was.
        if (!outcome || !outcome->changed.empty()) tellRefusal(context(), form_, "La commande n’a pas été envoyée.");
        if (!outcome) co_return;
        if (!outcome->changed.empty()) {
            // The new lines must be in place before the text is chosen, since it is read from
            // them: if all can still be had, it speaks of the price, and a single one that can't
            // is enough for the text about stock.
            lines_ = outcome->changed;
            co_return setRefusal(
                std::ranges::all_of(lines_, &Line::canBeHad)
                    ? "Le vendeur a changé son prix. Vérifiez le nouveau total, puis envoyez."
                    : "Le vendeur n’a plus tout ce que vous commandez. Corrigez le panier, puis envoyez.");
        }
        showToast(context(), {.title = "Commande envoyée au vendeur.", .description = outcome->arrived});
        popPage(context(), true);
    }

    // --- look

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        qint64 pieces = 0;
        // Pieces are counted, not lines: two of one listing and one of another make 3.
        for (const Line& line : lines_) pieces += line.quantity;
        const QString total = formatMoney(typed().total()), count = formatCountOf(pieces, "appareil");
        const QString error = refusal_.isEmpty() ? form_.error() : refusal_;
        // Without lines or during a save there is no action. The buttons at the top and in the
        // bottom bar share this function, so they agree on when sending is possible.
        const std::function<void()> send =
            actionIf(!lines_.empty() && !form_.isSaving(), [this] { start(this->send()); });
        const std::function<void()> leave = [context] { popOrGoDashboard(context); };
        const View fields =
            Column{.gap = gap24,
                   .children = {error.isEmpty() ? View{} : DestructiveAlert{error},
                                lines_.empty() ? nothingYet() : basket(theme), lines_.empty() ? View{} : message()}};
        const TitledSection page{
            .title = "Nouvelle commande",
            .onBack = leave,
            .actions = buildFormActions({.label = form_.isSaving() ? "Envoi…" : "Envoyer la commande",
                                         .total = lines_.empty() ? QString{} : joinKnown({count, total}),
                                         .isBusy = form_.isSaving(),
                                         .onCancel = leave,
                                         .onSave = send}),
            .body = PageBody{lockedWhile(form_.isSaving(), fields)},
            .bottom = TotalActionBar{.amount = total,
                                     .caption = lines_.empty() ? "Panier vide" : count,
                                     .label = "Envoyer la commande",
                                     .isBusy = form_.isSaving(),
                                     .onTap = send}};
        // The basket alone decides, because the message field isn't shown until there is a line.
        return UnsavedInputGuard{.child = page, .holds = !lines_.empty()};
    }

    View addButton(const QString& label, ButtonLook look) {
        return AppButton{.label = label, .look = look, .icon = "plus", .onTap = [this] { start(choose()); }};
    }

    View nothingYet() {
        return MessageState{.icon = "shopping-cart",
                            .title = "Aucun appareil",
                            .message = "Choisissez une annonce pour composer votre commande.",
                            .actions = {addButton("Ajouter un appareil", ButtonLook::Primary)}};
    }

    View basket(const Theme& theme) {
        Column shown{.gap = gap8};
        // Each row has the id of its listing as key, as its index shifts when a line above it is
        // removed.
        for (size_t i = 0; i < lines_.size(); ++i)
            shown.children.push_back(keyed(quint64(lines_[i].listing.id), row(i, theme)));
        shown.children.push_back(Row{.children = {addButton("Ajouter un autre appareil", ButtonLook::Outline)}});
        return shown;
    }

    View row(size_t index, const Theme& theme) {
        const Line& line = lines_[index];
        const TextStyle secondary{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1};
        const View total = Text{formatMoney(line.total()), {.weight = 700, .equalFigures = true}};
        // The total has a fixed width so that the rows line up. On touch screens it stands under
        // the texts instead, which leaves them more room.
        const View atEnd = Box{.width = 104, .child = Row{.along = Along::End, .children = {total}}};
        const View lack = Text{leftOf(line.listing), {.size = theme.text.small, .color = theme.destructive}};
        const View texts = Column{.children = {Text{line.listing.titre, {.weight = 500, .maxLines = 2}},
                                               Text{sellerOf(line.listing).name, secondary},
                                               line.canBeHad() ? View{} : lack, theme.isTouch ? total : View{}}};
        const View photo = NetworkPhoto{.path = coverOf(line.listing),
                                        .width = 62,
                                        .height = 62,
                                        .radius = theme.controlRadius,
                                        .emptyIcon = "smartphone"};
        return BorderedCard{
            .padding = gap12,
            .child = Row{.gap = gap12,
                         .children = {photo, Expanded{texts}, quantity(index), theme.isTouch ? View{} : atEnd}}};
    }

    View quantity(size_t index) {
        const qint64 now = lines_[index].quantity;
        // The index is captured for the tap. It stays right because a change to the basket
        // rebuilds the rows with new indexes.
        const auto step = [this, index](const char* icon, const char* label, int by) {
            return IconOnlyButton{.icon = icon,
                                  .label = label,
                                  .look = ButtonLook::Outline,
                                  .size = ButtonSize::Small,
                                  .onTap = [this, index, by] { changeQuantity(index, by); }};
        };
        const View count =
            Box{.width = 34,
                .child = Aligned{.y = 0, .child = Text{formatCount(now), {.weight = 600, .equalFigures = true}}}};
        // At a quantity of 1 the label says that the line will be removed, which is what
        // changeQuantity() then does.
        return Row{.children = {step("minus", now > 1 ? "Une de moins" : "Retirer du panier", -1), LiveRegion{count},
                                step("plus", "Une de plus", +1)}};
    }

    View message() {
        return LabelledTextField{.label = "Message au vendeur",
                                 .control = message_,
                                 .hint = "Délai souhaité, mode de livraison, remarques",
                                 .lines = 3};
    }

    std::vector<Line> lines_;
    QString refusal_;  // a refusal by the program itself
    // Must stay above message_, which is built from it: members are initialised in the order they
    // are declared.
    FormState form_{[this] { rebuild(); }};
    const FormText message_{form_, "notes"};
};

OpenedPart OrderForm::open() { return openState<OrderForm>(); }

constexpr auto formLocation = "/commandes/nouvelle";

// A page left without sending brings no value, which counts as false.
Task<bool> openNewOrder(Context from) { co_return (co_await pushLocation<bool>(from, formLocation)).value_or(false); }

// The listing is loaded again for its present price, since the page with it may have been opened yesterday.
Task<void> orderListing(Context from, PublicationModel listing) {
    // The stored record is dropped before the load, which could otherwise answer with the old
    // price.
    from.providers().invalidate(listingProvider, listing.id);
    const auto now = co_await awaitForTap(from, from.providers().load(listingProvider, listing.id));
    if (!now) co_return;
    // The fresh listing is passed on, not the parameter. std::any gives back just the exact type
    // put in, so whoever opens the form must ask for that type.
    if (isOrderable(*now))
        co_await pushLocation(from, formLocation, std::any{*now});
    else
        showToast(from, {.title = "Cette annonce n’est plus disponible.", .isFailure = true});
}
