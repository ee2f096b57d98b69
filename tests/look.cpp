// Saves a picture of a view in its window: see ./look.

#include <cstdio>
#include <QApplication>
#include <QCommandLineParser>

#include "app/kit/theme.h"
#include "engine/views/box.h"
#include "tests/support/sample.h"
#include "tests/support/test_app.h"

namespace {

int fail(const QString& message) {
    std::fprintf(stderr, "%s\n", qPrintable(message));
    return 1;
}

QString names() {
    QStringList names;
    for (const auto& [name, view] : Sample::all()) names << name;
    return names.join(", ");
}

// Nothing has been painted for a moment: all is loaded and at rest. Turning rings are not waited for.
void waitForRest(TestApp& app) {
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::UpdateRequest) paintedAt = uptime();
            return false;
        }
        double paintedAt = uptime();
    } watch;
    app.stage().installEventFilter(&watch);
    const Timer tick = every(50ms, [] {});
    app.waitUntil([&] { return uptime() - watch.paintedAt > 250; });
}

}  // namespace

int main(int count, char** arguments) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application{count, arguments};
    QCommandLineParser options;
    options.addOption({"size", "", "size", "1280x800"});
    options.addOption({"theme", "", "theme", "clair"});
    options.process(application);
    const QStringList wanted = options.positionalArguments();
    if (wanted.size() != 2)
        return fail("./look NAME FILE.png [--size 1280x800] [--theme sombre|clair]\nNames: " + names());
    const auto sample = Sample::all().find(wanted[0]);
    if (sample == Sample::all().end()) return fail("“" + wanted[0] + "” isn't one of " + names());
    const QStringList size = options.value("size").split('x');
    if (size.size() != 2) return fail("The size is written as 1280x800.");

    const Theme& theme = chooseTheme(options.value("theme") == "sombre", size[0].toInt() >= 900);
    TestApp app{withTheme(theme, Box{.padding = {24}, .fill = theme.background, .child = sample->second()}),
                {},
                {size[0].toInt(), size[1].toInt()}};
    waitForRest(app);
    return app.picture().save(wanted[1]) ? 0 : fail("“" + wanted[1] + "” can't be written.");
}
