#pragma once

#include <QString>

class HttpRequest;

// Makes every request of the program heed the only-Wi-Fi mode and counts its traffic. A request that is
// refused fails, and "NotificationWillTriggerNoWIFIWarning" is posted. To be called once, when the
// application starts.
void applyNetworkRules();

// The request's address as a log may have it: without its query, and without the part of its path, such as a
// token, that was named as a secret.
void hideInLogs(HttpRequest &request, const QString &secret);
[[nodiscard]] QString addressForLogs(const HttpRequest &request);
