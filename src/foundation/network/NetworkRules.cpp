/*
 * Fills the two hooks of httpRules(): the refusal asks the only-Wi-Fi switch and lets a request go
 * by answering a null text, and the end of a request goes to the traffic account under an address
 * that addressForLogs() has stripped.
 */
#include "foundation/network/NetworkRules.h"

#include "foundation/network/RaNetWorkBenchmark.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/net/HttpRules.h"

namespace {
constexpr char SecretKey[] = "secretOfAddress";
}

void applyNetworkRules() {
    httpRules().refusal = [](const HttpRequest &request) {
        if (request.shouldIgnoreWIFIWarning || !RaNetworkSwitcher::shared().warnning())
            return QString();
        Notices::NotificationWillTriggerNoWIFIWarning.postOnMain();
        return QStringLiteral("Only wifi wihout wifi");
    };
    httpRules().finished = [](const HttpRequest &request, double seconds, qint64 bytes) {
        RaNetWorkBenchmark::shared().onRequestFinished(addressForLogs(request), seconds,
                                                       static_cast<double>(bytes));
    };
}

void hideInLogs(HttpRequest &request, const QString &secret) {
    request.userInfo.insert(SecretKey, secret);
}

QString addressForLogs(const HttpRequest &request) {
    QUrl address = request.url.adjusted(QUrl::RemoveQuery | QUrl::RemoveFragment | QUrl::RemoveUserInfo);
    if (const auto secret = request.userInfo.value(SecretKey).toString(); !secret.isEmpty())
        address.setPath(address.path().replace(secret, QStringLiteral("***")));
    return address.toString();
}
