#pragma once

#include <QUrl>

// The only kind of address that is taken from a service: never a path of this machine.
[[nodiscard]] inline bool isWebAddress(const QUrl &url) {
    return url.scheme() == QLatin1String("http") || url.scheme() == QLatin1String("https");
}
