#include "library/upload/HttpServer.h"

#include "platform/core/RunLoop.h"

#include <QTcpServer>
#include <QTcpSocket>

using library::HttpConnection;

bool HttpServer::start(quint16 port) {
    stop();
    listener_ = new QTcpServer;
    listener_->moveToThread(&thread_);
    QObject::connect(&thread_, &QThread::finished, listener_, &QObject::deleteLater);
    QObject::connect(listener_, &QTcpServer::newConnection, listener_, [this] { accept(); });
    // One connection that broke off while it was accepted is no reason to accept no more.
    QObject::connect(listener_, &QTcpServer::acceptError, listener_, &QTcpServer::resumeAccepting);
    thread_.setObjectName(QStringLiteral("upload"));
    thread_.start();

    const auto listen = [&] {
        const bool listens = listener_->listen(QHostAddress::AnyIPv4, port);
        port_ = listener_->serverPort();
        if (listens)
            library::UploadedFile::removeLeftovers(folders_.uploads);
        return listens;
    };
    bool listens = false;
    QMetaObject::invokeMethod(listener_, listen, Qt::BlockingQueuedConnection, &listens);
    if (!listens) {
        stop();
        return false;
    }
    constexpr Milliseconds longestSilence = std::chrono::minutes(1);
    silenceTimer_ = RunLoop::every(longestSilence, [this] {
        QMetaObject::invokeMethod(listener_, [listener = listener_] {
            for (auto *connection : listener->findChildren<QObject *>())
                if (auto *request = dynamic_cast<HttpConnection *>(connection))
                    request->endIfSilent();
        });
    });
    return true;
}

void HttpServer::stop() {
    silenceTimer_.cancel();
    thread_.quit();
    thread_.wait();
    listener_ = nullptr;
}

void HttpServer::accept() {
    constexpr qsizetype mostConnections = 32;
    while (QTcpSocket *socket = listener_->nextPendingConnection())
        if (listener_->findChildren<QTcpSocket *>().size() > mostConnections)
            delete socket;
        else
            new HttpConnection(*socket, folders_, uploadCount_);
}
