#pragma once

#include "platform/core/Timer.h"

#include <QNetworkCookieJar>
#include <QUrl>

class QTcpSocket;

// What all requests share on the network's thread: the cookies, and connections that wait for a next
// question.
class HttpConnections : public QObject {
public:
    QNetworkCookieJar cookies;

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
