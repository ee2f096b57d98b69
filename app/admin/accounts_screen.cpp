/*
 * Lists the accounts with a search field and opens an account when its row is tapped. The search
 * text lives in a provider; build reads it, asks accountsProvider for the accounts that match, and
 * gives rowsOf two builders, one for a whole table and one for a single row. Both show the phone,
 * the time last seen and the suspension.
 */
#include "app/admin/console_parts.h"
#include "app/admin/pages.h"
#include "app/admin/services/accounts.h"
#include "app/core/phone_numbers.h"
#include "app/kit/list_page.h"

namespace {

View suspendedMark(const AccountEntry& account) {
    return account.isSuspended() ? View{AppBadge{.label = "Suspendu", .variant = BadgeVariant::Destructif}} : View{};
}

// The tap handler copies the page's context, since it runs after this function has returned. The
// column with the suspended mark has no title and a fixed width, and the others divide the rest by
// their shares.
View accountsTable(const Context& page, const SharedRecords<AccountEntry>& accounts) {
    const auto phone = [](const AccountEntry& account) {
        return Text{formatPhone(account.telephone), {.maxLines = 1, .equalFigures = true}};
    };
    return DataTableView<AccountEntry>{
        .columns = {{.title = "Nom", .text = std::mem_fn(&AccountEntry::nom), .share = 3},
                    {.title = "Téléphone", .cell = phone, .share = 2},
                    {.cell = suspendedMark, .width = 96},
                    {.title = "Vu",
                     .text = [](const AccountEntry& account) { return formatSeenTime(account.vu); },
                     .share = 2}},
        .rows = accounts,
        .onRowTap = [page](const AccountEntry& account) { openAccount(page, account.id); }};
}

// An account that was never seen still reads "vu —", because formatSeenTime gives a dash and not
// an empty text.
View accountRow(const Context& page, const AccountEntry& account) {
    return RecordListRow{.title = account.nom,
                         .subtitle = joinKnown({formatPhone(account.telephone), "vu " + formatSeenTime(account.vu)}),
                         .badge = account.isSuspended() ? "Suspendu" : "",
                         .badgeColor = themeOf(page).destructive,
                         .onTap = [page, id = account.id] { openAccount(page, id); }};
}

// Kept outside the screen, which has no fields of its own and so couldn't remember the search
// between two builds.
const Provider<QString> accountSearchProvider{nothingChosen<QString>};

}  // namespace

View AdminAccountsScreen::build(Context& context) const {
    const auto search = chosenIn(context, accountSearchProvider);
    const auto accounts = listed(context, accountsProvider, search.value, "Les comptes n’ont pas pu être chargés.");
    return ListPage{.title = "Comptes",
                    .subtitle = "Tous les revendeurs inscrits.",
                    .search = {"Nom ou téléphone…", search, 300ms},
                    .rows = rowsOf(context, accounts, accountsTable, accountRow),
                    .empty = {.icon = "users", .title = "Aucun compte", .message = "Aucun compte ne répond."},
                    .countedAs = "compte"};
}
