#include "app/network/market/market_news.h"

#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/kit/badges.h"
#include "app/kit/buttons.h"
#include "app/kit/cards.h"
#include "app/kit/loading_effects.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "app/network/market/market_page.h"
#include "app/network/parts/listing_rows.h"
#include "app/network/services/market.h"
#include "app/openers/listings.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/motion.h"

namespace {

constexpr auto loadFailed = "Le renseignement de marché n’a pas pu être chargé.";

QString plural(qint64 count, const QString& word) {
    return formatCount(double(count)) + ' ' + word + (count > 1 ? "s" : "");
}

// One line of the news, however it is shown.
struct NewsLine {
    QString title, details = {};
    QString value = {}, unit = {};
    QColor color = {};  // the colour of the value, or of a dot before the title when there is none
    std::function<void()> onTap = {};
    QString spokenLabel = {};
};

struct Section {
    QString title, description, icon;
    std::vector<NewsLine> (*lines)(const Context& context, const MarcheModel& market);
};

std::function<void()> openerOf(const Context& context, qint64 listing) {
    return [context, listing] { start(openListing(context, listing)); };
}

std::vector<NewsLine> demands(const Context& context, const MarcheModel& market) {
    std::vector<NewsLine> lines;
    for (const DemandeMarche& each : market.demandesDuMarche) {
        QString details = formatCount(double(each.recherches7Jours)) + " sur 7 jours";
        if (each.sansResultat > 0) details += QString{" · %1 sans résultat"}.arg(each.sansResultat);
        const QString today = QString::number(each.recherchesAujourdhui);
        lines.push_back({.title = each.modele,
                         .details = details,
                         .value = today,
                         .unit = "aujourd’hui",
                         .color = themeOf(context).accent,
                         .onTap = searchOf(context, each.modele),
                         .spokenLabel = each.modele + " : " + today + " recherches aujourd’hui. Chercher ce modèle."});
    }
    return lines;
}

QString rangeText(const PrixMarche& price) {
    const QString highest = formatMoneyCompact(double(price.prixMax));
    if (price.prixMin == price.prixMax) return highest;
    QString lowest = formatMoneyCompact(double(price.prixMin));
    lowest.chop(2);  // the sign of the franc stands only after the highest price
    return lowest + "–" + highest;
}

std::vector<NewsLine> prices(const Context& context, const MarcheModel& market) {
    std::vector<NewsLine> lines;
    for (const PrixMarche& each : market.prixDuMarche)
        lines.push_back({.title = each.modele,
                         .details = plural(each.annonces, "annonce") + " · " + plural(each.boutiques, "boutique"),
                         .value = rangeText(each),
                         .unit = each.prixMoyen < 1 ? QString{} : "moy. " + formatMoneyCompact(double(each.prixMoyen)),
                         .onTap = searchOf(context, each.modele),
                         .spokenLabel = each.modele + " : de " + formatMoney(double(each.prixMin)) + " à " +
                                        formatMoney(double(each.prixMax)) + ", " + plural(each.boutiques, "boutique") +
                                        ". Chercher ce modèle."});
    return lines;
}

std::vector<NewsLine> deals(const Context& context, const MarcheModel& market) {
    std::vector<NewsLine> lines;
    for (const OpportuniteMarche& each : market.opportunites) {
        const QString price = formatMoney(double(each.prix)), usual = formatMoney(double(each.prixMoyen));
        QStringList details{each.boutique.value_or(QString{}), "Prix moyen Tolvi " + usual};
        details.removeAll({});
        lines.push_back({.title = each.titre,
                         .details = details.join(" · "),
                         .value = price,
                         .unit = each.ecartPct ? QString{"%1 %"}.arg(each.ecartPct) : QString{},
                         .color = themeOf(context).accents.emerald,
                         .onTap = openerOf(context, each.publicationId),
                         .spokenLabel = each.titre + ", " + price + " contre " + usual + " en moyenne. Voir l’offre."});
    }
    return lines;
}

QColor colorOf(const QString& level, const Theme& theme) {
    if (level == u"rouge") return theme.destructive;
    return level.startsWith(u"vert") ? theme.accents.emerald : theme.accents.orange;
}

std::vector<NewsLine> alerts(const Context& context, const MarcheModel& market) {
    std::vector<NewsLine> lines;
    for (const AlerteMarche& each : market.alertes) {
        NewsLine line{.title = each.texte, .color = colorOf(each.niveau, themeOf(context))};
        if (each.publicationId)
            line.onTap = openerOf(context, *each.publicationId);
        else if (each.modele && !each.modele->isEmpty())
            line.onTap = searchOf(context, *each.modele);
        lines.push_back(line);
    }
    return lines;
}

const Section& sectionOf(SectionMarche section) {
    static const Section all[]{
        {"Ce que le réseau cherche", "Ce que le réseau cherche aujourd’hui, modèle par modèle.", "search", demands},
        {"Prix du marché", "La fourchette du réseau, à lire avant de fixer le vôtre.", "tag", prices},
        {"Bonnes affaires", "Les annonces sous le prix moyen du réseau.", "badge-percent", deals},
        {"Alertes", "Ce qui mérite votre attention aujourd’hui.", "bell-ring", alerts}};
    return all[int(section)];
}

View dotOf(const NewsLine& line) {
    return line.value.isEmpty() ? View{Box{.width = 8, .height = 8, .fill = line.color, .radius = 4}} : View{};
}

struct NewsRow {
    NewsLine line;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle small{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1, .equalFigures = true};
        const auto below = [&small](const QString& text) { return text.isEmpty() ? View{} : View{Text{text, small}}; };
        const QColor ink = line.color.isValid() ? readableOn(theme.card, line.color) : theme.foreground;
        const View value =
            Column{.across = Across::End,
                   .children = {Text{line.value, {.weight = 700, .color = ink, .maxLines = 1, .equalFigures = true}},
                                below(line.unit)}};
        const View texts = Column{.children = {Text{line.title, {.weight = 500, .maxLines = 2}}, below(line.details)}};
        const View row =
            Box{.padding = {gap16, 10},
                .child = Row{.gap = gap12,
                             .children = {dotOf(line), Expanded{texts}, line.value.isEmpty() ? View{} : value,
                                          line.onTap ? Icon{"chevron-right", 16, theme.mutedText} : View{}}}};
        if (!line.onTap) return row;
        return Tap{.onTap = line.onTap,
                   .spokenLabel = line.spokenLabel,
                   .hidesChildText = !line.spokenLabel.isEmpty(),
                   .radius = context.find<RowPlace>().radius,
                   .child = row};
    }
};

// A page with all lines of one section.
struct SectionPage {
    SectionMarche section;
    View build(Context& context) const {
        const Section& shown = sectionOf(section);
        const auto& market = context.watch(marketProvider);
        View body;
        if (!market.hasData()) {
            body = whileLoading(loadStateOf(market, loadFailed),
                                [context] { context.providers().invalidate(marketProvider); });
        } else {
            TileGroup rows;
            for (const NewsLine& line : shown.lines(context, *market)) rows.tiles.push_back(NewsRow{line});
            body = rows.tiles.empty()
                       ? View{MessageState{.icon = shown.icon,
                                           .title = "Rien à signaler",
                                           .message = "Le réseau n’a rien remonté pour cette section aujourd’hui."}}
                       : View{PageBody{rows}};
        }
        return TitledSection{.title = shown.title, .subtitle = shown.description, .body = body};
    }
};

Task<void> openSection(Context from, SectionMarche section) { co_await pushPage(from, SectionPage{section}); }

// A button that unfolds what is below it, and folds it again.
AppButton toggle(const QString& label, const QString& icon, bool isOpen, std::function<void()> onTap) {
    return {.label = label,
            .look = isOpen ? ButtonLook::Primary : ButtonLook::Outline,
            .icon = icon,
            .trailingIcon = isOpen ? "chevron-up" : "chevron-down",
            .onTap = std::move(onTap)};
}

View pill(const NewsLine& line, const Theme& theme) {
    const TextStyle value{.weight = 600, .maxLines = 1, .equalFigures = true};
    return ItemPill{
        .texts = {dotOf(line), Shrinking{Text{line.title, {.weight = 500, .maxLines = 1}}},
                  line.value.isEmpty() ? View{} : Text{line.value, value},
                  line.unit.isEmpty() ? View{} : Text{line.unit, {.color = theme.mutedText, .maxLines = 1}}},
        .onTap = line.onTap};
}

struct OpenNews {
    QString description;
    std::vector<NewsLine> lines;
    View link = {};
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        Wrap pills{.gap = 6, .rowGap = 6};
        for (const NewsLine& line : lines) pills.children.push_back(pill(line, theme));
        return BorderedCard{.padding = {gap16, gap12},
                            .child = Column{.gap = 10,
                                            .across = Across::Stretch,
                                            .children = {Text{description, {.color = theme.mutedText}}, pills, link}}};
    }
};

View togglesAbove(std::vector<View> toggles, View open) {
    return Column{
        .across = Across::Stretch,
        .children = {Wrap{.gap = gap8, .rowGap = gap8, .children = std::move(toggles)},
                     Growing{.child = open ? View{Box{.padding = {0, gap12, 0, 0}, .child = open}} : View{}}}};
}

}  // namespace

class MarketNews::State final : public ViewState<MarketNews> {
    View build(Context& context) override {
        const auto& market = context.watch(marketProvider);
        if (!market.hasData()) {
            if (market.isLoading) return CardSkeleton{.height = 64};
            return SectionFailure{failureMessage(market.failure, loadFailed),
                                  [context] { context.providers().invalidate(marketProvider); }};
        }
        std::vector<View> toggles;
        View open;
        for (const SectionMarche section : membersOf<SectionMarche>()) {
            const Section& told = sectionOf(section);
            const std::vector<NewsLine> lines = told.lines(context, *market);
            if (lines.empty() || !mayRead(section, context.watch(sessionProvider).session)) continue;
            const bool isOpen = open_ == section;
            toggles.push_back(toggle(told.title, told.icon, isOpen, [this, section, isOpen] {
                open_ = isOpen ? std::nullopt : std::optional{section};
                rebuild();
            }));
            if (isOpen) open = OpenNews{told.description, lines, linkTo(section)};
        }
        return toggles.empty() ? View{} : togglesAbove(std::move(toggles), open);
    }

    View linkTo(SectionMarche section) {
        return Row{
            .along = Along::End,
            .children = {AppButton{.label = "Tout voir",
                                   .look = ButtonLook::Ghost,
                                   .size = ButtonSize::Small,
                                   .trailingIcon = "chevron-right",
                                   .spokenLabel = "Tout voir : " + sectionOf(section).title,
                                   .onTap = [from = context(), section] { ::start(openSection(from, section)); }}}};
    }

    std::optional<SectionMarche> open_;
};
OpenedPart MarketNews::open() { return openState<MarketNews>(); }

class MarketTrends::State final : public ViewState<MarketTrends> {
    enum class Open { Nothing, Sold, Wanted };

    View build(Context& context) override {
        const auto& trends = context.watch(trendsProvider);
        if (!trends.hasData()) return {};
        std::vector<NewsLine> sold, wanted;
        for (const ModelePlusVendu& each : trends->plusVendus)
            sold.push_back({.title = each.nom,
                            .value = formatMoney(double(each.prixMoyen)),
                            .unit = formatCount(double(each.unites)) + " vendus",
                            .onTap = searchOf(context, each.nom)});
        for (const ModelePlusRecherche& each : trends->plusRecherches)
            wanted.push_back({.title = each.modele,
                              .unit = formatCount(double(each.recherches)) + " recherches",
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
        return togglesAbove(std::move(toggles), open);
    }

    View button(const QString& label, const QString& icon, Open which) {
        return toggle(label, icon, open_ == which, [this, which] {
            open_ = open_ == which ? Open::Nothing : which;
            rebuild();
        });
    }

    Open open_ = Open::Nothing;
};
OpenedPart MarketTrends::open() { return openState<MarketTrends>(); }
