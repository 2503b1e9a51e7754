/*
 * Takes an HTTP request apart for the handlers and builds their answers. The constructor fills the
 * fields from address, headers and body; handlers then ask for values through text(), integer()
 * and the expect methods. What these find missing or wrong becomes a complaint and doesn't stop
 * the handler, which goes on with what it got, an empty text or 0.
 */
#include "stand-in/Call.h"

#include <QJsonDocument>
#include <QRegularExpression>

namespace stand_in {

// Members are initialised in the order the class declares them, so target has to stay before path.
// The path is cut at "?" before it is decoded, which keeps an escaped "?" in it.
Call::Call(const LocalServer::Request &request, const QString &root)
    : method(QString::fromStdString(request.method)),
      target(QString::fromStdString(request.path)),
      path(QUrl::fromPercentEncoding(target.section('?', 0, 0).toUtf8())),
      body(QByteArray::fromStdString(request.body)),
      headers(request.headers),
      root_(root) {
    // Not in the initialiser list, because decoded() may complain and complaints_ is built last.
    query = decoded(target.section('?', 1).toUtf8());
    const auto type =
        QByteArray::fromStdString(headers.contains("content-type") ? headers["content-type"] : "");
    // A body that starts with "{" is left to json(), even if its type says form.
    if (type.startsWith("application/x-www-form-urlencoded") && !body.startsWith('{'))
        form = decoded(body);
    else if (type.startsWith("multipart/form-data"))
        readMultipart(type.mid(type.indexOf("boundary=") + 9).replace('"', ""));
}

QMap<QString, QString> Call::decoded(const QByteArray &fields) {
    // Plus signs go first: "a%2Bb+c" gives "a+b c". The other way round, the escaped plus would
    // become a space too.
    const auto plain = [](QByteArray text) { return QUrl::fromPercentEncoding(text.replace('+', ' ')); };
    QMap<QString, QString> values;
    for (const QByteArray &field : fields.split('&')) {
        const auto middle = field.indexOf('=');
        if (middle > 0)
            values.insert(plain(field.left(middle)), plain(field.mid(middle + 1)));
        else if (!field.isEmpty())
            complain("a value without a name: " + field);
    }
    return values;
}

void Call::readMultipart(const QByteArray &boundary) {
    static const QRegularExpression name("; name=\"([^\"]*)\"");
    const QByteArray mark = "--" + boundary;
    // A part runs from its mark to the line break before the next mark; adding 2 skips that break.
    // The closing mark has no other after it, which ends the loop.
    for (auto begin = body.indexOf(mark), end = begin;
         begin >= 0 && (end = body.indexOf("\r\n" + mark, begin)) >= 0; begin = end + 2) {
        const QByteArray part = body.mid(begin, end - begin);
        const auto gap = part.indexOf("\r\n\r\n");
        const QString head = QString::fromUtf8(part.left(gap));
        if (head.contains("filename="))
            files.insert(name.match(head).captured(1), part.mid(gap + 4));
        else
            form.insert(name.match(head).captured(1), QString::fromUtf8(part.mid(gap + 4)));
    }
}

QVariantMap Call::json() const {
    return QJsonDocument::fromJson(body).toVariant().toMap();
}

QString Call::text(const QString &key) {
    if (!query.contains(key) && !form.contains(key))
        complain("no " + key);
    return query.value(key, form.value(key));
}

int Call::integer(const QString &key) {
    bool isNumber = false;
    const int number = text(key).toInt(&isNumber);
    // A missing value leaves two complaints, one from text() and this one.
    if (!isNumber)
        complain(key + " is no number");
    return number;
}

void Call::expect(const QString &key, const QString &value) {
    if (const QString sent = text(key); sent != value)
        complain(key + " is " + sent + ", not " + value);
}

void Call::expectMethod(const QString &expected) {
    if (method != expected)
        complain("not " + expected);
}

// The values are decoded once by now: "%2520" has become "%20", and the "%" left over gives it
// away.
void Call::expectCommonParameters() {
    for (const char *key : {"app", "v", "uid", "mid", "f", "s", "imsi", "hid", "splus", "active", "net",
                            "openudid", "uuid", "idfa"})
        if (!query.contains(key))
            complain(QString("no common parameter ") + key);
        else if (query[key].contains('%'))
            complain(QString(key) + " is encoded twice");
}

Answer bytes(const QByteArray &body, const std::string &type) {
    return {.body = body.toStdString(), .headers = {{"Content-Type", type}}};
}

Answer json(const QVariant &value) {
    return bytes(QJsonDocument::fromVariant(value).toJson(QJsonDocument::Compact), "application/json");
}

Answer success(const QVariant &data, QVariantMap more) {
    // Inserted last, so these two win over entries of the same name in more.
    more.insert({{"code", 1}, {"data", data}});
    return json(more);
}

Answer refusal(int code, const QString &message) {
    return json(QVariantMap{{"code", code}, {"msg", message}});
}

Answer notFound() {
    return {.status = 404, .body = "no such page"};
}

} // namespace stand_in
