#include "platform/desktop/ScreenSaver.h"
#include "platform/core/RunLoop.h"
#include "support/PrivateBus.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

TEST(ScreenSaver, FollowsTheDesktop) {
    const PrivateBus bus;
    std::vector<std::string> told;
    const auto watching =
        ScreenSaver::watch([&](bool isOn) { told.push_back(isOn ? "dark" : "lit"); },
                           [&](bool isOn) { told.push_back(isOn ? "locked" : "unlocked"); });
    const auto other = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");
    const auto send = [&](const char *interface, const char *name, const QVariantList &arguments) {
        auto signal = QDBusMessage::createSignal("/ScreenSaver", interface, name);
        signal.setArguments(arguments);
        EXPECT_TRUE(other.send(signal));
    };
    send("org.freedesktop.ScreenSaver", "ActiveChanged", {true});
    send("org.gnome.ScreenSaver", "ActiveChanged", {true});
    send("org.gnome.ScreenSaver", "WakeUpScreen", {});
    EXPECT_TRUE(RunLoop::runUntil([&] { return told.size() == 3; }));
    send("org.gnome.ScreenSaver", "ActiveChanged", {false});
    EXPECT_TRUE(RunLoop::runUntil([&] { return told.size() == 4; }));
    EXPECT_THAT(told, ElementsAre("dark", "locked", "lit", "unlocked"));
}

class Service : public QDBusVirtualObject {
public:
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &connection) override {
        if (message.member() == "Inhibit" && message.signature() == "ss") {
            told.push_back("inhibit");
            return connection.send(message.createReply(++cookie_));
        }
        told.push_back((message.member() + u' ' + message.arguments().value(0).toString()).toStdString());
        return connection.send(message.createReply());
    }

    std::vector<std::string> told;

private:
    quint32 cookie_ = 40;
};

TEST(ScreenSaver, IsInhibitedOnceAndAllowedAgain) {
    const PrivateBus bus;
    Service service;
    auto desktop = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "screen saver");
    ASSERT_TRUE(desktop.registerVirtualObject("/org/freedesktop/ScreenSaver", &service));
    ASSERT_TRUE(desktop.registerService("org.freedesktop.ScreenSaver"));

    for (const bool isKeptLit : {false, true, true, false}) // the last before the cookie is here
        ScreenSaver::keepScreenLit(isKeptLit);
    EXPECT_TRUE(RunLoop::runUntil([&] { return service.told.size() == 2; }));
    ScreenSaver::keepScreenLit(true);
    EXPECT_TRUE(RunLoop::runUntil([&] { return service.told.size() == 3; }));
    ScreenSaver::keepScreenLit(false);
    EXPECT_TRUE(RunLoop::runUntil([&] { return service.told.size() == 4; }));
    EXPECT_THAT(service.told, ElementsAre("inhibit", "UnInhibit 41", "inhibit", "UnInhibit 42"));
}

} // namespace
