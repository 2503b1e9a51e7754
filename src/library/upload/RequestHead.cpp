/*
 * Turns the text of a request's head into the few fields that the connection needs, and judges by
 * host and origin whether the request comes from this machine's own page. Header lines of other
 * names are passed over.
 */
#include "library/upload/RequestHead.h"

#include <QHostAddress>
#include <QHostInfo>
#include <QList>
#include <QUrl>

namespace library {

namespace {

// A foreign site can have its own name lead to this machine, but neither an address nor this machine's name.
bool isThisMachine(const QString &host) {
    const auto name = QHostInfo::localHostName();
    const QString own[] = {QStringLiteral("localhost"), name, name + QStringLiteral(".local"),
                           name + u'.' + QHostInfo::localDomainName()};
    // A numeric address passes at once; a name has to equal one of the list, in whatever case.
    return !QHostAddress(host).isNull() ||
           std::any_of(std::begin(own), std::end(own),
                       [&](const QString &one) { return one.compare(host, Qt::CaseInsensitive) == 0; });
}

} // namespace

std::optional<RequestHead> RequestHead::parse(const QByteArray &text) {
    const auto lines = text.split('\n');
    // Lines are split at the line feed alone, so trimming takes off the carriage return.
    const auto request = lines.first().trimmed().split(' ');
    if (request.size() != 3 || !request[2].startsWith("HTTP/"))
        return std::nullopt;
    RequestHead head;
    head.method = request[0];
    head.path = request[1].split('?').first();
    for (const auto &line : lines.sliced(1)) {
        const qsizetype colon = line.indexOf(':');
        // A line without a colon gives -1, which becomes an empty name that matches nothing.
        const auto name = line.left(std::max<qsizetype>(colon, 0)).toLower();
        const auto value = line.mid(colon + 1).trimmed();
        if (name == "content-length") {
            bool isNumber = false;
            head.contentLength = value.toLongLong(&isNumber);
            // A number too large for 64 bits fails the conversion and is refused as well.
            if (!isNumber || head.contentLength < 0)
                return std::nullopt;
        } else if (name == "host") {
            head.host = value.toLower();
        } else if (name == "origin") {
            head.origin = value.toLower();
        } else if (name == "content-type") {
            constexpr QByteArrayView Key = "boundary=";
            // Unlike host and origin, the boundary keeps its case, because it must match the body
            // byte for byte.
            const qsizetype start = value.indexOf(Key);
            if (start >= 0)
                head.boundary = value.mid(start + Key.size()).split(';').first().replace('"', "").trimmed();
        } else if (name == "transfer-encoding") {
            return std::nullopt; // a body of unknown length
        } else if (name == "expect") {
            head.waitsForAnswer = true;
        }
    }
    return head;
}

bool RequestHead::isFromOwnPage() const {
    const auto address = "http://" + host;
    // The origin is compared with its port: for the host "localhost:8080", a page from port 9090
    // is refused although the name is the same.
    return host.isEmpty() ? origin.isEmpty()
                          : isThisMachine(QUrl(address).host()) && (origin.isEmpty() || origin == address);
}

} // namespace library
