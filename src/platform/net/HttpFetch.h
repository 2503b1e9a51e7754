#pragma once

#include "platform/net/HttpRequest.h"

#include <optional>

// Asks for something small that belongs to the playing song, and so passes in only-Wi-Fi mode too. Reports
// once, never inside this call, unless the request is cancelled: the body, or nothing when there is no
// address or no network, the status is not one of success, or the body is larger than it may be.
std::shared_ptr<HttpRequest> fetchSmallBody(const QUrl &url, Milliseconds timeOut, qint64 mostBytes,
                                            Deferred<const std::optional<QByteArray> &> done);
