#include "app/frame/startup.h"

#include "app/frame/app_root.h"
#include "app/frame/navigation.h"
#include "app/frame/window_control.h"
#include "engine/channels/channel_names.h"
#include "engine/views/stage.h"

namespace {

void followSystemTheme(const Providers& providers) {
    answerChannel(windowEventsChannel, [providers](const QString& method, const Json& arguments, const Reply& reply) {
        if (method == u"systemThemeChanged")
            providers.set(isSystemDarkProvider, jsonAt(arguments, "isDark").get<bool>());
        reply.success();
    });
    start([](Providers providers) -> Task<void> {
        if (const auto isDark = co_await isSystemDark()) providers.set(isSystemDarkProvider, *isDark);
    }(providers));
}

void followNotices(const Providers& providers) {
    answerChannel(notificationsEventsChannel, [providers](const QString&, const Json& arguments, const Reply& reply) {
        goOrPush(providers, jsonText(jsonAt(arguments, "location")));
        reply.success();
    });
}

}  // namespace

QWidget* runApplication(const ApplicationStart& application) {
    start(setUpWindow());
    auto* stage = new Stage{{}, application.window};
    stage->resize(application.window->size());
    stage->show(AppRoot{});
    stage->afterFrame([onShown = application.afterNextFrame, providers = stage->providers()] {
        onShown();
        followSystemTheme(providers);
        followNotices(providers);
    });
    return stage;
}
