#pragma once

#include <QNetworkProxy>
#include <QStringList>
#include <QTimer>
#include <QUrl>
#include <functional>

class QTcpSocket;

// Opens a connection to a server. It may have several addresses, some of which lead nowhere and only tell by
// silence: so others are soon tried beside them, and the first that answers is taken.
class HttpDialer : public QObject {
public:
    // Called once with the connected socket, or with null and what was wrong.
    using Done = std::function<void(QTcpSocket *, const QString &problem)>;

    HttpDialer(const QUrl &server, const QNetworkProxy &proxy, Done done, QObject *parent);
    void begin();                                    // with all addresses that the server has
    void tryAddresses(const QStringList &addresses); // in this order
    void giveUp();                                   // it deletes itself

private:
    void tryNext();
    void end(QTcpSocket *socket);

    const QUrl server_;
    const QNetworkProxy proxy_;
    Done done_;
    int lookup_ = -1;
    QStringList left_; // addresses that weren't tried yet
    int tries_ = 0;    // that go on
    QTimer patience_;
    QString problem_;
};
