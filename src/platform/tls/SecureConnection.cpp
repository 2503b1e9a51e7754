/*
 * Puts TLS on a socket that is already connected, using QSslSocket's blocking waits instead of an
 * event loop. openSecureConnection hands out a connection only after the handshake has succeeded;
 * send and receive then work on the same socket_.
 */
#include "platform/tls/SecureConnection.h"

#include "engine/core/RaResult.h"

#include <QDeadlineTimer>
#include <QSslSocket>
#include <fcntl.h>
#include <unistd.h>

namespace {

class SecureConnection final : public engine::Connection {
public:
    bool open(int socket, const std::string &host, std::chrono::milliseconds longestWait) {
        // QSslSocket closes the descriptor it is given, so it gets a duplicate and the caller's
        // stays open.
        const int own = ::fcntl(socket, F_DUPFD_CLOEXEC, 0);
        if (!socket_.setSocketDescriptor(own)) {
            ::close(own);
            return false;
        }
        // The name must be there before the handshake: a bare descriptor doesn't tell which host
        // the certificate has to match.
        socket_.setPeerVerifyName(QString::fromStdString(host));
        socket_.startClientEncryption();
        return socket_.waitForEncrypted(static_cast<int>(longestWait.count()));
    }

    bool send(std::string_view bytes) override {
        const auto size = static_cast<qint64>(bytes.size());
        // No loop runs that would send the buffered bytes later, so they are written out here.
        return socket_.write(bytes.data(), size) == size && socket_.waitForBytesWritten();
    }

    std::int64_t receive(std::span<std::uint8_t> destination,
                         std::chrono::milliseconds longestWait) override {
        // Not everything that arrives has something for the reader in it.
        const QDeadlineTimer deadline(longestWait);
        while (socket_.bytesAvailable() == 0) {
            if (socket_.waitForReadyRead(static_cast<int>(deadline.remainingTime())))
                continue;
            // Asked before the deadline, so that a closed connection isn't reported as a timeout.
            if (socket_.state() != QAbstractSocket::ConnectedState)
                return static_cast<std::int64_t>(socket_.error() == QAbstractSocket::RemoteHostClosedError
                                                     ? RaKErrConnectionClosed
                                                     : RaKErrReceiveFailed);
            if (deadline.hasExpired())
                return static_cast<std::int64_t>(RaKErrHttpTimedOut);
        }
        // What doesn't fit into destination stays buffered, and the next call returns it without
        // waiting.
        return socket_.read(reinterpret_cast<char *>(destination.data()), std::ssize(destination));
    }

private:
    QSslSocket socket_;
};

} // namespace

std::unique_ptr<engine::Connection> openSecureConnection(int socket, const std::string &host,
                                                         std::chrono::milliseconds longestWait) {
    auto connection = std::make_unique<SecureConnection>();
    return connection->open(socket, host, longestWait) ? std::move(connection) : nullptr;
}
