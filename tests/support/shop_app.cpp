/*
 * Starts the whole program against the test's own service and leads it to pages. Surroundings is
 * the first base, so the folder, the service and the providers exist before the window and outlast
 * it.
 */
#include "tests/support/shop_app.h"

#include "app/core/destinations.h"
#include "app/core/navigation.h"
#include "app/core/redirect_guard.h"
#include "app/core/screens.h"
#include "app/core/session.h"
#include "app/frame/app_root.h"
#include "engine/views/motion.h"

ShopApp::ShopApp(std::optional<Login> user, QSize size) : TestApp{nullptr, Surroundings::providers, size} {
    reduceMotion(true);
    // The key store must hold the session before AppRoot is shown; without a user it stays empty.
    if (user) storeInAdvance(newSession(*user));
    providers().setData(startupGate, {});
    show(AppRoot{});
    waitUntil([this] { return location() != startPath; });
}

ShopApp::~ShopApp() { reduceMotion({}); }

void ShopApp::signIn(const Login& user) {
    start(openSession(providers(), newSession(user)));
    waitUntil([this] { return providers().read(sessionProvider).session.has_value(); });
}

void ShopApp::open(const QString& location) {
    navigateTo(providers(), location);
    // True at once, so this only lets the events settle.
    waitUntil([] { return true; });
}

void ShopApp::openClosed(const QString& location) {
    constexpr quint64 freeId = 1'000'000;
    OpenPages pages = providers().read(openPagesProvider);
    pages.places.back().push_back({.id = freeId, .view = screenAt(location)});  // its location isn't told
    providers().set(openPagesProvider, pages);
    waitUntil([] { return true; });
}

bool ShopApp::waitForAnswers() { return waitUntil(isAllAnswered); }

const ReceivedRequest& ShopApp::sent(const QString& line, int times) {
    if (!waitUntil([&] { return service.countRequests(line) >= times; }))
        throw std::runtime_error{"sent less often than expected: " + line.toStdString()};
    return service.lastRequest(line);
}

void ShopApp::loseLineAfter(const QString& line, const std::function<void()>& save) {
    // Counted beforehand, so that an equal request from earlier doesn't pass for the one that
    // `save` sends.
    const int before = service.countRequests(line);
    service.holdBack(line);
    save();
    sent(line, before + 1);
    service.dropConnection("GET");
    service.letGo();
}

QString ShopApp::location() const { return currentLocation(providers()); }
