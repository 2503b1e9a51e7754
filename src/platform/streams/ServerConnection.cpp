/*
 * Carries the engine's blocking calls over a Qt socket. open lets HttpDialer find the way, through
 * a proxy if the route asks for one, and adds TLS for a secure address; send and receive need an
 * open that succeeded, since socket_ is empty before. open and receive wait in waitUntil, which
 * turns a private event loop until its condition holds, the time is up, the network changes or
 * another thread calls interrupt.
 */
#include "platform/streams/ServerConnection.h"

#include "engine/core/RaResult.h"
#include "engine/http/HttpErrorDetail.h"
#include "platform/net/HttpDialer.h"
#include "platform/net/Reachability.h"

#include <QDeadlineTimer>
#include <QEventLoop>
#include <QSslSocket>
#include <cerrno>
#include <netdb.h>

namespace {

QUrl urlOf(const HttpAddress &address) {
    QUrl url;
    url.setScheme(address.secure ? QStringLiteral("https") : QStringLiteral("http"));
    url.setHost(QString::fromStdString(address.host));
    url.setPort(address.port);
    return url;
}

// A missing host and a refused connection carry a system code on top of their base, so the number
// alone tells both the kind and the cause. Whatever isn't listed becomes a plain ConnectFailed.
int detailOf(QAbstractSocket::SocketError error) {
    switch (error) {
    case QAbstractSocket::HostNotFoundError:
        return HostErrorOfSystem + EAI_NONAME;
    case QAbstractSocket::ConnectionRefusedError:
        return ConnectFailed + ECONNREFUSED;
    case QAbstractSocket::SocketTimeoutError:
        return ConnectTimedOut;
    case QAbstractSocket::ProxyAuthenticationRequiredError:
        return ProxyWantsLogIn;
    case QAbstractSocket::SslHandshakeFailedError:
        return NotSecure;
    default:
        return ConnectFailed;
    }
}

// Its thread waits in an event loop, which any other thread can wake.
class ServerConnection final : public engine::Connection {
public:
    // The thread has no loop of its own, in which what Qt still has for it would come to an end.
    ~ServerConnection() override {
        // The socket goes first, as its end may post further events. Deferred deletions need the
        // second call: without a running loop, the first one leaves them in the queue.
        socket_.reset();
        QCoreApplication::sendPostedEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    Opening open(const HttpAddress &address, std::chrono::milliseconds longestWait,
                 const std::function<void()> &hostIsFound) override {
        const HttpRoute route(urlOf(address));
        std::optional<HttpDialer::Problem> problem;
        HttpDialer dialer(
            route,
            [&](QTcpSocket *socket, const HttpDialer::Problem &met) {
                // A null socket means failure. problem is set either way, which is what ends the
                // wait below.
                socket_.reset(socket);
                problem = met;
            },
            nullptr);
        dialer.hostIsFound = hostIsFound;
        dialer.begin();
        if (!waitUntil([&] { return problem.has_value(); }, longestWait))
            return {.error = ConnectTimedOut};
        if (!socket_)
            return {.error = detailOf(problem->error)};

        Opening opening{.server = socket_->peerAddress().toString().toStdString()};
        if (route.asksProxy)
            opening.proxyAuthorization = route.proxyAuthorization().toStdString();
        // The handshake gets a longestWait of its own. The name is the server's, not the proxy's,
        // in its encoded ASCII form.
        if (address.secure)
            opening.error = encrypt(route.server.host(QUrl::FullyEncoded), longestWait);
        return opening;
    }

    bool send(std::string_view bytes) override {
        const auto size = static_cast<qint64>(bytes.size());
        return socket_->write(bytes.data(), size) == size; // they leave while the answer is waited for
    }

    std::int64_t receive(std::span<std::uint8_t> destination,
                         std::chrono::milliseconds longestWait) override {
        const bool isOver =
            waitUntil([this] { return socket_->bytesAvailable() > 0 || !isConnected(); }, longestWait);
        // Bytes come before any error: what arrived ahead of a close, an interruption or the
        // deadline is still handed over.
        if (socket_->bytesAvailable() > 0)
            return socket_->read(reinterpret_cast<char *>(destination.data()), std::ssize(destination));
        if (!isOver)
            return static_cast<std::int64_t>(RaKErrHttpTimedOut);
        return static_cast<std::int64_t>(socket_->error() == QAbstractSocket::RemoteHostClosedError
                                             ? RaKErrConnectionClosed
                                             : RaKErrReceiveFailed);
    }

    void interrupt() override {
        // The flag must be set before the loop wakes, or waitUntil could look, find nothing and
        // sleep on. It is not reset, so later waits fail too.
        isInterrupted_ = true;
        loop_.wakeUp();
    }

private:
    [[nodiscard]] bool isConnected() const { return socket_->state() == QAbstractSocket::ConnectedState; }

    // Answers 0, or an HttpErrorDetail.
    [[nodiscard]] int encrypt(const QString &host, std::chrono::milliseconds longestWait) {
        // The cast is unchecked: for a secure address the dialer must have delivered a QSslSocket.
        auto &socket = static_cast<QSslSocket &>(*socket_);
        socket.setPeerVerifyName(host);
        socket.startClientEncryption();
        if (!waitUntil([&] { return socket.isEncrypted() || !isConnected(); }, longestWait))
            return ConnectTimedOut;
        return socket.isEncrypted() ? 0 : detailOf(socket.error());
    }

    // False when that took too long, or was interrupted, also by a change of the network.
    template <class Condition>
    [[nodiscard]] bool waitUntil(const Condition &isSo, std::chrono::milliseconds longestWait) {
        // A change of the network doesn't wake this loop, so the counter is looked at about once a
        // second.
        constexpr qint64 BetweenLooks = 1000; // ms
        const QDeadlineTimer deadline(longestWait);
        while (!isSo()) {
            if (isInterrupted_ || deadline.hasExpired() || Reachability::changes() != changes_)
                return false;
            // Nothing is connected to the alarm; its timeout merely ends processEvents. With 300
            // ms left it rings after 301, just past the deadline; with 5000 left, after 1001.
            alarm_.start(static_cast<int>(std::min(deadline.remainingTime(), BetweenLooks)) + 1);
            loop_.processEvents(QEventLoop::WaitForMoreEvents);
        }
        return !isInterrupted_;
    }

    QEventLoop loop_; // before all that needs one
    QTimer alarm_;
    std::unique_ptr<QTcpSocket> socket_;
    // Taken when the connection is made, so a change before open counts as well.
    const unsigned changes_ = Reachability::changes();
    std::atomic<bool> isInterrupted_ = false;
};

} // namespace

// To be called on the thread that will open and read: the loop and the timer belong to the thread
// that makes them.
std::unique_ptr<engine::Connection> createServerConnection() {
    return std::make_unique<ServerConnection>();
}
