/*
 * Turns the raw bytes of a connection into requests with a parsed query and body. takeRequest()
 * cuts off the first whole request and fills in its head; readBody() comes second, since it
 * chooses between JSON and a form by the Content-Type found there. The parts of a form are put
 * into one JSON body field by field, with the bytes of files kept beside it.
 */
#include "tests/service/received_request.h"

#include <QRegularExpression>
#include <QUrl>

namespace server {

namespace {

// The plus signs go first, so an encoded one survives: "a+b%2Bc" gives "a b+c".
QString decoded(QByteArray text) { return QString::fromUtf8(QByteArray::fromPercentEncoding(text.replace('+', ' '))); }

QString parameterOf(const QString& header, const QString& name) {
    // The word boundary keeps "name" from being found inside "filename".
    return QRegularExpression("\\b" + name + "=\"?([^\";]*)").match(header).captured(1);
}

// The value a form's field names: "lignes[0][prix]" in an object of the list "lignes", "defauts[]" at a list's end.
Json& valueNamed(const QString& field, Json& body) {
    // Splits "lignes[0][prix]" into "lignes", "0" and "prix", and keeps "[]" as a piece of its
    // own.
    static const QRegularExpression names{"\\[\\]|[^\\[\\]]+"};
    Json* value = &body;
    for (auto name = names.globalMatch(field); name.hasNext();) {
        const QString next = name.next().captured();
        bool isNumber = false;
        const size_t number = next.toUInt(&isNumber);
        // Indexing creates what is missing, and a null becomes a list or an object at its first
        // use. "[]" takes the list's size as its index, one past the end, and so appends.
        value =
            isNumber || next == u"[]" ? &(*value)[isNumber ? number : value->size()] : &(*value)[next.toStdString()];
    }
    return *value;
}

void readPart(const QByteArray& part, ReceivedRequest& request) {
    const qsizetype blankLine = part.indexOf("\r\n\r\n");
    if (blankLine < 0) return;
    const QString head = QString::fromUtf8(part.first(blankLine));
    const QByteArray content = part.mid(blankLine + 4);
    const QString field = parameterOf(head, "name"), fileName = parameterOf(head, "filename");
    if (fileName.isEmpty()) {
        valueNamed(field, request.body) = QString::fromUtf8(content);
        return;
    }
    static const QRegularExpression type{"content-type: *([^\\r\\n]+)", QRegularExpression::CaseInsensitiveOption};
    // The body only describes the file; its bytes go to request.files.
    valueNamed(field, request.body) = {
        {"nom", fileName}, {"type", type.match(head).captured(1)}, {"taille", content.size()}};
    const QString list = field.chopped(field.endsWith("[]") ? 2 : 0);
    const Json& files = request.body[list.toStdString()];
    // The file is already in the list, so the index is its size less one: the first "medias[]" is
    // kept as "medias.0", while a plain "photo" stays "photo".
    request.files[files.is_array() ? QString{"%1.%2"}.arg(list).arg(files.size() - 1) : field] = content;
}

Json readQuery(const QUrl& url) {
    Json query = Json::object();
    // Split while still encoded, so that "%26" inside a value doesn't end it.
    for (const QByteArray& pair : url.query(QUrl::FullyEncoded).toLatin1().split('&')) {
        if (pair.isEmpty()) continue;
        const qsizetype sign = pair.indexOf('=');
        const std::string key = decoded(sign < 0 ? pair : pair.first(sign)).toStdString();
        const QString value = sign < 0 ? QString() : decoded(pair.mid(sign + 1));
        // The key keeps its brackets, as in "types[]". Of any other key sent twice, the last value
        // stays.
        if (key.ends_with("[]"))
            query[key].push_back(value);
        else
            query[key] = value;
    }
    return query;
}

}  // namespace

std::optional<HttpRequest> takeRequest(QByteArray& sent) {
    const qsizetype blankLine = sent.indexOf("\r\n\r\n");
    if (blankLine < 0) return std::nullopt;
    HttpRequest request;
    QList<QByteArray> lines = sent.first(blankLine).split('\n');
    const QList<QByteArray> first = lines.takeFirst().split(' ');  // "GET /api/dettes?page=2 HTTP/1.1"
    // Lines were split at '\n' alone; trimming the value also removes the '\r' left at its end.
    for (const QByteArray& line : lines) {
        const qsizetype colon = line.indexOf(':');
        request.head.headers[line.left(colon).toLower()] = QString::fromUtf8(line.mid(colon + 1).trimmed());
    }
    // Without a Content-Length the size is 0, and the request has no body.
    const qsizetype begin = blankLine + 4, size = request.head.header("Content-Length").toLongLong();
    // Nothing has been removed from `sent` yet, so the next call starts again from the first byte.
    if (sent.size() < begin + size) return std::nullopt;
    request.body = sent.mid(begin, size);
    sent.remove(0, begin + size);

    const QUrl address = QUrl::fromEncoded(first.value(1));
    request.head.method = QString::fromLatin1(first.first());
    request.head.path = address.path();
    request.head.query = readQuery(address);
    return request;
}

bool readBody(const QByteArray& text, ReceivedRequest& request) {
    if (text.isEmpty()) return true;
    const QString type = request.header("Content-Type");
    if (!type.startsWith("multipart/form-data")) {
        const std::optional<Json> body = tryParseJson(text);
        request.body = body.value_or(Json());
        return body.has_value();
    }
    const QByteArray boundary = "\r\n--" + parameterOf(type, "boundary").toUtf8();
    // With a line break in front, the first boundary looks like the others. As that break belongs
    // to the boundary, it doesn't end up in a part's content.
    const QByteArray parts = "\r\n" + text;
    request.body = Json::object();
    qsizetype begin = parts.indexOf(boundary);
    while (begin >= 0) {
        begin += boundary.size();
        const qsizetype end = parts.indexOf(boundary, begin);
        // What follows the last boundary isn't a part.
        if (end < 0) break;
        readPart(parts.mid(begin, end - begin), request);
        begin = end;
    }
    return true;
}

}  // namespace server
