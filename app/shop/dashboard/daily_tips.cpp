/*
 * Picks up to three tips a day for the current user and shows them as pages to turn. The card
 * takes the tips loaded from /astuces, or the built-in ones when that failed or gave none, passes
 * them through tipsOfTheDay and stores the result in tips_. The pages, the dots and the callbacks
 * read tips_ and index_ afterwards, so build has to fill tips_ first. A TipPage draws one tip and
 * decides where its button leads.
 */
#include "app/shop/dashboard/daily_tips.h"

#include "app/core/loading.h"
#include "app/core/openers.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "engine/views/pager.h"
#include "engine/views/spoken.h"

Fields Tip::fields() const {
    return {"Tip",
            {{"titre", titre, jsonText},
             {"texte", texte, jsonText},
             {"chemin", chemin},
             {"action", action},
             {"acces", acces},
             {"patron_seul", patronSeul, isTrue}}};
}

const Loader<Tips> tipsProvider{[](Ref ref) { return loadHourly<Tips>(ref, "/astuces"); }};

const Tips& builtInTips() {
    // Built once at the first call and kept until the program ends, so the returned reference
    // stays valid. An entry gives titre, texte, chemin, action, acces and patronSeul in this
    // order; the last one leaves acces empty and sets patronSeul.
    static const Tips tips{
        {"Scannez, Tolvi reconnaît",
         "À l’entrée de stock, scannez la boîte : le modèle se remplit tout seul, vous ne choisissez que les Go.",
         "/stock", "Faire une entrée", "stock"},
        {"Un carton, un seul formulaire",
         "Touchez « Un autre » sous les numéros IMEI pour enchaîner les boîtes du même modèle, sans recompter la "
         "quantité.",
         "/stock", "Ouvrir le stock", "stock"},
        {"Les IMEI peuvent attendre",
         "Un arrivage de vingt téléphones un jour de marché ? « Compléter les IMEI plus tard » : vous les ajoutez "
         "depuis le détail du modèle.",
         "/stock", "Voir le stock", "stock"},
        {"Même modèle, prix différents",
         "Dix iPhone achetés hier et treize lundi restent deux lots : chacun garde son prix d’achat et sa date.",
         "/stock", "Voir le stock", "stock"},
        {"Vendez à partir de la boîte",
         "Dans une vente, scannez l’appareil : le modèle et le numéro sont posés, il ne reste que le prix.", "/ventes",
         "Nouvelle vente", "ventes"},
        {"Pris chez le voisin",
         "Le client veut un modèle que vous n’avez pas ? Prenez-le chez un confrère, et vendez-le comme « Pas dans mon "
         "stock » : votre marge est calculée sur le prix payé.",
         "/ventes", "Nouvelle vente", "ventes"},
        {"Un rappel sans gêne",
         "Ouvrez la dette d’un client et touchez « Rappel WhatsApp » : le message est prêt, avec ce qui reste à payer.",
         "/dettes", "Voir les dettes", "caisse"},
        {"Prévenu avant la rupture",
         "Donnez un seuil d’alerte à vos références : celles qui l’atteignent s’affichent sur ce tableau.", "/stock",
         "Voir le stock", "stock"},
        {"Un doute sur un téléphone ?",
         "Scannez son IMEI : Tolvi vous dit s’il est passé par votre boutique, et ce qu’il est devenu.", "/imei",
         "Vérifier un IMEI", "stock"},
        {"À chacun ses accès",
         "Un employé ne voit que ce que vous lui ouvrez. Cochez ses accès un par un dans Mon équipe.",
         "/equipe",
         "Voir l’équipe",
         {},
         true}};
    return tips;
}

// Without a session, only tips tied to no module remain. With one, patronSeul shuts out users who
// have an access list, and a tip with acces also needs that module to be open to the user.
static bool isFor(const std::optional<SessionModel>& session, const Tip& tip) {
    if (!session) return !tip.acces;
    return !(tip.patronSeul && session->hasAccessList()) && (!tip.acces || session->hasModuleAccess(*tip.acces));
}

// The result is a window of up to three places over the fitting tips, moved on by one each day.
// With ten fitting tips, day 9 gives places 9, 0 and 1, and day 10 gives 0, 1 and 2.
Tips tipsOfTheDay(const std::optional<SessionModel>& session, const QDate& today, const Tips& tips) {
    Tips fitting, chosen;
    // Filtering comes before counting, so the turn goes round only among the tips for this user,
    // in the order of the list.
    std::ranges::copy_if(tips, std::back_inserter(fitting), [&](const Tip& tip) { return isFor(session, tip); });
    // A date before the start gives a negative day and so a negative remainder. The index below
    // therefore adds count and takes the remainder again: day -1 with ten tips gives -1, then 9.
    const qint64 count = std::ssize(fitting), day = QDate{2026, 1, 1}.daysTo(today);
    // The bound keeps a tip from being chosen twice when fewer than three fit. With none, the body
    // is skipped, and with it a remainder by 0.
    for (qint64 i = 0; i < std::min<qint64>(count, 3); ++i)
        chosen.push_back(fitting[((day + i) % count + count) % count]);
    return chosen;
}

namespace {

// Goes by the page that the tip leads to. A tip without chemin, or with a path that the map
// doesn't hold, gets the lightbulb.
QString iconOf(const Tip& tip) {
    static const std::map<QString, QString> icons{
        {"/stock", "boxes"},   {"/ventes", "shopping-bag"}, {"/factures", "receipt-text"}, {"/dettes", "hand-coins"},
        {"/clients", "users"}, {"/equipe", "users-round"},  {"/imei", "scan-barcode"},     {"/commandes", "truck"}};
    const auto known = icons.find(tip.chemin.value_or(""));
    return known == icons.end() ? "lightbulb" : known->second;
}

// index must not be negative, since it becomes unsigned before the remainder is taken. Place 3
// would start again at violet.
QColor colorOf(int index, const AccentPalette& accents) {
    const QColor colors[]{accents.violet, accents.sky, accents.emerald};
    return colors[index % std::size(colors)];
}

struct TipPage {
    Tip tip;
    int index = 0;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QColor color = colorOf(index, theme.accents);
        const View plate = Box{.width = 36,
                               .height = 36,
                               .fill = faded(color, 0.12),
                               .radius = theme.controlRadius,
                               .child = Aligned{.child = Icon{iconOf(tip), 18, color}}};
        const View heading =
            Row{.gap = gap12, .children = {plate, Expanded{Text{tip.titre, {.weight = 600, .maxLines = 2}}}}};
        const View text = Text{tip.texte, {.color = theme.mutedText, .maxLines = 6, .lineHeight = 1.4}};
        return Box{.padding = {gap16, 0},
                   .child = Column{.gap = gap8, .children = {heading, Expanded{text}, way(context)}}};
    }

    View way(const Context& context) const {
        // Both must be set for a button to appear. This check is also what lets promised
        // dereference chemin.
        if (!tip.chemin || !tip.action) return {};
        return Row{.along = Along::End,
                   .children = {AppButton{.label = *tip.action,
                                          .look = ButtonLook::Outline,
                                          .size = ButtonSize::Small,
                                          .trailingIcon = "arrow-right",
                                          .onTap = promised(context)}}};
    }

    // Some name what is done on the page, not the page.
    std::function<void()> promised(const Context& context) const {
        // The visible text of the button decides here: these two open their form directly, the
        // others go to chemin. If the wording changes in the tips, it has to change here too, or
        // the button merely opens the page.
        if (tip.action == u"Nouvelle vente") return [context] { start(openNewSale(context)); };
        if (tip.action == u"Faire une entrée") return [context] { start(openStockEntry(context)); };
        return wayTo(context, *tip.chemin);
    }
};

}  // namespace

// index_ is kept between builds so that the user stays on the same page, while tips_ is chosen
// afresh.
class DailyTipsCard::State final : public ViewState<DailyTipsCard> {
    View build(Context& context) override {
        constexpr double height = 176;
        const auto& loaded = context.watch(tipsProvider);
        // Only a load without any outcome gets the placeholder. A failed one goes on to the
        // built-in tips.
        if (!loaded.hasData() && !loaded.hasFailed()) return CardSkeleton{height + 56};
        const bool hasOwn = loaded.hasData() && !loaded->empty();
        // The list is picked before it is filtered. When the operators' list has tips but none for
        // this user, the card stays empty and the built-in ones are not tried.
        tips_ = tipsOfTheDay(context.watch(sessionProvider).session, view().day, hasOwn ? *loaded : builtInTips());
        // Has to come before the pager is made, since index() would be -1 without tips.
        if (tips_.empty()) return {};
        const Pager pages{.index = index(),
                          .count = count(),
                          .page = [this](int i) -> View {
                              return TipPage{tips_[i], i};
                          },
                          .onIndex = [this](int i) { turnTo(i); }};
        return BorderedCard{
            .padding = {0, gap8, 0, gap16},
            .child =
                Column{.gap = gap8, .children = {heading(themeOf(context)), Box{.height = height, .child = pages}}}};
    }

    View heading(const Theme& theme) {
        const PageDots dots{count(), index(), QString{"Fiche %1 sur %2"}.arg(index() + 1).arg(count())};
        const View next = IconOnlyButton{
            .icon = "chevron-right", .label = "Fiche suivante", .size = ButtonSize::Small, .onTap = [this] {
                // After the last tip comes the first again: with three tips, 2 leads to 0.
                turnTo((index() + 1) % count());
            }};
        return Box{.minHeight = 40,
                   .padding = {gap16, 0, gap8, 0},
                   .child = Row{.gap = gap8,
                                .children = {Icon{"lightbulb", 16, theme.mutedText},
                                             Expanded{Text{"Le saviez-vous ?", {.weight = 600, .maxLines = 1}}},
                                             count() > 1 ? View{dots} : View{}, count() > 1 ? next : View{}}}};
    }

    int count() const { return int(tips_.size()); }
    // A later build may find fewer tips than index_ was set for. With index_ at 2 and two tips
    // left, this gives 1.
    int index() const { return std::min(index_, count() - 1); }
    // index must lie within tips_, because the tip is read out from there. index_ is set before
    // the rebuild, which draws the pager and the dots from it.
    void turnTo(int index) {
        index_ = index;
        announce(context(), tips_[index].titre + ". " + tips_[index].texte);
        rebuild();
    }

    Tips tips_;
    int index_ = 0;
};

OpenedPart DailyTipsCard::open() { return openState<DailyTipsCard>(); }
