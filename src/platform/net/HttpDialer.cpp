/*
 * Finds a server's addresses and races connections to them. begin() looks the host up if needed,
 * tryAddresses() fills left_, and tryNext() starts one socket at a time, driven by the patience
 * timer or by a failure. The first to connect leaves through end(); the others stay children of
 * the dialer and go with it.
 */
#include "platform/net/HttpDialer.h"

#include <QHostInfo>
#include <QSslSocket>

namespace {

constexpr auto Patience = std::chrono::milliseconds(300); // before the next address is tried too
constexpr qint64 MostAtOnce = 16 << 10; // some processors copy larger pieces ten times as slowly

// The two protocols in turns, since one of them may lead nowhere as a whole.
QStringList inTurns(const QList<QHostAddress> &addresses) {
    // IPv4 addresses A and B with the IPv6 address X become A, X, B.
    QStringList old, others, all;
    for (const auto &address : addresses)
        (address.protocol() == QAbstractSocket::IPv4Protocol ? old : others).append(address.toString());
    while (!old.isEmpty() || !others.isEmpty())
        for (auto *list : {&old, &others})
            if (!list->isEmpty())
                all.append(list->takeFirst());
    return all;
}

} // namespace

HttpDialer::HttpDialer(const HttpRoute &route, Done done, QObject *parent)
    : QObject(parent),
      server_(route.server),
      proxy_(route.asksProxy ? QNetworkProxy(QNetworkProxy::NoProxy) : route.proxy),
      done_(std::move(done)) {
    patience_.setSingleShot(true);
    patience_.setInterval(Patience);
    connect(&patience_, &QTimer::timeout, this, [this] {
        if (!left_.isEmpty())
            tryNext();
    });
}

HttpDialer::~HttpDialer() {
    stopLookup();
}

void HttpDialer::stopLookup() {
    if (lookup_ >= 0)
        QHostInfo::abortHostLookup(std::exchange(lookup_, -1));
}

void HttpDialer::begin() {
    const auto host = server_.host(QUrl::FullyEncoded);
    // An address in digits needs no lookup either. hostIsFound isn't called in both cases.
    if (proxy_.type() != QNetworkProxy::NoProxy || !QHostAddress(host).isNull())
        return tryAddresses({host}); // the proxy looks for it
    lookup_ = QHostInfo::lookupHost(host, this, [this](const QHostInfo &found) {
        lookup_ = -1;
        const bool isUnknown = found.error() == QHostInfo::HostNotFound;
        // Kept even when the lookup succeeds: with no address to try, tryNext() reports it.
        problem_ = {isUnknown ? QAbstractSocket::HostNotFoundError : QAbstractSocket::NetworkError,
                    found.errorString()};
        if (!found.addresses().isEmpty())
            hostIsFound();
        tryAddresses(inTurns(found.addresses()));
    });
}

void HttpDialer::tryAddresses(const QStringList &addresses) {
    left_ = addresses;
    tryNext();
}

void HttpDialer::tryNext() {
    if (left_.isEmpty()) {
        // While other sockets still try, the last of them to fail reports. With two addresses
        // under way, the first failure brings tries_ from 2 to 1 and nothing is said; the second
        // brings it to 0.
        if (tries_ == 0)
            end(nullptr);
        return;
    }
    auto *socket = server_.scheme() == u"https" ? new QSslSocket(this) : new QTcpSocket(this);
    ++tries_;
    connect(socket, &QTcpSocket::connected, this, [this, socket] { end(socket); });
    const auto fails = [this, socket] {
        if (!done_)
            return; // the socket may be another's by now
        problem_ = {socket->error(), socket->errorString()};
        socket->deleteLater();
        --tries_;
        tryNext();
    };
    // After what is being done with the socket just now.
    connect(socket, &QTcpSocket::errorOccurred, this, fails,
            static_cast<Qt::ConnectionType>(Qt::QueuedConnection | Qt::SingleShotConnection));
    if (server_.scheme() != u"https")
        socket->setReadBufferSize(MostAtOnce); // TLS has pieces of that size anyway
    // Starts anew for each address, so each has its full time before the next joins in.
    patience_.start();
    socket->setProxy(proxy_);
    socket->connectToHost(left_.takeFirst(), static_cast<quint16>(server_.port()));
}

void HttpDialer::end(QTcpSocket *socket) {
    if (!done_)
        return;
    if (socket) {
        // From here on the socket belongs to whoever is called.
        socket->disconnect(this);
        socket->setParent(nullptr);
    }
    // Emptied before the call: a second socket that connects finds nobody to tell, and giveUp()
    // may be called from inside without destroying the function that runs.
    std::exchange(done_, nullptr)(socket, problem_);
}

void HttpDialer::giveUp() {
    done_ = nullptr;
    left_.clear();
    stopLookup();
    deleteLater();
}
