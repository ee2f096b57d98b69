/*
 * Offers the frequent actions of a seller and carries out the scan of an IMEI. Actions are listed
 * in a fixed order and left out when the session has no access to their path. A scan opens the
 * dialog for the code and then leads to the IMEI page with that number.
 */
#include "app/frame/frame_parts.h"

#include "app/core/destinations.h"
#include "app/core/navigation.h"
#include "app/core/openers.h"
#include "app/core/redirect_guard.h"
#include "app/kit/code_scan.h"

constexpr auto imeiPath = "/imei", stockPath = "/stock", salesPath = "/ventes";

std::vector<Action> quickActionsFor(const Context& context) {
    const auto& session = context.watch(sessionProvider).session;
    std::vector<Action> actions;
    // Access is checked against the path of the page that the action belongs to. The session is
    // watched, so the list follows a change of user.
    const auto offer = [&](const QString& path, Action action) {
        if (canAccess(path, session)) actions.push_back(std::move(action));
    };
    offer(imeiPath, {"Scanner un IMEI", "scan-barcode", [context] { start(scanImeiAndCheck(context)); }});
    offer(stockPath, {"Entrée en stock", "package-plus", [context] { start(openStockEntry(context)); }});
    offer(salesPath, {"Nouvelle vente", "shopping-bag", [context] { start(openNewSale(context)); }});
    return actions;
}

bool canScanImei(const Context& context) {
    const auto& session = context.watch(sessionProvider).session;
    // An administrator without any shop has nothing to scan for. With no session this is false,
    // and the redirect below decides.
    const bool hasNoShop = session && session->utilisateur.isAdministrator() && session->espaces.empty();
    // A path that leads to itself isn't redirected, which means the page can really be opened.
    return !hasNoShop && redirectedLocation(context, imeiPath) == imeiPath;
}

Task<void> scanImeiAndCheck(Context from) {
    const Providers providers = from.providers();  // the bar it comes from goes when the window changes its width
    const auto code = co_await openCodeScanDialog(from);
    // A dialog closed without a code leads nowhere. The brackets make a QString first, as two
    // plain literals can't be added; the code 123 gives "/imei?numero=123".
    if (code) goOrPush(providers, imeiPath + ("?numero=" + *code));
}
