#pragma once

#include "app/records/account.h"

// Every destination that the menus offer, and who may go there: one table for all menus and for the redirect guard.

enum class Audience { Shops, ShopOwners, Everyone, Administrators };  // Everyone: shops and administrators

struct MenuDestination {
    QString label, path, icon;
    Audience audience = Audience::Shops;
    QString module = {};  // that an employee must have been given
};

struct MenuSection {
    QString title;
    std::vector<MenuDestination> entries;
};
const std::vector<MenuSection>& menuSections();

// The first one that a path equals or lies below: "/stock" for "/stock/42". Null for other paths.
const MenuDestination* destinationAt(const QString& path);
QString sectionLabel(const QString& path);                 // what its part of the program is called, or empty
bool isWithin(const QString& path, const QString& place);  // equals it or lies below it

bool isEntryVisible(const MenuDestination& entry, const std::optional<SessionModel>& session);
bool canAccess(const QString& path, const std::optional<SessionModel>& session);

// The market between shops, which this version keeps closed.
bool isNetworkPath(const QString& path);
