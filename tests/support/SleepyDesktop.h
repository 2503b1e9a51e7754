#pragma once

#include "support/PrivateBus.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>

// A desktop's service that lets the machine sleep or the screen go dark, on the test's own bus. It notes what
// it is asked: "Inhibit Orvan", "UnInhibit 41".
class SleepyDesktop : public QDBusVirtualObject {
public:
    SleepyDesktop(const QString &name, const QString &path)
        : connection_(QDBusConnection::connectToBus(QDBusConnection::SessionBus, name)) {
        connection_.registerVirtualObject(path, this);
        connection_.registerService(name);
    }
    ~SleepyDesktop() override { QDBusConnection::disconnectFromBus(connection_.name()); }

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &connection) override {
        told.push_back((message.member() + u' ' + message.arguments().value(0).toString()).toStdString());
        return connection.send(message.member() == u"Inhibit" ? message.createReply(++cookie_)
                                                              : message.createReply());
    }

    std::vector<std::string> told;

private:
    const PrivateBus bus_{};
    QDBusConnection connection_;
    quint32 cookie_ = 40;
};
