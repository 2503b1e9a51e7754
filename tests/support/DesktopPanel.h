#pragma once

#include "platform/core/RunLoop.h"
#include "support/PrivateBus.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QDBusVariant>
#include <gtest/gtest.h>

// The desktop's end of the private session bus: what a panel sees of the player, and what its buttons do.
class DesktopPanel {
public:
    void order(const char *method, const QVariantList &arguments = {}) const {
        call("org.mpris.MediaPlayer2.Player", method, arguments);
    }
    QVariant property(const char *name, const char *interface = "org.mpris.MediaPlayer2.Player") const {
        const auto answer = call("org.freedesktop.DBus.Properties", "Get",
                                 {QString::fromLatin1(interface), QString::fromLatin1(name)});
        return answer.value(0).value<QDBusVariant>().variant();
    }
    void raise() const { call("org.mpris.MediaPlayer2", "Raise", {}); } // as a click on the song does
    QVariantMap song() const { return qdbus_cast<QVariantMap>(property("Metadata")); }

private:
    QVariantList call(const char *interface, const char *method, const QVariantList &arguments) const {
        auto message =
            QDBusMessage::createMethodCall("org.mpris.MediaPlayer2.orvan", "/org/mpris/MediaPlayer2",
                                           QString::fromLatin1(interface), QString::fromLatin1(method));
        message.setArguments(arguments);
        const QDBusPendingCall answer = connection_.asyncCall(message);
        EXPECT_TRUE(RunLoop::runUntil([&] { return answer.isFinished(); }));
        EXPECT_FALSE(answer.isError()) << method << qPrintable(answer.error().message());
        return answer.reply().arguments();
    }

    // Before main: the application itself may ask for a bus when it begins.
    static inline const PrivateBus Bus;
    const QDBusConnection connection_ = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "panel");
};
