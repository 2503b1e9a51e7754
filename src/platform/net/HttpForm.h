#pragma once

#include "platform/net/HttpRequest.h"

// Form fields as the body of a request, in this order.
using HttpFields = QList<std::pair<QString, QString>>;

struct HttpFile {
    QString field;
    QString name;
    QByteArray contents;
    QByteArray type = "application/octet-stream";
};

void setForm(HttpRequest &request, const HttpFields &fields); // "a=1&b=2"
void setMultipartForm(HttpRequest &request, const HttpFields &fields, const QList<HttpFile> &files = {});
