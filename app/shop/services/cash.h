#pragma once

#include "app/core/paged_list.h"
#include "app/kit/payment_methods.h"
#include "app/records/statistics.h"

// The shop's money: the budget that its owner has declared, the boxes it lies in, and whatever moves it.

// The service feeds two boxes by itself: one stands for the phones, the other keeps the profits. All others are the
// owner's own.
struct CashBoxModel {
    qint64 id = 0, solde = 0;
    QString nom = "Caisse", type = "libre";
    bool automatique = false;

    bool isForPhones() const { return type == u"telephones"; }
    bool isForProfits() const { return type == u"benefices"; }
    Fields fields() const;
};

struct CashBoxesModel {
    bool budgetDefini = false;
    std::optional<qint64> coffre;  // all there is: money, and stock at what it cost. Members see the money only.
    qint64 valeurStock = 0, telephonesEnStock = 0;
    std::vector<CashBoxModel> caisses;

    qint64 money() const;
    qint64 profit() const;
    Fields fields() const;
};

struct CashMovementModel {
    std::optional<qint64> id;
    qint64 montant = 0;  // below 0 it left the box
    std::optional<DateTime> date;
    QString libelle, origine;
    bool annulable = false;

    bool isAutomatic() const { return origine == u"tolvi"; }
    bool isTransfer() const { return origine == u"transfert"; }
    Fields fields() const;
};

struct CashBoxFile {
    CashBoxModel caisse;
    std::vector<CashMovementModel> lignes;
    Fields fields() const;
};

// Money that left without a sale or a purchase.
struct ExpenseModel {
    qint64 id = 0;
    QString motif = "Dépense", mode;
    std::optional<qint64> montant;
    std::optional<DateTime> date;
    Fields fields() const;
};

struct BudgetModel {
    bool defini = false;
    std::optional<qint64> montantDepart;  // as it was declared
    qint64 disponible = 0;
    std::optional<qint64> telephonesEnStock;
    std::vector<ExpenseModel> depenses;
    Fields fields() const;
};

// One line of the history.
struct MoneyLineModel {
    QString libelle, type, detail;
    qint64 montant = 0;
    std::optional<DateTime> date;
    bool neutre = false, horsBudget = false;  // the budget had counted that money before

    bool isNeutral() const { return neutre || type == u"transfert"; }
    Fields fields() const;
};

extern const Loader<BudgetModel> budgetProvider;
// The budget counts phones only; the shop's figures count everything there is in stock.
std::optional<qint64> phonesInStock(const Loaded<BudgetModel>& budget, const Loaded<TableauDeBord>& figures);

extern const Loader<CashBoxesModel> cashBoxesProvider;
extern const Loader<CashBoxFile, qint64> cashBoxProvider;
extern const PagedList<PageModel<MoneyLineModel>, Nothing> moneyHistoryProvider;

// --- changes; whatever shows money then reloads by itself

Task<void> setBudget(Providers providers, std::optional<qint64> shown, qint64 amount);  // none: not declared yet

struct NewExpense {
    qint64 amount = 0;
    QString reason;
    ModePaiement method = ModePaiement::especes;
    std::optional<DateTime> begun;  // when the form was opened, here and below
};
Task<void> recordExpense(Providers providers, NewExpense expense);
Task<void> prepareExpense(Providers providers);  // see prepareRecord
Task<void> cancelExpense(Providers providers, qint64 id);

enum class CashGesture { ajouter, retirer, transferer };
struct CashMove {
    CashGesture gesture = CashGesture::ajouter;
    qint64 box = 0, target = 0;  // a target only for transfers
    qint64 amount = 0;
    QString reason = {};
    std::optional<DateTime> begun = {};
};
Task<QString> moveCash(Providers providers, CashMove move);  // gives what the service says to it
Task<void> prepareCashMove(Providers providers, CashMove move);
Task<void> cancelCashMovement(Providers providers, qint64 box, qint64 movement);

// Gives its name: that of an earlier attempt, if it is the one that has arrived.
Task<QString> createCashBox(Providers providers, QString name, qint64 amount, std::optional<DateTime> begun);
Task<void> renameCashBox(Providers providers, CashBoxModel shown, QString name);
Task<void> closeCashBox(Providers providers, qint64 id);
