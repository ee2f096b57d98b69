#include "app/frame/app_root.h"

#include "app/frame/navigation.h"
#include "app/frame/notice_bars.h"
#include "app/frame/preferences.h"
#include "app/frame/redirect_guard.h"
#include "app/frame/session.h"
#include "app/frame/shell.h"
#include "app/frame/theme_reveal.h"
#include "app/frame/title_bar.h"
#include "app/frame/window_control.h"
#include "app/kit/theme.h"
#include "engine/channels/channel_names.h"
#include "engine/views/layout.h"
#include "engine/views/overlay.h"

namespace {

// Dialogs cover all below the title bar, so that the window can always be moved and closed.
struct Content {
    bool isWide;
    bool operator==(const Content&) const = default;

    View build(Context& context) const {
        const Column below{.across = Across::Stretch, .children = {OfflineBanner{}, Expanded{Shell{isWide}}}};
        return Box{
            .fill = themeOf(context).background,
            .child = Column{.across = Across::Stretch, .children = {WindowTitleBar{}, Expanded{OverlayHost{below}}}}};
    }
};

struct ThemedContent {
    bool isDark, isWide;
    Look look;
    bool operator==(const ThemedContent&) const = default;

    View build(Context& context) const {
        context.providers().set(isWideWindowProvider, isWide);
        return ThemeReveal{chooseTheme(isDark, isWide, {}, look), Content{isWide}};
    }
};

bool isDark(Context& context) {
    switch (currentThemeMode(context)) {
        case ModeTheme::clair: return false;
        case ModeTheme::sombre: return true;
        case ModeTheme::systeme: return context.watch(isSystemDarkProvider);
    }
    return false;
}

}  // namespace

const Provider<bool> isSystemDarkProvider{[](Ref&) { return false; }};

class AppRoot::State final : public ViewState<AppRoot> {
    void opened() override {
        const auto review = [this] { reviewLocation(providers()); };
        sessionChange_ = providers().listen(review, sessionProvider);
        gateChange_ = providers().listen(review, startupGate);
        review();
    }
    View build(Context& context) override {
        const Look look = currentInterfaceStyle(context) == StyleInterface::ios ? Look::Ios : Look::Tolvi;
        return Measured{[isDark = isDark(context), look](Context&, QSizeF room) -> View {
            return ThemedContent{isDark, room.width() >= wideLayoutBreakpoint, look};
        }};
    }

    Subscription sessionChange_, gateChange_;
};

OpenedPart AppRoot::open() { return openState<AppRoot>(); }
