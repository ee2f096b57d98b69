/*
 * Brings the program up in stages, each waiting for the one before. A plain first frame is laid
 * out, then the host's window is shown unless a waiting installer takes over, and the first paint
 * event sets off the real application and the links to the platform. Those links write what the
 * platform reports into the stage's providers, or answer its questions from them.
 */
#include "app/frame/startup.h"

#include "app/frame/app_root.h"
#include "app/frame/app_update.h"
#include "app/frame/frame_parts.h"
#include "app/frame/start_screen.h"
#include "app/frame/window_control.h"
#include "app/kit/screen.h"
#include "engine/channels/channel_names.h"
#include "engine/views/stage.h"

namespace {

void listenToPlatform(const Providers& providers) {
    // The two questions return at once with a value read at that moment. Other events, unknown
    // ones included, fall through to an empty success, so the sender gets its reply.
    answerChannel(windowEventsChannel, [providers](const QString& event, const Json& arguments, const Reply& reply) {
        if (event == u"closeAsked") return reply.success(providers.read(mayCloseWindowProvider)());
        if (event == u"isHeld") return reply.success(providers.read(isWindowHeldProvider)());
        if (event == u"systemThemeChanged")
            providers.set(isSystemDarkProvider, jsonAt(arguments, "isDark").get<bool>());
        if (event == u"stateChanged")
            providers.set(isWindowMinimisedProvider, jsonAt(arguments, "isMinimised").get<bool>());
        reply.success();
    });
    answerChannel(keyStoreEventsChannel, [providers](const QString&, const Json&, const Reply& reply) {
        providers.set(isKeyStoreMissingProvider, true);
        reply.success();
    });
}

// Takes the providers by value, since a reference could be gone when the coroutine resumes.
// Without an answer from the system the provider keeps its value.
Task<void> readSystemTheme(Providers providers) {
    if (const auto isDark = co_await isSystemDark()) providers.set(isSystemDarkProvider, *isDark);
}

// Nothing follows while the window isn't shown.
Task<void> showUnlessReplaced(std::function<void()> showWindow) {
    if (!co_await startWaitingInstaller()) showWindow();
}

// Makes what the start screen begins with. All else is made once this is seen, texts and their fonts first of all.
View firstFrame() {
    // Uses the same theme and background as WindowTitleBar does at the start path, so that the bar
    // keeps its colour when AppRoot takes over.
    const View titleBar = Box{.height = titleBarHeight, .fill = chromeBackground(chooseTheme(true, true))};
    return Column{.children = {titleBar, Expanded{Box{.fill = startScreenDark}}}};
}

void afterFirstPaint(QWidget& widget, std::function<void()> action) {
    class PaintWatch final : public QObject {
    public:
        PaintWatch(QWidget& widget, std::function<void()> action) : QObject{&widget}, action_{std::move(action)} {
            widget.installEventFilter(this);
        }

    private:
        bool eventFilter(QObject* widget, QEvent* event) override {
            if (event->type() != QEvent::Paint) return false;
            widget->removeEventFilter(this);
            // Queued, so the action replaces the stage's content only after this paint event is
            // over. The exchange frees what the action holds, as the watcher itself lives on as a
            // child of the widget.
            QMetaObject::invokeMethod(
                widget, [this] { std::exchange(action_, nullptr)(); }, Qt::QueuedConnection);
            return false;
        }
        std::function<void()> action_;
    };
    new PaintWatch{widget, std::move(action)};
}

void followNotices(const Providers& providers) {
    answerChannel(notificationsEventsChannel, [providers](const QString&, const Json& arguments, const Reply& reply) {
        const auto shop = wholeNumber(jsonAt(arguments, "shop"));
        // With shop 3 open, a notice for shop 7 leads to the choice of shops, and one for shop 3
        // to its own location. A notice without a shop number counts as one for the open shop.
        const bool isElsewhere = shop && shop != providers.read(currentShopProvider);
        goOrPush(providers, isElsewhere ? "/espaces" : jsonText(jsonAt(arguments, "location")));
        if (isElsewhere)
            showToast(providers.read(windowProvider), {.title = "Ce rappel est celui d’une autre boutique",
                                                       .description = "Choisissez-la pour le suivre."});
        reply.success();
    });
}

}  // namespace

QWidget* runApplication(const ApplicationStart& application) {
    start(setUpWindow());
    auto* stage = new Stage{{}, application.window};
    stage->resize(application.window->size());
    stage->show(firstFrame());
    stage->afterFrame([show = application.afterNextFrame] { start(showUnlessReplaced(show)); });
    // A hidden widget gets no paint event, so when an installer takes over, AppRoot is never made
    // and the platform isn't listened to.
    afterFirstPaint(*stage, [stage] {
        stage->show(AppRoot{});
        listenToPlatform(stage->providers());
        followNotices(stage->providers());
        start(readSystemTheme(stage->providers()));
    });
    return stage;
}
