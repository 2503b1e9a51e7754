#include "shell/app/SingleInstance.h"

#include "platform/ui/window/ActivationToken.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QLocalServer>
#include <QLocalSocket>
#include <QThread>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

constexpr int PatienceMilliseconds = 10000;
constexpr int RetryMilliseconds = 20;
constexpr qint64 LongestHandOver = 8 * 1024 * 1024; // more than a command line can have

// Older desktops hand it on under the name that X11 has for it.
QByteArray activationToken() {
    const auto token = qgetenv(ActivationToken::Variable);
    return token.isEmpty() ? qgetenv("DESKTOP_STARTUP_ID") : token;
}

} // namespace

SingleInstance::SingleInstance(const QString &home)
    : home_(open(QFile::encodeName(home).constData(), O_PATH | O_DIRECTORY | O_CLOEXEC)),
      lock_(openat(home_, "player.lock", O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {}

SingleInstance::~SingleInstance() {
    stopListening();
    close(lock_);
    close(home_);
}

// A socket's path may have some hundred bytes only; through the descriptor any home is short enough.
QString SingleInstance::socketPath() const {
    return QStringLiteral("/proc/self/fd/%1/player.socket").arg(home_);
}

SingleInstance::Claim SingleInstance::claim(const QList<QUrl> &addresses) {
    for (const QDeadlineTimer patience(PatienceMilliseconds); !patience.hasExpired();) {
        // A file system without locks keeps nobody from listening to music.
        if (flock(lock_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) {
            listen();
            return Claim::Ours;
        }
        if (handOver(addresses))
            return Claim::HandedOver;
        QThread::msleep(RetryMilliseconds);
    }
    return Claim::NoAnswer;
}

// One line, "address ... token", which is answered with an empty one.
bool SingleInstance::handOver(const QList<QUrl> &addresses) const {
    QLocalSocket socket;
    socket.connectToServer(socketPath());
    if (!socket.waitForConnected(PatienceMilliseconds))
        return false;
    for (const auto &address : addresses)
        socket.write(address.toEncoded() + ' ');
    socket.write(activationToken().toPercentEncoding() + '\n');
    return socket.waitForReadyRead(PatienceMilliseconds);
}

void SingleInstance::listen() {
    server_ = std::make_unique<QLocalServer>();
    server_->setSocketOptions(QLocalServer::UserAccessOption);
    QLocalServer::removeServer(socketPath()); // of a player that was killed
    server_->listen(socketPath());
    QObject::connect(server_.get(), &QLocalServer::newConnection, server_.get(), [this] {
        QLocalSocket *socket = server_->nextPendingConnection();
        socket->setReadBufferSize(LongestHandOver);
        QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        QObject::connect(socket, &QLocalSocket::readyRead, socket, [this, socket] {
            if (!socket->canReadLine() && socket->bytesAvailable() < LongestHandOver)
                return;
            QList<QByteArray> words = socket->readLine().chopped(1).split(' ');
            socket->write("\n");
            socket->disconnectFromServer();
            if (!startedAgain)
                return;
            if (const auto token = words.takeLast(); !token.isEmpty())
                qputenv(ActivationToken::Variable, QByteArray::fromPercentEncoding(token));
            QList<QUrl> addresses;
            for (const auto &word : std::as_const(words))
                addresses.append(QUrl::fromEncoded(word));
            startedAgain(addresses);
        });
    });
}

void SingleInstance::stopListening() {
    server_.reset();
}
