/*
 * Holds the cookies within bounds and parks connected sockets, so that a later question to the
 * same server needs no new connection. A parked socket is watched: if it closes or bytes arrive,
 * drop() deletes it. take() removes the watch before it hands the socket out.
 */
#include "platform/net/HttpConnections.h"

#include "platform/core/RunLoop.h"

#include <QNetworkCookie>
#include <QTcpSocket>

namespace {

constexpr qsizetype MostCookies = 1000;
constexpr qsizetype LargestCookie = 4096;
constexpr qsizetype MostIdle = 8;
constexpr auto LongestIdle = std::chrono::seconds(30); // later it may lead nowhere, without a word

} // namespace

bool CookieJar::insertCookie(const QNetworkCookie &cookie) {
    if (cookie.name().size() + cookie.value().size() > LargestCookie)
        return false;
    if (allCookies().size() >= MostCookies)
        setAllCookies(allCookies().mid(MostCookies / 2));
    return QNetworkCookieJar::insertCookie(cookie);
}

QTcpSocket *HttpConnections::take(const QUrl &server) {
    while (!idle_.isEmpty() && RunLoop::now() - idle_.first().since > LongestIdle)
        drop(idle_.first().socket);
    // The newest first, as it had the least time to be closed by the server.
    for (qsizetype i = idle_.size() - 1; i >= 0; --i) {
        if (idle_[i].server != server)
            continue;
        auto *socket = idle_.takeAt(i).socket;
        socket->disconnect(this);
        return socket;
    }
    return nullptr;
}

void HttpConnections::keep(const QUrl &server, QTcpSocket *socket) {
    socket->setParent(this);
    connect(
        socket, &QTcpSocket::disconnected, this, [this, socket] { drop(socket); });
    connect(socket, &QTcpSocket::readyRead, this, [this, socket] { drop(socket); }); // nobody has asked
    idle_.append({server, socket, RunLoop::now()});
    // One that closed before the signals were connected would never report it.
    if (socket->state() != QTcpSocket::ConnectedState)
        drop(socket);
    else if (idle_.size() > MostIdle)
        drop(idle_.first().socket);
}

void HttpConnections::drop(QTcpSocket *socket) {
    idle_.removeIf([&](const Idle &one) { return one.socket == socket; });
    // Before abort(), whose disconnected signal would otherwise come back here.
    socket->disconnect(this);
    socket->abort();
    socket->deleteLater();
}
