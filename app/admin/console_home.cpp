/*
 * Builds the administrators' dashboard: the platform's figures, a way to write to all sellers, and
 * links to the other screens. Only the figures depend on loaded data. While they load or after
 * they fail, a skeleton or an error takes their place, and the message card and the links are
 * there all the same.
 */
#include "app/admin/console_parts.h"
#include "app/admin/pages.h"
#include "app/admin/services/platform_figures.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"

namespace {

// The caption follows French, where zero takes the singular: 0 gives "+0 nouveau", 1 gives "+1
// nouveau" and 2 gives "+2 nouveaux".
View accounts(const Context& context, const PlatformFigures& now) {
    return fourFigures(context,
                       {{.label = "Comptes",
                         .value = formatCount(now.comptes),
                         .caption = QString{now.nouveaux < 2 ? "+%1 nouveau" : "+%1 nouveaux"}.arg(now.nouveaux),
                         .tone = FigureTone::Accent},
                        {.label = "Actifs 7 j", .value = formatCount(now.actifs7j)},
                        {.label = "Actifs sur 30 jours", .value = formatCount(now.actifs30j)},
                        {.label = "Comptes suspendus", .value = formatCount(now.suspendus)}});
}

// One line of a card. The label is expanded over the free width and kept to one line, which pushes
// the values to the right edge, one under the other.
struct FigureLine {
    QString label, value;

    View build(Context& context) const {
        return Row{.gap = gap8,
                   .children = {Expanded{Text{label, {.color = themeOf(context).mutedText, .maxLines = 1}}},
                                Text{value, {.weight = 600, .maxLines = 1, .equalFigures = true}}}};
    }
};

View figuresCard(const QString& title, const QString& subtitle, std::vector<View> lines) {
    return BorderedCard{
        .title = title, .subtitle = subtitle, .child = Column{.gap = gap8, .children = std::move(lines)}};
}

View activity(const PlatformFigures& now) {
    return figuresCard(
        "Activité des revendeurs", "30 derniers jours, toutes boutiques.",
        {FigureLine{"Ventes", formatCount(now.ventes)}, FigureLine{"Montant vendu", formatMoney(now.montantVentes)},
         FigureLine{"Factures", formatCount(now.factures)},
         FigureLine{"Appareils en stock", formatCount(now.appareils)}});
}

// The two totals come first, then a line for each platform in the order received. Without
// platforms the card keeps its two fixed lines.
View downloads(const PlatformFigures& now) {
    std::vector<View> lines{FigureLine{"Depuis le début", formatCount(now.telechargements)},
                            FigureLine{"30 derniers jours", formatCount(now.telechargementsPeriode)}};
    for (const PlatformDownloads& platform : now.parPlateforme)
        lines.push_back(FigureLine{platform.plateforme, formatCount(platform.nombre)});
    return figuresCard("Téléchargements", {}, lines);
}

// Goes through loading, failure and data in that order. *now is read only after the first two have
// returned, so a new use of the figures belongs below both checks.
View figures(Context& context) {
    const auto& now = context.watch(platformFiguresProvider);
    const LoadState state = loadStateOf(now, "Les chiffres de Tolvi n’ont pas pu être chargés.");
    // The skeleton is taller in a narrow window because the content is too: fourFigures, for one,
    // makes two rows of tiles there instead of one. If the layout below changes, these heights
    // need another look.
    const double height = isWideLayout(context) ? 296 : 590;
    if (state.isLoading) return CardSkeleton{height};
    if (!state.error.isEmpty())
        return BorderedCard{.child = loadFailure(state.error, loadingAgain(context, platformFiguresProvider))};
    return Column{
        .gap = gap16,
        .children = {accounts(context, *now),
                     ResponsiveColumns{.haveEqualHeights = true, .children = {activity(*now), downloads(*now)}}}};
}

// The handler holds a copy of the context, and start() runs the task because a tap handler can't
// await it.
View message(const Context& context) {
    return BorderedCard{.title = "Écrire aux vendeurs",
                        .subtitle = "Un message dans leur « Support Tolvi », avec une notification.",
                        .trailing = AppButton{.label = "Nouveau message", .icon = "send", .onTap = [context] {
                                                  start(writeToAllSellers(context));
                                              }}};
}

// The links open in two ways: sellers and invoice templates start a task that pushes a page, while
// the others go to a location through wayTo. std::function lets link() take either kind of
// handler.
View links(const Context& context) {
    const auto link = [](const char* icon, const char* title, const char* subtitle, std::function<void()> open) {
        return ActionTile{.icon = icon, .title = title, .subtitle = subtitle, .hasChevron = true, .onTap = open};
    };
    const auto to = [context](const char* location) { return wayTo(context, location); };
    return TileGroup{
        .tiles = {link("store", "Vendeurs", "CA, ventes, stock, dernière utilisation",
                       [context] { start(openSellers(context)); }),
                  link("users", "Comptes", "Fiche, gestes du support", to("/admin/comptes")),
                  link("receipt-text", "Modèles de facture", "Les carnets refaits et leur boutique",
                       [context] { start(openInvoiceTemplates(context)); }),
                  link("chart-column", "Utilisation", "Ce que les revendeurs ouvrent", to("/admin/usage")),
                  link("lightbulb", "Le saviez-vous ?", "Les fiches du tableau de bord", to("/admin/astuces"))}};
}

}  // namespace

class ConsoleHome::State final : public ViewState<ConsoleHome> {
    // figures() is called with this view's own context, so what it watches counts for this build:
    // new figures rebuild the dashboard.
    View build(Context& context) override {
        return Column{.gap = gap24,
                      .children = {PageSection{{.title = "Tolvi, 30 derniers jours"}, figures(context)},
                                   message(context), PageSection{{.title = "Tout voir"}, links(context)}}};
    }
};
OpenedPart ConsoleHome::open() { return openState<ConsoleHome>(); }
