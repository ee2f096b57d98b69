// Measures what users feel: how soon the program stands, and how quickly long lists answer. One line a figure, and
// exit code 1 when one is over its limit. Run it by ./bench, in a release build.

#include <malloc.h>

#include <cstdio>
#include <QAbstractButton>
#include <QApplication>
#include <QElapsedTimer>
#include <QLineEdit>

#include "app/shop/documents/invoice_pdf.h"
#include "engine/views/drag.h"
#include "engine/views/field.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"
#include "tests/bench/first_frame.h"
#include "tests/bench/measure.h"

namespace {

// Limits such as 35 ms below are set for this length; another count makes the figures
// incomparable.
constexpr int rowCount = 500;

// Four parts that show something: with 500 rows 2,000 in all.
struct DebtRow {
    int index;
    class State;
};
// Holds what must outlast a build of the row. A tap flips the flag and asks for a rebuild of this
// row alone, which is what the figure for one changed row relies on.
class DebtRow::State : public ViewState<DebtRow> {
public:
    View build(Context&) override {
        return Tap{.onTap = [this] { isSettled_ = !isSettled_, rebuild(); },
                   .tints = TapTints{QColor{0, 0, 0, 10}, {}},
                   .child = Box{.height = 44,
                                .padding = {12, 0},
                                .border = {QColor{"#dfdfdf"}, 1, Qt::BottomEdge},
                                .child = Row{.gap = 12,
                                             .children = {Expanded{Text{QString("Client numéro %1").arg(view().index),
                                                                        {.weight = 600, .maxLines = 1}}},
                                                          Text{isSettled_ ? "Soldée" : "En retard", {.size = 12}},
                                                          Text{QString("%1 000 F").arg(view().index * 7),
                                                               {.weight = 700, .equalFigures = true}}}}}};
    }

private:
    bool isSettled_ = false;
};

// Matches the digits anywhere in the number: from 0, "49" finds 49, 149, 249, 349, 449 and 490 to
// 499, fifteen rows. An empty search matches each number, so the whole 500 come back.
std::vector<int> rowsWith(const QString& search, int from = 0) {
    std::vector<int> found;
    for (int i = from; i < from + rowCount; ++i)
        if (QString::number(i).contains(search)) found.push_back(i);
    return found;
}

// As the program's lists are: rows in sight are built.
View list(const QString& search = {}) {
    // The row builder owns its copy of the matches, since rows are built later, when they come
    // into sight. The key is the client's number and not the position, so a row keeps its identity
    // while the search moves it up or down.
    return LazyColumn{.count = int(rowsWith(search).size()),
                      .row = [found = rowsWith(search)](int i) -> View { return keyed(found[i], DebtRow{found[i]}); }};
}

// Every row built, also those out of sight: what a screen can do at worst.
View wholeList(int from = 0) {
    // The start is shifted by callers to get other keys: 0 gives 0 to 499, 1000 gives 1000 to
    // 1499, and no row of the first can stand for one of the second.
    Column column{};
    for (const int i : rowsWith({}, from)) column.children.push_back(keyed(i, DebtRow{i}));
    return Scroll{.child = column};
}

// Views that depend on their neighbours: they lie above some, take their clicks for a drag, or give way to them.
View crowd(int count) {
    Column column;
    for (int i = 0; i < count; ++i)
        column.children.push_back(
            Shrinking{Drag{.child = Stack{{Tap{.onTap = [] {}, .child = Text{"Vendre"}}, Text{"Nouveau"}}}}});
    return Scroll{.child = column};
}

// Gives the median of nine rounds, so that one slow round does not set the figure.
double millisecondsToShow(Stage& stage, int crowdSize) {
    std::vector<double> times;
    for (int i = 0; i < 9; ++i) {
        // Taking the last crowd away and handling its events happens before the timer starts, so
        // that only the showing is counted.
        stage.show(nullptr), stage.frame();
        QApplication::processEvents();
        QElapsedTimer timer;
        timer.start();
        stage.show(crowd(crowdSize)), stage.frame();
        times.push_back(timer.nsecsElapsed() / 1e6);
        QApplication::processEvents();
    }
    return median(times);
}

class ListBench {
public:
    ListBench() {
        stage_.resize(1280, 800);
        stage_.show();
        QApplication::processEvents();  // nothing is painted before the window is there
    }

    void run() {
        // Empties the stage between rounds, so that each opening is built from nothing and not
        // compared with the list of the round before.
        const auto clear = [this] { stage_.show(nullptr), stage_.frame(); };
        report("500 rows built at once, 2,000 parts", time([this](int i) { stage_.show(wholeList(i * 1000)); }, clear),
               35);
        report("a list of 500 rows opens", time([this](int) { showSearch(); }, clear), 35);
        // Needs the list opened by the measure before, which is still on the stage; that is why no
        // clearing is handed to the measures from here on.
        QWidget& field = *stage_.findChild<QLineEdit*>();
        report("a keystroke in its search field", time([&field](int i) { typeInto(field, i); }), 8);
        // The 60 added makes round 0 move as well; a jump to 0 from the top would change nothing.
        report("a scroll step", time([this](int i) { scroll_.jumpTo(i * 60 + 60); }), 4);
        report("a change of the window's width", time([this](int i) { stage_.resize(1280 - i * 10, 800); }), 16);

        const int before = stage_.builds();
        // The fourth button lies in a row of the list. Its click marks the row, and the frame that
        // follows does the building, so the counter is read after it. A limit of 1 means that
        // neither the neighbours nor the list may be built along.
        stage_.findChildren<QAbstractButton*>().at(3)->click();
        stage_.frame();
        report("parts built for a change in one row", stage_.builds() - before, 1, "");
        // Work that grows evenly with the parts gives about 10 here, work that grows with their
        // square about 100. The limit of 20 lets the first pass and stops the second.
        report("ten times as many parts take longer by",
               millisecondsToShow(stage_, 3000) / millisecondsToShow(stage_, 300), 20, "x");
    }

private:
    void showSearch() {
        // Typing comes back here: the field reports a change, and the whole view is shown again
        // with the rows that match the new text. Text and scroll position live in the controls,
        // which are members, so they outlast each of these views.
        stage_.show(Column{.children = {Field{.control = search_, .onChanged = [this](auto&) { showSearch(); }},
                                        Expanded{Scroll{.control = scroll_, .child = list(search_.text())}}}});
    }

    double time(
        const std::function<void(int)>& action, const std::function<void()>& prepare = [] {}) {
        return timeToShow(stage_, action, prepare);
    }

    Stage stage_;
    const TextControl search_;
    const ScrollControl scroll_;
};

// Adds what is handed out from the heap to what is mapped directly for large blocks. Memory
// already freed but kept by the allocator is not in the first figure, so it does not look like a
// leak.
double megabytesInUse() { return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6; }

void measureMemory() {
    Stage stage;
    stage.resize(1280, 800);
    stage.show();
    const auto openAndClose = [&stage](int screens) {
        for (int i = 0; i < screens; ++i) {
            stage.show(wholeList(i));
            stage.frame();
            stage.show(nullptr);
            stage.frame();
            QApplication::processEvents();
        }
    };
    openAndClose(30);  // caches are full after that
    const double before = megabytesInUse();
    openAndClose(200);
    // Use may also fall below the start, which is taken as 0. With 200 screens, 2 MB allow about
    // 10 kB for each.
    report("memory after 200 screens, opened and closed", std::max(0.0, megabytesInUse() - before), 2, "MB");
}

void measureReceipt() {
    // The total agrees with the lines added below: 80 times 152,500 is 12,200,000.
    FactureModel receipt{.id = 1, .numero = "R-00042", .type = "recu", .total = 80 * 152'500};
    for (int i = 0; i < 80; ++i)
        receipt.articles.push_back({.id = i,
                                    .description = QString{"Téléphone %1, double SIM, 256 Go"}.arg(i),
                                    .imei = QString::number(356938035600000 + i),
                                    .prixUnitaire = 152'500,
                                    .total = 152'500});
    QElapsedTimer timer;
    timer.start();
    buildInvoicePdf(receipt, {});
    report("a receipt of 80 lines is drawn", timer.nsecsElapsed() / 1e6, 100, "ms");
}

// Against a window that does nothing, in turn, since machines differ.
void measureStart(const QString& program, const QString& emptyWindow) {
    std::vector<double> own, empty;
    for (int i = 0; i < 9; ++i) {
        // The two programs take turns, so that a machine growing slower or faster meanwhile weighs
        // on both medians alike.
        empty.push_back(millisecondsToFirstFrame(emptyWindow));
        own.push_back(millisecondsToFirstFrame(program));
    }
    std::printf("%-52s %8.2f ms\n", "an empty window stands after", median(empty));
    // The limit moves with the machine: if the empty window needs 200 ms, the program may take
    // 300.
    report("the program's window stands after", median(own), 1.5 * median(empty));
}

}  // namespace

int main(int count, char** arguments) {
    // The count includes the bench's own name, so this runs when both paths are given: the program
    // first, then the empty window.
    if (count == 3) measureStart(arguments[1], arguments[2]);
    QApplication application{count, arguments};
    ListBench{}.run();
    measureMemory();
    measureReceipt();
    measureCounter();
    measureStock();
    measureNetwork();
    measureStatistics();
    measureDashboard();
    measureLine();
    // Asked after the last measure, so that a figure over its limit does not keep the later ones
    // from being printed.
    return isAnyOverLimit() ? 1 : 0;
}
