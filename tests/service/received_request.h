#pragma once

#include <optional>
#include <QMap>

#include "engine/json.h"

// A request as it reached the service.
struct ReceivedRequest {
    QString method;
    QString path;                       // without "/api"
    Json query = Json::object();        // texts in the order sent; a list for "types[]=a&types[]=b"
    QMap<QByteArray, QString> headers;  // by lower-case name
    Json body;                          // of a form with files: its texts, and each file as its name, type and size
    QMap<QString, QByteArray> files;    // by field; "medias.0" is the first of several

    QString line() const { return method + ' ' + path; }
    QString header(const QByteArray& name) const { return headers.value(name.toLower()); }
};

namespace server {

struct HttpRequest {
    ReceivedRequest head;  // all but what the body says
    QByteArray body;
};

// Takes the first request out of what a connection has sent, once it is there whole.
std::optional<HttpRequest> takeRequest(QByteArray& sent);

// Reads JSON or a form with files. A body that is neither leaves the request without one and gives false.
bool readBody(const QByteArray& text, ReceivedRequest& request);

}  // namespace server
