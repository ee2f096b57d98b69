/*
 * Lets the user rate an order in a sheet of three steps: stars, reasons, comment. The steps edit
 * one copy of the review, review_, and rebuild after a change, so going back loses nothing. The
 * rating decides which tags are offered, and typed() makes the version that is sent from that
 * copy. The sheet is reached through reviewAction() on an order, or through openOrdersToReview(),
 * which lists the orders with one person; both end in openReview(). The star drawing is shared by
 * the input and by the read-only row.
 */
#include <QPainter>

#include "app/core/openers.h"
#include "app/kit/chips.h"
#include "app/kit/collapsible.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/network/orders/order_review.h"
#include "app/network/services/orders.h"
#include "engine/views/spoken.h"
#include "engine/views/tab_stops.h"

namespace {

// --- what can be said

using Tags = std::vector<std::pair<QString, QString>>;  // the first text is the service's code, the second is shown
// The order here is the order of the chips. The codes also decide what removeUnknown() keeps, so
// taking an entry out drops its code from an old review when that is next edited and sent.
const Tags problems{{"telephone_different", "Téléphone différent de l’annonce"},
                    {"etat_different", "État différent"},
                    {"imei_different", "IMEI différent"},
                    {"prix_modifie", "Prix modifié"},
                    {"ne_repond_plus", "Vendeur ne répond plus"},
                    {"annulee", "Transaction annulée"},
                    {"retard", "Retard"},
                    {"autre", "Autre"}};
const Tags praises{{"produit_conforme", "Produit conforme"},
                   {"bon_prix", "Bon prix"},
                   {"vendeur_serieux", "Vendeur sérieux"},
                   {"reponse_rapide", "Réponse rapide"},
                   {"transaction_rapide", "Transaction rapide"}};

// Pointers to members let a single loop in details() read and write these scores. Each is
// optional, so a score not given stays apart from a low one.
const std::pair<QString, std::optional<qint64> AvisCommande::*> criteria[]{
    {"Produit conforme", &AvisCommande::produitConforme},
    {"Communication", &AvisCommande::communication},
    {"Engagement", &AvisCommande::engagement},
    {"État du téléphone", &AvisCommande::etatTelephone},
    {"Prix", &AvisCommande::prix}};

// Tags that this version can't show aren't sent again.
void removeUnknown(QStringList& codes, const Tags& tags) {
    codes.removeIf(
        [&tags](const QString& code) { return std::ranges::find(tags, code, &Tags::value_type::first) == tags.end(); });
}

// This one limit chooses the tag table, the list of chosen codes, the question and what typed()
// clears. 1 and 2 are bad, 3 and above are not. 0 counts as bad too, but the first step can't be
// left with it.
bool isBad(qint64 rating) { return rating < 3; }

// The rating is the position in the list: 0 gives the invitation, 4 gives "Bien". A number outside
// the list falls back to the invitation.
QString captionOf(qint64 rating) {
    static const QStringList captions{"Touchez une étoile", "Très mauvais", "Mauvais", "Correct", "Bien", "Excellent"};
    return captions.value(int(rating), captions.front());
}

// --- stars

void paintStar(QPainter& painter, const QRectF& bounds, const QColor& colour, bool isFilled) {
    constexpr int points = 5;
    QPolygonF star;
    for (int i = 0; i < 2 * points; ++i) {
        // Ten corners lie 36 degrees apart, by turns far out and near the centre. Corner 0 has the
        // angle -90 degrees, which is straight up as y grows downwards in Qt. For a width of 36
        // the reaches are about 16.6 and 7.6. The division must be done in double, or the angle
        // would change at just every fifth corner.
        const double angle = M_PI * (i / double(points) - 0.5), reach = bounds.width() * (i % 2 ? 0.21 : 0.46);
        star << bounds.center() + QPointF{reach * std::cos(angle), reach * std::sin(angle)};
    }
    painter.setRenderHint(QPainter::Antialiasing);
    // The pen grows with the star: 3 wide at 36, about 1.3 at 16. Half of it, added to the outer
    // reach of 0.46, comes to about half the width, so the tips just about fill the bounds.
    painter.setPen(QPen{colour, bounds.width() / 12, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin});
    painter.setBrush(isFilled ? QBrush{colour} : QBrush{});
    painter.drawPolygon(star);
}

View star(bool isFilled, double size, const Theme& theme) {
    // Taken out of the theme first, so the painting lambda, which runs after this function has
    // returned, copies a colour and holds no reference to the theme.
    const QColor colour = isFilled ? theme.accents.amber : theme.mutedText;
    return Painted{
        .size = {size, size},
        .paint = [=](QPainter& painter, const QRectF& bounds) { paintStar(painter, bounds, colour, isFilled); },
        .inputs = {isFilled, colour}};
}

// Keeps no choice of its own. A tap reports the number to the owner, who stores it and builds
// again with the new rating.
struct StarsInput {
    QString label = {};  // names what is rated when there are several ratings
    qint64 rating = 0;
    double size = 36;
    std::function<void(qint64 rating)> onChanged;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        Row stars;
        for (qint64 i = 1; i <= 5; ++i) {
            const QString spoken = QString{i > 1 ? "%1 étoiles" : "%1 étoile"}.arg(i);
            // The callback is copied into the tap because this object may be gone by then. Stars
            // up to the rating are filled, but a single one is selected: with a rating of 3, stars
            // 1 to 3 are filled and a screen reader hears the third as the choice.
            const Tap choice{.onTap =
                                 [context, onChanged = onChanged, i] {
                                     noteEntry(context);
                                     onChanged(i);
                                 },
                             .spokenLabel = label.isEmpty() ? spoken : label + ", " + spoken,
                             .role = Role::Radio,
                             .isSelected = i == rating,
                             .radius = theme.controlRadius,
                             .child = Box{.padding = 6, .child = star(i <= rating, size, theme)}};
            stars.children.push_back(choice);
        }
        return TabGroup{.child = stars, .isChoice = true};
    }
};

View starsOf(qint64 rating, const Theme& theme) {
    Row stars{.gap = 2};
    for (qint64 i = 1; i <= 5; ++i) stars.children.push_back(star(i <= rating, 16, theme));
    // Read out as one text, such as "4 sur 5", instead of five separate stars.
    return Spoken{.label = QString{"%1 sur 5"}.arg(rating), .child = stars};
}

// --- one review, in three steps

struct ReviewSheet {
    CommandeModel order;
    class State;
};

class ReviewSheet::State : public ViewState<ReviewSheet> {
    // The order matters: the buttons add or subtract 1, and the progress text shows the value plus
    // 1.
    enum Step { Rating, Reasons, Comment };

    void opened() override {
        // An order already rated starts from its old review, others from an empty one. This is a
        // copy, so closing the sheet leaves the order as it was.
        review_ = view().order.monAvis.value_or(AvisCommande{});
        removeUnknown(review_.problemes, problems);
        removeUnknown(review_.pointsForts, praises);
        // The comment lives in the text field while the sheet is open. The one in review_ isn't
        // kept up to date, and typed() replaces it.
        comment_.setText(review_.commentaire.value_or(QString{}));
    }

    // Tags that don't fit the rating aren't sent, but they stay in the form in case the rating changes back.
    AvisCommande typed() const {
        // The clearing is done on this copy. With a rating of 2, praises picked earlier at 4 are
        // missing from what is sent but are still in review_.
        AvisCommande review = review_;
        (isBad(review.note) ? review.pointsForts : review.problemes).clear();
        review.commentaire = comment_.trimmed();
        return review;
    }

    // The range isn't checked, so callers must stay within 0 to 2. They do: the first step has no
    // "Retour", and the last one sends instead of going on.
    void goTo(int step) {
        step_ = Step(step);
        rebuild();
    }

    Task<void> send() {
        const bool isFirst = !view().order.monAvis;
        const auto save = [this, review = typed()] { return reviewOrder(providers(), view().order, review); };
        // When the save fails the sheet stays open with all that was entered. When the sheet has
        // gone meanwhile, there is nothing left to close.
        if (!co_await form_.save(save) || !isShown()) co_return;
        showToast(context(), {isFirst ? "Merci pour votre note." : "Note modifiée."});
        closeOverlay(context());
    }

    View build(Context& context) override {
        const bool isFirst = !view().order.monAvis;
        // Without a rating there is no action, neither for the button nor for the form's onSave,
        // which share it. The step is read at the moment of the tap.
        const std::function<void()> next =
            actionIf(review_.note > 0, [this] { step_ == Comment ? start(send()) : goTo(step_ + 1); });
        // Going back is blocked during a save, so the sheet stays on the step that is being sent.
        AppButton back{.label = "Retour", .look = ButtonLook::Outline, .onTap = actionIf(!form_.isSaving(), [this] {
                                                                           goTo(step_ - 1);
                                                                       })};
        AppButton forth{.label = form_.isSaving()   ? "Envoi…"
                                 : step_ == Comment ? "Envoyer"
                                                    : "Continuer",
                        .isBusy = form_.isSaving(),
                        .onTap = next};
        const Theme& theme = themeOf(context);
        const FormSheet step{.title = isFirst ? "Noter cette commande" : "Modifier ma note",
                             .subtitle = isFirst ? "Votre avis aide les confrères à choisir avec qui traiter."
                                                 : "Votre nouvelle note remplace la précédente.",
                             .fields = {Column{.gap = gap16, .children = {progress(theme), content(theme)}}},
                             .form = &form_,
                             .onSave = next,
                             .actions = step_ == Rating ? std::vector{forth} : std::vector{back, forth}};
        return keyed(step_ + 1, step);  // a second click is for none of the next one's buttons
    }

    View progress(const Theme& theme) const {
        const QString text = QString{"Étape %1 sur 3"}.arg(step_ + 1);
        return Row{.gap = gap8,
                   .children = {PageDots{.count = 3, .current = step_},
                                LiveRegion{Text{text, {.size = theme.text.small, .color = theme.mutedText}}}}};
    }

    View content(const Theme& theme) {
        switch (step_) {
            case Rating: return rating(theme);
            case Reasons: return reasons(theme);
            case Comment: break;
        }
        return comment(theme);
    }

    static View heading(const QString& text) { return Text{text, {.weight = 600}}; }

    View rating(const Theme& theme) {
        // A new rating touches neither list of tags. Moving from 4 to 2 just makes tags() and
        // chosen() point to the other pair.
        const View stars = StarsInput{.rating = review_.note, .onChanged = [this](qint64 rating) {
                                          review_.note = rating;
                                          rebuild();
                                      }};
        return Column{.gap = gap8,
                      .across = Across::Center,
                      .children = {Row{.children = {Expanded{heading("Votre note")}}}, stars,
                                   Text{captionOf(review_.note), {.color = theme.mutedText}}}};
    }

    const Tags& tags() const { return isBad(review_.note) ? problems : praises; }
    // Must make the same choice as tags(), or chips of one table would write into the list of the
    // other. It returns a reference, so a change to it goes straight into review_.
    QStringList& chosen() { return isBad(review_.note) ? review_.problemes : review_.pointsForts; }

    View reasons(const Theme& theme) {
        Wrap chips{.gap = gap8, .rowGap = gap8};
        for (const auto& [code, label] : tags())
            chips.children.push_back(ChoicePill{.label = label,
                                                .isChecked = chosen().contains(code),
                                                .look = ChipLook::OutlinedFilter,
                                                .onTap = [this, code = code] {
                                                    // Works as a switch: removeOne() returns false when
                                                    // the code wasn't there, and then it is added.
                                                    if (!chosen().removeOne(code)) chosen().push_back(code);
                                                    rebuild();
                                                }});
        const char* question = isBad(review_.note) ? "Quel était le problème ?" : "Ce qui vous a plu";
        // One score is enough to have the section open, so scores from an earlier review are
        // visible at once.
        const bool hasDetails =
            std::ranges::any_of(criteria, [this](const auto& each) { return (review_.*each.second).has_value(); });
        return Column{
            .gap = gap12,
            .children = {
                heading(question),
                Text{"Facultatif — cochez ce qui compte.", {.size = theme.text.small, .color = theme.mutedText}}, chips,
                DetailsSection{.closedLabel = "Détailler (facultatif)",
                               .openLabel = "Détailler (facultatif)",
                               .isOpen = hasDetails,
                               .child = details()}}};
    }

    View details() {
        Column rows{.gap = gap8};
        for (const auto& [label, score] : criteria) {
            // A score not given is shown as 0, with no star filled, but isn't stored as 0. A tap
            // stores 1 to 5 in the field that the pointer names, and the other criteria stay as
            // they are.
            const View stars = StarsInput{.label = label,
                                          .rating = (review_.*score).value_or(0),
                                          .size = 20,
                                          .onChanged = [this, score = score](qint64 rating) {
                                              review_.*score = rating;
                                              rebuild();
                                          }};
            rows.children.push_back(Row{.gap = gap8, .children = {Expanded{Text{label, {.maxLines = 1}}}, stars}});
        }
        return rows;
    }

    View comment(const Theme& theme) {
        Wrap reasons{.gap = gap4, .rowGap = gap4};
        // The badges follow the order in which the tags were picked, not that of the table, which
        // serves here to find the label of each code.
        for (const QString& code : chosen())
            for (const auto& [known, label] : tags())
                if (known == code)
                    reasons.children.push_back(AppBadge{.label = label, .variant = BadgeVariant::Contour});
        const View caption =
            Row{.gap = gap8, .children = {starsOf(review_.note, theme), heading(captionOf(review_.note))}};
        // Repeats the rating and its reasons, so they can be checked before sending. Without
        // reasons the card shows just the stars and their caption.
        const View summary = BorderedCard{
            .padding = gap12,
            .child = Column{.gap = gap8, .children = {caption, reasons.children.empty() ? View{} : reasons}}};
        const View field = LabelledTextField{.label = "Commentaire (facultatif)",
                                             .control = comment_,
                                             .hint = "Livraison rapide, appareil conforme",
                                             .takesFocus = true,
                                             .lines = 3};
        return Column{.gap = gap16, .children = {heading("Un mot ?"), summary, field}};
    }

    AvisCommande review_;
    Step step_ = Rating;
    // Must stay above comment_, which is built from it, as members are initialised in the order
    // they are declared.
    FormState form_{[this] { rebuild(); }};
    const FormText comment_{form_, "commentaire"};
};

// The sheet gets its own copy of the order, which lasts as long as the sheet does.
Task<void> openReview(Context from, CommandeModel order) {
    co_await showAdaptiveSheet<Nothing>(from, ReviewSheet{order}, {.dialogWidth = 440});
}

// --- the orders with somebody

struct OrdersToReview {
    qint64 person;
    QString name;

    View build(Context& context) const {
        return FormSheet{.title = "Donner un avis",
                         .subtitle =
                             "Un avis se donne sur une commande livrée : c’est ce qui garantit que chaque note "
                             "vient d’un vrai échange.",
                         .fields = {orders(context)}};
    }

    View orders(Context& context) const {
        const auto& known = context.watch(ordersToReviewProvider, person);
        // No data and an empty list are different answers: the first shows the loading view, and
        // the text about no delivered order waits until the list is really known to be empty.
        if (!known.hasData())
            return whileLoading(context, "Vos commandes n’ont pas pu être relues.", ordersToReviewProvider, person);
        if (known->empty())
            return MessageState{
                .icon = "star",
                .title = "Aucune commande livrée",
                .message = "Vous pourrez noter " + name + " dès qu’une commande entre vous aura été livrée."};
        TileGroup rows;
        for (const CommandeModel& order : *known) rows.tiles.push_back(row(context, order));
        return rows;
    }

    static View row(const Context& context, const CommandeModel& order) {
        const Theme& theme = themeOf(context);
        // Orders with and without a review both open the same sheet, which fills itself from
        // monAvis. The badge tells them apart, as "Ma note 4/5" or "À noter". The tap holds a copy
        // of the order, since the list may be loaded again before it comes.
        return RecordListRow{
            .title = "Commande " + order.numero,
            .subtitle = formatDateDayMonthYear(dateIn(order.dateCommande)),
            .amount = formatMoney(order.total),
            .badge = order.monAvis ? QString{"Ma note %1/5"}.arg(order.monAvis->note) : QString{"À noter"},
            .badgeColor = order.monAvis ? theme.mutedText : theme.accent,
            .onTap = [context, order] { start(openReview(context, order)); }};
    }
};

}  // namespace

// Once the order is rated the action stays, to change the review, but under another label and no
// longer as the main one.
Action reviewAction(const Context& page, const CommandeModel& order) {
    return {.label = order.monAvis ? "Ma note" : "Noter",
            .icon = "star",
            .onTap = [page, order] { start(openReview(page, order)); },
            .isMain = !order.monAvis};
}

// This sheet is a list with nothing to type, so there is no input to guard when it closes.
Task<void> openOrdersToReview(Context from, qint64 person, QString name) {
    co_await showAdaptiveSheet<Nothing>(from, OrdersToReview{person, name}, {.guardsInput = false});
}
