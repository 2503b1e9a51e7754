#pragma once

#include <QByteArray>
#include <optional>

namespace library {

// What a request says before its body.
struct RequestHead {
    QByteArray method;
    QByteArray path;   // as sent, without the query
    QByteArray host;   // the address that the browser has asked for, with its port
    QByteArray origin; // of the page that sends a form; a program that is no browser names none
    qint64 contentLength = 0;
    QByteArray boundary;         // of a multipart form
    bool waitsForAnswer = false; // before it sends the body

    // Nothing when it is malformed.
    static std::optional<RequestHead> parse(const QByteArray &text);

    // False when a page of some other web site has sent it, through the browser of somebody who can reach
    // this machine.
    [[nodiscard]] bool isFromOwnPage() const;
};

} // namespace library
