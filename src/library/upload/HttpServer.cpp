#include "library/upload/HttpServer.h"

#include "platform/core/EventThread.h"
#include "platform/core/RunLoop.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <future>

using library::HttpConnection;

namespace {

EventThread &uploadThread() {
    static auto *thread = new EventThread(QStringLiteral("upload"));
    return *thread;
}

void runAndWait(const std::function<void()> &work) {
    // When the application ends first, the promise goes with the work.
    auto done = std::make_shared<std::promise<void>>();
    const std::future<void> end = done->get_future();
    uploadThread().run([work, done = std::move(done)] {
        work();
        done->set_value();
    });
    end.wait();
}

} // namespace

HttpServer::HttpServer() = default;

HttpServer::~HttpServer() {
    stop();
}

bool HttpServer::start(quint16 port) {
    stop();
    runAndWait([this, port] {
        listener_ = std::make_unique<QTcpServer>();
        QObject::connect(listener_.get(), &QTcpServer::newConnection, listener_.get(), [this] { accept(); });
        // One connection that broke off while it was accepted is no reason to accept no more.
        QObject::connect(listener_.get(), &QTcpServer::acceptError, listener_.get(),
                         &QTcpServer::resumeAccepting);
        if (!listener_->listen(QHostAddress::AnyIPv4, port))
            return;
        port_ = listener_->serverPort();
        library::UploadedFile::removeLeftovers(folders_.uploads);
    });
    if (port_ != 0)
        stuckTimer_ = RunLoop::every(HttpConnection::BetweenLooks,
                                     [this] { uploadThread().run([this] { endStuckConnections(); }); });
    return port_ != 0;
}

void HttpServer::stop() {
    stuckTimer_.cancel();
    port_ = 0;
    runAndWait([this] { listener_.reset(); });
}

void HttpServer::accept() {
    constexpr qsizetype MostConnections = 32;
    while (QTcpSocket *socket = listener_->nextPendingConnection())
        if (listener_->findChildren<QTcpSocket *>().size() > MostConnections)
            delete socket;
        else
            new HttpConnection(*socket, folders_, uploadCount_);
}

void HttpServer::endStuckConnections() {
    for (QObject *child : listener_->findChildren<QObject *>())
        if (auto *connection = dynamic_cast<HttpConnection *>(child))
            connection->endIfStuck();
}
