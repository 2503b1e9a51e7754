#pragma once

#include "platform/net/HttpRoute.h"

#include <QAbstractSocket>
#include <QStringList>
#include <QTimer>
#include <functional>

class QTcpSocket;

// Opens a connection to a server. It may have several addresses, some of which lead nowhere and only tell by
// silence: so others are soon tried beside them, and the first that answers is taken.
class HttpDialer : public QObject {
public:
    struct Problem {
        QAbstractSocket::SocketError error = QAbstractSocket::UnknownSocketError;
        QString text = {};
    };
    // Called once with the connected socket, or with null and what was wrong.
    using Done = std::function<void(QTcpSocket *, const Problem &)>;

    HttpDialer(const HttpRoute &route, Done done, QObject *parent);
    ~HttpDialer() override;
    // Called when the addresses are known, unless a proxy knows them.
    std::function<void()> hostIsFound = [] {};
    void begin();                                    // with all addresses that the server has
    void tryAddresses(const QStringList &addresses); // in this order
    void giveUp();                                   // it deletes itself

private:
    void stopLookup();
    void tryNext();
    void end(QTcpSocket *socket);

    const QUrl server_;
    const QNetworkProxy proxy_; // that passes the bytes on
    Done done_;
    int lookup_ = -1;
    QStringList left_; // addresses that weren't tried yet
    int tries_ = 0;    // that go on
    QTimer patience_;
    Problem problem_;
};
