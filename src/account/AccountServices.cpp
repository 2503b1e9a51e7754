/*
 * Gives each log-in network the name that its notices carry, and answers for a network without a
 * client by posting a failure.
 */
#include "account/AccountServices.h"

#include "platform/core/Singleton.h"

QString AccountServices::appOf(LogInNetwork network) {
    return network == LogInNetwork::QQ ? QStringLiteral("QQ") : QStringLiteral("sina");
}

void AccountServices::failAtOnce(LogInNetwork network) {
    Notices::thirdAuthSucceed.post({.app = appOf(network), .cancelled = false});
}

AccountServices &accountServices() {
    return Singleton<AccountServices>::get();
}
