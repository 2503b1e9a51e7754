#pragma once

#include "support/LocalServer.h"

#include <QVariantMap>

namespace stand_in {

// A request, taken apart and decoded. What a handler demands of it and doesn't get is a complaint: the answer
// is then status 400, whatever the handler returns.
class Call {
public:
    Call(const LocalServer::Request &request, const QString &root);

    QString method;
    QString target; // path and query as they were sent
    QString path;
    QMap<QString, QString> query;
    QMap<QString, QString> form;     // the body's fields, URL-encoded or multipart
    QMap<QString, QByteArray> files; // of a multipart body, by field
    QByteArray body;
    std::map<std::string, std::string> headers; // names in lower case

    [[nodiscard]] QVariantMap json() const; // the body
    [[nodiscard]] QString url(const QString &pathOnService) const { return root_ + pathOnService; }

    // A value of the query, else of the form, that has to be there.
    QString text(const QString &key);
    int integer(const QString &key);
    void expect(const QString &key, const QString &value);
    void expectMethod(const QString &expected);
    void expectCommonParameters(); // in the query

    void complain(const QString &complaint) { complaints_.append(complaint); }
    [[nodiscard]] const QStringList &complaints() const { return complaints_; }

private:
    QMap<QString, QString> decoded(const QByteArray &fields);
    void readMultipart(const QByteArray &boundary);

    QString root_;
    QStringList complaints_;
};

using Answer = LocalServer::Answer;

[[nodiscard]] Answer bytes(const QByteArray &body, const std::string &type = "application/octet-stream");
[[nodiscard]] Answer json(const QVariant &value);
[[nodiscard]] Answer success(const QVariant &data,
                             QVariantMap more = {}); // {"code": 1, "data": data, more...}
[[nodiscard]] Answer refusal(int code, const QString &message = "refused");
[[nodiscard]] Answer notFound();

} // namespace stand_in
