#pragma once

#include <QMap>
#include <QUrl>

#include "engine/json.h"

// A request as it reached the service.
struct ReceivedRequest {
    QString method;
    QString path;                       // without "/api"
    Json query = Json::object();        // texts in the order sent; a list for "types[]=a&types[]=b"
    QMap<QByteArray, QString> headers;  // by lower-case name
    Json body;                          // of a form with files: its texts, and each file as its name, type and size
    QMap<QString, QByteArray> files;    // by field

    QString line() const { return method + ' ' + path; }
    QString header(const QByteArray& name) const { return headers.value(name.toLower()); }
};

namespace server {

Json readQuery(const QUrl& url);

// Reads JSON or a form with files. A body that is neither leaves the request without one and gives false.
bool readBody(const QByteArray& text, ReceivedRequest& request);

}  // namespace server
