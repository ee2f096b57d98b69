/*
 * Times actions on a stage and prints each figure beside its limit. timeToShow prepares outside
 * the clock, then times the action together with the frame and repaint that follow, and gives the
 * median of 15 rounds in milliseconds. report gathers every result in one flag, which
 * isAnyOverLimit reads.
 */
#include "tests/bench/measure.h"

#include <cstdio>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>

namespace {

bool isOverLimit = false;

}  // namespace

void report(const char* name, double value, double limit, const char* unit) {
    std::printf("%-52s %8.2f %-3s limit %8.2f%s\n", name, value, unit, limit, value > limit ? "  TOO MUCH" : "");
    isOverLimit |= value > limit;
}

bool isAnyOverLimit() { return isOverLimit; }

double median(std::vector<double> values) {
    // Orders its own copy only as far as the middle needs; 15 values give index 7, and there must
    // be at least one.
    std::ranges::nth_element(values, values.begin() + std::ssize(values) / 2);
    return values[values.size() / 2];
}

double timeToShow(Stage& stage, const std::function<void(int)>& action, const std::function<void()>& prepare) {
    std::vector<double> times;
    for (int i = 0; i < 15; ++i) {
        prepare();
        QElapsedTimer timer;
        timer.start();
        action(i);
        stage.frame();
        stage.repaint();
        times.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    return median(times);
}

void typeInto(QWidget& field, int round) {
    QKeyEvent key = round % 2 ? QKeyEvent{QEvent::KeyPress, Qt::Key_Backspace, {}}
                              : QKeyEvent{QEvent::KeyPress, Qt::Key_1, {}, "1"};
    QApplication::sendEvent(&field, &key);
}
