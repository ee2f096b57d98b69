#pragma once

#include <functional>
#include <QStringList>

class QWidget;

// How the host starts the application library: it looks up `applicationEntryName` and calls it once.
struct ApplicationStart {
    QWidget* window = nullptr;             // hidden until the first frame stands
    QStringList arguments;                 // without the program's name
    std::function<void()> afterNextFrame;  // called once, when the first frame is ready to be shown
};

// Gives the view that fills the window, or null when the application could not start.
using ApplicationEntry = QWidget* (*)(const ApplicationStart&);
inline constexpr auto applicationEntryName = "openApplication";
