#include "library/upload/RequestHead.h"

#include <QList>

namespace library {

std::optional<RequestHead> RequestHead::parse(const QByteArray &text) {
    const auto lines = text.split('\n');
    const auto request = lines.first().trimmed().split(' ');
    if (request.size() != 3 || !request[2].startsWith("HTTP/"))
        return std::nullopt;
    RequestHead head;
    head.method = request[0];
    head.path = request[1].split('?').first();
    for (const auto &line : lines.sliced(1)) {
        const qsizetype colon = line.indexOf(':');
        const auto name = line.left(std::max<qsizetype>(colon, 0)).toLower();
        const auto value = line.mid(colon + 1).trimmed();
        if (name == "content-length") {
            bool isNumber = false;
            head.contentLength = value.toLongLong(&isNumber);
            if (!isNumber || head.contentLength < 0)
                return std::nullopt;
        } else if (name == "content-type") {
            constexpr QByteArrayView Key = "boundary=";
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

} // namespace library
