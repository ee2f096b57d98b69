/*
 * Reports what each model gained and lost over a chosen number of days. The chips set days_ and
 * rebuild; build turns days_ into a start date, which is the key of modelReportProvider, so
 * another choice asks for another report. What comes back is shown as a placeholder, a failure, an
 * empty message or the results, and that one view goes into the wide or the narrow layout.
 */
#include "app/shop/dashboard/pages.h"

#include "app/kit/chips.h"
#include "app/kit/figures.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/shop/services/statistics.h"

namespace {

QString soldText(const ModelResult& model) { return formatCount(model.vendus) + " vendu(s)"; }

struct BestModelCard {
    ModelResult model;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle small{.size = theme.text.small, .color = theme.mutedText};
        const TextStyle gained{.color = theme.accent, .maxLines = 2};
        const View texts =
            Column{.gap = 2,
                   .children = {Text{"Votre meilleur modèle", small},
                                Text{model.produit, {.size = theme.text.large, .weight = 700, .maxLines = 2}},
                                Text{soldText(model) + " · " + formatSignedMoney(double(model.net)), gained}}};
        return BorderedCard{
            .isHighlighted = true,
            .child = Row{.gap = gap16, .children = {Icon{"trophy", 24, theme.accent}, Expanded{texts}}}};
    }
};

struct ModelRow {
    ModelResult model;

    View build(Context& context) const {
        QStringList details{soldText(model), formatCount(model.enStock) + " en stock"};
        // Lost devices are mentioned only when there are some, while sold and in stock stay even
        // at 0.
        if (model.appareilsPerdus > 0) details << QString::number(model.appareilsPerdus) + " perdu(s)";
        // Used for the badge only if something was lost. The signs are written here, so gagne and
        // perdu are both taken as amounts without a sign.
        const QString parts = "+" + formatMoneyCompact(model.gagne) + " / −" + formatMoneyCompact(model.perdu);
        return RecordListRow{.title = model.produit,
                             .subtitle = details.join(" · "),
                             .amount = formatSignedMoney(double(model.net)),
                             .amountColor = model.net < 0 ? themeOf(context).destructive : QColor{},
                             .badge = model.perdu > 0 ? parts : QString{}};
    }
};

View resultsOf(const ModelReport& report) {
    // The loss turns to Alerte only above 0, so a report without losses stays neutral.
    const FigureTilesRow totals{
        {{.label = "Vendus", .value = formatCount(report.vendus)},
         {.label = "Gagné", .value = formatMoneyCompact(report.gagne), .tone = FigureTone::Accent},
         {.label = "Perdu",
          .value = formatMoneyCompact(report.perdu),
          .tone = report.perdu > 0 ? FigureTone::Alerte : FigureTone::Neutre}}};
    TileGroup models;
    // The rows keep the order of the report; nothing is sorted here.
    for (const ModelResult& model : report.modeles) models.tiles.push_back(ModelRow{model});
    // A report may have no best model, and an empty view then takes the place of the card.
    const View best = report.meilleur ? View{BestModelCard{*report.meilleur}} : View{};
    return PageBody{Column{.gap = gap12, .children = {totals, best, models}}};
}

// The shape of the figures, of the best model and of the others while they are loading.
View resultsToCome() {
    const Grid totals{.columns = 3, .gap = gap16, .children = std::vector<View>(3, CardSkeleton{69})};
    return PageBody{Column{.gap = gap12, .children = {totals, CardSkeleton{98}, ListSkeleton{}}}};
}

}  // namespace

class ModelReportScreen::State final : public ViewState<ModelReportScreen> {
    ChipRow periodChips(bool isWide) {
        ChipRow row{.isChoice = true};
        // The callback keeps its own copy of days, because the pill is tapped after the loop has
        // ended. days_ only ever takes one of these three values, so one pill is always selected.
        for (const auto& [label, days] : {std::pair{"30 jours", 30}, {"3 mois", 90}, {"Depuis le début", 0}})
            row.chips.push_back(ChoicePill{.label = label,
                                           .isSelected = days == days_,
                                           .look = isWide ? ChipLook::Filter : ChipLook::Pill,
                                           .onTap = [this, days = days] { days_ = days, rebuild(); }});
        return row;
    }

    View build(Context& context) override {
        const bool isWide = isWideLayout(context);
        // Today is one of the days, hence 1 - days_: 30 days up to 30 June start on 1 June. With 0
        // the date stays null, which stands for the whole time.
        const QDate since = days_ > 0 ? now().date().addDays(1 - days_) : QDate{};
        const auto& report = context.watch(modelReportProvider, since);
        View results;
        // The order of the tests matters. Data that is there is shown even during a load, and the
        // last two branches may dereference the report only because the first two have caught the
        // cases without data.
        if (!report.hasData() && report.isLoading)
            results = resultsToCome();
        else if (!report.hasData())
            results = whileLoading(context, "Le bilan n’a pas pu être chargé.", modelReportProvider, since);
        else if (report->modeles.empty())
            results = MessageState{.icon = "trophy",
                                   .title = "Rien à montrer",
                                   .message = "Vos ventes et votre stock apparaîtront ici, modèle par modèle."};
        else
            results = resultsOf(*report);
        const View chips = periodChips(isWide);
        const View narrow =
            Column{.children = {Box{.padding = {gap16, gap8, gap16, gap12}, .child = chips}, Expanded{results}}};
        return TitledSection{.title = "Bilan par modèle",
                             .subtitle = "Ce que chaque modèle vous a rapporté ou coûté.",
                             .actions = {chips},
                             .body = isWide ? results : narrow};
    }

    int days_ = 0;  // the days up to today; 0 for the whole time
};
OpenedPart ModelReportScreen::open() { return openState<ModelReportScreen>(); }
