// Saves a picture of a view in its window: see ./look.

#include <cstdio>
#include <QApplication>
#include <QCommandLineParser>

#include "app/core/destinations.h"
#include "app/core/navigation.h"
#include "app/core/preferences.h"
#include "app/kit/theme.h"
#include "engine/views/box.h"
#include "engine/views/overlay.h"
#include "tests/service/world.h"
#include "tests/support/look_sample.h"
#include "tests/support/shop_app.h"

namespace {

// Gives the exit code of a failure, so that main can report and return in one statement.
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
    // Notes when the stage was last asked to repaint.
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::UpdateRequest) paintedAt = uptime();
            // The event goes on to the stage; otherwise nothing would be painted at all.
            return false;
        }
        // Starts at now, so a view that never repaints still gets its full quiet spell.
        double paintedAt = uptime();
    } watch;
    app.stage().installEventFilter(&watch);
    // Does nothing itself but wakes the event loop, so that the condition below is met even when
    // nothing else happens.
    const Timer tick = every(50ms, [] {});
    const double begun = uptime();
    // Ends 250 after the last repaint: one at 400 ends the wait just past 650. An animation that
    // never stops is cut off at 5000.
    app.waitUntil([&] { return uptime() - watch.paintedAt > 250 || uptime() - begun > 5000; });
}

// Gives null for an unknown name, which main turns into a message with the known ones.
std::shared_ptr<TestApp> openSample(const QString& name, QSize size, bool isDark) {
    const auto sample = Sample::all().find(name);
    if (sample == Sample::all().end()) return nullptr;
    // A width of 900 already counts as wide: 899 doesn't.
    const Theme& theme = chooseTheme(isDark, size.width() >= 900);
    const Box page{.padding = 24, .fill = theme.background, .child = sample->second()};
    auto app = std::make_shared<ShopApp>(logins::owner, size);
    app->show(withTheme(theme, OverlayHost{page}));
    return app;
}

const std::map<QString, std::optional<Login>> users{{"gerant", logins::owner},
                                                    {"employe", logins::employee},
                                                    {"administrateur", logins::administrator},
                                                    {"personne", ShopApp::nobody}};

// What the service tells once the user is signed in.
const std::map<QString, void (*)(LocalService&)> answers{
    {"toutes", [](LocalService&) {}},
    {"beaucoup", [](LocalService& service) { server::fillMarket(service.world(), 5'000); }},
    {"aucune", [](LocalService& service) { service.neverAnswer("GET"); }},
    {"vides", [](LocalService& service) { service.answerInstead(R"({"data": []})", "GET"); }},
    {"erreurs", [](LocalService& service) { service.failWith(500, "GET"); }}};

std::shared_ptr<TestApp> openRoute(const QString& location, QSize size, bool isDark, StyleInterface style,
                                   const QString& user, const QString& answer) {
    auto app = std::make_shared<ShopApp>(users.at(user), size);
    setThemeMode(app->providers(), isDark ? ModeTheme::sombre : ModeTheme::clair);
    setInterfaceStyle(app->providers(), style);
    app->waitForAnswers();
    // Comes only after the first answers have arrived: set earlier, silence or errors would also
    // hit what the app loads while it starts. The view opened next is the one to meet them.
    answers.at(answer)(app->service);
    isClosed(pathOf(location)) ? app->openClosed(location) : app->open(location);
    return app;
}

}  // namespace

int main(int count, char** arguments) {
    // Must come before QApplication, which picks its platform when it is made. A platform set from
    // outside is kept.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application{count, arguments};
    QCommandLineParser options;
    options.addOption({"size", "", "size", "1280x800"});
    options.addOption({"theme", "", "theme", "clair"});
    options.addOption({"interface", "", "interface", "tolvi"});
    options.addOption({"user", "", "user", "gerant"});
    options.addOption({"answers", "", "answers", "toutes"});
    options.addOption({"tap", "", "tap"});
    options.addOption({"hover", "", "hover"});
    options.process(application);
    // Two plain arguments are needed: what to show and the picture to write. The size splits at
    // its x, 1280x800 into 1280 and 800.
    const QStringList wanted = options.positionalArguments(), size = options.value("size").split('x');
    if (wanted.size() != 2 || size.size() != 2) return fail("See the first lines of ./look.\nNames: " + names());

    // Checked here because openRoute looks the user up with at(), which throws on an unknown key;
    // the same goes for the answers below.
    if (!users.contains(options.value("user"))) return fail("“" + options.value("user") + "” is no user. See ./look.");

    if (!answers.contains(options.value("answers"))) return fail("The service has no such answers. See ./look.");

    const QSize window{size[0].toInt(), size[1].toInt()};
    const bool isDark = options.value("theme") == "sombre";
    const StyleInterface style = options.value("interface") == "ios" ? StyleInterface::ios : StyleInterface::tolvi;
    // A leading slash marks a location in the app; anything else is the name of a sample. The
    // user, the answers and the interface count for locations alone.
    const auto app = wanted[0].startsWith('/')
                         ? openRoute(wanted[0], window, isDark, style, options.value("user"), options.value("answers"))
                         : openSample(wanted[0], window, isDark);
    if (!app) return fail("“" + wanted[0] + "” isn't one of " + names());
    try {
        // The first wait lets the controls appear, the second lets what they set off settle before
        // the picture. All taps come before all hovers, however they were mixed on the command
        // line.
        waitForRest(*app);
        for (const QString& control : options.values("tap")) app->tap(control);
        for (const QString& text : options.values("hover")) app->hover(text);
        waitForRest(*app);
    } catch (const testing::AssertionException&) {
        return 1;  // it has said what isn't there
    }
    // The file's ending chooses the picture's format, so an unknown ending fails here too.
    return app->picture().save(wanted[1]) ? 0 : fail("“" + wanted[1] + "” can't be written.");
}
