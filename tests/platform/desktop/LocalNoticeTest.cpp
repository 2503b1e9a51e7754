/*
 * Plays the desktop's notice service on a private bus and checks which calls showing and
 * withdrawing notices lead to. The fake service writes each call into told and answers with a
 * number, which a later call under the same name must carry.
 */
#include "platform/desktop/LocalNotice.h"
#include "platform/core/RunLoop.h"
#include "support/PrivateBus.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <gmock/gmock.h>

namespace {

// The desktop's service for notices.
class Notices : public QDBusVirtualObject {
public:
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &connection) override {
        const QVariantList arguments = message.arguments();
        // The signature guarantees that the arguments at 1 and 3 exist before they are read by
        // index.
        if (message.member() == "Notify" && message.signature() == "susssasa{sv}i") {
            const quint32 replaced = arguments[1].toUInt();
            told.push_back("show " + arguments[3].toString().toStdString() + " for " +
                           std::to_string(replaced));
            // A notice that replaces another keeps its number; a new one gets the next, so the
            // first is 41.
            return connection.send(message.createReply(replaced ? replaced : ++number_));
        }
        told.push_back("close " + std::to_string(arguments.value(0).toUInt()));
        return connection.send(message.createReply());
    }

    std::vector<std::string> told;

private:
    quint32 number_ = 40;
};

TEST(LocalNotice, TakesThePlaceOfTheOneBefore) {
    const PrivateBus bus;
    Notices notices;
    auto desktop = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "notices");
    // The object is registered before the name, so whoever finds the service also finds something
    // that answers.
    ASSERT_TRUE(desktop.registerVirtualObject("/org/freedesktop/Notifications", &notices));
    ASSERT_TRUE(desktop.registerService("org.freedesktop.Notifications"));
    const auto waitFor = [&](std::size_t count) {
        EXPECT_TRUE(RunLoop::runUntil([&] { return notices.told.size() == count; }));
        // Answers come in order: after these, the notice's number is here too.
        for (const auto &end : {desktop, QDBusConnection::sessionBus()})
            end.call(
                QDBusMessage::createMethodCall("org.freedesktop.DBus", "/", "org.freedesktop.DBus", "GetId"));
        QCoreApplication::processEvents();
    };

    LocalNotice::show("one", "song");
    waitFor(1);
    LocalNotice::show("two", "song");
    waitFor(2);
    LocalNotice::show("other", "lyric");
    waitFor(3);
    LocalNotice::withdraw("song");
    waitFor(4);
    // "two" reuses 41 because it shares the name "song", while "other" has a name of its own and
    // starts from 0. Withdrawing "song" therefore closes 41.
    EXPECT_THAT(notices.told,
                testing::ElementsAre("show one for 0", "show two for 41", "show other for 0", "close 41"));
}

} // namespace
