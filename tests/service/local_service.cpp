/*
 * Answers HTTP requests on the loopback address from an in-memory world and spoils chosen replies
 * on demand. Bytes from each socket gather until a whole request can be taken. Files and control
 * calls are then served directly, while a request under "/api/" is recorded first and checked
 * against the list of troubles. Its reply leaves at once, after a timer, or when letGo() runs. The
 * methods of LocalService work on the state that the Listener holds: the troubles, the recorded
 * requests, the held replies and the world.
 */
#include "tests/service/local_service.h"

#include <QLocale>
#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

#include "tests/service/control.h"
#include "tests/service/line.h"
#include "tests/service/router.h"
#include "tests/service/sample.h"
#include "tests/service/wire.h"

namespace {

// A fault for the requests whose line begins with `line`; an empty `line` fits them all. `times`
// is how many requests it still applies to: 0 is used up, and a negative number never runs down.
struct Trouble {
    enum Kind { Held, Slow, Status, Silence, Drop, Cut, Loss, Instead } kind;
    QString line;
    int times;
    Millis wait{0};
    int status = 200;
    QByteArray text;
};

struct HttpReply {
    int status = 200;
    QByteArray body;
    QByteArray type = "application/json";
    bool isCut = false;
};

void send(QTcpSocket& socket, const HttpReply& reply, const DateTime& date) {
    // The C locale gives English names of days and months, as an HTTP date needs, whatever the
    // computer's language. "GMT" is plain text in the format, so the time has to be turned into
    // UTC first.
    const QString told = QLocale::c().toString(date.toUtc().qt(), u"ddd, dd MMM yyyy hh:mm:ss 'GMT'");
    // Head and body are two small writes; without this, the second could wait until the first is
    // acknowledged.
    socket.setSocketOption(QAbstractSocket::LowDelayOption, 1);
    socket.write("HTTP/1.1 " + QByteArray::number(reply.status) + " -\r\nDate: " + told.toLatin1() +
                 "\r\nContent-Type: " + reply.type + "\r\nContent-Length: " + QByteArray::number(reply.body.size()) +
                 "\r\n\r\n");
    // Content-Length has already told the full size: of a body of 101 bytes, a cut reply sends 50,
    // and the client can tell that the rest is missing.
    socket.write(reply.isCut ? reply.body.first(reply.body.size() / 2) : reply.body);
    // Unlike abort(), this lets the bytes already written go out before it closes.
    if (reply.isCut) socket.disconnectFromHost();
}

}  // namespace

class LocalService::Listener : public QTcpServer {
public:
    explicit Listener(LocalService& service) : service_{service} {
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket* socket = nextPendingConnection();
            // Each connection has its own `sent`, which keeps an unfinished request until more
            // bytes come. One read can also bring several requests, hence the loop.
            connect(socket, &QTcpSocket::readyRead, socket, [this, socket, sent = QByteArray{}]() mutable {
                sent += socket->readAll();
                while (auto request = server::takeRequest(sent)) handle(*request, socket);
            });
            // Deleting the socket also clears the QPointer that a waiting reply holds, so that
            // reply is then dropped.
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        });
    }

    server::World world = server::sampleWorld();
    // A deque, since adding at its end leaves valid the references that lastRequest() has given
    // out.
    std::deque<ReceivedRequest> requests;
    std::vector<Trouble> troubles;
    std::vector<std::function<void()>> held;

private:
    void handle(server::HttpRequest& request, QTcpSocket* socket);
    // The date is worked out when the reply leaves, not when the request came: with daysBehind at
    // 3, a held reply tells the date three days before its release.
    void send(QTcpSocket& socket, const HttpReply& reply) const {
        ::send(socket, reply, DateTime::from(QDateTime::currentDateTime()).addDays(-service_.daysBehind));
    }
    void answer(const ReceivedRequest& request, QTcpSocket* socket);
    HttpReply usualReply(const ReceivedRequest& request);
    std::vector<Trouble> troublesOf(const ReceivedRequest& request);
    Millis timeOnLine(qsizetype bytes);

    LocalService& service_;
    // The moment, in milliseconds of uptime(), when the last reply will have passed through the
    // line.
    double lineIsFreeAt_ = 0;
    std::vector<Timer> waits_;
};

void LocalService::Listener::handle(server::HttpRequest& request, QTcpSocket* socket) {
    ReceivedRequest& received = request.head;
    const bool isReadable = server::readBody(request.body, received);
    if (received.path.startsWith("/storage/")) {
        const QByteArray file = server::fileAt(world, received.path);
        send(*socket, {file.isEmpty() ? 404 : 200, file, "image/jpeg"});
    } else if (received.path == "/controle") {
        send(*socket, {200, writeJson(server::control(service_, received))});
    } else if (!received.path.startsWith("/api/") || !isReadable) {
        send(*socket, {400, writeJson({{"message", "Cette demande est illisible."}})});
    } else {
        // "/api/dettes" becomes "/dettes", the form that both the routes and the troubles are
        // written in.
        received.path = received.path.mid(int(strlen("/api")));
        // Recorded before any trouble applies, so a request that is dropped or never answered
        // still counts.
        requests.push_back(received);
        answer(received, socket);
    }
}

// Slow and Held combine with the other kinds, and the waits of several Slow troubles add up: 200
// ms and 300 ms make 500 ms. Of the other kinds, the one added last wins.
void LocalService::Listener::answer(const ReceivedRequest& request, QTcpSocket* socket) {
    Millis wait{0};
    bool isHeld = false;
    std::optional<Trouble> trouble;
    for (const Trouble& found : troublesOf(request)) {
        if (found.kind == Trouble::Slow)
            wait += found.wait;
        else if (found.kind == Trouble::Held)
            isHeld = true;
        else
            trouble = found;
    }
    // Slow stands for "nothing special" here, as the loop never stores it in `trouble`.
    const auto kind = trouble ? trouble->kind : Trouble::Slow;
    // Silence and Drop leave before usualReply(), so the world stays unchanged. Silence also keeps
    // the connection open, and the client waits.
    if (kind == Trouble::Silence) return;
    if (kind == Trouble::Drop) return socket->abort();

    HttpReply reply;
    // Status and Instead don't ask the router either, so the request changes nothing. Cut and Loss
    // do, and what the request wrote stays written.
    if (kind == Trouble::Status)
        reply = {trouble->status, trouble->text};
    else if (kind == Trouble::Instead)
        reply = {200, trouble->text};
    else
        reply = usualReply(request);
    reply.isCut = kind == Trouble::Cut;
    // The reply is copied and the socket watched, because this may run long after answer() has
    // returned and the client has gone.
    const auto sendIt = [this, reply, isLost = kind == Trouble::Loss, socket = QPointer{socket}] {
        if (socket && isLost) socket->abort();
        if (socket && !isLost) send(*socket, reply);
    };
    // A held reply takes no time on the line, and letGo() sends it without the wait of a Slow
    // trouble.
    if (isHeld) return held.push_back(sendIt);
    wait += timeOnLine(reply.body.size());
    if (wait == 0s) return sendIt();
    // Timers that have run out are cleared only here, when the next one is added.
    std::erase_if(waits_, [](const Timer& timer) { return !timer.isRunning(); });
    waits_.push_back(after(wait, sendIt));
}

HttpReply LocalService::Listener::usualReply(const ReceivedRequest& request) {
    const server::Answer answer = server::answer(world, request);
    if (answer.body.is_binary()) return {answer.status, answer.body.get<QByteArray>(), "application/pdf"};
    return {answer.status, writeJson(answer.body)};
}

// One answer arrives after the other.
Millis LocalService::Listener::timeOnLine(qsizetype bytes) {
    auto& [delay, bytesPerSecond, carried] = serviceLine;
    // Counted even when no speed is set.
    carried += bytes;
    if (bytesPerSecond == 0) return delay;
    // A reply starts after the delay or when the line is free, whichever is later. With a delay of
    // 100 ms and 10000 bytes per second, two replies of 2000 bytes asked for at uptime 5000 end at
    // 5300 and 5500, so they wait 300 and 500 ms.
    lineIsFreeAt_ = std::max(lineIsFreeAt_, uptime() + double(delay.count())) + 1000.0 * double(bytes) / bytesPerSecond;
    return Millis{qint64(lineIsFreeAt_ - uptime())};
}

// Each counts as having happened once more.
std::vector<Trouble> LocalService::Listener::troublesOf(const ReceivedRequest& request) {
    std::vector<Trouble> found;
    for (Trouble& trouble : troubles) {
        if (trouble.times == 0 || !request.line().startsWith(trouble.line)) continue;
        // Every matching trouble is used up by one, even if a later one decides the reply.
        if (trouble.times > 0) --trouble.times;
        found.push_back(trouble);
    }
    return found;
}

ServiceLine serviceLine;

LocalService::LocalService(quint16 port) : listener_{std::make_unique<Listener>(*this)} {
    // The line is shared by the whole process, so a new service starts without the delay and the
    // count of the one before.
    serviceLine = {};
    if (!listener_->listen(QHostAddress::LocalHost, port))
        throw std::runtime_error{"the local service cannot listen on port " + std::to_string(port)};
}

// Defined here because the unique_ptr needs the complete Listener to delete it.
LocalService::~LocalService() = default;

QString LocalService::url() const { return QString("http://127.0.0.1:%1/api").arg(listener_->serverPort()); }

// Goes straight to the world: no request is recorded, no trouble applies and the secret isn't
// looked at. The phone number has to belong to an account.
Json LocalService::signIn(const Login& login) {
    return server::sessionJson(world(), *world().accountCalled(login.phone));
}

void LocalService::endAllSessions() { world().tokens.clear(); }

const std::deque<ReceivedRequest>& LocalService::requests() const { return listener_->requests; }

// Searches from the newest back. The reference lasts until forgetRequests().
const ReceivedRequest& LocalService::lastRequest(const QString& line) const {
    for (auto request = requests().rbegin(); request != requests().rend(); ++request)
        if (request->line().startsWith(line)) return *request;
    std::string failure = "no request begins with \"" + line.toStdString() + "\" among these:";
    for (const ReceivedRequest& request : requests()) failure += "\n  " + request.line().toStdString();
    throw std::runtime_error{failure};
}

// `line` is only a beginning: "GET /dettes" counts "GET /dettes/7" too.
int LocalService::countRequests(const QString& line) const {
    return int(std::count_if(requests().begin(), requests().end(),
                             [&](const ReceivedRequest& request) { return request.line().startsWith(line); }));
}

void LocalService::forgetRequests() { listener_->requests.clear(); }

void LocalService::holdBack(const QString& line, int times) {
    listener_->troubles.push_back({.kind = Trouble::Held, .line = line, .times = times});
}

void LocalService::letGo() {
    // Only the Held troubles go; the others stay until behave().
    std::erase_if(listener_->troubles, [](const Trouble& trouble) { return trouble.kind == Trouble::Held; });
    // The list is emptied before the first reply leaves, so sending can't change the list being
    // walked. Replies go out in the order in which they were held.
    for (const auto& sendIt : std::exchange(listener_->held, {})) sendIt();
}

void LocalService::answerSlowly(Millis wait, const QString& line, int times) {
    listener_->troubles.push_back({.kind = Trouble::Slow, .line = line, .times = times, .wait = wait});
}

void LocalService::failWith(int status, const QString& line, int times) {
    const QByteArray text =
        writeJson({{"message", status < 500 ? "Cette demande est refusée." : "Tolvi a une panne."}});
    listener_->troubles.push_back(
        {.kind = Trouble::Status, .line = line, .times = times, .status = status, .text = text});
}

// The token itself stays valid in the world, so it works again once `times` is used up.
void LocalService::refuseToken(const QString& line, int times) { failWith(401, line, times); }

void LocalService::neverAnswer(const QString& line, int times) {
    listener_->troubles.push_back({.kind = Trouble::Silence, .line = line, .times = times});
}

void LocalService::dropConnection(const QString& line, int times) {
    listener_->troubles.push_back({.kind = Trouble::Drop, .line = line, .times = times});
}

void LocalService::cutAnswer(const QString& line, int times) {
    listener_->troubles.push_back({.kind = Trouble::Cut, .line = line, .times = times});
}

void LocalService::loseAnswer(const QString& line, int times) {
    listener_->troubles.push_back({.kind = Trouble::Loss, .line = line, .times = times});
}

// Goes out with status 200 and as JSON, whatever the text is.
void LocalService::answerInstead(const QByteArray& text, const QString& line, int times) {
    listener_->troubles.push_back({.kind = Trouble::Instead, .line = line, .times = times, .text = text});
}

// Replies already waiting on a timer still arrive at their time.
void LocalService::behave() {
    letGo();
    listener_->troubles.clear();
}

server::World& LocalService::world() { return listener_->world; }
