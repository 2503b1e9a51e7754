#include "foundation/network/NetworkRules.h"

#include "foundation/network/RaNetWorkBenchmark.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/net/HttpRules.h"

void applyNetworkRules() {
    httpRules().refusal = [](const HttpRequest &request) {
        if (request.shouldIgnoreWIFIWarning || !RaNetworkSwitcher::shared().warnning())
            return QString();
        Notices::NotificationWillTriggerNoWIFIWarning.postOnMain();
        return QStringLiteral("Only wifi wihout wifi");
    };
    httpRules().finished = [](const HttpRequest &request, double seconds, qint64 bytes) {
        RaNetWorkBenchmark::shared().onRequestFinished(request.url.toString(), seconds,
                                                       static_cast<double>(bytes));
    };
}
