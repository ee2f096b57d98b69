#include "app/core/http_transport.h"

#include <QCoreApplication>
#include <QLocale>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>

namespace {

constexpr Millis connectLimit = 15s;
constexpr qint64 longestAnswer = 64 << 20;

// Requests share their connections here. When the line changes, all of them go dead without a word: after a time-out,
// new requests take fresh ones. Those under way on the old ones may still end.
QPointer<QNetworkAccessManager> connections;

QNetworkAccessManager& currentConnections() {
    if (!connections) connections = new QNetworkAccessManager{qApp};
    return *connections;
}

void leaveConnectionsOf(const QNetworkReply& reply) {
    if (reply.manager() != connections) return;
    QNetworkAccessManager* old = std::exchange(connections, nullptr);
    for (const QNetworkReply* each : old->findChildren<QNetworkReply*>())
        QObject::connect(each, &QObject::destroyed, old, [old] {
            if (old->findChildren<QNetworkReply*>().isEmpty()) old->deleteLater();
        });
}

// A body that is sent once. Qt sends a request again when the connection closes before the answer; the server may have
// acted on it by then, and a sale would be made twice.
class BodySentOnce : public QIODevice {
public:
    explicit BodySentOnce(QByteArray bytes) : bytes_{std::move(bytes)} { open(ReadOnly | Unbuffered); }
    qint64 size() const override { return bytes_.size(); }
    bool reset() override { return false; }

private:
    qint64 readData(char* target, qint64 most) override {
        const qint64 count = std::min(most, bytes_.size() - pos());
        std::copy_n(bytes_.constData() + pos(), count, target);
        return count;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

    QByteArray bytes_;
};

QNetworkRequest networkRequest(const HttpRequest& request) {
    QNetworkRequest made{request.url};
    for (const auto& [name, value] : request.headers) made.setRawHeader(name, value);
    made.setAttribute(QNetworkRequest::RedirectPolicyAttribute, request.method == "GET"
                                                                    ? QNetworkRequest::SameOriginRedirectPolicy
                                                                    : QNetworkRequest::ManualRedirectPolicy);
    if (request.method != "GET") made.setPriority(QNetworkRequest::HighPriority);  // the user waits for it
    // Over HTTP/2, whatever begins just as the server closes an idle connection is lost.
    made.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    made.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    made.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    return made;
}

QNetworkReply* sendRequest(const HttpRequest& request) {
    if (request.method == "GET") return currentConnections().get(networkRequest(request));
    auto* body = new BodySentOnce{request.body};
    QNetworkReply* reply = currentConnections().sendCustomRequest(networkRequest(request), request.method, body);
    body->setParent(reply);
    return reply;
}

// Gives up a request that takes too long, or whose answer has no end. Sending may take as long as it needs.
class Limits {
public:
    Limits(QNetworkReply& reply, const HttpRequest& request)
        : reply_{reply}, forAnswer_{request.patience}, isUploaded_{request.body.isEmpty()} {
        // Qt does not tell when a request with an empty body has left.
        wasSent_ = isUploaded_ && request.method != "GET";
        if (wasSent_)
            waitForAnswer();
        else
            wait(std::min(connectLimit, forAnswer_), HttpFailure::ConnectingTooSlow);
        QObject::connect(&reply, &QNetworkReply::requestSent, &context_, [this] {
            wasSent_ = true;
            waitForAnswer();
        });
        QObject::connect(&reply, &QNetworkReply::uploadProgress, &context_, [this](qint64 sent, qint64 total) {
            isUploaded_ = sent == total;
            if (wasSent_) waitForAnswer();
        });
        QObject::connect(&reply, &QNetworkReply::metaDataChanged, &context_, [this] { answerGrew(); });
        QObject::connect(&reply, &QNetworkReply::readyRead, &context_, [this] { answerGrew(); });
    }

    bool wasSent() const { return wasSent_; }
    std::optional<HttpFailure::Reason> whyEnded() const { return whyEnded_; }

private:
    void answerGrew() {
        const qint64 announced = reply_.header(QNetworkRequest::ContentLengthHeader).toLongLong();
        if (std::max(announced, reply_.bytesAvailable()) > longestAnswer) return giveUp(HttpFailure::AnswerTooLong);
        waitForAnswer();
    }
    void waitForAnswer() {
        if (isUploaded_)
            wait(forAnswer_, HttpFailure::AnsweringTooSlow);
        else
            timer_.stop();
    }
    void wait(Millis limit, HttpFailure::Reason reason) {
        timer_ = after(limit, [this, reason] {
            leaveConnectionsOf(reply_);
            giveUp(reason);
        });
    }
    void giveUp(HttpFailure::Reason reason) {
        whyEnded_ = reason;
        reply_.abort();  // whoever waits goes on within this call, and lets the limits go
    }

    QNetworkReply& reply_;
    const Millis forAnswer_;
    bool isUploaded_, wasSent_ = false;
    std::optional<HttpFailure::Reason> whyEnded_;
    Timer timer_;
    QObject context_;
};

HttpFailure::Reason reasonOf(QNetworkReply::NetworkError error, bool wasSent) {
    switch (error) {
        case QNetworkReply::ConnectionRefusedError:
        case QNetworkReply::HostNotFoundError:
        case QNetworkReply::ProxyConnectionRefusedError:
        case QNetworkReply::ProxyNotFoundError: return HttpFailure::NotReached;
        case QNetworkReply::SslHandshakeFailedError: return HttpFailure::NotTrusted;
        case QNetworkReply::RemoteHostClosedError:
        case QNetworkReply::ContentReSendError: return HttpFailure::Interrupted;
        case QNetworkReply::TimeoutError:
        case QNetworkReply::TemporaryNetworkFailureError:
        case QNetworkReply::NetworkSessionFailedError:
        case QNetworkReply::UnknownNetworkError:
        case QNetworkReply::ProxyConnectionClosedError:
        case QNetworkReply::ProxyTimeoutError: return wasSent ? HttpFailure::Interrupted : HttpFailure::NotReached;
        default: return HttpFailure::Other;
    }
}

// Qt counts an answer that refuses among the errors, as it does one that was cut.
bool isComplete(int status, QNetworkReply::NetworkError error) {
    return error == QNetworkReply::NoError ||
           (status >= 400 && error >= QNetworkReply::ContentAccessDenied && error != QNetworkReply::ContentReSendError);
}

const char* textOf(HttpFailure::Reason reason) {
    switch (reason) {
        case HttpFailure::ConnectingTooSlow: return "connecting took too long";
        case HttpFailure::NotReached: return "the server was not reached";
        case HttpFailure::NotTrusted: return "the server could not prove who it is";
        case HttpFailure::AnsweringTooSlow: return "the answer took too long";
        case HttpFailure::Interrupted: return "the connection was lost";
        case HttpFailure::AnswerTooLong: return "the answer is too long";
        case HttpFailure::Other: break;
    }
    return "the request failed";
}

// "Fri, 01 Jan 2027 09:30:00 GMT"
std::optional<DateTime> dateIn(const QByteArray& header) {
    QDateTime date = QLocale::c().toDateTime(header, "ddd, dd MMM yyyy hh:mm:ss 'GMT'");
    date.setTimeSpec(Qt::UTC);
    return date.isValid() ? std::optional{DateTime::from(date)} : std::nullopt;
}

// Names stand between quotes in a line of their own.
QByteArray quoted(const QString& name) {
    return '"' + name.toUtf8().replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A") + '"';
}

}  // namespace

HttpFailure::HttpFailure(Reason reason, int status)
    : std::runtime_error{textOf(reason)}, reason{reason}, status{status} {}

Task<HttpResponse> sendHttpRequest(HttpRequest request) {
    const std::unique_ptr<QNetworkReply, QScopedPointerDeleteLater> reply{sendRequest(request)};
    const Limits limits{*reply, request};
    const Promise<Nothing> finished;
    QObject::connect(reply.get(), &QNetworkReply::finished, [finished] { finished.resolve({}); });
    co_await finished;

    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (limits.whyEnded()) throw HttpFailure{*limits.whyEnded(), status};
    const QByteArray body = reply->readAll();
    // For a refusal that was cut, Qt reports either the refusal or the cut.
    if (body.size() < reply->header(QNetworkRequest::ContentLengthHeader).toLongLong())
        throw HttpFailure{HttpFailure::Interrupted, status};
    if (!isComplete(status, reply->error())) throw HttpFailure{reasonOf(reply->error(), limits.wasSent()), status};
    co_return {status, body, dateIn(reply->rawHeader("Date"))};
}

QByteArray formEncoded(const QString& text) { return text.toUtf8().toPercentEncoding().replace("%20", "+"); }

QByteArray uploadBody(const std::vector<FormPart>& form, const QByteArray& boundary) {
    QByteArray body;
    for (const FormPart& part : form) {
        body += "--" + boundary + "\r\nContent-Disposition: form-data; name=" + quoted(part.key);
        if (part.fileName.isEmpty())
            body += "\r\n\r\n" + part.text.toUtf8();
        else
            body += "; filename=" + quoted(part.fileName) + "\r\nContent-Type: " + part.contentType.toUtf8() +
                    "\r\n\r\n" + part.bytes;
        body += "\r\n";
    }
    return body + "--" + boundary + "--\r\n";
}
