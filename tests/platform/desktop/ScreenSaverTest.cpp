/*
 * Checks both directions between the application and the desktop's screen saver. Signals sent over
 * a private bus must come out of ScreenSaver::watch() as changes of the screen and of the lock,
 * and calls of stayAwake() must reach a fake desktop as matching pairs of inhibiting and allowing
 * again. Calls and signals travel through the event loop, so each step waits for the length of a
 * list before it goes on.
 */
#include "platform/desktop/ScreenSaver.h"
#include "platform/core/RunLoop.h"
#include "support/SleepyDesktop.h"

#include <QCoreApplication>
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
    QCoreApplication::processEvents(); // signals from before the first turn may be overtaken by later ones
    const auto send = [&](const char *interface, const char *name, const QVariantList &arguments) {
        auto signal = QDBusMessage::createSignal("/ScreenSaver", interface, name);
        signal.setArguments(arguments);
        EXPECT_TRUE(other.send(signal));
    };
    send("org.freedesktop.ScreenSaver", "ActiveChanged", {true});
    send("org.gnome.ScreenSaver", "ActiveChanged", {true});
    // Waking lights the screen while the lock still holds, so "lit" comes before "unlocked".
    send("org.gnome.ScreenSaver", "WakeUpScreen", {});
    EXPECT_TRUE(RunLoop::runUntil([&] { return told.size() == 3; }));
    send("org.gnome.ScreenSaver", "ActiveChanged", {false});
    EXPECT_TRUE(RunLoop::runUntil([&] { return told.size() == 4; }));
    // The last signal adds "unlocked" alone, as the screen was already reported lit.
    EXPECT_THAT(told, ElementsAre("dark", "locked", "lit", "unlocked"));
}

TEST(ScreenSaver, IsInhibitedOnceAndAllowedAgain) {
    SleepyDesktop desktop("org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver");
    const auto isTold = [&](std::size_t count) {
        return RunLoop::runUntil([&] { return desktop.told.size() == count; });
    };
    // The first false has nothing to release and the second true asks for nothing new. The last
    // false must be remembered until the cookie arrives, so these four calls come out as one
    // Inhibit and "UnInhibit 41".
    for (const bool isOn : {false, true, true, false}) // the last before the cookie is here
        ScreenSaver::stayAwake(AwakeFor::Lyrics, isOn);
    EXPECT_TRUE(isTold(2));
    ScreenSaver::stayAwake(AwakeFor::Lyrics, true);
    EXPECT_TRUE(isTold(3));
    // Each purpose holds a cookie of its own: lyrics now have 42 and the video gets 43, so ending
    // the lyrics releases 42 and leaves 43 in force.
    ScreenSaver::stayAwake(AwakeFor::Video, true);
    EXPECT_TRUE(isTold(4));
    ScreenSaver::stayAwake(AwakeFor::Lyrics, false); // the video still plays
    EXPECT_TRUE(isTold(5));
    ScreenSaver::stayAwake(AwakeFor::Video, false);
    EXPECT_TRUE(isTold(6));
    EXPECT_THAT(desktop.told, ElementsAre("Inhibit Orvan", "UnInhibit 41", "Inhibit Orvan", "Inhibit Orvan",
                                          "UnInhibit 42", "UnInhibit 43"));
}

TEST(ScreenSaver, TheMachineStaysAwakeUnderEachDesktop) {
    const struct {
        // The two services spell the releasing method differently, "Uninhibit" and "UnInhibit",
        // and D-Bus names are case-sensitive.
        const char *name, *path, *end;
    } desktops[] = {
        {"org.gnome.SessionManager", "/org/gnome/SessionManager", "Uninhibit 41"},
        {"org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit", "UnInhibit 41"},
    };
    for (const auto &[name, path, end] : desktops) {
        // Each round has a fresh desktop, which is why both count from 41.
        SleepyDesktop desktop(name, path);
        ScreenSaver::stayAwake(AwakeFor::Music, true);
        EXPECT_TRUE(RunLoop::runUntil([&] { return desktop.told.size() == 1; })) << name;
        ScreenSaver::stayAwake(AwakeFor::Music, false);
        EXPECT_TRUE(RunLoop::runUntil([&] { return desktop.told.size() == 2; })) << name;
        EXPECT_THAT(desktop.told, ElementsAre("Inhibit Orvan", end));
    }
}

} // namespace
