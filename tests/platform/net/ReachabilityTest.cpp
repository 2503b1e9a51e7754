/*
 * Tests Reachability against a real routing table and an imitation of NetworkManager. The first
 * test runs itself again inside an empty network namespace, then adds and removes routes and
 * checks status() and reaches() against them. The second sends property changes over a private bus
 * and compares the notices an observer gets. Both call followMachine() before they ask anything,
 * and both wait through RunLoop, because news arrives asynchronously.
 */
#include "platform/net/Reachability.h"

#include "platform/core/RunLoop.h"
#include "support/PrivateBus.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <net/if.h>
#include <net/route.h>
#include <sys/ioctl.h>

namespace {

char card[] = "lo";

// Adds or removes one IPv4 route over the card, as change is SIOCADDRT or SIOCDELRT. The card is
// brought up first, since the kernel refuses routes over an interface that is down. This needs
// root's rights over the network, which the namespace grants.
void changeWay(unsigned long change, const char *to, const char *mask) {
    const int kernel = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    ifreq upwards{};
    qstrncpy(upwards.ifr_name, card, IFNAMSIZ);
    upwards.ifr_flags = IFF_UP;
    EXPECT_EQ(ioctl(kernel, SIOCSIFFLAGS, &upwards), 0);
    const auto place = [](const char *address) {
        sockaddr_in numbers{};
        numbers.sin_family = AF_INET;
        inet_pton(AF_INET, address, &numbers.sin_addr);
        return std::bit_cast<sockaddr>(numbers);
    };
    rtentry way{};
    way.rt_dst = place(to);
    way.rt_genmask = place(mask);
    way.rt_flags = RTF_UP;
    way.rt_dev = card;
    EXPECT_EQ(ioctl(kernel, change, &way), 0);
    close(kernel);
}

} // namespace

TEST(Reachability, FollowsTheWaysThatLeadOut) {
    // Once more in a network of its own, which is empty.
    if (!qEnvironmentVariableIsSet("IS_ALONE")) {
        const QStringList alone{"--map-root-user", "--net", "env", "IS_ALONE=1"};
        // A trial run with "true" separates a machine that forbids namespaces, which skips, from a
        // failure in the real run below.
        if (QProcess::execute("unshare", alone + QStringList{"true"}) != 0)
            GTEST_SKIP() << "This machine gives nobody a network of his own.";
        const QStringList self{QCoreApplication::applicationFilePath(),
                               "--gtest_filter=*.FollowsTheWaysThatLeadOut"};
        EXPECT_EQ(QProcess::execute("unshare", alone + self), 0);
        return;
    }
    // A proxy counts as a way out, as the end of this test shows, so an inherited one would spoil
    // the first expectation.
    for (const auto *proxy : {"http_proxy", "HTTP_PROXY"})
        qunsetenv(proxy);
    Reachability::followMachine();
    EXPECT_EQ(Reachability::status(), NetworkStatus::NotReachable);
    const auto becomes = [](NetworkStatus status) { // while other ways come and go
        return RunLoop::runUntil([&] {
            for (const auto change : {SIOCADDRT, SIOCDELRT})
                changeWay(change, "10.1.0.0", "255.255.0.0");
            return Reachability::status() == status;
        });
    };
    const QUrl neighbour("http://10.9.8.7/"), outside("http://music.example/");
    EXPECT_FALSE(Reachability::reaches(neighbour));
    changeWay(SIOCADDRT, "10.9.8.0", "255.255.255.0");
    EXPECT_TRUE(Reachability::reaches(neighbour));
    EXPECT_FALSE(Reachability::reaches(outside));
    for (const char *named : {"http://localhost/", "http://nas/", "http://nas.local:8080/"})
        EXPECT_TRUE(Reachability::reaches(QUrl(named)));

    for (int i = 0; i < 2; ++i) {
        changeWay(SIOCADDRT, "0.0.0.0", "0.0.0.0");
        EXPECT_TRUE(becomes(NetworkStatus::ReachableViaWiFi));
        EXPECT_TRUE(Reachability::reaches(outside));
        changeWay(SIOCDELRT, "0.0.0.0", "0.0.0.0");
        EXPECT_TRUE(becomes(NetworkStatus::NotReachable));
    }
    // The /24 route still leads to this proxy, so the status changes without a default route.
    qputenv("http_proxy", "http://10.9.8.7:3128");
    EXPECT_TRUE(becomes(NetworkStatus::ReachableViaWiFi));
}

TEST(Reachability, TellsOfAnotherNetworkOnceTheUserHasLoggedIn) {
    const PrivateBus daemon;
    const QString address = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"),
                  name = "org.freedesktop.NetworkManager";
    // Has to be set before followMachine(), so that the system bus it finds is the private one.
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", address.toLatin1());
    auto bus = QDBusConnection::connectToBus(address, name);
    ASSERT_TRUE(bus.registerService(name));
    Reachability::followMachine();
    const NetworkStatus status = Reachability::status();
    if (status == NetworkStatus::NotReachable)
        GTEST_SKIP() << "This machine has no network.";
    std::vector<NetworkStatus> told;
    const Observation observation = Reachability::observe([&](NetworkStatus now) { told.push_back(now); });
    QCoreApplication::processEvents(); // signals from before the first turn may be overtaken by later ones
    constexpr uint Portal = 2, Limited = 3, Full = 4;
    // Four signals may give just two notices, so not every change of connectivity is passed on.
    for (const uint connectivity : {Limited, Full, Portal, Full}) {
        auto signal = QDBusMessage::createSignal("/org/freedesktop/NetworkManager",
                                                 "org.freedesktop.DBus.Properties", "PropertiesChanged");
        bus.send(signal << name << QVariantMap{{"Connectivity", connectivity}} << QStringList());
    }
    EXPECT_TRUE(RunLoop::runUntil([&] { return told.size() == 2; }));
    // runUntil() stops at the second notice; a surplus third one gets its chance to arrive here.
    RunLoop::settle();
    EXPECT_EQ(told, std::vector({NetworkStatus::NotReachable, status}));
    QDBusConnection::disconnectFromBus(name);
}
