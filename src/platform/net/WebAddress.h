#pragma once

#include <QUrl>

// The only kind of address that is taken from a service or a web page: never a path of this machine.
[[nodiscard]] inline bool isWebAddress(const QUrl &url) {
    return url.isValid() && !url.host().isEmpty() && (url.scheme() == u"http" || url.scheme() == u"https");
}
