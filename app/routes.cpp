#include "app/core/screens.h"

#include <QUrlQuery>

#include "app/account/account_screen.h"
#include "app/account/activity_screen.h"
#include "app/account/change_code.h"
#include "app/account/profile_edit.h"
#include "app/account/referral_screen.h"
#include "app/account/registration_screen.h"
#include "app/account/sign_in_screen.h"
#include "app/account/space_choice_screen.h"
#include "app/account/team_screen.h"
#include "app/account/terms_screen.h"
#include "app/account/welcome_screen.h"
#include "app/admin/accounts_screen.h"
#include "app/admin/tips_screen.h"
#include "app/admin/usage_screen.h"
#include "app/core/menu_model.h"
#include "app/core/navigation.h"
#include "app/core/redirect_guard.h"
#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"
#include "app/frame/start_screen.h"
#include "app/kit/buttons.h"
#include "app/kit/message_state.h"
#include "app/network/messages/messaging_page.h"
#include "app/network/messages/notifications_screen.h"
#include "app/network/orders/order_detail_screen.h"
#include "app/network/orders/order_form.h"
#include "app/network/orders/orders_screen.h"
#include "app/network/shops/my_shop_screen.h"
#include "app/shop/counter/counter_screen.h"
#include "app/shop/counter/sales_list.h"
#include "app/shop/dashboard/dashboard_screen.h"
#include "app/shop/dashboard/model_report.h"
#include "app/shop/dashboard/statistics_screen.h"
#include "app/shop/documents/document_screen.h"
#include "app/shop/documents/documents_list.h"
#include "app/shop/money/budget_screen.h"
#include "app/shop/money/cash_journal.h"
#include "app/shop/parties/clients_screen.h"
#include "app/shop/parties/debts_screen.h"
#include "app/shop/parties/new_debt_form.h"
#include "app/shop/parties/purchases_screen.h"
#include "app/shop/parties/suppliers_screen.h"
#include "app/shop/stock/device_verification.h"
#include "app/shop/stock/pending_entries.h"
#include "app/shop/stock/reference_detail.h"
#include "app/shop/stock/stock_screen.h"

namespace {

// What a screen is opened with.
struct Visit {
    qint64 id = 0;  // the number in the path
    QUrlQuery query;
    const std::any& extra;

    template <class T>
    std::optional<T> extraAs() const {
        const T* known = std::any_cast<T>(&extra);
        return known ? std::optional{*known} : std::nullopt;
    }
};

// A screen without settings.
template <class Screen>
View bare(const Visit&) {
    return Screen{};
}

struct Route {
    QString path;  // ":id" stands for a number
    View (*screen)(const Visit&) = nullptr;
};

// The first that fits counts.
const std::vector<Route> routes{
    {"/demarrage", bare<StartScreen>},
    {"/bienvenue", bare<WelcomeScreen>},
    {"/connexion", bare<SignInScreen>},
    {"/conditions", bare<TermsScreen>},
    {"/inscription", bare<RegistrationScreen>},
    {"/tableau-de-bord", bare<DashboardScreen>},
    {"/mes-annonces"},
    {"/fil"},
    {"/boutiques"},
    {"/recherche"},
    {"/comptoir", bare<CounterScreen>},
    {"/ventes", bare<SalesListScreen>},
    {"/achats", bare<PurchasesScreen>},
    {"/clients", bare<ClientsScreen>},
    {"/bilan-modeles", bare<ModelReportScreen>},
    {"/fournisseurs", bare<SupplierListScreen>},
    {"/commandes", bare<OrdersScreen>},
    {"/budget", bare<BudgetScreen>},
    {"/dettes", bare<DebtsScreen>},
    {"/paiements", bare<CashJournalScreen>},
    {"/factures", bare<InvoiceListScreen>},
    {"/admin/comptes", bare<AdminAccountsScreen>},
    {"/admin/usage", bare<AdminUsageScreen>},
    {"/admin/astuces", bare<AdminTipsScreen>},
    {"/statistiques", bare<StatisticsScreen>},
    {"/equipe", bare<TeamScreen>},
    {"/equipe/activite", bare<ActivityScreen>},
    {"/parrainage", bare<ReferralScreen>},
    {"/notifications", bare<NotificationsScreen>},
    {"/ma-boutique", bare<MyShopScreen>},
    {"/messagerie", bare<MessagingPage>},
    {"/stock", bare<StockScreen>},
    {"/stock/:id", [](const Visit& visit) -> View { return StockReferenceScreen{visit.id}; }},
    {"/imei",
     [](const Visit& visit) -> View { return DeviceVerificationScreen{visit.query.queryItemValue("numero")}; }},
    {"/compte", bare<AccountScreen>},
    {"/compte/modifier", bare<ProfileEditScreen>},
    {"/espaces", bare<SpaceChoiceScreen>},
    {"/compte/mot-de-passe", bare<ChangeCodeScreen>},
    {"/dettes/nouvelle", bare<NewDebtForm>},
    {"/commandes/nouvelle", [](const Visit& visit) -> View { return OrderForm{visit.extraAs<PublicationModel>()}; }},
    {"/factures/:id", [](const Visit& visit) -> View { return InvoiceDetailScreen{visit.id}; }},
    {"/commandes/:id", [](const Visit& visit) -> View { return OrderDetailScreen{visit.id}; }},
    {"/publier"},
};

// The number in the path, 0 without one; none when the path is another.
std::optional<qint64> match(const Route& route, const QString& path) {
    if (!route.path.endsWith(u":id")) return route.path == path ? std::optional{0LL} : std::nullopt;
    const QString start = route.path.chopped(3), rest = path.mid(start.size());
    const bool isNumber = !rest.isEmpty() && std::ranges::all_of(rest, [](QChar c) { return c >= u'0' && c <= u'9'; });
    bool fits = false;
    const qint64 id = rest.toLongLong(&fits);
    return path.startsWith(start) && isNumber && fits ? std::optional{id} : std::nullopt;
}

struct UnknownPage {
    bool operator==(const UnknownPage&) const = default;
    View build(Context& context) const {
        return MessageState{.icon = "search",
                            .title = "Page introuvable",
                            .message = "Cette adresse ne mène à aucune page.",
                            .actions = {AppButton{.label = "Retour à l'accueil", .onTap = wayTo(context, "/")}}};
    }
};

// Of the bottom bar.
int tabOf(const QString& path) { return path == u"/admin/comptes" ? 1 : -1; }

}  // namespace

View screenAt(const QString& location, const std::any& extra) {
    const QString path = pathOf(location);
    for (const Route& route : routes) {
        const auto id = match(route, path);
        if (!id) continue;
        if (!route.screen) return PageFrame{PageToCome{path}, tabOf(path)};
        return route.screen({*id, QUrlQuery{location.section('?', 1)}, extra});
    }
    return UnknownPage{};
}

bool hasScreen(const QString& path) {
    const auto route = std::ranges::find(routes, path, &Route::path);
    return route != routes.end() && route->screen;
}

View workBesideScreens() { return PendingEntriesSending{}; }
