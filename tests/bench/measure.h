#pragma once

#include "engine/views/stage.h"

// Prints one line for each figure. The program fails when any was over its limit.
void report(const char* name, double value, double limit, const char* unit = "ms");
bool isAnyOverLimit();

double median(std::vector<double> values);

// How long an action takes until it is painted.
double timeToShow(
    Stage& stage, const std::function<void(int round)>& action, const std::function<void()>& prepare = [] {});
void typeInto(QWidget& field, int round);  // a figure, and away with it

void measureCounter();
void measureStatistics();
void measureStock();
void measureDashboard();
void measureNetwork();
void measureLine();
