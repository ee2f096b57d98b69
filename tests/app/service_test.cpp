/*
 * Tests the local service that the other tests run against, over real HTTP. An Asker signs in,
 * sends one request at a time and gives back status, body and network error together. The cases
 * check that a change shows wherever it should, that requests are refused with the right status,
 * that ordered misbehaviour starts and stops as asked, and that the program's own readers accept
 * the answers.
 */
#include <gmock/gmock.h>

#include <QEventLoop>
#include <QNetworkReply>

#include "app/records/account.h"
#include "app/records/page.h"
#include "app/records/parties.h"
#include "tests/service/local_service.h"

namespace {

struct Asked {
    int status;
    Json body;
    QNetworkReply::NetworkError error;
};

// Asks the service as the program would, and waits.
class Asker {
public:
    // Signs in at once and keeps that token for good, so an asker made before the sessions end
    // goes on sending the old one.
    explicit Asker(LocalService& service, const Login& login = logins::owner)
        : service_{service}, token_{service.signIn(login)["token"].get<QString>()} {}

    // The line is split at its first space: "GET /dettes" gives the method "GET" and the path
    // "/dettes". The default body is null, which sends no content.
    Asked operator()(const QString& line, const Json& body = {}) {
        QNetworkRequest request{QUrl{service_.url() + line.section(' ', 1)}};
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
        request.setRawHeader("Authorization", "Bearer " + token_.toUtf8());
        // Zero leaves the header out, so the service has to choose the shop by itself.
        if (shop) request.setRawHeader("X-Boutique", QByteArray::number(shop));
        request.setTransferTimeout(int(patience.count()));
        const QByteArray text = body.is_null() ? QByteArray() : writeJson(body);
        const std::unique_ptr<QNetworkReply> reply{
            network_.sendCustomRequest(request, line.section(' ', 0, 0).toUtf8(), text)};
        QEventLoop wait;
        QObject::connect(reply.get(), &QNetworkReply::finished, &wait, &QEventLoop::quit);
        // Failures and timeouts finish the reply too, so the wait ends even if the service doesn't
        // answer.
        wait.exec();
        // Without an HTTP answer there is no such attribute and the status is 0.
        const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        // What is not JSON becomes a null body instead of throwing, so a test can still look at
        // the status and the error.
        return {status, tryParseJson(reply->readAll()).value_or(Json()), reply->error()};
    }

    int shop = 0;
    Millis patience = 20s;

private:
    LocalService& service_;
    QString token_;
    QNetworkAccessManager network_;
};

}  // namespace

TEST(LocalService, SettlingPartOfADebtChangesEverythingThatFollowsFromIt) {
    LocalService service;
    Asker ask{service};
    const auto owed = [&] { return ask("GET /dettes").body["data"]["soldes"]["creances"].get<int>(); };
    // Compared with later instead of a fixed sum, so that other debts in the service's data may
    // change.
    const int owedBefore = owed();

    const Json settlement = {
        {"montant", 25'000}, {"mode", "wave"}, {"date_paiement", nullptr}, {"dans_le_budget", false}};
    // The debt stands at 75,000 before, so paying 25,000 leaves 50,000. That must then show in the
    // shop's balance, in the client's total, which is sent as text, and in the newest payment,
    // which comes first.
    const Json debt = ask("POST /dettes/1/regler", settlement).body["data"];
    EXPECT_EQ(debt["statut"], "partielle");
    EXPECT_EQ(debt["reste_a_payer"], 50'000);
    EXPECT_EQ(owed(), owedBefore - 25'000);
    EXPECT_EQ(ask("GET /clients/1").body["data"]["total_du"], "50000");
    EXPECT_EQ(ask("GET /paiements").body["data"][0]["dette_id"], 1);
    EXPECT_EQ(service.lastRequest("POST /dettes/1/regler").body["montant"], 25'000);

    // One franc more than what is left, the smallest amount that must be refused.
    const Asked tooMuch =
        ask("POST /dettes/1/regler", {{"montant", 50'001}, {"mode", "wave"}, {"dans_le_budget", false}});
    EXPECT_EQ(tooMuch.status, 422);
    EXPECT_EQ(tooMuch.body["errors"]["montant"][0], "Le reste à payer est de 50000 F.");
}

TEST(LocalService, RefusesWhoMayNotAsk) {
    LocalService service;
    Asker owner{service}, employee{service, logins::employee}, administrator{service, logins::administrator};
    EXPECT_EQ(employee("GET /clients").status, 200);
    EXPECT_EQ(employee("GET /dettes/1").status, 403) << "the till is closed to her";
    EXPECT_EQ(administrator("GET /dettes").status, 403) << "there is no shop";
    EXPECT_EQ(owner("GET /dettes/999").status, 404);
    // From here on the same token asks for another shop, so the refusal can only come from the
    // header.
    owner.shop = 4;
    EXPECT_EQ(owner("GET /dettes").status, 403) << "the shop is another's";
    service.endAllSessions();
    EXPECT_EQ(owner("GET /auth/moi").status, 401);
}

TEST(LocalService, MisbehavesAsAskedAndAsLongAsAsked) {
    LocalService service;
    Asker ask{service};
    // The trouble is tied to one request and to one answer: asking for clients in between neither
    // fails nor uses it up.
    service.failWith(503, "GET /dettes", 1);
    EXPECT_EQ(ask("GET /clients").status, 200);
    EXPECT_EQ(ask("GET /dettes").status, 503);
    EXPECT_EQ(ask("GET /dettes").status, 200);

    // Each trouble is lifted before the next begins. Those below are given no count and would
    // otherwise last into the following check.
    const auto errorOf = [&](auto trouble) {
        trouble();
        const auto error = ask("GET /dettes").error;
        service.behave();
        return error;
    };
    EXPECT_EQ(errorOf([&] { service.answerSlowly(50ms); }), QNetworkReply::NoError);
    // Far below the five seconds that the service will take, so it is the asker that gives up. Qt
    // reports its own timeout as a cancelled operation.
    ask.patience = 100ms;
    EXPECT_EQ(errorOf([&] { service.answerSlowly(5s); }), QNetworkReply::OperationCanceledError);
    EXPECT_EQ(errorOf([&] { service.neverAnswer(); }), QNetworkReply::OperationCanceledError);
    // Set back so that the errors below come from the connection and can't be mistaken for a
    // timeout.
    ask.patience = 20s;
    EXPECT_EQ(errorOf([&] { service.dropConnection(); }), QNetworkReply::RemoteHostClosedError);
    EXPECT_EQ(errorOf([&] { service.cutAnswer(); }), QNetworkReply::RemoteHostClosedError);
    EXPECT_EQ(errorOf([&] { service.refuseToken(); }), QNetworkReply::AuthenticationRequiredError);
    // With no trouble at all the answer is good again, which shows that nothing of the earlier
    // ones is left.
    EXPECT_EQ(errorOf([] {}), QNetworkReply::NoError);

    service.answerInstead("<html>");
    EXPECT_TRUE(ask("GET /dettes").body.is_null());
}

// Each answer, read as the program reads it.
TEST(LocalService, SpeaksSoThatTheProgramUnderstands) {
    LocalService service;
    Asker ask{service};
    // The type is deduced from the reader passed in. Each element on the answered page goes
    // through that reader, so one it can't read throws before there is a total to compare.
    const auto page = [&]<class T>(const QString& line, T (*read)(const Json&)) {
        return parsePaginatedPage<T>(pageEnvelope(ask(line).body), read).total;
    };
    for (const Login& login : {logins::owner, logins::employee, logins::administrator, logins::memberOfTwoShops})
        EXPECT_NO_THROW(readRecord<SessionModel>(service.signIn(login)));
    EXPECT_EQ(page("GET /ventes", readRecord<VenteModel>), 300);
    EXPECT_EQ(page("GET /achats", readRecord<AchatModel>), 24);
    EXPECT_EQ(page("GET /stocks/31/articles", readRecord<ArticleStockModel>), 40);
    // The exact number is left open where it isn't fixed here; it need only be more than 300.
    EXPECT_GT(page("GET /stocks/31/mouvements", readRecord<MouvementStockModel>), 300);
    EXPECT_GT(page("GET /paiements", readRecord<PaiementModel>), 300);
    EXPECT_GT(page("GET /equipe/activite", readRecord<ActiviteModel>), 300);
    // The debts share their answer with the balances, so their page has to be taken out before it
    // is read.
    EXPECT_EQ(parsePaginatedPage<DetteModel>(pageEnvelope(ask("GET /dettes").body["data"]["dettes"])).total, 80);
    EXPECT_NO_THROW(readRecord<DetailArticleModel>(ask("GET /stocks/31/articles/1/appareils").body["data"]));
}
