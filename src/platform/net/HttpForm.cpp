/*
 * Writes form fields into a request's body, either as one percent-encoded line or as parts between
 * boundaries, which can also carry files. Both ways replace the body, the method and the content
 * type.
 */
#include "platform/net/HttpForm.h"

#include <QUuid>

namespace {

// Within quotes a name may hold anything but these.
QByteArray quoted(const QString &name) {
    auto bytes = name.toUtf8();
    bytes.replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A");
    return '"' + bytes + '"';
}

} // namespace

void setForm(HttpRequest &request, const HttpFields &fields) {
    request.body.clear();
    for (const auto &[name, value] : fields) {
        // Even an empty name and value leave "=", so only the first field finds the body empty.
        if (!request.body.isEmpty())
            request.body += '&';
        request.body += QUrl::toPercentEncoding(name) + '=' + QUrl::toPercentEncoding(value);
    }
    request.method = "POST";
    request.headers["Content-Type"] = "application/x-www-form-urlencoded; charset=utf-8";
}

void setMultipartForm(HttpRequest &request, const HttpFields &fields, const QList<HttpFile> &files) {
    // Contents go in unescaped; a random boundary makes it practically impossible that they
    // contain it.
    const auto boundary = "orvan-" + QUuid::createUuid().toByteArray(QUuid::Id128);
    const auto begin = "--" + boundary + "\r\nContent-Disposition: form-data; name=";
    request.body.clear();
    for (const auto &[name, value] : fields)
        request.body += begin + quoted(name) + "\r\n\r\n" + value.toUtf8() + "\r\n";
    for (const auto &file : files)
        request.body += begin + quoted(file.field) + "; filename=" + quoted(file.name) +
                        "\r\nContent-Type: " + file.type + "\r\n\r\n" + file.contents + "\r\n";
    // The two dashes at the end close the form, even one without parts.
    request.body += "--" + boundary + "--\r\n";
    request.method = "POST";
    request.headers["Content-Type"] = "multipart/form-data; boundary=" + boundary;
}
