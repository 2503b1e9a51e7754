#pragma once

#include "platform/core/Timer.h"

#include <QNetworkCookieJar>
#include <QUrl>

class QTcpSocket;

// A server may send as many as it likes: the oldest give way.
class CookieJar : public QNetworkCookieJar {
public:
    bool insertCookie(const QNetworkCookie &cookie) override;
};

// What all requests share on the network's thread: the cookies, and connections that wait for a next
// question.
class HttpConnections : public QObject {
public:
    CookieJar cookies;

    QTcpSocket *take(const QUrl &server); // null when none is open
    void keep(const QUrl &server, QTcpSocket *socket);

private:
    struct Idle {
        QUrl server;
        QTcpSocket *socket;
        Milliseconds since;
    };

    void drop(QTcpSocket *socket);

    QList<Idle> idle_; // the oldest first
};
