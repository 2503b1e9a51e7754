#pragma once

#include <QNetworkProxy>
#include <QUrl>

// The way to a server, as this machine's settings have it: straight, or over a proxy.
struct HttpRoute {
    explicit HttpRoute(const QUrl &url);

    QNetworkProxy proxy;    // NoProxy: straight
    bool asksProxy = false; // it asks the server for us, by the whole address; else it only passes bytes on
    QUrl server;            // that the connection leads to, by its scheme, host and port

    // For the proxy that is asked: "Basic ..."; empty when it wants none.
    [[nodiscard]] QByteArray proxyAuthorization() const;
};

// The status with which a proxy asks for a password.
inline constexpr int ProxyWantsLogIn = 407;

// As the headers Authorization and Proxy-Authorization have them.
[[nodiscard]] QByteArray httpCredentials(const QString &user, const QString &password);
