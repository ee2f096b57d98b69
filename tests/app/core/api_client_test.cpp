/*
 * Checks what the API client sends, how it words failures, and when it gives up, mostly against
 * the simulated service. Where the connection itself matters, FixedServer and Line stand in on
 * local ports, and TOLVI_API_BASE_URL leads the following requests to them. outcomeOf turns each
 * answer or failure into one string that can be compared. Waiting times pass on a manual clock, so
 * a test must first make sure that the request has really left.
 */
#include <QNetworkReply>
#include <QSignalSpy>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

#include "tests/app/core/core_fixture.h"

using namespace testing;

namespace {

// The answer to a request, or the message of its failure.
Task<QString> outcomeIn(Task<Json> task) {
    try {
        co_return QString::fromUtf8(writeJson(co_await std::move(task)));
    } catch (const ApiException& failure) {
        // A refusal reads "Message [422]". " (not reached)" is added only if the request can't
        // have arrived, which decides whether a write may simply be made again.
        co_return failure.message + (failure.statusCode ? QString{" [%1]"}.arg(*failure.statusCode) : QString{}) +
            (failure.isConnectivity ? " (not reached)" : "");
    } catch (const JsonFailure&) {
        co_return "JsonFailure";
    }
}
QString outcomeOf(Task<Json> task) { return resultOf(outcomeIn(std::move(task))); }

constexpr auto unreachable = "Impossible de joindre Tolvi. Vérifiez votre connexion.";
constexpr auto tooSlow = "La connexion est trop lente. Réessayez.";

// Gives everybody the same answer, or none.
struct FixedServer {
    // No port is given, so the system picks a free one, which address() reads afterwards. An empty
    // answer makes a server that listens and stays silent.
    explicit FixedServer(const QByteArray& answer) {
        server.listen(QHostAddress::LocalHost);
        // Copies the answer, as the parameter is gone by the time somebody connects.
        QObject::connect(&server, &QTcpServer::newConnection, &server, [=, this] {
            QTcpSocket* socket = server.nextPendingConnection();
            QObject::connect(socket, &QTcpSocket::readyRead, socket, [=, this] {
                received += socket->readAll();
                // Every arriving piece is answered. The blank line is added here, so an answer
                // with a body brings its own one before the body; "Content-Length: 2" then keeps
                // these four extra bytes out of "{}".
                if (!answer.isEmpty()) socket->write("HTTP/1.1 " + answer + "\r\n\r\n");
            });
        });
    }
    QByteArray address() const { return "http://127.0.0.1:" + QByteArray::number(server.serverPort()); }

    QTcpServer server;
    QByteArray received;
};

// The way to a service. Connections that are open when it changes swallow everything from then on, without a word.
struct Line {
    explicit Line(const QUrl& service) {
        server.listen(QHostAddress::LocalHost);
        QObject::connect(&server, &QTcpServer::newConnection, &server, [=, this] {
            QTcpSocket* near = server.nextPendingConnection();
            // Belongs to the near socket, so both ends go together.
            auto* far = new QTcpSocket{near};
            far->connectToHost(service.host(), quint16(service.port()));
            forward(near, far);
            forward(far, near);
        });
    }
    void forward(QTcpSocket* from, QTcpSocket* to) {
        // Remembers the count at the time of connecting. After ++changes, a connection from before
        // holds 0 against 1 and swallows both directions, while a new one holds 1 and still
        // forwards.
        QObject::connect(from, &QTcpSocket::readyRead, to, [=, this, opened = changes] {
            const QByteArray bytes = from->readAll();
            if (opened == changes)
                to->write(bytes);
            else
                swallowed += bytes;
        });
    }
    QByteArray address() const { return "http://127.0.0.1:" + QByteArray::number(server.serverPort()); }

    QTcpServer server;
    int changes = 0;
    QByteArray swallowed;
};

// Finds a running request by the path of its address, without the query. It searches everything
// below the application object, and gives null when nothing matches.
QNetworkReply* requestUnderWay(const QString& path) {
    for (auto* reply : qApp->findChildren<QNetworkReply*>())
        if (reply->isRunning() && reply->url().path() == path) return reply;
    return nullptr;
}

}  // namespace

using ApiClientTest = CoreTest;

TEST_F(ApiClientTest, TellsWhoAsksAndWhat) {
    // A shop is chosen but nobody is signed in: neither header may be sent.
    setActiveSpace(providers, 3);
    outcomeOf(client().getJson("/dettes"));
    EXPECT_EQ(service.lastRequest("GET /dettes").header("Authorization"), "");
    EXPECT_EQ(service.lastRequest("GET /dettes").header("X-Boutique"), "") << "a shop says nothing without a token";

    signIn();
    setActiveSpace(providers, 12);
    // One parameter for each special case: "&" must not split the value, a list goes out under
    // "types[]", and null is left out altogether.
    outcomeOf(client().getJson("/dettes", {{"q", "Diop & fils"}, {"types", {"a", "b"}}, {"client", nullptr}}));
    const ReceivedRequest& read = service.lastRequest("GET /dettes");
    EXPECT_EQ(read.header("Authorization"), "Bearer " + providers.read(sessionProvider).session->token);
    EXPECT_EQ(read.header("X-Boutique"), "12");
    EXPECT_EQ(read.query, (Json{{"q", "Diop & fils"}, {"types[]", {"a", "b"}}}));

    // Unescaped, "?" would begin the query and "#" the fragment, and the service would see only
    // "a".
    outcomeOf(client().deleteJson("/auth/qr/" + pathSegment("a?b#c"), {{"mot_de_passe", "1234"}}));
    EXPECT_EQ(service.lastRequest("DELETE /auth/qr/a?b#c").body["mot_de_passe"], "1234");

    // A quote in the file name and a line break with dashes in the bytes could end a header or a
    // part too early; the bytes must arrive unchanged.
    outcomeOf(client().postMultipart(
        "/profil", {{"nom", "Awa"},
                    {.key = "photo", .fileName = "a\"b.jpg", .bytes = "\xFF\r\n--", .contentType = "image/jpeg"}}));
    const ReceivedRequest& upload = service.lastRequest("POST /profil");
    EXPECT_EQ(upload.body["nom"], "Awa");
    EXPECT_EQ(upload.files["photo"], "\xFF\r\n--");
}

TEST_F(ApiClientTest, EveryFailureTellsTheUserWhatHappened) {
    signIn();
    const auto post = [this] { return outcomeOf(client().post("/clients", {{"nom", "Awa"}})); };
    EXPECT_EQ(outcomeOf(client().post("/dettes/1/regler", {{"montant", 9'999'999}, {"mode", "wave"}})),
              "Le reste à payer est de 75000 F. [422]");

    // Each trouble is set up, met by one write and cleared again. An empty body counts as success
    // and reads as null. Very deep nesting is well-formed, but has to end as an ordinary error. A
    // dropped connection or a cut answer isn't marked "(not reached)", because the write may have
    // been carried out.
    const std::pair<std::function<void()>, QString> troubles[]{
        {[this] { service.failWith(404); }, "Cette demande est refusée. [404]"},
        {[this] { service.failWith(503); }, "Tolvi a une panne. [503]"},
        {[this] { service.answerInstead("<html>"); }, "Une erreur est survenue."},
        {[this] { service.answerInstead(QByteArray(100'000, '[') + QByteArray(100'000, ']')); },
         "Une erreur est survenue."},
        {[this] { service.answerInstead(""); }, "null"},
        {[this] { service.dropConnection(); }, unreachable},
        {[this] { service.cutAnswer(); }, unreachable},
    };
    for (const auto& [makeTrouble, outcome] : troubles) {
        makeTrouble();
        EXPECT_EQ(post(), outcome);
        service.behave();
    }
    service.answerInstead("[]");
    EXPECT_EQ(outcomeOf(client().getJson("/clients")), "JsonFailure") << "a list instead of an object";

    // Nothing is expected to listen on port 1, so the connection is refused before a request can
    // leave.
    qputenv("TOLVI_API_BASE_URL", "http://127.0.0.1:1/api");
    EXPECT_EQ(post(), QString{unreachable} + " (not reached)");
}

TEST_F(ApiClientTest, TrustsNobodyWithoutACertificate) {
    // Speaks plain HTTP where the client expects an encrypted line, so the request itself is never
    // sent.
    const FixedServer stranger{"200 OK"};
    qputenv("TOLVI_API_BASE_URL", stranger.address().replace("http", "https") + "/api");
    EXPECT_EQ(outcomeOf(client().post("/clients", {{"nom", "Awa"}})),
              "Connexion non sûre. Vérifiez la date de l’ordinateur ou la page de connexion du Wi-Fi. (not reached)");
}

TEST_F(ApiClientTest, MessagesOfAnswersReadAsTheFormsNeedThem) {
    // With 422, the first field error that has text goes before the general message: "a" is empty,
    // so "b" is taken and trimmed. With 400, the message wins. A field error may be a list or a
    // plain text. Empty messages, other types and the known English texts are replaced by French
    // ones.
    const struct {
        int status;
        Json body;
        QString message;
    } cases[]{
        {422, {{"message", "Refusé."}, {"errors", {{"a", Json::array()}, {"b", {" Trop grand. "}}}}}, "Trop grand."},
        {422, {{"message", "Refusé."}}, "Refusé."},
        {400, {{"message", "Refusé."}, {"errors", {{"b", {"Trop grand."}}}}}, "Refusé."},
        {422, {{"errors", {{"b", "Trop grand."}}}}, "Trop grand."},
        {404, {{"message", ""}}, "Une erreur est survenue."},
        {500, {{"message", {{"code", 7}}}}, "Une erreur est survenue."},
        {400, Json::array({"message"}), "Une erreur est survenue."},
        {429,
         {{"message", "Too Many Attempts."}},
         "Trop de demandes à la suite. Patientez une minute, puis réessayez."},
        {500, {{"message", "Server Error"}}, "Tolvi a rencontré un problème. Réessayez dans un instant."},
        {422, {{"message", "These credentials do not match our records."}}, "Une erreur est survenue."},
        {422, {{"errors", {{"b", {"The b field is required."}}}}}, "Cette valeur est refusée."},
    };
    for (const auto& [status, body, message] : cases)
        EXPECT_EQ(ApiException::fromResponse(status, body).message, message) << body;
    // The field gets its text as it was sent; only the message is trimmed.
    EXPECT_EQ(ApiException::fromResponse(422, cases[0].body).fieldError("b"), " Trop grand. ");
}

TEST_F(ApiClientTest, AWriteIsNeverSentTwice) {
    service.dropConnection();
    // With and without a body, as neither may be repeated when the connection drops. The requests
    // are forgotten each time, so each round counts its own.
    for (const Json& body : {Json{{"nom", "Awa"}}, Json{}}) {
        service.forgetRequests();
        outcomeOf(client().post("/clients", body));
        EXPECT_EQ(service.countRequests("POST /clients"), 1) << "with the body " << body;
    }
}

TEST_F(ApiClientTest, GivesUpWhoeverNeverAnswers) {
    const struct {
        QByteArray scheme;
        Millis patience;
        QString outcome;
    } cases[]{
        {"http", 20s, tooSlow}, {"https", 15s, QString{tooSlow} + " (not reached)"},  // the line never gets private
    };
    for (const auto& [scheme, patience, expected] : cases) {
        FixedServer silent{""};
        qputenv("TOLVI_API_BASE_URL", silent.address().replace("http", scheme) + "/api");
        ManualClock clock;
        Task<QString> outcome = outcomeIn(client().post("/clients", {{"nom", "Awa"}}));
        // Time must not be advanced before the client has sent something. Over https this is only
        // the start of the handshake, which the silent server never answers.
        ASSERT_TRUE(QTest::qWaitFor([&silent] { return !silent.received.isEmpty(); }));
        // The client hears a little later that the request has left: before another one has gone there and back.
        FixedServer answering{"204 No Content"};
        qputenv("TOLVI_API_BASE_URL", answering.address() + "/api");
        outcomeOf(client().getJson("/clients"));
        // For 20 s of patience: still waiting after 19, given up after one more.
        clock.advance(patience - 1s);
        EXPECT_FALSE(outcome.isReady());
        clock.advance(1s);
        EXPECT_EQ(resultOf(std::move(outcome)), expected);
    }
}

TEST_F(ApiClientTest, GoesOnOverFreshConnectionsWhenTheLineHasChanged) {
    signIn();
    ManualClock clock;
    // Goes straight to the service, before the line is put in between, and needs 30 s on the
    // manual clock.
    service.answerSlowly(30s, "POST /photos", 1);
    Task<QString> upload = outcomeIn(client().postMultipart("/photos", {{"nom", "Awa"}}, 60s));
    ASSERT_TRUE(QTest::qWaitFor([this] { return service.countRequests("POST /photos") == 1; }));
    Line line{QUrl{service.url()}};
    qputenv("TOLVI_API_BASE_URL", line.address() + "/api");
    // Two at once, so that two connections are open. One alone wouldn't show whether the other is
    // given up, too.
    Task<QString> first = outcomeIn(client().getFresh("/clients")), second = outcomeIn(client().getFresh("/clients"));
    const QString clients = resultOf(std::move(first));
    resultOf(std::move(second));

    ++line.changes;
    Task<QString> reading = outcomeIn(client().getFresh("/clients"));  // over one of two connections from before
    // Waits for both sides: the line has swallowed the bytes, and the client knows that its
    // request has left. Only then do the 20 s count in full.
    QSignalSpy sent{requestUnderWay("/api/clients"), &QNetworkReply::requestSent};
    ASSERT_TRUE(QTest::qWaitFor([&] { return !line.swallowed.isEmpty() && !sent.isEmpty(); }));
    clock.advance(20s);
    EXPECT_EQ(resultOf(std::move(reading)), tooSlow);
    // The clock stands still now. Over the second connection from before, this request would wait
    // in vain; it succeeds only over a new one.
    Task<QString> next = outcomeIn(client().getFresh("/clients"));
    ASSERT_TRUE(QTest::qWaitFor([&next] { return next.isReady(); }));
    EXPECT_EQ(resultOf(std::move(next)), clients);
    EXPECT_FALSE(upload.isReady());
    // Together with the 20 s before, this makes the 30 that the upload needs. The service doesn't
    // know the address, but its answer proves that the upload went on.
    clock.advance(10s);
    EXPECT_EQ(resultOf(std::move(upload)), "Cette adresse n’existe pas. [404]") << "what was under way isn't cut";
}

TEST_F(ApiClientTest, ReadsNoAnswerWithoutAnEnd) {
    // The first announces 100,000,000 bytes and sends none of them, so the announcement must be
    // enough. The second announces no length and sends 65 MiB, so what arrives has to be counted.
    for (const QByteArray& answer : {QByteArray{"200 OK\r\nContent-Length: 100000000"},
                                     "200 OK\r\nConnection: close\r\n\r\n" + QByteArray{65 << 20, ' '}}) {
        FixedServer server{answer};
        qputenv("TOLVI_API_BASE_URL", server.address() + "/api");
        EXPECT_EQ(outcomeOf(client().getJson("/clients")), "La réponse de Tolvi est trop longue pour être lue.");
    }
}

TEST_F(ApiClientTest, TheTokenStaysWithTheService) {
    signIn();
    const QByteArray token = providers.read(sessionProvider).session->token.toUtf8();
    // Would answer properly if the client followed the redirection, so a failure below shows that
    // it didn't.
    FixedServer stranger{"200 OK\r\nContent-Length: 2\r\n\r\n{}"};
    FixedServer redirecting{"302 Found\r\nContent-Length: 0\r\nLocation: " + stranger.address() + "/api/clients"};
    qputenv("TOLVI_API_BASE_URL", redirecting.address() + "/api");
    EXPECT_EQ(outcomeOf(client().getJson("/clients")), "Une erreur est survenue.");
    EXPECT_EQ(outcomeOf(client().post("/clients")), "Une erreur est survenue. [302]");
    // The token did reach the configured service; without this, the empty stranger would prove
    // little.
    EXPECT_THAT(redirecting.received.toStdString(), HasSubstr("Bearer " + token.toStdString()));
    EXPECT_EQ(stranger.received, "");

    // Plain http to another host, a name that merely begins like the local address, another
    // scheme, and no scheme at all. The message must name the setting to correct.
    for (const char* unsafe :
         {"http://api.example.com/api", "http://127.0.0.1.example.com/api", "ftp://localhost/api", "api"}) {
        qputenv("TOLVI_API_BASE_URL", unsafe);
        EXPECT_THAT(outcomeOf(client().getJson("/clients")).toStdString(), HasSubstr("TOLVI_API_BASE_URL")) << unsafe;
    }
}

TEST_F(ApiClientTest, EveryWriteReloadsShopDataExceptThoseOutsideIt) {
    signIn();
    const auto revision = [this] { return providers.read(shopDataRevisionProvider); };
    outcomeOf(client().getJson("/dettes"));
    outcomeOf(client().outsideShopData().post("/notifications/tout-lu"));
    EXPECT_EQ(revision(), 0);
    // The service refuses this unknown debt, which still moves the revision from 0 to 1. The 503
    // at the end leaves it at 2.
    outcomeOf(client().post("/dettes/999/regler"));
    EXPECT_EQ(revision(), 1) << "a refusal counts, too";
    outcomeOf(client().put("/garanties/1", {{"jours", 30}}));
    EXPECT_EQ(revision(), 2) << "whatever it is";
    service.failWith(503);
    outcomeOf(client().post("/ventes"));
    EXPECT_EQ(revision(), 2);
}
