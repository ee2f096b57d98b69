#include "app/core/http_transport.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>

namespace {

constexpr Millis connectLimit = 15s;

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
    made.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    made.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    return made;
}

QNetworkReply* begin(const HttpRequest& request) {
    if (request.method == "GET") return networkManager().get(networkRequest(request));
    auto* body = new BodySentOnce{request.body};
    QNetworkReply* reply = networkManager().sendCustomRequest(networkRequest(request), request.method, body);
    body->setParent(reply);
    return reply;
}

// Gives up a request that takes too long. Sending may take as long as it needs.
class Patience {
public:
    Patience(QNetworkReply& reply, const HttpRequest& request)
        : reply_{reply}, forAnswer_{request.patience}, isUploaded_{request.body.isEmpty()} {
        // Qt does not tell when a request with an empty body has left.
        wasSent_ = isUploaded_ && request.method != "GET";
        if (wasSent_)
            waitForAnswer();
        else
            wait(connectLimit, HttpFailure::ConnectingTooSlow);
        QObject::connect(&reply, &QNetworkReply::requestSent, &context_, [this] {
            wasSent_ = true;
            waitForAnswer();
        });
        QObject::connect(&reply, &QNetworkReply::uploadProgress, &context_, [this](qint64 sent, qint64 total) {
            isUploaded_ = sent == total;
            if (wasSent_) waitForAnswer();
        });
        QObject::connect(&reply, &QNetworkReply::metaDataChanged, &context_, [this] { waitForAnswer(); });
        QObject::connect(&reply, &QNetworkReply::readyRead, &context_, [this] { waitForAnswer(); });
    }

    bool wasSent() const { return wasSent_; }
    std::optional<HttpFailure::Reason> whyEnded() const { return whyEnded_; }

private:
    void waitForAnswer() {
        if (isUploaded_)
            wait(forAnswer_, HttpFailure::AnsweringTooSlow);
        else
            timer_.stop();
    }
    void wait(Millis limit, HttpFailure::Reason reason) {
        timer_ = after(limit, [this, reason] {
            whyEnded_ = reason;
            reply_.abort();
        });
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
        case HttpFailure::AnsweringTooSlow: return "the answer took too long";
        case HttpFailure::Interrupted: return "the connection was lost";
        case HttpFailure::Other: break;
    }
    return "the request failed";
}

}  // namespace

HttpFailure::HttpFailure(Reason reason) : std::runtime_error{textOf(reason)}, reason{reason} {}

Task<HttpAnswer> exchange(HttpRequest request) {
    const std::unique_ptr<QNetworkReply, QScopedPointerDeleteLater> reply{begin(request)};
    const Patience patience{*reply, request};
    const Answer<Nothing> finished;
    QObject::connect(reply.get(), &QNetworkReply::finished, [finished] { finished.give({}); });
    co_await finished;

    if (patience.whyEnded()) throw HttpFailure{*patience.whyEnded()};
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (!isComplete(status, reply->error())) throw HttpFailure{reasonOf(reply->error(), patience.wasSent())};
    co_return {status, reply->readAll()};
}

QNetworkAccessManager& networkManager() {
    static QPointer<QNetworkAccessManager> manager;
    if (!manager) manager = new QNetworkAccessManager{qApp};
    return *manager;
}

QByteArray formEncoded(const QString& text) { return text.toUtf8().toPercentEncoding().replace("%20", "+"); }
