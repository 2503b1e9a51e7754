/*
 * Sends screen saver signals over a private bus and checks which of them watchScreenLock() reports
 * as locking and unlocking.
 */
#include "platform/desktop/ScreenLock.h"
#include "platform/core/RunLoop.h"
#include "support/PrivateBus.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <gmock/gmock.h>

namespace {

TEST(ScreenLock, FollowsTheDesktop) {
    const PrivateBus bus;
    std::vector<bool> told;
    auto watching = watchScreenLock([&](bool isLocked) { told.push_back(isLocked); });
    const auto other = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");
    const auto send = [&](const char *name, bool isLocked) {
        auto signal = QDBusMessage::createSignal("/ScreenSaver", name, "ActiveChanged");
        signal << isLocked;
        EXPECT_TRUE(other.send(signal));
    };
    send("org.freedesktop.ScreenSaver", true);
    send("org.gnome.ScreenSaver", true);
    send("org.gnome.ScreenSaver", false);
    // Three signals were sent but two reports are awaited: the one from
    // org.freedesktop.ScreenSaver says nothing about the lock. Were it counted, told would begin
    // with two trues.
    EXPECT_TRUE(RunLoop::runUntil([&] { return told.size() == 2; }));
    EXPECT_THAT(told, testing::ElementsAre(true, false));
}

} // namespace
