/*
 * Times a list of 500 rows and prints the median and the worst of nine rounds; no limit is
 * applied. Without arguments the list is given as Rows, with any argument all 500 rows are put in
 * a Column up front, so two runs compare both ways. The steps share one stage and run in order:
 * opening, changing, repeating and resizing the list, then typing above it and scrolling it. The
 * last two put up views of their own first.
 */
#include <cstdio>
#include <QApplication>
#include <QElapsedTimer>
#include <QFontDatabase>
#include <QKeyEvent>
#include <QLineEdit>

#include "engine/views/box.h"
#include "engine/views/field.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"
#include "engine/views/stage.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"

struct DebtRow {
    int index;
    View build(Context&) const {
        return Tap{
            .onTap = [] {},
            .hoverTint = QColor{0, 0, 0, 10},
            .child = Box{
                .height = 44,
                .padding = {12, 0},
                .border = {QColor{"#dfdfdf"}, 1, Qt::BottomEdge},
                .child = Row{
                    .gap = 12,
                    .children = {Expanded{Text{QString("Client numéro %1").arg(index), {.weight = 600, .maxLines = 1}}},
                                 Box{.padding = {8, 2},
                                     .fill = QColor{"#ffe0d8"},
                                     .radius = 8,
                                     .child = Text{"En retard", {.size = 12}}},
                                 Text{QString("%1 000 F").arg(index * 7), {.weight = 700, .equalFigures = true}}}}}};
    }
};

int main(int count, char** arguments) {
    QApplication application{count, arguments};
    QFontDatabase::addApplicationFont("assets/fonts/outfit/Outfit_400Regular.ttf");
    QFontDatabase::addApplicationFont("assets/fonts/outfit/Outfit_600SemiBold.ttf");
    QFontDatabase::addApplicationFont("assets/fonts/outfit/Outfit_700Bold.ttf");
    const bool lazy = count < 2;
    Stage stage;
    stage.resize(1280, 800);
    stage.show();
    QApplication::processEvents();  // nothing is painted before the window is there
    // from is added to each index, so another start gives every row new texts.
    const auto list = [&](int from) {
        View rows;
        if (lazy)
            rows = Rows{.count = 500, .row = [from](int i) -> View { return DebtRow{i + from}; }};
        else {
            Column column{.across = Across::Stretch};
            for (int i = 0; i < 500; ++i) column.children.push_back(DebtRow{i + from});
            rows = column;
        }
        return View{Provide<TextDefaults>{{.family = "Outfit"}, Scroll{.child = rows}}};
    };
    const auto time = [&](const char* name, auto action) {
        std::vector<double> times;
        for (int i = 0; i < 9; ++i) {
            QElapsedTimer timer;
            timer.start();
            action(i);
            stage.frame();
            stage.repaint();
            times.push_back(timer.nsecsElapsed() / 1e6);
        }
        // Once sorted, the nine times have their median at index 4 and the worst at the end.
        std::sort(times.begin(), times.end());
        std::printf("%-30s %7.2f ms (worst %.2f)\n", name, times[4], times.back());
    };
    // Clearing the stage first forces the rows to be made anew; taking down the old ones is part
    // of the figure.
    time("open 500 rows", [&](int i) {
        stage.show(nullptr);
        stage.frame();
        stage.show(list(i * 1000));
    });
    time("other rows", [&](int i) { stage.show(list(i)); });
    // The first round still changes the rows left by the step above; the other eight show equal
    // content.
    time("same rows", [&](int) { stage.show(list(0)); });
    time("width", [&](int i) { stage.resize(1280 - i * 10, 800); });

    const TextControl search;
    int typed = 0;
    // Holds itself by reference, since onChanged must call it again, and is a std::function
    // because a lambda can't name itself. Each call also raises typed, so a keystroke changes the
    // rows as well as the field.
    const std::function<void()> showSearch = [&] {
        stage.show(Column{.children = {Field{.control = search, .onChanged = [&](auto&) { showSearch(); }},
                                       Expanded{list(++typed)}}});
    };
    showSearch();
    stage.frame();
    auto* field = stage.findChild<QLineEdit*>();
    time("keystroke above 500 rows", [&](int) {
        QKeyEvent key{QEvent::KeyPress, Qt::Key_A, {}, "a"};
        QApplication::sendEvent(field, &key);
    });

    ScrollControl control;
    stage.show(Provide<TextDefaults>{
        {.family = "Outfit"},
        Scroll{.control = control, .child = Rows{.count = 500, .row = [](int i) -> View { return DebtRow{i}; }}}});
    stage.frame();
    // A step of 60 is more than a row's height of 44, so each one after the first brings another
    // row into sight.
    time("scroll step", [&](int i) { control.jumpTo(i * 60); });
    stage.grab().save("/tmp/bench.png");
}
