/*
 * Takes an HTTP answer apart as its bytes arrive, in pieces cut anywhere, and hands back the bytes
 * of the body. place_ says what comes next: body bytes are counted off, while all else is gathered
 * into whole lines, each of which decides the next place. Damage and the end are final, and bytes
 * after the end cost the connection its reuse.
 */
#include "platform/net/HttpAnswerReader.h"

#include <algorithm>

namespace {

constexpr qsizetype MostAroundBody = 256 << 10; // more than any browser takes

enum Status { Interim = 100, SwitchingProtocols = 101, Final = 200, NoContent = 204, NotModified = 304 };

} // namespace

// The first of several equal names wins. A missing header and an empty one look the same.
QByteArray headerIn(const HttpHeaders &headers, const QByteArray &name) {
    for (const auto &[key, value] : headers)
        if (key.compare(name, Qt::CaseInsensitive) == 0)
            return value;
    return {};
}

HttpAnswerReader::HttpAnswerReader(const QByteArray &method) : hasBody_(method != "HEAD") {}

QByteArray HttpAnswerReader::read(QByteArrayView bytes) {
    QByteArray body;
    while (!bytes.isEmpty() && !isDamaged()) {
        if (place_ == Place::End) {
            keepsConnection_ = false; // nobody has asked for more
            break;
        }
        if (place_ == Place::EndlessBody) {
            body += bytes;
            break;
        }
        if (place_ == Place::Body || place_ == Place::Chunk) {
            // With 10 bytes left and 16 at hand, 10 go to the body and the loop goes on with the
            // other 6.
            const auto part = bytes.first(std::min<qint64>(left_, bytes.size()));
            body += part;
            bytes = bytes.sliced(part.size());
            left_ -= part.size();
            // The limit is for one stretch without body, so the many size lines of a long chunked
            // answer don't add up to it.
            aroundBody_ = 0;
            if (left_ == 0)
                place_ = place_ == Place::Body ? Place::End : Place::ChunkEnd;
            continue;
        }
        const auto end = bytes.indexOf('\n');
        const auto part = bytes.first(end < 0 ? bytes.size() : end + 1);
        bytes = bytes.sliced(part.size());
        line_ += part;
        aroundBody_ += part.size();
        // Checked before the line is complete, or a line without an end would grow without limit.
        if (aroundBody_ > MostAroundBody)
            place_ = Place::Damage;
        else if (end >= 0)
            place_ = afterLine(std::exchange(line_, {}));
    }
    return body;
}

HttpAnswerReader::Place HttpAnswerReader::afterLine(const QByteArray &whole) {
    // The untrimmed line is still needed below: a blank at its start marks a continued value.
    const auto line = QByteArray(whole).replace('\r', ' ').trimmed();
    switch (place_) {
    case Place::Status:
        // Empty lines before the status are skipped.
        return line.isEmpty() ? Place::Status : afterStatus(line);
    case Place::Headers:
        if (line.isEmpty())
            return afterHead();
        // Old servers go on with a long value in the next line.
        if (const bool goesOn = whole[0] == ' ' || whole[0] == '\t'; goesOn && !headers_.isEmpty())
            headers_.last().second = (headers_.last().second + ' ' + line).trimmed();
        else if (const auto colon = line.indexOf(':'); colon > 0)
            headers_.append({line.left(colon).trimmed(), line.mid(colon + 1).trimmed()});
        return Place::Headers;
    case Place::ChunkSize: {
        bool isNumber = false;
        // The size is hexadecimal and may have an extension: "1a;x=y" gives 26. A size of 0 is the
        // last chunk.
        left_ = line.split(';').first().trimmed().toLongLong(&isNumber, 16);
        return !isNumber || left_ < 0 ? Place::Damage : left_ == 0 ? Place::Trailer : Place::Chunk;
    }
    case Place::ChunkEnd:
        return line.isEmpty() ? Place::ChunkSize : Place::Damage;
    default:
        // Lines after the last chunk are dropped until an empty one.
        return line.isEmpty() ? Place::End : Place::Trailer;
    }
}

// "HTTP/1.1 200 OK"
HttpAnswerReader::Place HttpAnswerReader::afterStatus(const QByteArray &line) {
    const auto words = line.split(' ');
    // A missing or unreadable number becomes 0 and so counts as damage below.
    status_ = words.value(1).toInt();
    keepsConnection_ = words.first() == "HTTP/1.1";
    return words.first().startsWith("HTTP/") && status_ >= Interim && status_ < 1000 ? Place::Headers
                                                                                     : Place::Damage;
}

HttpAnswerReader::Place HttpAnswerReader::afterHead() {
    if (status_ == SwitchingProtocols)
        return Place::Damage;
    // An interim answer such as 100 is followed by the real one, so its headers go and a new
    // status line is awaited.
    if (status_ < Final) {
        headers_.clear();
        return Place::Status;
    }
    hasHead_ = true;
    if (headerIn(headers_, "Connection").toLower().contains("close"))
        keepsConnection_ = false;
    // Chunked must come last, as in "gzip, chunked"; a Content-Length beside it is ignored.
    const bool isChunked = headerIn(headers_, "Transfer-Encoding").toLower().endsWith("chunked");
    bool isNumber = false;
    left_ = headerIn(headers_, "Content-Length").toLongLong(&isNumber);
    if (isNumber && left_ >= 0 && !isChunked)
        length_ = left_;
    // These end with the head, whatever length it names. A length of 0 must end here, too, since
    // no byte would come to finish the body.
    if (!hasBody_ || status_ == NoContent || status_ == NotModified || length_ == 0)
        return Place::End;
    // With neither chunks nor a length, the body goes on for as long as bytes come.
    return isChunked ? Place::ChunkSize : length_ ? Place::Body : Place::EndlessBody;
}
