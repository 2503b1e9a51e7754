/*
 * Runs work on one lasting network thread, with the connections that all of it shares.
 */
#include "platform/net/HttpNetwork.h"

#include "platform/core/EventThread.h"
#include "platform/net/HttpConnections.h"

#include <QPointer>
#include <QThread>

void HttpNetwork::run(const std::function<void(HttpConnections &)> &work) {
    // Requests come until the very end.
    static auto *thread = new EventThread(QStringLiteral("network"));
    static auto &connections = *new QPointer<HttpConnections>; // belongs to the thread
    thread->run([work] {
        // Made by the first work, on the thread itself, because its sockets must live there; the
        // pointer turns null when it is deleted.
        if (!connections) {
            connections = new HttpConnections;
            QObject::connect(QThread::currentThread(), &QThread::finished, connections,
                             &QObject::deleteLater);
        }
        work(*connections);
    });
}
