/*
 * Checks the smaller views of the kit by what is said of them, where their texts lie and whether
 * they answer a tap. The helpers walk the spoken parts of the window: one joins all that is read
 * out into a line, another finds the rectangle of a text. Most tests go through a table of views
 * and give each a window of its own, so that nothing is left over from the case before. Where
 * widths matter, the window gets a fixed size.
 */
#include <gmock/gmock.h>

#include "app/kit/badges.h"
#include "app/kit/buttons.h"
#include "app/kit/cards.h"
#include "app/kit/chips.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/paging_footer.h"
#include "app/kit/summary_tiles.h"
#include "app/kit/tables.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "app/kit/toggles.h"
#include "engine/views/spoken.h"
#include "tests/support/test_app.h"

namespace {

const std::function<void()> nothing = [] {};
const QString longName = "Établissements Mamadou Lamine Diop et Frères, Marché Sandaga, Dakar Plateau";

// Visits a part before those within it, and looks further only into parts that have a widget;
// `said` owes its order to this.
template <class Visit>
void forEachSpoken(const Part& from, const Visit& visit) {
    for (const Part* part : spokenWithin(from)) {
        visit(*part);
        if (part->widget()) forEachSpoken(*part, visit);
    }
}

// The texts that a screen reader reads out, in order.
std::string said(TestApp& app) {
    QStringList texts;
    forEachSpoken(app.stage().root(), [&](const Part& part) {
        // Leaves out what an enclosing part has already said, but keeps a control even if it has
        // no text, so that one without a name shows up in the result.
        if (!isSaidAbove(part) && (isControl(part) || !part.spokenText().isEmpty())) texts << spokenName(part);
    });
    return texts.join(" | ").toStdString();
}

QRectF boundsOf(TestApp& app, const QString& text) {
    QRectF bounds;
    // Controls are passed over, so that the rectangle is that of the text and not of a button or
    // row around it. The last match wins, and a text that isn't there gives an empty rectangle.
    forEachSpoken(app.stage().root(), [&](const Part& part) {
        if (!isControl(part) && part.spokenText() == text) bounds = part.boundsInWindow();
    });
    return bounds;
}

}  // namespace

TEST(Parts, AnAlertComesIntoSight) {
    const ScrollControl scroll;
    TestApp app{nullptr};
    const auto show = [&](const View& alert) {
        // The box is far taller than the window, so the alert below it begins out of sight.
        app.show(Scroll{.control = scroll, .child = Column{.children = {Box{.height = 2000}, alert}}});
    };
    // Shown without the alert first, as it is its coming that has to scroll.
    show(nullptr);
    show(DestructiveAlert{"La connexion a coupé."});
    // Scrolling may take a while, hence the wait. An offset above 0 is asked for too, since before
    // the layout both ends could be 0 and equal.
    EXPECT_TRUE(app.waitUntil([&] { return scroll.offset() > 0 && scroll.offset() == scroll.end(); }));
}

TEST(Parts, SayWhatTheyShow) {
    const RecordListRow sale{.title = "Awa Diop", .amount = "12 000 F", .isCancelled = true, .badge = "Payée"};
    RecordListRow openable = sale;
    openable.onTap = nothing;
    // A row is read as one sentence whether or not it can be tapped. A count of 0 says nothing,
    // nor does a footer that is loading, even with an error and an end text at hand. Of the four
    // badges only two are said, and "autre" isn't among them. The dots count from 0, so index 1 is
    // photo 2.
    const std::pair<View, const char*> cases[] = {
        {openable, "Awa Diop, 12 000 F, annulé, Payée"},
        {sale, "Awa Diop, 12 000 F, annulé, Payée"},
        {TileGroup{.tiles = {sale, nullptr}}, "Awa Diop, 12 000 F, annulé, Payée"},
        {CountBadge{0}, ""},
        {CountBadge{250}, "250"},
        {BadgeRow{{{"autre", "?"}, {"novice", "Novice"}, {"tres_actif", "Actif"}, {"valeur_sure", "Sûre"}}},
         "Novice | Actif"},
        {PageDots{3, 1, "Photo 2 sur 3"}, "Photo 2 sur 3"},
        {SectionTitleRow{.title = "Achats", .onLink = nothing}, "Achats | Voir tout : Achats"},
        {LabeledSwitchRow{"Vente flash", true, [](bool) {}}, "Vente flash"},
        {TotalActionBar{.amount = "5 F", .label = "Enregistrer"}, "Enregistrer - 5 F"},
        {PagerBar{}, ""},
        {LoadMoreFooter{.isLoading = true, .error = "Échec", .endText = "3 ventes"}, ""},
        {SimpleTable{{"Modèle"}, {1}, {}, "Aucune vente"}, "Modèle | Aucune vente"},
    };
    for (const auto& [view, spoken] : cases) {
        TestApp app{view};
        EXPECT_EQ(said(app), spoken);
    }
}

TEST(Parts, TheShopIsWorthItsStockAndWhatItIsOwedLessWhatItOwes) {
    const Providers providers;
    {
        // The worth is 10 000 of stock + 5 000 owed to the shop - 20 000 that it owes = -5 000.
        TestApp app{SummaryTiles{{.nombreVentes = 1, .creances = 5'000, .dettes = 20'000, .valeurStock = 10'000}},
                    providers};
        for (const char* text : {"-5 000 F", "1 vente", "On vous doit 5 000 F · vous devez 20 000 F"})
            EXPECT_TRUE(app.shows(text)) << text;
    }
    // Comes after the inner block, at whose end the window that uses the providers is gone.
    providers.close();
}

TEST(Parts, ActOnlyWhileTheyCan) {
    int taps = 0;
    const auto count = [&] { ++taps; };
    // Being busy disables a button even though it has an onTap, and having none does the same. The
    // pager on its first page has only a way forward. The check box adds the state it hands over,
    // so it counts only if a tap on the empty box reports true.
    const std::tuple<View, QString, bool> cases[] = {
        {AppButton{.label = "Payer", .onTap = count}, "Payer", true},
        {AppButton{.label = "Payer"}, "Payer", false},
        {AppButton{.label = "Payer", .isBusy = true, .onTap = count}, "Payer", false},
        {BottomActionButton{.label = "Payer", .isBusy = true, .onTap = count}, "Un instant…", false},
        {TotalActionBar{.amount = "5 F", .label = "Payer", .isBusy = true, .onTap = count}, "Payer - 5 F", false},
        {PagerBar{.page = 1, .pageCount = 5, .onNext = count}, "Précédent", false},
        {PagerBar{.page = 1, .pageCount = 5, .onNext = count}, "Suivant", true},
        {RemovableChip{"Dakar", count}, "Retirer Dakar", true},
        {CheckBox{false, "Garantie", [&](bool isChecked) { taps += isChecked; }}, "Garantie", true},
        {pageLoadFailure({}, count), "Réessayer", true},
    };
    for (const auto& [view, label, isEnabled] : cases) {
        SCOPED_TRACE(label.toStdString());
        // The views share one counter, so it begins at 0 for each.
        taps = 0;
        TestApp app{view};
        EXPECT_EQ(app.isEnabled(label), isEnabled);
        if (isEnabled) app.tap(label);
        // The flag compares as 1 or 0: an enabled control has to act exactly once, not merely at
        // least once.
        EXPECT_EQ(taps, isEnabled);
    }
}

TEST(Parts, TheChosenChipIsInSightWhenItsRowOpens) {
    // 27 years are too many for 420 pixels, and 2020 is the 21st, so it is out of sight unless the
    // row scrolls to it.
    ChipRow row;
    for (int year = 2000; year <= 2026; ++year)
        row.chips.push_back(ChoicePill{.label = QString::number(year), .isSelected = year == 2020, .onTap = [] {}});
    TestApp app{withTheme(chooseTheme(false, false), row), {}, {420, 40}};
    const auto isInSight = [&](const char* label) {
        QStringList labels;
        // Probes the strip every 20 pixels at a height of 17 and collects the chips found there,
        // because a chip scrolled out of the window still belongs to the row. Where no widget lies
        // the point is skipped.
        for (int x = 0; x < 420; x += 20)
            if (const QWidget* widget = app.stage().childAt(x, 17))
                if (const Part* part = partShowing(*widget)) labels += part->spokenText();
        return labels.contains(label);
    };
    EXPECT_TRUE(app.shows("2020"));
    EXPECT_TRUE(isInSight("2020"));
    EXPECT_FALSE(isInSight("2000"));
    // The keyboard enters the row at the chosen chip, not at the first one.
    app.press("Tab");
    EXPECT_TRUE(app.focusIsOn("2020"));
}

TEST(Parts, ALongNameGivesWayToTheAmount) {
    const RecordListRow row{.title = longName, .amount = "1 250 000 F", .badge = "En retard", .onTap = nothing};
    for (const View& view : {View{row}, View{TileGroup{.tiles = {row}}}}) {
        TestApp app{view, {}, {2000, 400}};
        // The width that the amount takes with room to spare, against which the narrow window is
        // measured. It must be above 0, or an amount missing in both would pass as unchanged.
        const double usual = boundsOf(app, "1 250 000 F").width();
        ASSERT_GT(usual, 0);
        app.resize({320, 400});
        const QRectF amount = boundsOf(app, "1 250 000 F");
        EXPECT_EQ(amount.width(), usual);
        EXPECT_LE(amount.right(), 320);
        // The name has to end before the amount begins: it is the one to be shortened, while the
        // amount keeps its full width within the 320 pixels.
        EXPECT_LE(boundsOf(app, longName).right(), amount.left());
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
        .rows = std::make_shared<std::vector<Sale>>(std::vector<Sale>{{1, "Awa", "5 F"}, {2, longName, "1 250 000 F"}}),
        .onRowTap = [&](const Sale& sale) { opened = sale.id; }};
    TestApp app{table};
    // Both amounts end where their heading does, however different their lengths.
    const double edge = boundsOf(app, "Total").right();
    EXPECT_EQ(boundsOf(app, "5 F").right(), edge);
    EXPECT_EQ(boundsOf(app, "1 250 000 F").right(), edge);
    // A tap on the text of a cell counts for its row, and the callback gets the record itself,
    // here the one with id 2.
    app.tap(longName);
    EXPECT_EQ(opened, 2);
}

TEST(Tables, WithoutRoomForAllLeaveOutWhatMattersLeast) {
    struct Sale {
        QString client, phone;
        double total;
    };
    // The column with the lowest `givesWay` above 0 leaves first: at 500 pixels the margin (1) is
    // gone, at 300 the phone number (2) as well. The two without it stay even at 100, where there
    // is hardly room for them.
    const DataTableView<Sale> table{
        .columns = {{.title = "Téléphone", .text = [](const Sale& sale) { return sale.phone; }, .givesWay = 2},
                    {.title = "Client", .text = [](const Sale& sale) { return sale.client; }},
                    {.title = "Marge", .amount = [](const Sale& sale) { return sale.total / 10; }, .givesWay = 1},
                    {.title = "Total", .amount = std::mem_fn(&Sale::total)}},
        .rows = std::make_shared<std::vector<Sale>>(std::vector<Sale>{{longName, "77 123 45 67", 1'250'000}})};
    const std::pair<int, QStringList> cases[] = {{900, {"Téléphone", "Client", "Marge", "Total"}},
                                                 {500, {"Téléphone", "Client", "Total"}},
                                                 {300, {"Client", "Total"}},
                                                 {100, {"Client", "Total"}}};
    for (const auto& [width, titles] : cases) {
        TestApp app{table, {}, {width, 400}};
        EXPECT_EQ(app.texts().mid(0, titles.size()), titles);
        // One line of headings and one of cells make two texts a column, so a column left out must
        // lose its cell along with its title.
        EXPECT_EQ(app.texts().size(), 2 * titles.size());
    }
}

TEST(Parts, ATitledSectionIsAPageAScreenOrTheContentOfADialog) {
    const View section = TitledSection{.title = "Awa Diop",
                                       .actions = {AppButton{.label = "Modifier"}},
                                       .body = nullptr,
                                       .bottom = BottomActionButton{.label = "Enregistrer"}};
    // In a wide window the actions stand with the title and the bottom button isn't said, and a
    // dialog adds its close button. A narrow one begins with the way back and has the bottom
    // button, but not the action.
    const std::tuple<bool, View, const char*> cases[] = {
        {true, section, "Awa Diop | Modifier"},  // below which no other page lies
        {true, Provide<PageFrame>{{.isInDialog = true}, section}, "Awa Diop | Fermer | Modifier"},
        {false, section, "Retour | Awa Diop | Enregistrer"},
    };
    for (const auto& [isWide, view, spoken] : cases) {
        TestApp app{withTheme(chooseTheme(false, isWide), view)};
        EXPECT_EQ(said(app), spoken);
    }
}
