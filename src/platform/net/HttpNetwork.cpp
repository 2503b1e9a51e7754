#include "platform/net/HttpNetwork.h"

#include "platform/core/EventThread.h"

#include <QNetworkAccessManager>
#include <QPointer>
#include <QThread>

void HttpNetwork::run(const std::function<void(QNetworkAccessManager &)> &work) {
    static auto *thread = new EventThread(QStringLiteral("network")); // requests come until the very end
    static QPointer<QNetworkAccessManager> manager;                   // belongs to the thread
    thread->run([work] {
        if (!manager) {
            manager = new QNetworkAccessManager;
            QObject::connect(QThread::currentThread(), &QThread::finished, manager, &QObject::deleteLater);
        }
        work(*manager);
    });
}
