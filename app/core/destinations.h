#pragma once

#include <any>
#include <QUrlQuery>

#include "app/core/session.h"
#include "engine/views/view.h"

// The pages that locations lead to. One line each in app/routes.cpp tells all that is known of it: the menus, the ways
// between pages and the frame around them read it here.

enum class Audience {
    Visitors,  // until somebody has signed in
    Anybody,
    SignedIn,  // shops and administrators
    Shops,
    ShopOwners,
    Administrators,
    Nobody,  // it is closed in this version
};

// The frame around a page in a wide window.
enum class Frame {
    None,
    Menu,
    Form,  // the same for a form in the menu: it opens above the page that led there, and leads back to it
    Desk,  // the same, but nothing floats above the lower edge: one works there
    Home,  // the same as for others, but no way leads back
};

struct Visit {  // the arguments of a page
    qint64 id = 0;
    QUrlQuery query;
    const std::any& extra;

    template <class T>
    std::optional<T> extraAs() const {
        const T* known = std::any_cast<T>(&extra);
        return known ? std::optional{*known} : std::nullopt;
    }
};

struct Destination {
    QString path;              // ":id" stands for a number
    QString label, icon = {};  // what has an icon and is no form is a place of its own: see navigation.h
    View (*screen)(const Visit&) = nullptr;
    Audience audience = Audience::Shops;
    QString module = {};  // that an employee must have been given
    Frame frame = Frame::Menu;
    qint64 (*count)(Context&) = nullptr;  // of what waits there

    bool isPlace() const { return !icon.isEmpty() && frame != Frame::Form; }
};

// A path below an entry, as "/stock/42" below "/stock", belongs to it: who may open the one may open the other.
struct MenuSection {
    QString title;  // without one it is in no menu
    std::vector<Destination> entries;
};
const std::vector<MenuSection>& allDestinations();
std::vector<MenuSection> menuFor(const std::optional<SessionModel>& session);

const Destination* destinationAt(const QString& path);  // null when there is none
const Destination* entryAbove(const QString& path);     // the first that it equals or lies below
Frame frameAround(const QString& path);
bool isWithin(const QString& path, const QString& parent);  // equals it or lies below it

bool canAccess(const QString& path, const std::optional<SessionModel>& session);
bool isClosed(const QString& path);  // to everybody

inline constexpr auto startPath = "/demarrage", signInPath = "/connexion", dashboardPath = "/tableau-de-bord",
                      counterPath = "/comptoir";
