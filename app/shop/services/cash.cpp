/*
 * Reads the shop's budget, boxes and money history from the service, and sends the changes that
 * are made to them. The box loaders take out what a member mustn't see before they hand a record
 * over. Changes to a known record go through editOnce or changeOnce, mostly with a fresh look at
 * what the service holds now. New expenses, boxes and moves go through recordOnce, which gets a
 * likeness to weigh the latest records against what was typed. Once an expense or a move is
 * posted, the loaded amounts are adjusted in place, before any reload.
 */
#include "app/shop/services/cash.h"

#include "app/core/session.h"
#include "app/core/write_once.h"
#include "app/kit/text_format.h"

// Ties each key of the service's answer to the member that it belongs to and the function that
// reads it, as do the tables below. The keys have to stay as the service spells them.
Fields CashBoxModel::fields() const {
    return {"CashBoxModel",
            {{"id", id, looseWholeNumber},
             {"nom", nom, jsonText},
             {"type", type, jsonText},
             {"solde", solde, looseWholeNumber},
             {"automatique", automatique, isTrue}}};
}

Fields CashBoxesModel::fields() const {
    return {"CashBoxesModel",
            {{"budget_defini", budgetDefini, isTrue},
             {"coffre", coffre, looseWholeNumber},
             {"valeur_stock", valeurStock, looseWholeNumber},
             {"telephones_en_stock", telephonesEnStock, looseWholeNumber},
             {"caisses", caisses}}};
}

// The stock is part of the total only when a budget is declared.
qint64 CashBoxesModel::money() const { return coffre.value_or(0) - (budgetDefini ? valeurStock : 0); }

// Gives 0 when no box is for profits. That is also so after leaveMoneyOnly has removed it, so
// taking the profit off money() a second time changes nothing.
qint64 CashBoxesModel::profit() const {
    qint64 profit = 0;
    for (const CashBoxModel& box : caisses)
        if (box.isForProfits()) profit = box.solde;
    return profit;
}

Fields CashMovementModel::fields() const {
    return {"CashMovementModel",
            {{"id", id, looseWholeNumber},
             {"montant", montant, looseWholeNumber},
             {"date", date, looseLocalDate},
             {"libelle", libelle, jsonText},
             {"origine", origine, jsonText},
             {"annulable", annulable, isTrue}}};
}

Fields CashBoxFile::fields() const { return FIELDS(CashBoxFile, caisse, lignes); }

Fields ExpenseModel::fields() const {
    return {"ExpenseModel",
            {{"id", id, looseWholeNumber},
             {"motif", motif, jsonText},
             {"montant", montant, looseWholeNumber},
             {"date", date, looseLocalDate},
             {"mode", mode, jsonText}}};
}

Fields BudgetModel::fields() const {
    return {"BudgetModel",
            {{"defini", defini, isTrue},
             {"montant_depart", montantDepart, looseWholeNumber},
             {"disponible", disponible, looseWholeNumber},
             {"telephones_en_stock", telephonesEnStock, looseWholeNumber},
             {"depenses", depenses}}};
}

Fields MoneyLineModel::fields() const {
    return {"MoneyLineModel",
            {{"libelle", libelle, jsonText},
             {"montant", montant, looseWholeNumber},
             {"date", date, looseLocalDate},
             {"type", type, jsonText},
             {"neutre", neutre, isTrue},
             {"hors_budget", horsBudget, isTrue},
             {"detail", detail, jsonText}}};
}

// --- Reading

namespace {

constexpr auto budgetPage = "/budget";  // it shows the boxes, so what is lost on its way to them is noted under it

QString pathOf(qint64 box) { return QString{"/caisses/%1"}.arg(box); }

// The service only names the next page, so both page numbers are worked out from it. With 4 as
// page_suivante, the current page is 3 and the last is given as 4, which merely says that there is
// more. Without one, the asked page is both the current and the last.
Task<PageModel<MoneyLineModel>> fetchHistoryPage(Providers providers, Nothing, qint64 number) {
    const Json answer = co_await ApiClient{providers}.getJson("/budget/historique", {{"page", number}});
    const Json& data = jsonAt(answer, "data");
    const std::optional<qint64> next = wholeNumber(jsonAt(data, "page_suivante"));
    co_return PageModel<MoneyLineModel>{.elements = recordsIn<MoneyLineModel>(jsonAt(data, "lignes")),
                                        .pageCourante = next ? *next - 1 : number,
                                        .dernierePage = next.value_or(number)};
}

}  // namespace

const Loader<BudgetModel> budgetProvider{[](Ref ref) { return watchShopData(ref).get<BudgetModel>("/budget"); }};

// All there is without the profits, and without the stock, which is counted at what it has cost. Both could otherwise
// be worked out from the other amounts.
static void leaveMoneyOnly(CashBoxesModel& boxes) {
    // This has to come first: money() still needs valeurStock, and profit() the box for profits.
    // With a declared budget, a coffre of 1000, stock of 600 and profits of 150, coffre becomes
    // 250, and money() gives 250 from then on because valeurStock is 0. An unknown coffre stays
    // unknown rather than turning into a number.
    if (boxes.coffre) boxes.coffre = boxes.money() - boxes.profit();
    boxes.valeurStock = 0;
    std::erase_if(boxes.caisses, [](const CashBoxModel& box) { return box.isForProfits(); });
}

// The session reduced to one yes or no, which both box loaders watch instead of the session
// itself.
static const Provider<bool> isForOwnerProvider{[](Ref& ref) { return seesMargins(ref.watch(sessionProvider)); }};

const Loader<CashBoxesModel> cashBoxesProvider{[](Ref ref) -> Task<CashBoxesModel> {
    // Asked before the request, so the loader depends on it whether or not the request succeeds.
    const bool isForOwner = ref.watch(isForOwnerProvider);
    CashBoxesModel boxes = co_await watchShopData(ref).get<CashBoxesModel>("/caisses");
    if (!isForOwner) leaveMoneyOnly(boxes);
    co_return boxes;
}};

// The service's own lines tell what each sale has cost and brought in.
const Loader<CashBoxFile, qint64> cashBoxProvider{[](Ref ref, qint64 id) -> Task<CashBoxFile> {
    const bool isForOwner = ref.watch(isForOwnerProvider);
    CashBoxFile file = co_await watchShopData(ref).get<CashBoxFile>(pathOf(id));
    if (!isForOwner) std::erase_if(file.lignes, [](const CashMovementModel& line) { return line.isAutomatic(); });
    co_return file;
}};

// The budget's count wins whenever there is one, and the shop's figures only stand in for it, so
// the number can then include other articles than phones. When neither can tell, the result is
// empty, which means unknown and not 0.
std::optional<qint64> phonesInStock(const Loaded<BudgetModel>& budget, const Loaded<TableauDeBord>& figures) {
    if (budget.hasData() && budget->telephonesEnStock) return budget->telephonesEnStock;
    return figures.hasData() ? std::optional{figures->unitesEnStock} : std::nullopt;
}

const PagedList<PageModel<MoneyLineModel>, Nothing> moneyHistoryProvider =
    pagedList<fetchHistoryPage>("La suite n’a pas pu être chargée.");

// --- Changes that a look at the record tells

static Task<Json> amountNow(Providers providers) {
    // Read fresh rather than taken from what is loaded, since only the service's present state
    // says whether the amount was changed meanwhile. An undeclared budget counts as no amount,
    // even if one came with it, to match an empty `shown`.
    const auto now = co_await ApiClient{providers}.getFresh<BudgetModel>("/budget");
    co_return Json{{"montant", now.defini ? now.montantDepart : std::nullopt}};
}

// A budget that is declared again is counted from then on, without what was earned and spent before. So the same amount
// isn't sent.
Task<void> setBudget(Providers providers, std::optional<qint64> shown, qint64 amount) {
    // The same key in all three makes them comparable: `typed` is what is wanted, `shown` what the
    // form began with, and `now` what the service holds.
    co_await editOnce(providers, {.write = {"PUT", "/budget"},
                                  .typed = {{"montant", amount}},
                                  .shown = {{"montant", shown}},
                                  .now = [=] { return amountNow(providers); }});
}

// The check is true once a fresh budget no longer lists the expense. That tells a cancellation
// whose answer was lost from one that never arrived.
Task<void> cancelExpense(Providers providers, qint64 id) {
    return changeOnce(providers, {"POST", QString{"/budget/depenses/%1/annuler"}.arg(id)},
                      nowAt<BudgetModel>(providers, "/budget", [=](const BudgetModel& now) {
                          return std::ranges::find(now.depenses, id, &ExpenseModel::id) == now.depenses.end();
                      }));
}

// A cancelled movement needn't vanish: it also counts as done when its line is still there but
// can't be cancelled any more. Automatic lines are passed over because their identifiers aren't
// comparable with those of the owner's movements, and one with the same number would look like the
// movement still standing.
Task<void> cancelCashMovement(Providers providers, qint64 box, qint64 movement) {
    const auto stands = [=](const CashMovementModel& line) {
        return line.id == movement && line.annulable && !line.isAutomatic();
    };
    return changeOnce(providers, {"POST", QString{"/caisses/mouvements/%1/annuler"}.arg(movement)},
                      nowAt<CashBoxFile>(providers, pathOf(box), [=](const CashBoxFile& now) {
                          return std::ranges::none_of(now.lignes, stands);
                      }));
}

// The path is taken by value, since a coroutine can go on after its caller's string is gone.
static Task<Json> nameNow(Providers providers, QString path) {
    co_return Json{{"nom", (co_await ApiClient{providers}.getFresh<CashBoxFile>(path)).caisse.nom}};
}

Task<void> renameCashBox(Providers providers, CashBoxModel shown, QString name) {
    const QString path = pathOf(shown.id);
    co_await editOnce(providers,
                      {.write = {"PUT", path}, .typed = {{"nom", name}}, .shown = {{"nom", shown.nom}}, .now = [=] {
                           return nameNow(providers, path);
                       }});
}

Task<void> closeCashBox(Providers providers, qint64 id) { return changeOnce(providers, {"DELETE", pathOf(id)}); }

// --- New records

namespace {

// Shows the moved money at once, whether or not the boxes can be loaded again.
void showMoved(const Providers& providers, qint64 box, qint64 amount) {
    // The total moves along with the box, and an unknown total stays unknown. For a transfer
    // postMove calls this twice, say with -50 and then with 50, so coffre ends where it began.
    showChange(providers, cashBoxesProvider, {}, [&](CashBoxesModel& boxes) {
        const auto shown = std::ranges::find(boxes.caisses, box, &CashBoxModel::id);
        if (shown != boxes.caisses.end()) shown->solde += amount;
        if (boxes.coffre) *boxes.coffre += amount;
    });
    // Only the balance is adjusted; the movement itself isn't added to lignes.
    showChange(providers, cashBoxProvider, box, [&](CashBoxFile& file) { file.caisse.solde += amount; });
}

// Shows an expense in the loaded budget, as the first in its list, and takes the amount from the
// box that stands for the phones. When the boxes haven't been loaded, only the budget changes.
void showSpent(const Providers& providers, const ExpenseModel& expense) {
    showChange(providers, budgetProvider, {}, [&](BudgetModel& budget) {
        budget.disponible -= expense.montant.value_or(0);
        budget.depenses.insert(budget.depenses.begin(), expense);
    });
    const auto* known = providers.peek(cashBoxesProvider);
    const auto boxes = known ? known->data : nullptr;
    // The conditional gives a copy of the list, or an empty one, so the loop isn't disturbed when
    // showMoved changes the loaded boxes.
    for (const CashBoxModel& box : boxes ? boxes->caisses : std::vector<CashBoxModel>{})
        if (box.isForPhones()) showMoved(providers, box.id, -expense.montant.value_or(0));
}

Task<ExpenseModel> postExpense(Providers providers, NewExpense typed) {
    // The service's answer isn't used, so the expense to show is built from what was typed. Its
    // date comes from the clock here, and its id stays 0 until the budget is loaded again.
    ExpenseModel expense{.motif = typed.reason, .mode = codeOf(typed.method), .montant = typed.amount, .date = now()};
    co_await sendUnread(
        providers,
        {"POST", "/budget/depenses", {{"montant", typed.amount}, {"motif", expense.motif}, {"mode", expense.mode}}});
    showSpent(providers, expense);
    co_return expense;
}

Task<std::vector<ExpenseModel>> latestExpenses(Providers providers) {
    co_return (co_await ApiClient{providers}.getFresh<BudgetModel>("/budget")).depenses;
}

// Another amount or reason makes it another expense, and an unknown amount never matches. The
// method only grades the match: 20 for the same reason is Equal if paid the same way, but Similar
// if one was in cash and the other wasn't.
Likeness likeness(const NewExpense& typed, const ExpenseModel& found) {
    if (found.montant != typed.amount || found.motif != typed.reason) return Likeness::None;
    return found.mode == codeOf(typed.method) ? Likeness::Equal : Likeness::Similar;
}

Task<std::vector<CashBoxModel>> latestBoxes(Providers providers) {
    co_return (co_await ApiClient{providers}.getFresh<CashBoxesModel>("/caisses")).caisses;
}

QString described(const QString& name, std::optional<qint64> amount) { return name + " · " + formatMoney(amount); }

// The functions in the result run after this one has returned, so they hold copies of `providers`
// and `expense`, not references to the caller's.
RecordWrite<ExpenseModel> writeOf(const Providers& providers, const NewExpense& expense) {
    const auto text = [](const ExpenseModel& found) {
        return described(found.motif, found.montant) + clockSuffix(found.date);
    };
    return {.path = "/budget/depenses",
            .likeness = [=](const ExpenseModel& found) { return likeness(expense, found); },
            .text = text,
            .begun = expense.begun,
            .send = [=] { return postExpense(providers, expense); },
            .latest = [=] { return latestExpenses(providers); }};
}

}  // namespace

// Nothing is typed yet at this point, so an empty expense is passed.
Task<void> prepareExpense(Providers providers) { return prepareRecord(providers, writeOf(providers, {})); }

Task<void> recordExpense(Providers providers, NewExpense expense) {
    co_await recordOnce(providers, writeOf(providers, expense));
}

Task<QString> createCashBox(Providers providers, QString name, qint64 amount, std::optional<DateTime> begun) {
    // The name decides first. With the same balance too the box is Unmistakable; with another it
    // is only Similar, as it may be an older box of that name or one whose money has moved since.
    const auto likeness = [=](const CashBoxModel& found) {
        if (found.nom != name) return Likeness::None;
        return found.solde == amount ? Likeness::Unmistakable : Likeness::Similar;
    };
    const CashBoxModel created = co_await recordOnce<CashBoxModel>(
        providers, {.path = "/caisses",
                    .body = {{"nom", name}, {"montant", amount}},
                    .likeness = likeness,
                    .text = [](const CashBoxModel& found) { return described(found.nom, found.solde); },
                    .begun = begun,
                    .isInAnswer = false,
                    .latest = [=] { return latestBoxes(providers); },
                    .key = budgetPage + QString{"/caisses"}});
    // A record without an id carries the default name of CashBoxModel, not that of the new box, so
    // the typed name is given instead.
    co_return created.id ? created.nom : name;
}

// --- Money in and out of boxes

namespace {

// What recordOnce handles for a move. One from latestMoves carries a line of the service and its
// identifier; one from postMove has just the answer, with id 0 and an empty line.
struct Moved {
    qint64 id = 0;
    CashMovementModel line = {};
    bool hasArrived = false;  // true when a transfer is seen in the box that it was meant for
    // Stands when the service sends no message, and for a move that was found among the earlier
    // ones.
    QString answer = "C’est fait.";
};

// Looks at the line from the side of typed.box, where a transfer is money that leaves, like a
// withdrawal. A transfer of 50 is thus sought as -50, and a withdrawal of 50 doesn't match it,
// because the origin has to agree as well.
bool isMeant(const CashMove& typed, const CashMovementModel& line) {
    const bool isIn = typed.gesture == CashGesture::ajouter;
    return line.montant == (isIn ? typed.amount : -typed.amount) &&
           line.isTransfer() == (typed.gesture == CashGesture::transferer);
}

// Without a typed reason the service writes its own, so the reason proves little. A transfer can still be recognised by
// its two boxes.
Likeness likeness(const CashMove& typed, const Moved& found) {
    if (!isMeant(typed, found.line)) return Likeness::None;
    const bool isSameReason = found.line.libelle == typed.reason;
    // If no reason was typed, the text that the service wrote differs from the empty one, so money
    // put in or taken out stays Similar.
    if (typed.gesture != CashGesture::transferer) return isSameReason ? Likeness::Equal : Likeness::Similar;
    // A transfer is Equal only if it was seen in the target box and no typed reason speaks against
    // it. One with a different reason stays Similar even between the right boxes.
    return found.hasArrived && (isSameReason || typed.reason.isEmpty()) ? Likeness::Equal : Likeness::Similar;
}

// Pairs the two sides of a transfer by opposite amounts and by time, with up to one second between
// them: -50 at 10:00:00 goes with 50 at 10:00:01, but not with 50 at 10:00:02. A missing date
// can't rule a pair out, so it counts as close enough.
bool areOneTransfer(const CashMovementModel& out, const CashMovementModel& in) {
    constexpr qint64 second = 1'000'000;
    const bool areTogether =
        !out.date || !in.date || std::abs(out.date->microseconds() - in.date->microseconds()) <= second;
    return in.isTransfer() && in.montant == -out.montant && areTogether;
}

// Only the movements that the owner has made are looked at, since their identifiers can be compared.
Task<std::vector<Moved>> latestMoves(Providers providers, CashMove typed) {
    const CashBoxFile box = co_await ApiClient{providers}.getFresh<CashBoxFile>(pathOf(typed.box));
    std::vector<Moved> moves;
    for (const CashMovementModel& line : box.lignes)
        if (line.id && !line.isAutomatic()) moves.push_back({*line.id, line});
    const auto isAlike = [&](const Moved& move) { return isMeant(typed, move.line); };
    // The target box is only fetched for a transfer that has a candidate in the first box;
    // otherwise its lines could change nothing and the request is spared.
    if (typed.gesture != CashGesture::transferer || std::ranges::none_of(moves, isAlike)) co_return moves;

    const CashBoxFile target = co_await ApiClient{providers}.getFresh<CashBoxFile>(pathOf(typed.target));
    // Other moves than transfers can get the mark too. That does no harm, as likeness drops them
    // through isMeant before it looks at hasArrived.
    for (Moved& move : moves)
        move.hasArrived = std::ranges::any_of(
            target.lignes, [&](const CashMovementModel& line) { return areOneTransfer(move.line, line); });
    co_return moves;
}

Task<Moved> postMove(Providers providers, CashMove move, QString path, Json body) {
    const Json answer = co_await ApiClient{providers}.post(path, std::move(body));
    // Adding 50 shows as 50 in the box, while taking out or transferring 50 shows as -50. A
    // transfer then puts the amount into its target as well.
    showMoved(providers, move.box, move.gesture == CashGesture::ajouter ? move.amount : -move.amount);
    if (move.gesture == CashGesture::transferer) showMoved(providers, move.target, move.amount);
    Moved moved;
    if (const QString message = jsonText(jsonAt(answer, "message")); !message.isEmpty()) moved.answer = message;
    co_return moved;
}

// A transfer is posted to one common path with both boxes in the body; any other move goes to the
// path of its box, with its direction in the body.
RecordWrite<Moved> writeOf(const Providers& providers, const CashMove& move) {
    const bool isTransfer = move.gesture == CashGesture::transferer;
    const QString direction = move.gesture == CashGesture::ajouter ? "entree" : "sortie";
    const QString path = isTransfer ? "/caisses/transfert" : pathOf(move.box) + "/mouvements";
    Json body = isTransfer ? Json{{"de", move.box}, {"vers", move.target}} : Json{{"sens", direction}};
    body["montant"] = move.amount;
    // Left out when empty, so that the service writes its own.
    if (!move.reason.isEmpty()) body["motif"] = move.reason;
    const QString which = isTransfer ? QString{"/%1/%2"}.arg(move.box).arg(move.target) : "/" + direction;
    const auto text = [](const Moved& found) {
        return described(found.line.libelle, found.line.montant) + clockSuffix(found.line.date);
    };
    // This isn't the path that is posted to, which postMove gets separately, but one that keeps
    // different moves apart. A transfer from 3 to 7 gives /budget/caisses/transfert/3/7, and money
    // put into 3 gives /budget/caisses/3/mouvements/entree.
    return {.path = budgetPage + path + which,
            .likeness = [=](const Moved& found) { return likeness(move, found); },
            .text = text,
            .begun = move.begun,
            .send = [=] { return postMove(providers, move, path, body); },
            .latest = [=] { return latestMoves(providers, move); }};
}

}  // namespace

// The gesture and the boxes have to be set already, since writeOf builds its path from them. The
// amount and the reason play no part in it.
Task<void> prepareCashMove(Providers providers, CashMove move) {
    return prepareRecord(providers, writeOf(providers, move));
}

Task<QString> moveCash(Providers providers, CashMove move) {
    const Moved moved = co_await recordOnce(providers, writeOf(providers, move));
    co_return moved.answer;
}
