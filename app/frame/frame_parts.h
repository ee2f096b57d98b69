#pragma once

#include "app/kit/actions.h"
#include "app/kit/theme.h"
#include "app/records/account.h"
#include "app/records/enumerations.h"

// The parts that stand around the pages.

// The window's own title bar, on every screen: it moves the window, and ends with the buttons that the system would
// show.
struct WindowTitleBar {
    View build(Context& context) const;
};

// Stands in the title bar while there is no connection: that breaks and comes back at any time, and nothing may move
// under the pointer.
struct OfflineNotice {
    View build(Context& context) const;
};

// Stands there while the page shows data that couldn't be loaded again: from when they are, and another attempt.
struct OldDataNotice {
    View build(Context& context) const;
};

inline constexpr double titleBarHeight = 40;
QColor chromeBackground(const Theme& theme);  // of the title bar and the sidebar

// --- in a wide window: the menu on the left, and the bar above the page that says where one is

struct Sidebar {
    QString path;  // of the page that is shown
    bool isCounterView = false;
    bool operator==(const Sidebar&) const = default;
    View build(Context& context) const;
};

struct SectionHeaderBar {
    QString path;
    bool operator==(const SectionHeaderBar&) const = default;
    View build(Context& context) const;
};

// --- in a narrow one

// The foot: three entries of the menu, and the menu button, which offers the quick actions and, held down, the rest.
struct BottomBar {
    QString path;  // of the page above it
    std::vector<Action> quickActions;
    View build(Context& context) const;

    static double height(const Context& context);  // where it lies over the page
};

Task<void> openNetworkSheet(Context from);

// The menu slides in beside the pages, opened from the left edge or by a button.
struct MenuDrawerHost {
    bool isOn = false;  // otherwise only the child is there
    View child;
    class State;
    static OpenedPart open();
};

void openSideMenu(const Providers& providers);

// --- what bars and menus hold

// The product's sign, at the top of the dashboard in a narrow window. It opens the menu.
struct BrandMarkButton {
    View build(Context& context) const;
};

// Opens the assistant, for shops that have her.
struct AssistantButton {
    View build(Context& context) const;
};

// Opens the notifications, and shows how many are unread. It asks for that now and then while it is there.
struct NotificationsButton {
    class State;
    static OpenedPart open();
};

// The number that waits behind an entry of a menu, see Destination.
struct WaitingCount {
    qint64 (*count)(Context&) = nullptr;
    bool operator==(const WaitingCount&) const = default;
    View build(Context& context) const;
};

// Quick actions: what sellers do many times a day, one step away from every page. A user gets the actions that are
// allowed to them.
std::vector<Action> quickActionsFor(const Context& context);

bool canScanImei(const Context& context);
Task<void> scanImeiAndCheck(Context from);

// At the foot of the sidebar: the user's name, and a menu to open the account, change the working view or sign out.
struct UserMenu {
    View build(Context& context) const;
};

// In the top bars of narrow windows, with how the program looks.
struct AccountMenu {
    View build(Context& context) const;
};

QString userPhotoPath(const UtilisateurModel& user);  // the shop's logo, or else the user's own photo

// Where the user chooses how the program looks: light or dark, and the style. A choice holds at once.
Task<void> showAppearanceSheet(Context from);

QString labelOf(ModeTheme mode);

// Changes between light and dark: the old look lies over the new one and is cut away by a growing circle, or fades when
// the change came from elsewhere. It fades, too, where the menu comes or goes with a page.
struct ThemeReveal {
    Theme theme;
    bool isFramed = false;
    View child;
    class State;
    static OpenedPart open();
};

struct ThemeToggleButton {
    View build(Context& context) const;
};

// --- before the program ends: what was typed may be on pages, in dialogs, or put aside for the user of an expired
// session

bool isEntryHeld(const Context& from);  // without asking anybody

// False while the user is asked whether to give it up. `again` is called once that is agreed.
bool mayEndProgram(const Context& from, const std::function<void()>& again);

// --- what works beside the pages and shows nothing

// Directs push messages to the user who is signed in, where the platform has them. One that the user opens leads to the
// notifications.
struct PushMessages {
    class State;
    static OpenedPart open();
};

// Keeps the screens up to date: for as long as the user looks at them, once the user comes back to them after a while,
// and once the service does.
struct DataRefresh {
    class State;
    static OpenedPart open();
};

// Which screens the user opens most: the dashboard puts them first.
extern const Loader<QStringList> usageHabitsProvider;  // never fails; paths such as "/stock"

// Tells the service of each screen that is opened, some at a time.
struct UsageRecorder {
    class State;
    static OpenedPart open();
};
