#pragma once

#include <QByteArray>
#include <optional>

namespace library {

// What a request says before its body.
struct RequestHead {
    QByteArray method;
    QByteArray path; // as sent, without the query
    qint64 contentLength = 0;
    QByteArray boundary;         // of a multipart form
    bool waitsForAnswer = false; // before it sends the body

    // Nothing when it is malformed.
    static std::optional<RequestHead> parse(const QByteArray &text);
};

} // namespace library
