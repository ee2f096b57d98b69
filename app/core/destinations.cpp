/*
 * Answers from one table what menu a session gets, how a path is framed and whether it may be
 * opened. Framing needs an exact match, numbers filling parameters; access goes by the first entry
 * at or above the path.
 */
#include "app/core/destinations.h"

namespace {

const Destination* findEntry(const auto& isWanted) {
    for (const MenuSection& section : allDestinations()) {
        const auto found = std::ranges::find_if(section.entries, isWanted);
        if (found != section.entries.end()) return &*found;
    }
    return nullptr;
}

// The conversion refuses empty text and overflow but accepts "+5" or outer spaces, which the digit
// check stops.
bool isNumber(const QString& text) {
    bool fits = false;
    text.toLongLong(&fits);
    return fits && std::ranges::all_of(text, [](QChar c) { return c >= u'0' && c <= u'9'; });
}

bool isOfferedTo(const std::optional<SessionModel>& session, const Destination& entry) {
    const bool isAdministrator = session && session->utilisateur.isAdministrator();
    const bool isEmployee = session && session->hasAccessList();
    switch (entry.audience) {
        case Audience::Visitors: return !session;
        case Audience::Anybody:
        case Audience::SignedIn: return true;
        // isEmployee implies a session, so the module is never asked of an empty one.
        case Audience::Shops:
            return !isAdministrator &&
                   (entry.module.isEmpty() || !isEmployee || session->hasModuleAccess(entry.module));
        case Audience::ShopOwners: return !isAdministrator && !isEmployee;
        case Audience::Administrators: return isAdministrator;
        case Audience::Nobody: return false;
    }
    return false;
}

}  // namespace

std::vector<MenuSection> menuFor(const std::optional<SessionModel>& session) {
    std::vector<MenuSection> menu = allDestinations();
    for (MenuSection& section : menu)
        std::erase_if(section.entries, [&](const Destination& entry) { return !isOfferedTo(session, entry); });
    // Runs second, as the filter above may have emptied a section.
    std::erase_if(menu, [](const MenuSection& each) { return each.title.isEmpty() || each.entries.empty(); });
    return menu;
}

const Destination* destinationAt(const QString& path) {
    return findEntry([&path](const Destination& entry) {
        // With "/dettes/:id" the colon is at 8: "/dettes/12" leaves "12" and matches,
        // "/dettes/12/x" leaves "12/x" and doesn't.
        const qsizetype number = entry.path.indexOf(u':');
        return number < 0 ? entry.path == path
                          : path.startsWith(QStringView{entry.path}.left(number)) && isNumber(path.mid(number));
    });
}

const Destination* entryAbove(const QString& path) {
    return findEntry([&path](const Destination& entry) { return isWithin(path, entry.path); });
}

Frame frameAround(const QString& path) {
    const Destination* destination = destinationAt(path);
    return destination ? destination->frame : Frame::Menu;
}

// The added slash keeps "/dettes2" out of "/dettes".
bool isWithin(const QString& path, const QString& parent) { return path == parent || path.startsWith(parent + '/'); }

// A path without an entry is open to everybody unless isClosed() names it.
bool canAccess(const QString& path, const std::optional<SessionModel>& session) {
    const Destination* entry = entryAbove(path);
    return !isClosed(path) && (!entry || isOfferedTo(session, *entry));
}

// The prefix holds whatever the table says.
bool isClosed(const QString& path) {
    const Destination* entry = entryAbove(path);
    return path.startsWith(u"/annonces") || (entry && entry->audience == Audience::Nobody);
}
