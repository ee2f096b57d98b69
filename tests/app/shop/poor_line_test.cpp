/*
 * Runs the shop's writes against a local service that drops requests, answers late or loses its
 * answers, and compares what the user is told with what the service has recorded. Tables pair a
 * request line with the task that sends it and with a way to read or change the service's records;
 * the tests walk through them. `ShopOnAPoorLine` holds the service, the program's providers and a
 * clock moved by hand, and its `outcomeOf` runs a write to its end, letting the test interfere
 * once the request is on its way. The last test mixes errands and troubles at random from a seed.
 */
#include <gtest/gtest.h>
#include <QRandomGenerator>
#include <QTest>

#include "app/core/app_settings.h"
#include "app/core/session.h"
#include "app/core/startup_values.h"
#include "app/core/unanswered_writes.h"
#include "app/shop/services/cash.h"
#include "app/shop/services/clients.h"
#include "app/shop/services/debts.h"
#include "app/shop/services/payments.h"
#include "app/shop/services/purchases.h"
#include "app/shop/services/sales.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_edits.h"
#include "app/shop/services/stock_movements.h"
#include "app/shop/services/suppliers.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/surroundings.h"

// A write over a poor line is done once, and told as done only when it is.

namespace {

// The ids from 7001 on are records that the constructor below adds; the others must already be in
// the service's world. The tables spell the same ids inside their request lines, as in "PUT
// /caisses/4" for `rent`, so a number changed here must be changed there too.
constexpr qint64 safe = 3, rent = 4, emptyBox = 7001, draft = 7002, bought = 7003, payment = 7004, debt = 2,
                 phone = 7005;

struct ShopOnAPoorLine : Surroundings {
    ManualClock clock{now()};
    // Handed over with many of the writes. A second attempt made with the same value stands for
    // the same form sent again.
    DateTime begun = now();
    // Refers to the service's own records, so a test reads what was really recorded and can play a
    // colleague by writing to them.
    server::Shop& shop = service.world().shops.front();
    DetteModel owed;
    const qint64 depot = shop.depots.front().id, phoneModel = shop.devices.front().product;
    const qint64 cable = std::ranges::find(shop.products, QString{"Câble USB-C 1 m"}, &server::Product::name)->id;

    ShopOnAPoorLine() {
        shop.boxes.push_back({emptyBox, "Voyage", "libre"});
        // Two purchases that differ in id and state alone: the draft can be validated, the valid
        // one cancelled.
        for (const qint64 id : {draft, bought})
            shop.purchases.push_back({.id = id,
                                      .number = "A-99",
                                      .date = now(),
                                      .supplier = "Ndar Import",
                                      .lines = {{id + 100, cable, 1, 900}},
                                      .state = id == draft ? "brouillon" : "valide"});
        shop.devices.push_back({.id = phone, .product = phoneModel, .depot = depot, .entered = now()});
        shop.payments.push_back({.id = payment, .amount = 7'000, .method = "wave", .date = now()});
        startProgram();
        // Loaded after `startProgram`, because the session must be open first. This copy doesn't
        // follow later payments on the debt.
        owed = *resultOf(providers.load(debtFileProvider, debt)).debt;
        // `outcomeOf` takes a counted request for the write being sent, so those of the start must
        // not count.
        service.forgetRequests();
    }

    // After a kill the files are kept in `nextFolder`, a member that goes with this object; they
    // are directed back to `folder` first.
    ~ShopOnAPoorLine() { keepFilesIn(folder); }

    void startProgram() {
        resultOf(openSession(providers, newSession()));
        providers.claim();
        // Replaces the question to the user by an immediate 0, so no test waits for somebody to
        // choose.
        providers.set(lostWriteQuestionProvider,  // who is asked knows the record that is there
                      [](std::vector<ArrivedRecord>) -> Task<std::optional<int>> { co_return 0; });
    }

    // All that the next one knows is what this one has noted on disk. Gives what its user is told to look at.
    QStringList killProgramAndStartAnother() {
        const QString notes = "/sans_reponse.json", known = supportFolder() + notes;
        // An empty JSON array or object takes two bytes, so a size above 2 means that a write is
        // noted. The wait is in real time, up to 20 seconds.
        EXPECT_TRUE(QTest::qWaitFor([&] { return QFileInfo{known}.size() > 2; }, 20'000));
        // `QFile::copy` doesn't overwrite, so the notes are put in place before the new program
        // can make a file of that name.
        QFile::copy(known, nextFolder.path() + notes);
        keepFilesIn(nextFolder);
        providers.changeOwner();  // the old one sends nothing any more
        // The old providers are kept, not destroyed: this runs from within `outcomeOf`, while the
        // write started with them is still on its way.
        killed = std::exchange(providers, {});
        startProgram();
        return takeInterruptedWrites(providers);
    }

    // The failure the user is told of; empty when the write is recorded. `whenSent` runs while it is on its way.
    QString outcomeOf(Task<void> work, const QString& line, const std::function<void()>& whenSent) {
        // Without a value while the write runs, then "" for success or the message of the failure.
        std::optional<QString> told;
        // The coroutine gets the task and the pointer as parameters, which live in its frame.
        // Captures would live in the lambda object, which is gone after this statement.
        start([](Task<void> work, std::optional<QString>* told) -> Task<void> {
            try {
                co_await work;
                *told = "";
            } catch (const ApiException& failure) {
                *told = failure.message;
            }
        }(std::move(work), &told));
        bool isOnItsWay = false;
        // Each turn lets the events run until the write ends, its request is first seen or nothing
        // is left to answer. Only in the last case does the clock move, a second at a time, so
        // waits and repeats fall due without real waiting. Sixty such seconds without an outcome
        // end the loop.
        for (int second = 0; !told && second < 60;) {
            // True once at most, since `isOnItsWay` is set before `whenSent` is called; a repeated
            // request doesn't call it again.
            const auto isNews = [&] { return !isOnItsWay && service.countRequests(line) > 0; };
            process([&] { return told || isAllAnswered() || isNews(); });
            if (isNews()) {
                isOnItsWay = true;
                whenSent();
            } else if (!told) {
                clock.advance(1s);
                ++second;
            }
        }
        // A write that hangs gives this text instead of "", so a test that expects success fails
        // with a readable reason.
        return told.value_or("nothing, for a minute");
    }

private:
    const QTemporaryDir nextFolder{folder.filePath("XXXXXX")};
    Providers killed;

    static void process(const std::function<bool()>& isOver) {
        // This limit runs on real time, not on the manual clock, and keeps a condition that never
        // comes true from blocking the test.
        for (const QDeadlineTimer limit{5s}; !isOver() && !limit.hasExpired();) QCoreApplication::processEvents();
    }
};

using Shop = ShopOnAPoorLine;

// `line` names the case, says which request gets into trouble and tells `outcomeOf` what to watch
// for. `done` must rise by exactly one, so deletions count negatively: five suppliers give -5, the
// four that are left give -4. A change of state goes from 0 to 1.
struct Write {
    const char* line;
    std::function<Task<void>(Shop& at)> make;
    std::function<qint64(const server::Shop& shop)> done;  // one more each time that it is done
};

// Lets writes with different results share the type `Task<void>`. The task is taken by value, so
// it lives in this coroutine's frame until it has ended.
template <class T>
Task<void> noResult(Task<T> task) {
    co_await std::move(task);
}

const auto count = [](const auto& records) { return qint64(records.size()); };
const auto cancelled = [](const auto& records) {
    return std::ranges::count_if(records, [](const auto& record) { return record.isCancelled; });
};
// Fills in the beginning here, so that the entries for cash leave it out.
Task<void> move(Shop& at, CashMove move) {
    move.begun = at.begun;
    return noResult(moveCash(at.providers, move));
}

// One test sends all of these to the same shop, in this order, so an entry must still find its
// record as the earlier ones leave it. Phone 7005, for one, gets its number and its status before
// it is deleted, and the debt is settled before it is cancelled. Another test gives each entry a
// new shop, so none may depend on an earlier one either.
const Write writes[]{
    {"POST /achats",
     [](Shop& at) {
         const NewPurchase typed{.supplier = "Touba", .lines = {{{.id = at.cable}, 10, 900}}, .begun = at.begun};
         return noResult(createPurchase(at.providers, typed));
     },
     [](auto& shop) { return count(shop.purchases); }},
    {"POST /achats/7002/valider",
     [](Shop& at) { return noResult(validatePurchase(at.providers, draft, {.paid = 500})); },
     [](auto& shop) { return count(shop.payments); }},
    {"POST /achats/7003/annuler",
     [](Shop& at) { return noResult(cancelPurchase(at.providers, {.id = bought, .statut = "valide"})); },
     [](auto& shop) { return qint64(find(shop.purchases, bought)->state == "annule"); }},
    {"POST /fournisseurs",
     [](Shop& at) {
         return saveSupplier(at.providers, {"Touba", "77 000 11 22", at.begun});
     },
     [](auto& shop) { return count(shop.suppliers); }},
    {"DELETE /fournisseurs/1", [](Shop& at) { return deleteSupplier(at.providers, {.id = 1}); },
     [](auto& shop) { return -count(shop.suppliers); }},
    {"POST /stocks/31/appareils/7005/numero",
     [](Shop& at) {
         return noResult(updateDeviceNumber(at.providers, at.depot, at.phoneModel, {.id = phone}, "F9FXK1ABCD12"));
     },
     [](auto& shop) { return qint64(!find(shop.devices, phone)->imei.isEmpty()); }},
    {"POST /stocks/31/appareils/7005/statut",
     [](Shop& at) { return setDeviceStatus(at.providers, at.depot, at.phoneModel, {.id = phone}, "sav"); },
     [](auto& shop) { return qint64(find(shop.devices, phone)->state == "sav"); }},
    {"DELETE /stocks/31/appareils/7005",
     [](Shop& at) { return deleteDevice(at.providers, at.depot, at.phoneModel, {.id = phone}); },
     [](auto& shop) { return -count(shop.devices); }},
    {"POST /paiements",
     [](Shop& at) { return noResult(recordFreePayment(at.providers, {.amount = 4'000, .begun = at.begun})); },
     [](auto& shop) { return count(shop.payments); }},
    {"POST /paiements/7004/annuler",
     [](Shop& at) {
         // The constructor adds this payment without `isIncoming`, so it is shown as an outgoing
         // one.
         PaiementModel shown;
         shown.id = payment;
         shown.sens = "sortant";
         return cancelPayment(at.providers, shown);
     },
     [](auto& shop) { return cancelled(shop.payments); }},
    {"POST /dettes",
     [](Shop& at) {
         const NewDebt typed{.amount = 4'000, .party = "Modou", .date = now().date(), .begun = at.begun};
         return noResult(createDebt(at.providers, typed));
     },
     [](auto& shop) { return count(shop.debts); }},
    {"POST /dettes/2/regler",
     [](Shop& at) {
         const SettlementRequest typed{.amount = 4'000, .date = now().date(), .isInBudget = true, .begun = at.begun};
         return settleDebt(at.providers, at.owed, typed);
     },
     [](auto& shop) { return count(shop.payments); }},
    {"POST /dettes/2/echeance",
     [](Shop& at) { return setDebtDueDate(at.providers, at.owed, now().date().addDays(40)); },
     [](auto& shop) { return qint64(find(shop.debts, debt)->due == now().date().addDays(40)); }},
    {"POST /dettes/2/annuler",
     [](Shop& at) {
         // `owed` was loaded at the start, and the entry that settles this debt may have paid
         // 4'000 since. The sum is brought up to date, as a user who had just looked at the debt
         // would see it.
         at.owed.montantPaye = at.shop.paid(*find(at.shop.debts, debt));
         return cancelDebt(at.providers, at.owed);
     },
     [](auto& shop) { return cancelled(shop.debts); }},
    {"POST /budget/depenses",
     [](Shop& at) { return recordExpense(at.providers, {.amount = 4'000, .reason = "Repas", .begun = at.begun}); },
     [](auto& shop) { return count(shop.expenses); }},
    {"POST /budget/depenses/1/annuler", [](Shop& at) { return cancelExpense(at.providers, 1); },
     [](auto& shop) { return cancelled(shop.expenses); }},
    {"PUT /budget", [](Shop& at) { return setBudget(at.providers, {}, 30'000'000); },
     [](auto& shop) { return qint64(shop.budget->declared == 30'000'000); }},
    {"POST /caisses", [](Shop& at) { return noResult(createCashBox(at.providers, "Épargne", 5'000, at.begun)); },
     [](auto& shop) { return count(shop.boxes); }},
    {"PUT /caisses/4", [](Shop& at) { return renameCashBox(at.providers, {.id = rent}, "Loyer et charges"); },
     [](auto& shop) { return qint64(find(shop.boxes, rent)->name == "Loyer et charges"); }},
    {"DELETE /caisses/7001", [](Shop& at) { return closeCashBox(at.providers, emptyBox); },
     [](auto& shop) { return qint64(find(shop.boxes, emptyBox)->isClosed); }},
    {"POST /caisses/3/mouvements",
     [](Shop& at) { return move(at, {.box = safe, .amount = 5'000, .reason = "Apport"}); },
     [](auto& shop) { return count(shop.cashMoves); }},
    {"POST /caisses/transfert",
     [](Shop& at) {
         // A transfer notes two moves, so `done` halves their count. That works from an odd number
         // too: 7 moves give 3, and 9 give 4.
         return move(at, {.gesture = CashGesture::transferer, .box = safe, .target = rent, .amount = 5'000});
     },
     [](auto& shop) { return count(shop.cashMoves) / 2; }},
    {"POST /caisses/mouvements/4/annuler", [](Shop& at) { return cancelCashMovement(at.providers, safe, 4); },
     [](auto& shop) { return cancelled(shop.cashMoves); }},
};

// `begins` is called before the write is sent, `goesOn` once its request has been seen.
// `isRecordedAtOnce` is what the first attempt must tell: true for success, false for a failure.
struct Trouble {
    const char* what;
    std::function<void(LocalService& service, const QString& line)> begins;
    std::optional<bool> isRecordedAtOnce;                 // none: where the beginning of an answer tells enough
    std::function<void(Shop& at)> goesOn = [](Shop&) {};  // while the write is on its way
};

constexpr Millis slow = 5s;

// Moves the clock by as much as the answer was delayed, so the write's own answer falls due while
// readings can no longer get through.
void loseTheLine(Shop& at) {
    at.service.dropConnection("GET");
    at.clock.advance(slow);
}

// Where the write itself must fail, it is made to fail twice: after a single loss the program can
// send it again and succeed. A lost answer happens once, and the write must then still be told as
// recorded.
const Trouble troubles[]{
    {"there is no line", [](auto& service, auto&) { service.dropConnection(); }, false},
    {"it never arrives", [](auto& service, auto& line) { service.dropConnection(line, 2); }, false},
    {"the service is down", [](auto& service, auto& line) { service.failWith(503, line, 2); }, false},
    {"the answer is lost", [](auto& service, auto& line) { service.loseAnswer(line, 1); }, true},
    {"half of the answer is lost", [](auto& service, auto& line) { service.cutAnswer(line, 1); }, true},
    {"the answer is lost, then the line",
     [](auto& service, auto& line) {
         // Both apply to the same request: its answer comes five seconds late and is cut as well.
         // How much is left may or may not be enough, so the expected outcome stays open.
         service.answerSlowly(slow, line, 1);
         service.cutAnswer(line, 1);
     },
     {},
     loseTheLine},
    {"the line is lost right after", [](auto& service, auto& line) { service.answerSlowly(slow, line, 1); }, true,
     loseTheLine},
};

}  // namespace

TEST(PoorLine, EveryWriteIsDoneOnceAndToldOnlyWhenItIs) {
    for (const Trouble& trouble : troubles) {
        // One shop for each trouble, shared by all the writes of the table.
        Shop at;
        for (const Write& write : writes) {
            SCOPED_TRACE(std::string{write.line} + ": " + trouble.what);
            const qint64 before = write.done(at.shop);
            // Used for both attempts with the same `begun`, as when a user presses the button
            // again on an open form. The requests are forgotten each time, or the second attempt
            // would seem to be on its way before it is sent.
            const auto save = [&](const auto& goesOn) {
                at.service.forgetRequests();
                return at.outcomeOf(write.make(at), write.line, [&] { goesOn(at); });
            };
            trouble.begins(at.service, write.line);
            const QString told = save(trouble.goesOn);
            // Without an expected outcome, `told` is compared with itself and this passes.
            EXPECT_EQ(told.isEmpty(), trouble.isRecordedAtOnce.value_or(told.isEmpty())) << qPrintable(told);
            at.service.behave();
            if (!told.isEmpty()) EXPECT_EQ(save([](Shop&) {}), "") << "the second time";
            // One more over both attempts together: two would mean that the repeated write was
            // recorded twice, none that it was lost.
            EXPECT_EQ(write.done(at.shop), before + 1);
        }
    }
}

TEST(PoorLine, WhatIsDoneAgainAfterTheProgramWasKilledIsDoneOnce) {
    for (const Write& write : writes) {
        SCOPED_TRACE(write.line);
        Shop at;
        const qint64 before = write.done(at.shop);
        // The request is held back, so the first program is replaced before it has an outcome to
        // tell.
        at.service.holdBack(write.line, 1);
        QStringList told;
        at.outcomeOf(write.make(at), write.line, [&] {
            told = at.killProgramAndStartAnother();
            at.service.behave();
        });
        EXPECT_EQ(told.size(), 1);
        // The form is opened again in the new program, so the beginning differs from that of the
        // interrupted write. It must be matched to it all the same, or it would be recorded twice.
        at.begun = now();
        // No request matches "nothing", so the callback stays unused. The outcome isn't looked at
        // either; the record counts.
        at.outcomeOf(write.make(at), "nothing", [] {});
        EXPECT_EQ(write.done(at.shop), before + 1);
    }
}

TEST(PoorLine, NoWriteGoesOnInAShopThatIsOpenedMeanwhile) {
    for (const Write& write : writes) {
        SCOPED_TRACE(write.line);
        Shop at;
        const qint64 own = *at.providers.read(currentShopProvider);
        // At the first request the user moves to another shop. The write may then succeed or fail,
        // but whatever it still sends must name the shop it began in.
        at.outcomeOf(write.make(at), "", [&at, own] {
            setActiveSpace(at.providers, own + 1);
            bumpSessionRevision(at.providers);
        });
        // Readings are left out, since those for the newly opened shop may name that one.
        for (const ReceivedRequest& request : at.service.requests())
            if (request.method != u"GET") EXPECT_EQ(request.header("X-Boutique"), QString::number(own));
    }
}

TEST(PoorLine, ChangesOfOneRecordGoOutInTheirOrder) {
    Shop at;
    const QDate today = now().date();
    // The first change is lost once and has to be sent again. Were the second to overtake it, the
    // debt would end with the date 20 days ahead instead of 28.
    at.service.dropConnection("POST", 1);
    Task<void> first = setDebtDueDate(at.providers, at.owed, today.addDays(20));
    Task<void> second = setDebtDueDate(at.providers, at.owed, today.addDays(28));
    const auto both = [](Task<void> first, Task<void> second) -> Task<void> {
        co_await first;
        co_await second;
    };
    EXPECT_EQ(at.outcomeOf(both(std::move(first), std::move(second)), "POST", [] {}), "");
    EXPECT_EQ(find(at.shop.debts, debt)->due, today.addDays(28));
}

namespace {

// Both accessors give references into the service's records, so a test can set a field as well as
// read it.
struct Edit {
    const char* line;
    std::function<Task<void>(Shop& at, const QString& typed)> save;  // from a form that was opened at the beginning
    std::function<QString&(server::Shop& shop)> fact, other;         // what is typed, and what a colleague changes
};

// Each form was opened on "Awa Diop" and "77 000 11 22", whatever the fields are, even a town or a
// defect. The tests put the same two texts into the records where the form has to agree with them.
const Edit edits[]{
    {"PUT /clients/1",
     [](Shop& at, const QString& typed) {
         const ClientModel shown{.id = 1, .nom = "Awa Diop", .ville = "77 000 11 22"};
         return noResult(changeClient(at.providers, shown, {.name = typed, .town = "77 000 11 22"}));
     },
     [](auto& shop) -> QString& { return shop.clients.front().name; },
     [](auto& shop) -> QString& { return shop.clients.front().town; }},
    {"PUT /fournisseurs/1",
     [](Shop& at, const QString& typed) {
         return changeSupplier(at.providers, {.id = 1, .nom = "Awa Diop", .telephone = "77 000 11 22"},
                               {typed, "77 000 11 22"});
     },
     [](auto& shop) -> QString& { return shop.suppliers.front().name; },
     [](auto& shop) -> QString& { return shop.suppliers.front().phone; }},
    {"POST /stocks/31/articles/29/modifier",  // which is found by its name
     [](Shop& at, const QString& typed) {
         ArticleStockModel shown{.stockId = at.depot, .produitId = at.cable, .produit = ProduitModel{.id = at.cable}};
         shown.produit->nom = "Awa Diop";
         // The entry starts as a copy of what is shown, so the name is the one thing that differs.
         ArticleEntry entry = entryOf(shown);
         entry.nom = typed;
         return updateStockArticle(at.providers, shown, entry);
     },
     [](auto& shop) -> QString& { return find(shop.products, 29)->name; },
     [](auto& shop) -> QString& { return find(shop.products, 29)->model; }},
    {"POST /stocks/31/appareils/7005/etat",
     [](Shop& at, const QString& typed) {
         const AppareilModel shown{.id = phone, .etat = "Awa Diop", .defauts = {"77 000 11 22"}};
         return noResult(updateDeviceCondition(at.providers, at.depot, at.phoneModel, shown,
                                               {.etat = typed, .defauts = shown.defauts}, {}));
     },
     [](auto& shop) -> QString& { return find(shop.devices, phone)->condition; },
     [](auto& shop) -> QString& {
         // Makes sure that there is a first defect to refer to, even when the phone has none yet;
         // further ones are dropped.
         find(shop.devices, phone)->defects.resize(1);
         return find(shop.devices, phone)->defects.front();
     }},
};

}  // namespace

TEST(PoorLine, WhatIsTypedLastIsSavedWhateverAnEarlierAttemptHasDone) {
    for (const Edit& edit : edits) {
        SCOPED_TRACE(edit.line);
        Shop at;
        edit.fact(at.shop) = "Awa Diop";
        edit.other(at.shop) = "77 000 11 22";
        at.service.dropConnection(edit.line);
        // With the readings lost too, the program can't look up whether its write arrived, so it
        // must tell the user that this isn't known yet.
        const auto loseReading = [&at] { at.service.dropConnection("GET"); };
        const QString told = at.outcomeOf(edit.save(at, "Awa Ba"), edit.line, loseReading);
        EXPECT_TRUE(told.contains("on ne sait pas encore")) << qPrintable(told);
        EXPECT_NE(at.outcomeOf(edit.save(at, "Awa Ba"), edit.line, [] {}), "") << "there is still no line";

        at.service.behave();
        // Sets the record as if the lost write had been done, though the program was never told
        // so.
        edit.fact(at.shop) = "Awa Ba";  // it has arrived all the same
        edit.other(at.shop) = "77 000 11 33";
        at.service.forgetRequests();
        // The typed name equals the one the form was opened with. Taken as unchanged it would not
        // be sent, and "Awa Ba" would stay; the attempt in doubt is why it must go out.
        EXPECT_EQ(at.outcomeOf(edit.save(at, "Awa Diop"), edit.line, [] {}), "");
        EXPECT_EQ(edit.fact(at.shop), "Awa Diop") << "typed again as it was";
        // The form still holds the number ending in 22, which must not undo the colleague's 33.
        EXPECT_EQ(edit.other(at.shop), "77 000 11 33");
    }
}

TEST(PoorLine, WhatWasRefusedIsNotTakenForWhatAColleagueHasTypedSince) {
    for (const Edit& edit : edits) {
        SCOPED_TRACE(edit.line);
        Shop at;
        edit.fact(at.shop) = "Awa Diop";
        edit.other(at.shop) = "77 000 11 22";
        // A refusal is a definite answer, unlike a lost connection, so nothing is left in doubt.
        // When the name becomes "Awa Ba" afterwards, that is a colleague's doing, and a form that
        // changes nothing must leave it.
        at.service.failWith(422, edit.line, 1);
        EXPECT_NE(at.outcomeOf(edit.save(at, "Awa Ba"), edit.line, [] {}), "");
        edit.fact(at.shop) = "Awa Ba";
        EXPECT_EQ(at.outcomeOf(edit.save(at, "Awa Diop"), edit.line, [] {}), "") << "nothing else was typed";
        EXPECT_EQ(edit.fact(at.shop), "Awa Ba");
    }
}

namespace {

// Cases where sending the lost change again would go over something the user hasn't seen, such as
// a payment on a sale that is being cancelled.
struct Overtaken {
    const char* line;
    std::function<Task<void>(Shop& at)> make;
    std::function<void(server::Shop& shop)> colleague;  // does so while the change is lost on its way
};

const Overtaken overtaken[]{
    {"POST /ventes",
     [](Shop& at) {
         return noResult(
             cancelSale(at.providers, resultOf(at.providers.load(saleDetailProvider, at.shop.sales.back().id))));
     },
     [](auto& shop) {
         shop.payments.push_back({.id = 1, .isIncoming = true, .amount = 95'000, .sale = shop.sales.back().id});
     }},
    {"POST /achats/7003/annuler",
     [](Shop& at) { return noResult(cancelPurchase(at.providers, {.id = bought, .statut = "valide"})); },
     [](auto& shop) { shop.payments.push_back({.id = 1, .amount = 300, .purchase = bought}); }},
    {"POST /achats/7002/annuler",
     [](Shop& at) { return noResult(cancelPurchase(at.providers, {.id = draft, .statut = "brouillon"})); },
     [](auto& shop) { find(shop.purchases, draft)->state = "valide"; }},
    {"POST /dettes/2/annuler", [](Shop& at) { return cancelDebt(at.providers, at.owed); },
     [](auto& shop) { shop.payments.push_back({.id = 1, .amount = 300, .debt = debt}); }},
    {"POST /dettes/2/echeance",
     [](Shop& at) { return setDebtDueDate(at.providers, at.owed, now().date().addDays(40)); },
     [](auto& shop) { find(shop.debts, debt)->due = now().date().addDays(90); }},
    {"POST /ventes",
     [](Shop& at) {
         // The last sale is handed over together with the new one; a colleague's payment on that
         // old sale is what must stop the repeat.
         const VenteModel old = resultOf(at.providers.load(saleDetailProvider, at.shop.sales.back().id));
         const SaleRequestLine line{.produitId = at.cable, .prixVenteUnitaire = 2'000};
         return noResult(recordSale(at.providers, {{.lignes = {line}, .modePaiement = "wave"}, old, at.begun}));
     },
     [](auto& shop) {
         shop.payments.push_back({.id = 1, .isIncoming = true, .amount = 700, .sale = shop.sales.back().id});
     }},
    {"PUT /budget", [](Shop& at) { return setBudget(at.providers, at.shop.budget->declared, 30'000'000); },
     [](auto& shop) { shop.budget->declared = 5'000'000; }},
    {"PUT /caisses/4",
     [](Shop& at) { return renameCashBox(at.providers, {.id = rent, .nom = "Loyer"}, "Loyer et charges"); },
     [](auto& shop) { find(shop.boxes, rent)->name = "Bail"; }},
    {"POST /stocks/31/seuil",
     [](Shop& at) {
         const ProduitModel cable{.id = at.cable, .nom = find(at.shop.products, at.cable)->name};
         return setStockThreshold(at.providers, *resultOf(articleInDepot(at.providers, at.depot, cable)), 9);
     },
     [](auto& shop) { std::ranges::find(shop.stock, 29, &server::StockItem::product)->threshold = 3; }},
    {"POST /stocks/31/appareils/7005/numero",
     [](Shop& at) {
         return noResult(updateDeviceNumber(at.providers, at.depot, at.phoneModel, {.id = phone}, "F9FXK1ABCD12"));
     },
     [](auto& shop) { find(shop.devices, phone)->imei = "F9FXK1ABCD34"; }},
    {"POST /stocks/31/appareils/7005/statut",
     [](Shop& at) { return setDeviceStatus(at.providers, at.depot, at.phoneModel, {.id = phone}, "sav"); },
     [](auto& shop) { find(shop.devices, phone)->state = "vendu"; }},
};

}  // namespace

TEST(PoorLine, AChangeThatWasLostIsNotSentAgainOverWhatAColleagueHasDoneMeanwhile) {
    for (const Overtaken& change : overtaken) {
        SCOPED_TRACE(change.line);
        Shop at;
        Task<void> work = change.make(at);
        // One request alone is lost, so a repeat would get through. The count of one below shows
        // that there was none, and the user is told of a failure instead.
        at.service.dropConnection(change.line, 1);
        EXPECT_NE(at.outcomeOf(std::move(work), change.line, [&] { change.colleague(at.shop); }), "");
        EXPECT_EQ(at.service.countRequests(change.line), 1);
    }
}

TEST(PoorLine, AnEditThatWasLostIsSentAgainWithWhatAColleagueHasMadeOfTheRest) {
    for (const Edit& edit : edits) {
        SCOPED_TRACE(edit.line);
        Shop at;
        edit.other(at.shop) = "77 000 11 22";
        at.service.dropConnection(edit.line, 1);
        // Here, unlike in the test before, the colleague touches a field that the user left alone.
        // The change is sent again, but with the number ending in 33 in place of the 22 that the
        // form was opened with.
        const auto colleague = [&] { edit.other(at.shop) = "77 000 11 33"; };
        EXPECT_EQ(at.outcomeOf(edit.save(at, "Awa Ba"), edit.line, colleague), "");
        EXPECT_EQ(edit.fact(at.shop), "Awa Ba");
        EXPECT_EQ(edit.other(at.shop), "77 000 11 33");
    }
}

TEST(PoorLine, APhotoThatIsTakenOffAgainAfterALostAnswerGoes) {
    Shop at;
    const auto save = [&at](const DevicePhotoChange& photo) {
        return noResult(updateDeviceCondition(at.providers, at.depot, at.phoneModel, {.id = phone}, {}, photo));
    };
    const QString line = "POST /stocks/31/appareils/7005/etat";
    // The photo is stored, as the check below shows, but the answer is lost and so are the
    // readings, which leaves the program in doubt.
    at.service.loseAnswer(line, 1);
    const auto loseReading = [&at] { at.service.dropConnection("GET"); };
    EXPECT_NE(at.outcomeOf(save({.added = FormPart{.fileName = "a.jpg", .bytes = "a"}}), line, loseReading), "");
    EXPECT_NE(find(at.shop.devices, phone)->photo, "");
    at.service.behave();
    // This form has no photo and asks for no change of one. After the attempt in doubt it must
    // still take the stored photo off.
    EXPECT_EQ(at.outcomeOf(save({}), line, [] {}), "");
    EXPECT_EQ(find(at.shop.devices, phone)->photo, "");
}

TEST(PoorLine, AChangeInDoubtEndsOnceItsRecordHasGone) {
    Shop at;
    const auto save = [&at] {
        const DeviceEntry typed{.prixVente = 900, .produitId = at.phoneModel};
        return noResult(updateDevice(at.providers, at.depot, {.id = at.phoneModel}, {.id = phone}, typed));
    };
    const QString line = "POST /stocks/31/appareils/7005/modifier";
    at.service.dropConnection(line);
    EXPECT_TRUE(at.outcomeOf(save(), line, [&at] { at.service.dropConnection("GET"); }).contains("pas encore"));
    at.service.behave();
    // The phone is sold while the change is in doubt. The next attempt must end with a plain
    // reason, not with the same doubt again.
    find(at.shop.devices, phone)->state = "vendu";
    EXPECT_EQ(at.outcomeOf(save(), line, [] {}), "Cet appareil n’est plus dans ce stock.");
}

// A user who doesn't find the write in the list would record it again.
TEST(PoorLine, ListsAndTotalsTellWhatWasRecordedThoughTheyCantBeLoadedAgain) {
    Shop at;
    // These read what the program holds at the moment and load nothing, hence the two loads that
    // follow.
    const auto debts = [&] { return *at.providers.read(debtsListProvider, DebtFilters{}); };
    const auto payments = [&] { return *at.providers.read(paymentsListProvider, QString{}); };
    resultOf(at.providers.load(debtsListProvider, DebtFilters{}));
    resultOf(at.providers.load(paymentsListProvider, QString{}));
    const qint64 before = debts().page.balances.dettes;
    // The answer to the write arrives, but readings fail from then on. What the lists show
    // afterwards can thus come only from what the program noted itself.
    const auto record = [&at](Task<void> work) {
        at.service.behave();
        at.service.answerSlowly(slow, "POST");
        at.service.forgetRequests();
        EXPECT_EQ(at.outcomeOf(std::move(work), "POST", [&at] { loseTheLine(at); }), "");
        at.providers.flush();
    };

    record(noResult(recordFreePayment(at.providers, {.amount = 4'321})));
    EXPECT_EQ(payments().all->front().montant, 4'321);
    record(noResult(
        createDebt(at.providers, {.isReceivable = false, .amount = 30'000, .party = "Modou", .date = now().date()})));
    EXPECT_EQ(debts().all->front().resteAPayer, 30'000);
    EXPECT_EQ(debts().page.balances.dettes, before + 30'000);
    // Taken from the list, so the debt noted there must be complete enough to be settled.
    const DetteModel noted = debts().all->front();
    record(settleDebt(at.providers, noted, {.amount = 10'000, .date = now().date(), .isInBudget = true}));
    EXPECT_EQ(debts().all->front().resteAPayer, 20'000);
    EXPECT_EQ(debts().page.balances.dettes, before + 20'000);
    // The balance goes from 30'000 above its start to 20'000 after the payment, and back to the
    // start with this.
    record(cancelDebt(at.providers, debts().all->front()));
    EXPECT_TRUE(debts().all->front().isCancelled());
    EXPECT_EQ(debts().page.balances.dettes, before);
}

namespace {

Task<void> sellCables(Shop& at, qint64 count) {
    // Paid in full: 3 cables at 2'000 make 6'000.
    const SaleRequestLine line{.produitId = at.cable, .quantite = count, .prixVenteUnitaire = 2'000};
    return noResult(recordSale(
        at.providers, {{.lignes = {line}, .montantPaye = count * 2'000, .modePaiement = "wave"}, {}, at.begun}));
}

Task<void> receiveCables(Shop& at, qint64 count) {
    const qint64 depot = resultOf(at.providers.load(selectedStockProvider))->id;
    return recordStockMovement(at.providers,
                               {.stockId = depot,
                                .movement = {.produitId = at.cable, .quantite = count, .prixUnitaire = 900},
                                .begun = at.begun});
}

Task<void> payDebt(Shop& at, qint64 amount) {
    // Earlier errands may have paid part of this debt, so the file kept from before is dropped and
    // loaded again.
    at.providers.invalidate(debtFileProvider, debt);
    const DetteModel owed = *resultOf(at.providers.load(debtFileProvider, debt)).debt;
    return settleDebt(at.providers, owed,
                      {.amount = amount, .date = now().date(), .isInBudget = true, .begun = at.begun});
}

// Like `Write`, but with an amount that varies. `make` is a plain function pointer, so a lambda
// given here can't capture anything.
struct Errand {
    const char* line;
    Task<void> (*make)(Shop& at, qint64 amount);
    std::function<qint64(const server::Shop& shop)> done;
};
const Errand errands[]{
    {"POST /ventes", sellCables, [](auto& shop) { return count(shop.sales); }},
    {"POST /stocks", receiveCables, [](auto& shop) { return count(shop.movements); }},
    {"POST /dettes/2/regler", payDebt, [](auto& shop) { return count(shop.payments); }},
    {"POST /paiements",
     [](Shop& at, qint64 amount) {
         return noResult(recordFreePayment(at.providers, {.amount = amount, .begun = at.begun}));
     },
     [](auto& shop) { return count(shop.payments); }},
    {"POST /budget/depenses",
     [](Shop& at, qint64 amount) {
         return recordExpense(at.providers, {.amount = amount, .reason = "Repas", .begun = at.begun});
     },
     [](auto& shop) { return count(shop.expenses); }},
};

}  // namespace

// To look for more: TOLVI_SEEDS=100-200 build/debug/tests/app_tests --gtest_filter=PoorLine.ARandomDay*
TEST(PoorLine, ARandomDayEndsWithTheProgramAndTheServiceInAgreement) {
    // "1-2" runs seeds 1 and 2, "100-200" runs 101 of them, and a single number is both first and
    // last.
    const QList<QByteArray> seeds = qEnvironmentVariable("TOLVI_SEEDS", "1-2").toLatin1().split('-');
    for (int seed = seeds.front().toInt(); seed <= seeds.back().toInt(); ++seed) {
        Shop at;
        // Enough for the whole day: 40 steps of at most 3 cables sell 120.
        std::ranges::find(at.shop.stock, at.cable, &server::StockItem::product)->pieces = 200;
        // The errands, amounts and troubles are all drawn from this generator, so a seed that
        // fails can be run again.
        QRandomGenerator random{quint32(seed)};
        for (int step = 0; step < 40; ++step) {
            const Errand& errand = errands[random.bounded(int(std::size(errands)))];
            const qint64 before = errand.done(at.shop), amount = 1 + random.bounded(3);
            SCOPED_TRACE(QString{"seed %1, step %2: %3"}.arg(seed).arg(step).arg(errand.line).toStdString());
            at.clock.advance(1min);
            // A new beginning for each step, kept for all its attempts. Two steps can draw the
            // same errand and amount, and they must count as two writes, while the attempts of one
            // step count as one.
            at.begun = now();
            QString told = "not tried yet";
            for (int attempt = 0; !told.isEmpty() && attempt < 10; ++attempt) {
                at.service.behave();
                // With seven troubles this draws 0 to 8, and 7 and 8 mean none. From the seventh
                // attempt on there is no trouble at all, so the last four can settle whatever the
                // earlier ones left open.
                const auto trouble = random.bounded(int(std::size(troubles)) + 2);
                const bool isWell = attempt > 5 || trouble >= int(std::size(troubles));
                // Made before the trouble begins, because some errands load a depot or a debt
                // first, and that must succeed.
                Task<void> work = errand.make(at, amount);
                if (!isWell) troubles[trouble].begins(at.service, errand.line);
                at.service.forgetRequests();
                told = at.outcomeOf(std::move(work), errand.line, [&] {
                    if (!isWell) troubles[trouble].goesOn(at);
                });
            }
            ASSERT_EQ(told, "");
            ASSERT_EQ(errand.done(at.shop), before + 1);
        }

        at.service.behave();
        // Announces a change before the lists are loaded, so that the totals compared with the
        // service's records aren't those of an earlier load.
        noteShopDataChange(at.providers);
        EXPECT_EQ(resultOf(at.providers.load(salesListProvider, SalesFilters{})).page.total, count(at.shop.sales));
        EXPECT_EQ(resultOf(at.providers.load(paymentsListProvider, QString{})).page.total, count(at.shop.payments));
    }
}
