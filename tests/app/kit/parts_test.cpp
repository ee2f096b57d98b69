#include <gmock/gmock.h>

#include "app/kit/badges.h"
#include "app/kit/buttons.h"
#include "app/kit/cards.h"
#include "app/kit/chips.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/paging_footer.h"
#include "app/kit/tables.h"
#include "app/kit/tiles.h"
#include "app/kit/toggles.h"
#include "tests/app/kit/shown_view.h"

namespace {

const std::function<void()> nothing = [] {};
const QString longName = "Établissements Mamadou Lamine Diop et Frères, Marché Sandaga, Dakar Plateau";

}  // namespace

TEST(Parts, SayWhatTheyShow) {
    const RecordListRow sale{.title = "Awa Diop", .amount = "12 000 F", .isCancelled = true, .badge = "Payée"};
    RecordListRow openable = sale;
    openable.onTap = nothing;
    const std::pair<View, QStringList> cases[] = {
        {openable, {"Awa Diop, 12 000 F, annule, Payée"}},
        {TileGroup{.tiles = {sale, nullptr}}, {"Awa Diop, 12 000 F, annule, Payée"}},
        {CountBadge{0}, {}},
        {CountBadge{250}, {"250"}},
        {BadgeRow{{{"autre", "?"}, {"novice", "Novice"}, {"tres_actif", "Actif"}, {"valeur_sure", "Sûre"}}},
         {"Novice", "Actif"}},
        {PageDots{3, 1, "Photo 2 sur 3"}, {"Photo 2 sur 3"}},
        {SectionTitleRow{.title = "Achats", .onLink = nothing}, {"Achats", "Voir tout : Achats"}},
        {LabeledSwitchRow{"Vente flash", true, [](bool) {}}, {"Vente flash"}},
        {TotalActionBar{.amount = "5 F", .label = "Enregistrer"}, {"Enregistrer - 5 F"}},
        {PagerBar{}, {}},
        {LoadMoreFooter{.isLoading = true, .error = "Échec", .endText = "3 ventes"}, {}},
        {SimpleTable{{"Modèle"}, {1}, {}, "Aucune vente"}, {"Modèle", "Aucune vente"}},
    };
    for (const auto& [view, spoken] : cases) EXPECT_EQ(ShownView{view}.spoken(), spoken);
}

TEST(Parts, ActOnlyWhileTheyCan) {
    int taps = 0;
    const auto count = [&] { ++taps; };
    const std::tuple<View, QString, int> cases[] = {
        {AppButton{.label = "Payer", .onTap = count}, "Payer", 1},
        {AppButton{.label = "Payer"}, "Payer", 0},
        {AppButton{.label = "Payer", .isBusy = true, .onTap = count}, "Payer", 0},
        {BottomActionButton{.label = "Payer", .isBusy = true, .onTap = count}, "Un instant...", 0},
        {TotalActionBar{.amount = "5 F", .label = "Payer", .isBusy = true, .onTap = count}, "Payer - 5 F", 0},
        {PagerBar{.page = 1, .pageCount = 5, .onNext = count}, "Précédent", 0},
        {PagerBar{.page = 1, .pageCount = 5, .onNext = count}, "Suivant", 1},
        {RemovableChip{"Dakar", count}, "Retirer Dakar", 1},
        {CheckBox{false, "Garantie", [&](bool isChecked) { taps += isChecked; }}, "Garantie", 1},
        {pageLoadFailure({}, count), "Réessayer", 1},
    };
    for (const auto& [view, label, expected] : cases) {
        SCOPED_TRACE(label.toStdString());
        taps = 0;
        ShownView shown{view};
        ASSERT_TRUE(shown.button(label));
        shown.tap(label);
        EXPECT_EQ(taps, expected);
    }
}

TEST(Parts, ALongNameGivesWayToTheAmount) {
    const RecordListRow row{.title = longName, .amount = "1 250 000 F", .badge = "En retard", .onTap = nothing};
    for (const View& view : {View{row}, View{TileGroup{.tiles = {row}}}}) {
        const double usual = ShownView{view, {2000, 400}}.boundsOf("1 250 000 F").width();
        const ShownView narrow{view, {320, 400}};
        EXPECT_EQ(narrow.boundsOf("1 250 000 F").width(), usual);
        EXPECT_LE(narrow.boundsOf("1 250 000 F").right(), 320);
        EXPECT_LE(narrow.boundsOf(longName).right(), narrow.boundsOf("1 250 000 F").left());
    }
}

TEST(Tables, LineUpAmountsAndOpenTheRowTapped) {
    struct Sale {
        qint64 id;
        QString client, amount;
    };
    qint64 opened = 0;
    const DataTableView<Sale> table{
        .columns = {{.title = "Client", .text = [](const Sale& sale) { return sale.client; }},
                    {.title = "Total", .text = [](const Sale& sale) { return sale.amount; }, .isAmount = true}},
        .rows = {{1, "Awa", "5 F"}, {2, longName, "1 250 000 F"}},
        .onRowTap = [&](const Sale& sale) { opened = sale.id; }};
    ShownView shown{table};
    const double edge = shown.boundsOf("Total").right();
    EXPECT_EQ(shown.boundsOf("5 F").right(), edge);
    EXPECT_EQ(shown.boundsOf("1 250 000 F").right(), edge);
    shown.tap(longName);
    EXPECT_EQ(opened, 2);
}
