/*
 * Turns an address into a screen, and holds the table that decides which one. An entry of the
 * table joins a path to a title, an icon and a factory function, and may add an audience, a frame
 * and a counter. screenAt looks up the entry for a path, packs the last path segment, the query
 * and the extra value into a Visit, and calls the factory, which takes from it only what its
 * screen needs. An address that leads to no screen ends at UnknownPage.
 */
#include "app/core/screens.h"

#include "app/account/change_code.h"
#include "app/account/pages.h"
#include "app/admin/pages.h"
#include "app/assistant/assistant_screen.h"
#include "app/core/destinations.h"
#include "app/frame/start_screen.h"
#include "app/kit/screen.h"
#include "app/network/listings/listing_editor.h"
#include "app/network/listings/pages.h"
#include "app/network/market/pages.h"
#include "app/network/messages/message_parts.h"
#include "app/network/messages/pages.h"
#include "app/network/orders/pages.h"
#include "app/network/services/orders.h"
#include "app/network/shops/my_shop_screen.h"
#include "app/shop/counter/pages.h"
#include "app/shop/dashboard/pages.h"
#include "app/shop/documents/pages.h"
#include "app/shop/money/pages.h"
#include "app/shop/parties/pages.h"
#include "app/shop/stock/pages.h"
#include "app/shop/stock/pending_entries.h"

namespace {

// For screens that need nothing from the address. The visit parameter stays so that every factory
// has the same signature and fits the same field of the table.
template <class Screen>
View show(const Visit&) {
    return Screen{};
}
// Hands over the id alone, so the screen has to load its own record. The id is 0 when the last
// segment of the path is not a number.
template <class Screen>
View showRecord(const Visit& visit) {
    return Screen{visit.id};
}
// Written out because the screen is given a console, which show<DashboardScreen> would leave at
// its default.
View showDashboard(const Visit&) { return DashboardScreen{.console = ConsoleHome{}}; }
// The number comes from the query, as in "/imei?numero=123", and not from the path. Without that
// key queryItemValue gives an empty text.
View showDevice(const Visit& visit) { return DeviceVerificationScreen{visit.query.queryItemValue("numero")}; }
// The draft travels in the visit's extra value, which the address does not hold. The same goes for
// the publication in showNewOrder.
View showListingEditor(const Visit& visit) { return ListingEditor{visit.extraAs<ListingDraft>()}; }
View showNewOrder(const Visit& visit) { return OrderForm{visit.extraAs<PublicationModel>()}; }

// Counts 0 until the conversations have data, so the menu needs no separate state for loading or
// failure. Since the value is watched through the context, the number comes from the shared
// provider and is not kept here.
qint64 unreadMessages(Context& context) {
    const auto& known = context.watch(conversationsProvider, false);
    return known.hasData() ? known->page.unread : 0;
}
qint64 waitingOrders(Context& context) {
    const auto& count = context.watch(waitingOrdersProvider);
    return count.hasData() ? *count : 0;
}

using enum Audience;

}  // namespace

// The table is built on the first call and then kept for the life of the program, so the returned
// reference stays valid and callers may hold on to it.
const std::vector<MenuSection>& allDestinations() {
    // Entries are filled by position: to set a frame or a counter, the fields before it must be
    // written too, if only as {}. Fixed paths such as "/commandes/nouvelle" stand before patterns
    // such as "/commandes/:id" that could also fit them; keep that order when adding one. A path
    // is not unique here: "/messagerie" stands in two sections, and only the entry under
    // "Messages" carries a counter and a frame.
    static const std::vector<MenuSection> sections{
        {"Administration",
         {{"/admin/comptes", "Comptes", "users", show<AdminAccountsScreen>, Administrators},
          {"/admin/usage", "Utilisation", "chart-column", show<AdminUsageScreen>, Administrators},
          {"/admin/astuces", "Le saviez-vous ?", "circle-question-mark", show<AdminTipsScreen>, Administrators}}},
        {"Au quotidien",
         {{dashboardPath, "Tableau de bord", "layout-dashboard", showDashboard, SignedIn, {}, Frame::Home},
          {"/ventes", "Ventes", "shopping-bag", show<SalesListScreen>, Shops, "ventes"},
          {"/stock", "Stock", "boxes", show<StockScreen>, Shops, "stock"},
          {"/clients", "Clients", "users", show<ClientsScreen>, Shops, "clients"},
          {"/budget", "Mon budget", "wallet", show<BudgetScreen>, Shops, "caisse"},
          {"/dettes", "Dettes et créances", "hand-coins", show<DebtsScreen>, Shops, "caisse"}}},
        {"Suivi",
         {{"/factures", "Factures", "receipt-text", show<InvoiceListScreen>, Shops, "ventes"},
          {"/paiements", "Paiements", "banknote", show<CashJournalScreen>, Shops, "caisse"},
          {"/achats", "Achats", "package-plus", show<PurchasesScreen>, Shops, "stock"},
          {"/commandes", "Commandes", "shopping-cart", show<OrdersScreen>, Shops, "commandes", Frame::Menu,
           waitingOrders},
          {"/fournisseurs", "Fournisseurs", "truck", show<SupplierListScreen>, Shops, "stock"},
          {"/imei", "Vérifier un IMEI", "scan-barcode", showDevice, Shops, "stock"}}},
        {"Pilotage",
         {{"/statistiques", "Statistiques", "chart-column", show<StatisticsScreen>, ShopOwners},
          {"/bilan-modeles", "Bilan par modèle", "trophy", show<ModelReportScreen>, ShopOwners},
          {"/equipe", "Mon équipe", "users", show<TeamScreen>, ShopOwners}}},
        {"Messages",
         {{"/messagerie",
           "Messagerie",
           "messages-square",
           show<MessagingPage>,
           SignedIn,
           {},
           Frame::Desk,
           unreadMessages},
          {"/notifications", "Notifications", "bell", show<NotificationsScreen>, SignedIn}}},
        {"Compte",
         {{"/compte", "Mon compte", "circle-user-round", show<AccountScreen>, SignedIn},
          {"/ma-boutique", "Ma boutique", "store", show<MyShopScreen>},
          {"/parrainage", "Parrainer un ami", "user-plus", show<ReferralScreen>, ShopOwners},
          {"/messagerie", "Support Tolvi", "circle-question-mark", show<MessagingPage>}}},
        {"Réseau",
         {{"/fil", "Fil", "newspaper", show<FeedScreen>, Nobody, {}, Frame::Home},
          {"/boutiques", "Boutiques", "store", show<ShopDirectoryScreen>, Nobody, {}, Frame::Home},
          {"/mes-annonces", "Mes annonces", "megaphone", show<MyListingsScreen>, Nobody, "publications", Frame::Home},
          {"/publier", "Publier une annonce", "circle-plus", showListingEditor, Nobody, "publications", Frame::Form}}},
        {"",
         {{"/recherche", "Recherche", "search", show<MarketSearchScreen>, Nobody, {}, Frame::Home},
          {counterPath, "Caisse", "shopping-bag", show<CounterScreen>, Shops, "ventes", Frame::Desk},
          {"/assistant", "Assistant vocal", {}, show<AssistantScreen>, Shops, {}, Frame::Desk},
          {"/stock/:produitId", "Fiche d’un appareil", {}, showRecord<StockReferenceScreen>},
          {"/dettes/nouvelle", "Nouvelle dette", {}, show<NewDebtForm>},
          {"/factures/:id", "Une facture", {}, showRecord<InvoiceDetailScreen>},
          {"/commandes/nouvelle", "Nouvelle commande", {}, showNewOrder},
          {"/commandes/:id", "Une commande", {}, showRecord<OrderDetailScreen>},
          {"/equipe/activite", "Activité de l’équipe", {}, show<ActivityScreen>},
          {"/compte/modifier", "Modifier le compte", {}, show<ProfileEditScreen>},
          {"/compte/mot-de-passe", "Code secret", {}, show<ChangeCodeScreen>, SignedIn, {}, Frame::None},
          {"/espaces", "Changer de compte", {}, show<SpaceChoiceScreen>, SignedIn},
          {"/conditions", "Conditions", {}, show<TermsScreen>, Anybody, {}, Frame::None},
          {startPath, {}, {}, show<StartScreen>, Visitors, {}, Frame::None},
          {"/bienvenue", {}, {}, show<WelcomeScreen>, Visitors, {}, Frame::None},
          {signInPath, {}, {}, show<SignInScreen>, Visitors, {}, Frame::None},
          {"/inscription", {}, {}, show<RegistrationScreen>, Visitors, {}, Frame::None}}}};
    return sections;
}

namespace {

// Stands in for a screen when the lookup fails, with a way back to "/" so that the user is not
// stuck.
struct UnknownPage {
    View build(Context& context) const {
        return MessageState{.icon = "search",
                            .title = "Page introuvable",
                            .message = "Cette adresse ne mène à aucune page.",
                            .actions = {AppButton{.label = "Retour à l’accueil", .onTap = wayTo(context, "/")}}};
    }
};

}  // namespace

// For "/factures/42" the last segment gives the id 42; for "/ventes" toLongLong fails and gives 0,
// which screens without a record ignore. The query is whatever follows the first question mark,
// and is empty when there is none.
View screenAt(const QString& location, const std::any& extra) {
    const QString path = pathOf(location);
    const Destination* destination = destinationAt(path);
    // An entry may exist without a factory, and calling an empty one would fail, so it is treated
    // like an unknown path.
    if (!destination || !destination->screen) return UnknownPage{};
    return destination->screen({path.section('/', -1).toLongLong(), QUrlQuery{location.section('?', 1)}, extra});
}

// These three do not depend on the location and are not part of what screenAt returns, so changing
// the screen does not by itself replace them.
View workBesideScreens() { return Column{.children = {PendingEntriesSending{}, NetworkNews{}, SharedPhotosIntake{}}}; }
