#pragma once

#include <any>

#include "engine/views/close_guard.h"
#include "engine/views/motion.h"

// The pages that are open, and the ways between them. A location names a page, as in "/imei?numero=356938035643809";
// redirect_guard.h decides whether a way leads there, the routes what is shown.
//
// Nothing typed is lost on a way. A page says that it holds something with a CloseGuard (forms with UnsavedInputGuard):
// closing it then asks first, and a user who only looks elsewhere finds it again.

// For menus and links. Each entry of the menu is a place, which keeps the pages opened from there while other places
// are shown. When one of them holds something typed, the place comes up again as it was left, and otherwise with its
// own page; an entry that is chosen once more leads to its own page, too. A location that is in no menu opens above the
// page that is shown; a form that is open already comes up with what it holds.
void goOrPush(const Providers& providers, const QString& location);
std::function<void()> wayTo(const Providers& providers, const QString& location);  // the same for what is tapped

// Closes all pages, whatever they hold, and opens this one.
void navigateTo(const Providers& providers, const QString& location);

// Opens a page above the one that is shown. Gives what the new page closes with, or nothing when it is left otherwise:
//     const auto hasChanged = co_await pushLocation<bool>(context(), "/factures/7");
template <class T = Nothing>
Task<std::optional<T>> pushLocation(const Providers& providers, const QString& location, const std::any& extra = {},
                                    const Transition& transition = Transition::page);
template <class T = Nothing>
Task<std::optional<T>> pushPage(const Context& from, View page, const Transition& transition = Transition::page);

// Closes the page around `within`, also when another lies above it by now.
template <class T>
void popPage(const Context& within, T value);
void popPage(const Context& within);
bool canPop(const Context& within);
bool isUppermost(const Context& within);
[[nodiscard]] Subscription onReturnTo(const Context& within, std::function<void()> call);  // each time it comes back up
void popOrGoDashboard(const Context& within);                                              // what a back button does

QString currentLocation(const Providers& providers);  // of the uppermost page that has one
QString pathOf(const QString& location);              // without the query

// --- for the frame around the pages

struct OpenPage {
    quint64 id = 0;
    QString location;  // empty for a page opened by its view
    View view;
    Transition transition = Transition::page;
    Promise<std::any> closed;  // with what it closes
    CloseGuards guards = CloseGuards::none();

    bool operator==(const OpenPage& other) const { return id == other.id; }
};

struct PageId {  // handed down in each page
    quint64 id = 0;
    bool operator==(const PageId&) const = default;
};

struct OpenPages {
    std::vector<std::vector<OpenPage>> places;  // the one shown last: its own page, and those opened from there

    const OpenPage& shown() const { return places.back().back(); }
    bool operator==(const OpenPages&) const = default;
};
extern const Provider<OpenPages> openPagesProvider;

bool holdsEntry(const OpenPages& pages);  // any of them, without asking anybody

// To be asked before all pages close, as at a sign-out. False while the user is asked whether to give up what one of
// them holds; `again` is called once the user agrees.
bool mayCloseAllPages(const Providers& providers, const std::function<void()>& again);
void signOutFromPages(const Providers& providers);  // asks so

// Work that its user has begun on no page, such as a message for a conversation that was left, is held by guards that
// gather here. They are asked before the program ends or its user leaves.
extern const Provider<CloseGuards> lastingWorkProvider;

// Whether the page that is shown may still be: to be asked when somebody signs in or out.
void reviewLocation(const Providers& providers);

extern const Provider<bool> isWideWindowProvider;  // told by the root

// ---

using PagePromise = Promise<std::any>;
PagePromise openLocation(const Providers& providers, const QString& location, const std::any& extra,
                         const Transition& transition);
PagePromise openPage(const Context& from, View page, const Transition& transition);
void closePage(const Context& within, const std::any& value);

template <class T>
Task<std::optional<T>> valueOf(PagePromise answer) {
    const std::any value = co_await answer;
    const T* known = std::any_cast<T>(&value);
    co_return known ? std::optional{*known} : std::nullopt;
}

template <class T>
Task<std::optional<T>> pushLocation(const Providers& providers, const QString& location, const std::any& extra,
                                    const Transition& transition) {
    return valueOf<T>(openLocation(providers, location, extra, transition));
}

template <class T>
Task<std::optional<T>> pushPage(const Context& from, View page, const Transition& transition) {
    return valueOf<T>(openPage(from, std::move(page), transition));
}

template <class T>
void popPage(const Context& within, T value) {
    closePage(within, std::any{std::move(value)});
}
