#pragma once

#include <any>
#include <array>

#include "engine/views/motion.h"
#include "engine/views/overlay.h"
#include "engine/views/view.h"

// The pages that are open, and the ways between them. A location names a page, as in "/imei?numero=356938035643809";
// redirect_guard.h decides whether a way leads there, route_table.h what is shown.

// In place of everything that is open.
void navigateTo(const Providers& providers, const QString& location);

// Above everything, for menus. A page that is opened again takes the place of its older self, so that a long day leaves
// no pile of pages; a form comes up with what it holds. The dashboard takes the place of all pages, if they agree.
void goOrPush(const Providers& providers, const QString& location);

// Above the page that is shown. It gives what the new page closes with, or nothing when it is left otherwise:
//     const auto hasChanged = co_await pushLocation<bool>(context(), "/factures/7");
template <class T = Nothing>
Task<std::optional<T>> pushLocation(const Providers& providers, const QString& location, const std::any& extra = {},
                                    const Transition& transition = Transition::page);
template <class T = Nothing>
Task<std::optional<T>> pushPage(const Context& from, View page, const Transition& transition = Transition::page);

// In place of the uppermost page, at once.
void replaceTop(const Providers& providers, const QString& location);

// From within a page: closes that page, also when another lies above it by now.
template <class T>
void popPage(const Context& within, T value);
void popPage(const Context& within);
bool canPop(const Context& within);
bool isUppermost(const Context& within);
void popOrGoDashboard(const Context& within);  // what a back button does; a page that holds something unsaved may stay

QString currentLocation(const Providers& providers);  // of the uppermost page that has one
QString pathOf(const QString& location);              // without the query

// --- for the frame around the pages

struct OpenPage {
    quint64 id = 0;
    QString location;  // empty for a page opened by its view
    View view;
    Transition transition = Transition::page;
    Answer<std::any> closed;  // with what it closes
    CloseGuards guards = CloseGuards::none();

    bool operator==(const OpenPage& other) const { return id == other.id; }
};

struct PageId {  // handed down in each page
    quint64 id = 0;
    bool operator==(const PageId&) const = default;
};

struct OpenPages {
    // The dashboard and the four market pages: each keeps pages of its own while another one is shown.
    std::array<std::vector<OpenPage>, 5> branches;
    int branch = 0;
    std::vector<OpenPage> above;

    const std::vector<OpenPage>& shown() const { return above.empty() ? branches[branch] : above; }
    bool operator==(const OpenPages&) const = default;
};
extern const Provider<OpenPages> openPagesProvider;

// Whether the page that is shown may still be: to be asked when somebody signs in or out.
void reviewLocation(const Providers& providers);

extern const Provider<bool> isWideWindowProvider;  // told by the root

// ---

using PageAnswer = Answer<std::any>;
PageAnswer openLocation(const Providers& providers, const QString& location, const std::any& extra,
                        const Transition& transition);
PageAnswer openPage(const Context& from, View page, const Transition& transition);
void closePage(const Context& within, const std::any& value);

template <class T>
Task<std::optional<T>> valueOf(PageAnswer answer) {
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
