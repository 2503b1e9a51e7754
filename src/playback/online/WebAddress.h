#pragma once

#include <QUrl>

// The only kind of address that an online song is played from: never a path of this machine.
[[nodiscard]] inline bool isWebAddress(const QUrl &url) {
    return url.scheme() == QLatin1String("http") || url.scheme() == QLatin1String("https");
}
