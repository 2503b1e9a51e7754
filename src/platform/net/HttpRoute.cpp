/*
 * Decides whether a connection leads to the server itself or to a proxy that fetches plain http
 * for us, and makes Basic credentials. The first proxy that the settings offer is taken.
 */
#include "platform/net/HttpRoute.h"

HttpRoute::HttpRoute(const QUrl &url)
    : proxy(QNetworkProxyFactory::proxyForQuery(QNetworkProxyQuery(url)).value(0)) {
    const bool isSecure = url.scheme() == u"https";
    asksProxy = !isSecure && proxy.capabilities().testFlag(QNetworkProxy::CachingCapability);
    server.setScheme(url.scheme());
    server.setHost(asksProxy ? proxy.hostName() : url.host());
    // An address without a port gets 443 for https, else 80.
    server.setPort(asksProxy ? proxy.port() : url.port(isSecure ? 443 : 80));
}

QByteArray HttpRoute::proxyAuthorization() const {
    return asksProxy && !proxy.user().isEmpty() ? httpCredentials(proxy.user(), proxy.password())
                                                : QByteArray();
}

QByteArray httpCredentials(const QString &user, const QString &password) {
    return "Basic " + (user + u':' + password).toUtf8().toBase64();
}
