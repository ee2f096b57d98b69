/*
 * Shows the market news from marketProvider in two forms: pills that unfold below toggle buttons,
 * and a full page for each section. pillsOf and listOf turn the same MarcheModel into the short
 * and the long form, and for both an empty result of pillsOf is the sign that a section has
 * nothing to tell. MarketNews keeps at most one section open, with a link that pushes its page.
 * MarketTrends uses the same pills and toggles for what trendsProvider brings.
 */
#include "app/core/openers.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/network/market/market_parts.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/market.h"

namespace {

constexpr auto loadFailed = "Le renseignement de marché n’a pas pu être chargé.";

// Captures copies of the context and the id, since the tap may come after a reload has replaced
// the model that the id was read from.
std::function<void()> openerOf(const Context& context, qint64 listing) {
    return [context, listing] { start(openListing(context, listing)); };
}

// --- in short, below the toggle that opens them

struct NewsPill {
    QString title, value = {}, unit = {};
    QColor dot = {};
    std::function<void()> onTap = {};
    // A default QColor is invalid, which stands here for no dot. An empty value or unit gives an
    // empty view as well, so a pill may have a title alone.
    View build(Context& context) const {
        const View mark = dot.isValid() ? View{Box{.width = 8, .height = 8, .fill = dot, .radius = 4}} : View{};
        const auto text = [](const QString& text, const TextStyle& style) {
            return text.isEmpty() ? View{} : View{Text{text, style}};
        };
        return ItemPill{.texts = {mark, Shrinking{Text{title, {.weight = 500, .maxLines = 1}}},
                                  text(value, {.weight = 600, .maxLines = 1, .equalFigures = true}),
                                  text(unit, {.color = themeOf(context).mutedText, .maxLines = 1})},
                        .onTap = onTap};
    }
};
using Pills = std::vector<NewsPill>;

// Equal ends give a single price. Otherwise the lower one loses its last two characters, the space
// and the sign: 90 000 F and 120 000 F would become 90 000–120 000 F. This relies on
// formatMoneyCompact ending in exactly two such characters; a longer suffix would leave a rest of
// itself in the middle.
QString rangeText(const PrixMarche& price) {
    const QString highest = formatMoneyCompact(double(price.prixMax));
    if (price.prixMin == price.prixMax) return highest;
    QString lowest = formatMoneyCompact(double(price.prixMin));
    lowest.chop(2);  // the sign of the franc stands only after the highest price
    return lowest + "–" + highest;
}

// A level that is neither rouge nor begins with vert, an unknown one included, falls to orange, so
// an alert always has a color.
QColor colorOf(const AlerteMarche& alert, const Theme& theme) {
    if (alert.niveau == u"rouge") return theme.destructive;
    return alert.niveau.startsWith(u"vert") ? theme.accents.emerald : theme.accents.orange;
}
QColor colorInShort(const AlerteMarche& alert, const Theme& theme) {
    if (alert.niveau == u"rouge") return theme.destructive;
    return alert.niveau == u"verte" ? theme.accents.emerald : theme.accents.amber;
}

// Gives one pill for each entry of the section, in the order of the model. Callers take an empty
// result to mean an empty section, so filtering entries here could hide a section for which listOf
// still has lines.
Pills pillsOf(SectionMarche section, const Context& context, const MarcheModel& market) {
    Pills pills;
    switch (section) {
        case SectionMarche::demandes:
            for (const DemandeMarche& each : market.demandesDuMarche)
                pills.push_back({.title = each.modele,
                                 .unit = formatCountOf(each.recherchesAujourdhui, "recherche"),
                                 .onTap = searchOf(context, each.modele)});
            break;
        case SectionMarche::prix:
            for (const PrixMarche& each : market.prixDuMarche)
                pills.push_back(
                    {.title = each.modele, .value = rangeText(each), .onTap = searchOf(context, each.modele)});
            break;
        case SectionMarche::opportunites:
            for (const OpportuniteMarche& each : market.opportunites)
                pills.push_back({.title = each.titre,
                                 .value = formatMoneyCompact(double(each.prix)) +
                                          (each.ecartPct ? QString{" (%1 %)"}.arg(each.ecartPct) : QString{}),
                                 .onTap = openerOf(context, each.publicationId)});
            break;
        case SectionMarche::alertes:
            for (const AlerteMarche& each : market.alertes)
                pills.push_back({.title = each.texte,
                                 .dot = colorInShort(each, themeOf(context)),
                                 .onTap = each.modele          ? searchOf(context, *each.modele)
                                          : each.publicationId ? openerOf(context, *each.publicationId)
                                                               : std::function<void()>{}});
    }
    return pills;
}

// --- in full, on a page of their own

struct NewsRow {
    QString title, details = {};
    QString value = {}, unit = {};
    QColor valueColor = {}, dot = {};
    std::function<void()> onTap = {};
    QString spokenLabel = {};

    // Demands and prices fill value and unit. Alerts have no value, and then the whole figure
    // column is left out, unit included.
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle small{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1, .equalFigures = true};
        const auto below = [&small](const QString& text) { return text.isEmpty() ? View{} : View{Text{text, small}}; };
        const TextStyle strong{.weight = 700,
                               .color = valueColor.isValid() ? readableOn(theme.card, valueColor) : theme.foreground,
                               .maxLines = 1,
                               .equalFigures = true};
        const View mark = dot.isValid() ? View{Box{.width = 8, .height = 8, .fill = dot, .radius = 4}} : View{};
        const View texts = Column{.children = {Text{title, {.weight = 500, .maxLines = 2}}, below(details)}};
        const View figure = Column{.across = Across::End, .children = {Text{value, strong}, below(unit)}};
        const View row = Box{.padding = {gap16, 10},
                             .child = Row{.gap = gap12,
                                          .children = {mark, Expanded{texts}, value.isEmpty() ? View{} : figure,
                                                       onTap ? Icon{"chevron-right", 16, theme.mutedText} : View{}}}};
        // Without a target the row stays bare, with neither chevron nor Tap. With one, the texts
        // are hidden from speech only if there is a label to replace them; alerts set none, and
        // hiding theirs would leave nothing to read out.
        if (!onTap) return row;
        return Tap{.onTap = onTap,
                   .spokenLabel = spokenLabel,
                   .hidesChildText = !spokenLabel.isEmpty(),
                   .radius = context.find<RowLayout>().radius,
                   .child = row};
    }
};

// A listing below the usual price.
struct DealCard {
    OpportuniteMarche deal;
    // The texts inside are hidden from speech, so the label has to carry the card by itself:
    // title, asked price, usual price and action. A text added to the card is not heard unless it
    // is added to the label too.
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QString asked = formatMoney(double(deal.prix)), usual = formatMoney(double(deal.prixMoyen));
        const QColor emerald = readableOn(theme.card, theme.accents.emerald),
                     link = readableOn(theme.card, theme.accent);
        const TextStyle small{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1};
        const auto price = [&](const char* label, const QString& amount, const QColor& color) {
            const TextStyle style{.weight = 700, .color = color, .maxLines = 1, .equalFigures = true};
            return Expanded{Column{.children = {Text{label, small}, Text{amount, style}}}};
        };
        const View gap =
            deal.ecartPct ? View{AppBadge{QString{"%1 %"}.arg(deal.ecartPct), theme.accents.emerald}} : View{};
        const View details = Row{.gap = gap4,
                                 .children = {Text{"Voir l’offre", {.weight = 500, .color = link, .maxLines = 1}},
                                              Icon{"chevron-right", 16, link}}};
        // An absent shop and one with an empty name become one case, and neither leaves a blank
        // line under the title.
        const QString shop = deal.boutique.value_or(QString{});
        return BorderedCard{
            .onTap = openerOf(context, deal.publicationId),
            .spokenLabel = deal.titre + ", " + asked + " contre " + usual + " en moyenne. Voir l’offre.",
            .hidesChildText = true,
            .child = Column{
                .gap = gap12,
                .children = {
                    Column{
                        .children = {Row{.gap = gap12,
                                         .children = {Expanded{Text{deal.titre, {.weight = 600, .maxLines = 2}}}, gap}},
                                     shop.isEmpty() ? View{} : Text{shop, small}}},
                    Row{.gap = gap12,
                        .children = {price("Prix demandé", asked, emerald),
                                     price("Prix moyen Tolvi", usual, theme.foreground), details}}}}};
    }
};

// With 42 searches in seven days, sansResultat at 3 and 5 searches today, the details read 42 sur
// 7 jours · 3 sans résultat, and 5 is the figure at the end. With sansResultat at 0 the second
// half is dropped.
NewsRow rowOf(const Context& context, const DemandeMarche& demand) {
    QString details = formatCount(double(demand.recherches7Jours)) + " sur 7 jours";
    if (demand.sansResultat > 0) details += QString{" · %1 sans résultat"}.arg(demand.sansResultat);
    const QString today = QString::number(demand.recherchesAujourdhui);
    return {.title = demand.modele,
            .details = details,
            .value = today,
            .unit = "aujourd’hui",
            .valueColor = themeOf(context).accent,
            .onTap = searchOf(context, demand.modele),
            .spokenLabel = demand.modele + " : " + formatCountOf(demand.recherchesAujourdhui, "recherche") +
                           " aujourd’hui. Chercher ce modèle."};
}

// An average below 1 counts as none and leaves the unit empty. The spoken label names both ends of
// the range through formatMoney, even where rangeText has merged equal ones.
NewsRow rowOf(const Context& context, const PrixMarche& price) {
    const QString shops = formatCountOf(price.boutiques, "boutique");
    return {.title = price.modele,
            .details = formatCountOf(price.annonces, "annonce") + " · " + shops,
            .value = rangeText(price),
            .unit = price.prixMoyen < 1 ? QString{} : "moy. " + formatMoneyCompact(double(price.prixMoyen)),
            .onTap = searchOf(context, price.modele),
            .spokenLabel = price.modele + " : de " + formatMoney(double(price.prixMin)) + " à " +
                           formatMoney(double(price.prixMax)) + ", " + shops + ". Chercher ce modèle."};
}

NewsRow rowOf(const Context& context, const AlerteMarche& alert) {
    // If an alert carries both a listing and a model, the listing wins. With neither, or with an
    // empty model name, onTap stays empty and NewsRow draws a line that can't be tapped.
    NewsRow row{.title = alert.texte, .dot = colorOf(alert, themeOf(context))};
    if (alert.publicationId)
        row.onTap = openerOf(context, *alert.publicationId);
    else if (alert.modele && !alert.modele->isEmpty())
        row.onTap = searchOf(context, *alert.modele);
    return row;
}

// The type of the entries picks the rowOf overload. One for a new type belongs above this
// template, since ordinary name lookup sees just what is declared before it.
template <class Each>
View rowsOf(const Context& context, const std::vector<Each>& all) {
    TileGroup rows;
    for (const Each& each : all) rows.tiles.push_back(rowOf(context, each));
    return rows;
}

// Deals are what remains after the three tests, and they get cards instead of rows. A section
// added to the enum would end up there as well, so it needs a test of its own.
View listOf(SectionMarche section, const Context& context, const MarcheModel& market) {
    if (section == SectionMarche::demandes) return rowsOf(context, market.demandesDuMarche);
    if (section == SectionMarche::prix) return rowsOf(context, market.prixDuMarche);
    if (section == SectionMarche::alertes) return rowsOf(context, market.alertes);
    Column cards{.gap = gap12};
    for (const OpportuniteMarche& deal : market.opportunites) cards.children.push_back(DealCard{deal});
    return cards;
}

// --- the sections

struct Section {
    const char *title, *description, *icon;
};
// The value of the enum is the index, so the table has to follow the order of SectionMarche from 0
// on and needs an entry for each value; a missing one would be read past the end. The table is
// static, so the returned reference stays valid.
const Section& sectionOf(SectionMarche section) {
    static constexpr Section all[]{
        {"Ce que le réseau cherche", "Ce que le réseau cherche aujourd’hui, modèle par modèle.", "search"},
        {"Prix du marché", "La fourchette du réseau, à lire avant de fixer le vôtre.", "tag"},
        {"Bonnes affaires", "Les annonces sous le prix moyen du réseau.", "badge-percent"},
        {"Alertes", "Ce qui mérite votre attention aujourd’hui.", "bell-ring"}};
    return all[int(section)];
}

// A page with all lines of one section.
struct SectionPage {
    SectionMarche section;
    // pillsOf is asked here for its emptiness alone. It adds one pill for each entry that listOf
    // draws, so a page that gets past this test has at least one line. Watching the provider keeps
    // an open page in step with a reload.
    View build(Context& context) const {
        const Section& shown = sectionOf(section);
        const auto& market = context.watch(marketProvider);
        View body;
        if (!market.hasData())
            body = whileLoading(context, loadFailed, marketProvider);
        else if (pillsOf(section, context, *market).empty())
            body = MessageState{.icon = shown.icon,
                                .title = "Rien à signaler",
                                .message = "Le réseau n’a rien remonté pour cette section aujourd’hui."};
        else
            body = PageBody{Column{.gap = gap16,
                                   .children = {Text{shown.description, {.color = themeOf(context).mutedText}},
                                                listOf(section, context, *market)}}};
        return TitledSection{.title = shown.title, .body = body};
    }
};

// The context is taken by value because this is a coroutine: of a reference it would keep just the
// reference, and the caller's context may be gone while pushPage is still awaited.
Task<void> openSection(Context from, SectionMarche section) { co_await pushPage(from, SectionPage{section}); }

// A button that unfolds what is below it, and folds it again.
AppButton toggle(const QString& label, const QString& icon, bool isOpen, std::function<void()> onTap) {
    return {.label = label,
            .look = isOpen ? ButtonLook::Primary : ButtonLook::Outline,
            .icon = icon,
            .trailingIcon = isOpen ? "chevron-up" : "chevron-down",
            .onTap = std::move(onTap)};
}

struct OpenNews {
    QString description;
    Pills pills;
    View link = {};
    View build(Context& context) const {
        const Text why{description, {.color = themeOf(context).mutedText}};
        const Wrap flow{.gap = 6, .rowGap = 6, .children = {pills.begin(), pills.end()}};
        return BorderedCard{.padding = {gap16, gap12}, .child = Column{.gap = 10, .children = {why, flow, link}}};
    }
};

// AnimatedHeight stays in place even when nothing is open, with an empty view inside, so it can
// follow the height both ways. The space above the open part lies inside it and folds away with
// the rest.
View togglesAbove(std::vector<View> toggles, View open) {
    return Column{
        .children = {Wrap{.gap = gap8, .rowGap = gap8, .children = std::move(toggles)},
                     AnimatedHeight{.child = open ? View{Box{.padding = {0, gap12, 0, 0}, .child = open}} : View{}}}};
}

}  // namespace

class MarketNews::State final : public ViewState<MarketNews> {
    View build(Context& context) override {
        const auto& market = context.watch(marketProvider);
        if (!market.hasData()) {
            if (market.isLoading) return CardSkeleton{.height = 64};
            return SectionFailure{failureMessage(market.failure, loadFailed), loadingAgain(context, marketProvider),
                                  "renseignement de marché"};
        }
        std::vector<View> toggles;
        View open;
        // A section that loses its pills or its permission at a reload disappears with its open
        // part. open_ still names it, though, so it comes back unfolded if it returns.
        for (const SectionMarche section : membersOf<SectionMarche>()) {
            const Section& told = sectionOf(section);
            const Pills pills = pillsOf(section, context, *market);
            if (pills.empty() || !mayRead(section, context.watch(sessionProvider).session)) continue;
            const bool isOpen = open_ == section;
            // isOpen is captured as of this build, and each tap rebuilds, so the next tap finds it
            // up to date. With prix open, a tap on alertes puts alertes into open_ and thereby
            // folds prix; a second tap on alertes clears it.
            toggles.push_back(toggle(told.title, told.icon, isOpen, [this, section, isOpen] {
                open_ = isOpen ? std::nullopt : std::optional{section};
                rebuild();
            }));
            if (isOpen) open = OpenNews{told.description, pills, linkTo(section)};
        }
        return toggles.empty() ? View{} : togglesAbove(std::move(toggles), open);
    }

    View linkTo(SectionMarche section) {
        const AppButton all{.label = "Tout voir",
                            .look = ButtonLook::Ghost,
                            .size = ButtonSize::Small,
                            .trailingIcon = "chevron-right",
                            .spokenLabel = QString{"Tout voir : "} + sectionOf(section).title,
                            .onTap = [from = context(), section] { ::start(openSection(from, section)); }};
        return Row{.along = Along::End, .children = {all}};
    }

    std::optional<SectionMarche> open_;
};
OpenedPart MarketNews::open() { return openState<MarketNews>(); }

class MarketTrends::State final : public ViewState<MarketTrends> {
    enum class Open { Nothing, Sold, Wanted };

    // Unlike in MarketNews, a failure shows nothing at all: the skeleton stands for loading alone,
    // and a load that ends without data leaves an empty view.
    View build(Context& context) override {
        const auto& trends = context.watch(trendsProvider);
        if (!trends.hasData()) return trends.isLoading ? togglesSkeleton(themeOf(context)) : View{};
        Pills sold, wanted;
        for (const ModelePlusVendu& each : trends->plusVendus)
            sold.push_back({.title = each.nom,
                            .value = formatMoney(double(each.prixMoyen)),
                            .unit = formatCountOf(each.unites, "vendu"),
                            .onTap = searchOf(context, each.nom)});
        for (const ModelePlusRecherche& each : trends->plusRecherches)
            wanted.push_back({.title = each.modele,
                              .unit = formatCountOf(each.recherches, "recherche"),
                              .onTap = searchOf(context, each.modele)});
        std::vector<View> toggles;
        if (!sold.empty()) toggles.push_back(button("Lan mo guena dokh ?", "trending-up", Open::Sold));
        if (!wanted.empty()) toggles.push_back(button("Ce que le réseau cherche", "search", Open::Wanted));
        if (toggles.empty()) return {};
        View open;
        if (open_ == Open::Sold)
            open = OpenNews{"Ce qui se vend le mieux en ce moment — à acheter pour revendre.", sold};
        if (open_ == Open::Wanted)
            open = OpenNews{"Les modèles réclamés par le réseau. Si vous en avez un, c’est le moment de le publier.",
                            wanted};
        return below(togglesAbove(std::move(toggles), open));
    }

    // wideFeed sets no gap between its tiles and the trends. The space is added here, so it goes
    // away too when there are no trends to show.
    static View below(const View& toggles) { return Box{.padding = {0, gap24, 0, 0}, .child = toggles}; }

    // Two blocks of the height of a control hold the place of the two buttons, so that what stands
    // below moves less when the trends arrive.
    static View togglesSkeleton(const Theme& theme) {
        const auto skeleton = [&](double width) {
            return PulsingPlaceholder{.width = width, .height = theme.controlHeight};
        };
        return below(Row{.gap = gap8, .children = {skeleton(210), skeleton(232)}});
    }

    // The handler compares open_ at the tap itself: with Sold open, a tap on Sold gives Nothing,
    // while a tap on Wanted replaces it, so the two lists are never open together.
    View button(const QString& label, const QString& icon, Open which) {
        return toggle(label, icon, open_ == which, [this, which] {
            open_ = open_ == which ? Open::Nothing : which;
            rebuild();
        });
    }

    Open open_ = Open::Nothing;
};
OpenedPart MarketTrends::open() { return openState<MarketTrends>(); }
