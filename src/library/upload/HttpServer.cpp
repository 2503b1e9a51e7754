#include "library/upload/HttpServer.h"

#include "platform/core/EventThread.h"
#include "platform/core/RunLoop.h"

#include <QDir>
#include <QTcpServer>
#include <QTcpSocket>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

using library::HttpConnection;

namespace {

EventThread &uploadThread() {
    static auto *thread = new EventThread(QStringLiteral("upload"));
    return *thread;
}

} // namespace

// What belongs to the thread, but for the count. It outlives the server until the disk has the last upload.
struct HttpServer::OnThread {
    library::UploadFolders folders;
    std::atomic<int> uploadCount = 0;
    std::atomic<int> looksDue = 0;
    std::unique_ptr<QTcpServer> listener;

    void listen(const library::UploadFolders &present, int socket);
    void accept();
    void endStuckConnections();
};

void HttpServer::OnThread::listen(const library::UploadFolders &present, int socket) {
    folders = present;
    listener = std::make_unique<QTcpServer>();
    QObject::connect(listener.get(), &QTcpServer::newConnection, listener.get(), [this] { accept(); });
    // One connection that broke off while it was accepted is no reason to accept no more.
    QObject::connect(listener.get(), &QTcpServer::acceptError, listener.get(), &QTcpServer::resumeAccepting);
    listener->setSocketDescriptor(socket);
    QDir().mkpath(folders.uploads);
    library::UploadedFile::removeLeftovers(folders.uploads);
}

void HttpServer::OnThread::accept() {
    constexpr qsizetype MostConnections = 32;
    while (QTcpSocket *socket = listener->nextPendingConnection())
        if (listener->findChildren<QTcpSocket *>().size() > MostConnections)
            delete socket;
        else
            new HttpConnection(*socket, folders, uploadCount);
}

void HttpServer::OnThread::endStuckConnections() {
    // While a disk held the thread up, nobody's bytes were read: that says nothing about the senders.
    if (looksDue.exchange(0) > 1 || !listener)
        return;
    for (QObject *child : listener->findChildren<QObject *>())
        if (auto *connection = dynamic_cast<HttpConnection *>(child))
            connection->endIfStuck();
}

HttpServer::HttpServer() : onThread_(std::make_shared<OnThread>()) {}

HttpServer::~HttpServer() {
    stop();
}

bool HttpServer::start(quint16 port) {
    stop();
    QTcpServer opener; // the thread goes on with its socket as soon as it comes to it
    if (!opener.listen(QHostAddress::AnyIPv4, port))
        return false;
    port_ = opener.serverPort();
    listening_ = fcntl(static_cast<int>(opener.socketDescriptor()), F_DUPFD_CLOEXEC, 0);
    const int socket = fcntl(listening_, F_DUPFD_CLOEXEC, 0);
    uploadThread().run([state = onThread_, folders = folders_, socket] { state->listen(folders, socket); });
    stuckTimer_ = RunLoop::every(HttpConnection::BetweenLooks, [state = onThread_] {
        if (state->looksDue++ == 0)
            uploadThread().run([state] { state->endStuckConnections(); });
    });
    return true;
}

// The port is free at once, whatever the thread is doing.
void HttpServer::stop() {
    if (port_ == 0)
        return;
    stuckTimer_.cancel();
    port_ = 0;
    shutdown(listening_, SHUT_RDWR);
    close(listening_);
    uploadThread().run([state = onThread_] { state->listener.reset(); });
}

int HttpServer::uploadCount() const noexcept {
    return onThread_->uploadCount;
}
