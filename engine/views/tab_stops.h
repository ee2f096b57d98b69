#pragma once

#include <vector>

class Part;
class QWidget;

// What the Tab key leads to within a part, in the order it is read.
std::vector<QWidget*> tabStopsWithin(const Part& part);
