#pragma once

#include <QUrl>

#include "engine/clock.h"

// Requests to web servers, with the patience that poor connections need.

inline constexpr Millis usualPatience = 20s;  // for an answer to begin, and between two pieces of it

struct HttpRequest {
    QByteArray method = "GET";
    QUrl url;
    std::vector<std::pair<QByteArray, QByteArray>> headers;
    QByteArray body;
    Millis patience = usualPatience;
};

struct HttpResponse {
    int status = 0;
    QByteArray body;
    std::optional<DateTime> date = {};  // by the server's clock
};

// No complete answer came.
struct HttpFailure : std::runtime_error {
    enum Reason {
        ConnectingTooSlow,
        NotReached,
        NotTrusted,  // somebody else answers instead, or the computer's date is wrong
        AnsweringTooSlow,
        Interrupted,    // the server may have done what was asked
        AnswerTooLong,  // so it may here
        Other,
    };
    explicit HttpFailure(Reason reason, int status = 0);

    Reason reason;
    int status;  // of an answer that had begun
};

// Fails with HttpFailure. Redirections are followed only for reading, and only within the same server.
Task<HttpResponse> sendHttpRequest(HttpRequest request);

// A text as forms and queries carry it: "a b" becomes "a+b".
QByteArray formEncoded(const QString& text);

// A field of an upload: a text, or a file when it has a file name.
struct FormPart {
    QString key, text;
    QString fileName;
    QByteArray bytes;
    QString contentType = "application/octet-stream";
};
QByteArray uploadBody(const std::vector<FormPart>& form, const QByteArray& boundary);
