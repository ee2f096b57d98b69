#include <QGuiApplication>
#include <QScreen>
#include <QWindow>

#include "engine/channels/channel_names.h"
#include "host/main_window.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"

void answerWindow(MainWindow& window) {
    const auto is = [&window](Qt::WindowState state) {
        return [&window, state](const Json&) { return window.windowState().testFlag(state); };
    };
    const auto change = [&window](Qt::WindowState state, bool isOn) {
        return
            [&window, state, isOn](const Json&) { window.setWindowState(window.windowState().setFlag(state, isOn)); };
    };
    const auto nothing = [](const Json&) {};

    answerMethods(
        windowChannel,
        {{"prepare", nothing},
         {"waitUntilReady", nothing},
         {"setTitleBarStyle",
          [&window](const Json& arguments) { window.setTitleBarVisible(arguments.at("titleBarStyle") != "hidden"); }},
         {"isFullScreen", is(Qt::WindowFullScreen)},
         {"setFullScreen",
          [change](const Json& arguments) {
              change(Qt::WindowFullScreen, arguments.at("isFullScreen").get<bool>())(arguments);
          }},
         {"isMaximised", is(Qt::WindowMaximized)},
         {"maximise", change(Qt::WindowMaximized, true)},
         {"unmaximise", change(Qt::WindowMaximized, false)},
         {"isMinimised", is(Qt::WindowMinimized)},
         {"minimise", change(Qt::WindowMinimized, true)},
         {"restore", change(Qt::WindowMinimized, false)},
         {"setMinimumSize",
          [&window](const Json& arguments) {
              const QSize smallest{arguments.at("width").get<int>(), arguments.at("height").get<int>()};
              // Small laptops that enlarge everything have less room, and a taskbar that hides needs a line of it.
              window.setMinimumSize(smallest.boundedTo(window.screen()->availableSize() - QSize{1, 1}));
          }},
         {"setTitle",
          [&window](const Json& arguments) { window.setWindowTitle(arguments.at("title").get<QString>()); }},
         {"show",
          [&window](const Json&) {
              if (window.hasShownFrame()) window.show();
          }},
         {"focus",
          [&window](const Json&) {
              if (window.hasShownFrame()) bringForward(window);
          }},
         {"close", [&window](const Json&) { window.close(); }},
         {"startDragging",
          [&window](const Json&) {
              if (QGuiApplication::mouseButtons()) window.windowHandle()->startSystemMove();
          }},
         {"isSystemDark", [&window](const Json&) {
              const auto isDark = window.isSystemDark();
              return isDark ? Json(*isDark) : Json();
          }}});
}
