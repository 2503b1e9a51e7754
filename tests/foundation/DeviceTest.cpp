/*
 * Checks what the program reports about its device and network, and how it reacts when either
 * changes. The facts of the device, the reachability and the keychain file are global and are
 * replaced by the tests; the fixture puts them back afterwards. Changes of the network travel from
 * Reachability through the shared GeneralParameter to observers and to the WiFi switch. Several
 * tests build an object again or release a shared one to see what was stored and what was merely
 * held in memory.
 */
#include "foundation/FoundationServices.h"
#include "foundation/device/DeviceDescription.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/device/DeviceState.h"
#include "foundation/device/RaDeviceModel.h"
#include "foundation/network/DeviceModelName.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Keychain.h"
#include "support/PrivateBus.h"
#include "support/TemporaryHome.h"
#include "support/UnreadableFile.h"

#include <QDBusConnection>
#include <QDBusVirtualObject>
#include <QRegularExpression>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// The keychain file lies in the temporary home, which as a member exists before the constructor
// body runs and is still there while the destructor lets go of the file.
class Device : public testing::Test {
protected:
    Device() { Keychain::useFile(home.path("keychain.plist")); }
    ~Device() override {
        Keychain::useFile({});
        deviceFacts() = {};
        foundationServices() = {};
        // Puts the network back to WiFi, since a pretended status would otherwise carry over into
        // later tests.
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }

    TemporaryHome home;
};

TEST_F(Device, TellsTheServiceOfItself) {
    deviceFacts().model = "iPad3,4";
    deviceFacts().systemVersion = "8.1";
    const GeneralParameter first;
    const auto query = first.generalParameter();
    // The pattern is anchored at both ends, so a parameter that is added, dropped or moved makes
    // it fail. The two identifiers differ from run to run and are matched by their shape alone.
    EXPECT_TRUE(QRegularExpression(
                    "^app=zeriziv&v=v1\\.2\\.7\\.20150202513&uid=&mid=iPad%204%20%28WiFi%29&f=flinux&s=s500&"
                    "imsi=&hid=&splus=8\\.1&active=0&net=2&openudid=[0-9a-f]{40}&"
                    "uuid=[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}&idfa=$")
                    .match(query)
                    .hasMatch())
        << query.toStdString();

    // The first object reported active=0 and left a mark in the settings; an object built
    // afterwards finds it and reports active=1, with the rest of the query unchanged.
    const GeneralParameter second;
    EXPECT_EQ(second.generalParameter(), QString(query).replace("active=0", "active=1"));
    EXPECT_EQ(sharedSettingsDictionary()->value("Activated"), "1");

    auto body = second.dictionaryValue();
    // The dictionary holds the plain name, while the query holds the same name percent-encoded.
    EXPECT_EQ(body["mid"], "iPad 4 (WiFi)");
    EXPECT_EQ(body["v"], "v1.2.7.20150202513");
    EXPECT_EQ(body["rid"], "");
    EXPECT_EQ(body.size(), 15);
    // The user is looked up at each call, so an object built before the login reports it too. The
    // number is larger than 32 bits can hold and must arrive whole.
    foundationServices().loggedInUser = [] { return 5000000000; };
    EXPECT_EQ(second.dictionaryValue()["rid"], 5000000000LL);
}

TEST_F(Device, FollowsTheNetwork) {
    std::vector<std::pair<int, int>> changes;
    QString query;
    // Observing begins before the shared parameter is asked for, so its first change, from 0 to 2,
    // is seen as well. Building the query inside the handler shows that the new network is already
    // in force when the notice goes out.
    const auto watching = Notices::NetChanged.observe([&](const NetChange &change) {
        changes.emplace_back(static_cast<int>(change.oldNet), static_cast<int>(change.newNet));
        query = GeneralParameter::sharedParameter().generalParameter();
    });
    EXPECT_TRUE(GeneralParameter::sharedParameter().isWiFi());
    EXPECT_TRUE(query.contains("&net=2&"));
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    EXPECT_TRUE(query.contains("&net=0&"));
    Reachability::pretend(NetworkStatus::NotReachable);
    EXPECT_FALSE(GeneralParameter::sharedParameter().hasActiveNetwork());
    EXPECT_THAT(changes, ElementsAre(std::pair(0, 2), std::pair(2, 0), std::pair(0, -1)));
}

TEST_F(Device, KeepsItsIdentifier) {
    DeviceDescription device;
    EXPECT_EQ(device.UUID().size(), 36);
    // A second object must find the identifier the first one made, not make another.
    EXPECT_EQ(DeviceDescription().UUID(), device.UUID());
    EXPECT_TRUE(device.isPad() && device.isRetainScreen() && !device.isIPhone5Screen());
    EXPECT_EQ(device.mainSystemVersion(), 8);
    EXPECT_GT(DeviceDescription::freeDiskSpaceInBytes(), 0);
    // A machine name without a known model comes back unchanged.
    EXPECT_EQ(deviceModelName("iPad2,3"), "iPad2,3");
}

TEST_F(Device, MeasuresFreeSpaceWhereTheSongsLie) {
    // Linking the documents folder elsewhere changes the result to 0, so the space is measured
    // behind the link and not where the home itself lies.
    ASSERT_TRUE(Home::linkDocuments("/proc")); // a file system without any
    EXPECT_EQ(DeviceDescription::freeDiskSpaceInBytes(), 0);
}

TEST_F(Device, LeavesAFailingKeychainAlone) {
    const QString kept = DeviceDescription().UUID();
    const QString path = home.path("keychain.plist");
    const QByteArray before = readWhole(path);
    TemporaryHome::restart();
    {
        // An unreadable file must not be taken for an empty one: the identifier stays the same,
        // and nothing new may be written over the old contents. The block ends before the file is
        // read back for the comparison.
        const UnreadableFile away(path);
        away.wearOut();
        EXPECT_EQ(DeviceDescription().UUID(), kept);
    }
    EXPECT_EQ(readWhole(path), before);
}

// A secret service that waits for its user's password.
class LockedService : public QDBusVirtualObject {
public:
    QString introspect(const QString &) const override { return {}; }
    // Returning true tells Qt that the message was dealt with, so it sends no error reply of its
    // own. As none is sent here either, a caller that waits for an answer would go on waiting.
    bool handleMessage(const QDBusMessage &, const QDBusConnection &) override { return wasAsked = true; }

    bool wasAsked = false;

private:
    // Being static, the bus is set up once for the whole program and does not come and go with
    // each service.
    static inline const PrivateBus Bus;
};

TEST_F(Device, OpensNoLockedKeychainForItsIdentifiers) {
    LockedService service;
    auto desktop = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "secrets");
    // SubPath at the root brings calls for every object path to this service, so a request cannot
    // miss it by asking for another path.
    ASSERT_TRUE(desktop.registerVirtualObject("/", &service, QDBusConnection::SubPath));
    ASSERT_TRUE(desktop.registerService("org.freedesktop.secrets"));
    qputenv("XDG_CONFIG_HOME", home.path("config").toUtf8());
    Keychain::useFile({});

    // Cuts off everything up to and including the first "&openudid", leaving the identifiers
    // without the active field, which changes between the first object and the next.
    const auto identifiers = [] { return GeneralParameter().generalParameter().section("&openudid", 1); };
    const QString first = identifiers();
    // The home moves while XDG_CONFIG_HOME still names the old place, so the identifiers must be
    // found again without the home's help.
    Home::setPath(home.path("other")); // the old one was thrown away
    EXPECT_EQ(identifiers(), first);
    // Lets waiting messages be delivered first; otherwise a call still on its way would go
    // unnoticed.
    RunLoop::settle();
    EXPECT_FALSE(service.wasAsked);
    QDBusConnection::disconnectFromBus("secrets");
    qunsetenv("XDG_CONFIG_HOME");
}

TEST(DeviceModel, IsReadFromTheMachinesName) {
    struct Case {
        const char *machine;
        int generation;
        int smallGeneration;
        const char *name;
    };
    // The number in the name need not be the generation: "iPad3,4" gives generation 4 and the name
    // "iPad 3". A machine that is no such device, like "x86_64", gives generation 0, small
    // generation 1 and an empty name.
    const Case cases[] = {
        {"iPhone1,2", 2, 1, "iPhone 3G"}, {"iPhone4,1", 4, 2, "iPhone 4"},
        {"iPhone5,2", 5, 1, "iPhone 5"},  {"iPhone6,1", 5, 3, "iPhone 5"},
        {"iPad2,5", 2, 2, "iPad Mini1"},  {"iPad3,4", 4, 1, "iPad 3"},
        {"iPod5,1", 5, 1, "iPod 5"},      {"x86_64", 0, 1, ""},
    };
    for (const auto &[machine, generation, smallGeneration, name] : cases) {
        const auto model = RaDeviceModel::parseDeviceModelString(machine);
        EXPECT_EQ(model.deviceGeneration, generation) << machine;
        EXPECT_EQ(model.deviceSmallGeneration, smallGeneration) << machine;
        EXPECT_EQ(model.deviceOfficalName, name) << machine;
    }
}

TEST_F(Device, WatchesItsScreen) {
    DeviceFacts::ScreenHandler tell;
    // Keeps the handler so that the test can play the screen itself. Ending the returned
    // observation clears it, which is how the test sees that stopDeviceState really stops
    // watching.
    deviceFacts().watchScreen = [&](const DeviceFacts::ScreenHandler &handler) {
        tell = handler;
        return Observation([&] { tell = nullptr; });
    };
    auto &state = DeviceState::shared();
    std::vector<bool> locked;
    const auto watching = state.observeKey(DeviceState::KvoKeyForIndex(1), [&](const KeyChange &change) {
        locked.push_back(change.newValue.toBool());
    });
    state.startDeviceState();
    tell(DeviceFacts::ScreenEvent::Blanked, true);
    // Two events are told but one change is seen: the observed key follows the lock and not the
    // blanking.
    tell(DeviceFacts::ScreenEvent::Locked, true);
    EXPECT_TRUE(state.isScreenBlanked());
    EXPECT_THAT(locked, ElementsAre(true));
    state.stopDeviceState();
    EXPECT_FALSE(tell);
    state.startDeviceState();
    tell(DeviceFacts::ScreenEvent::Locked, false);
    EXPECT_THAT(locked, ElementsAre(true, false));
    // Watching was started again, so it has to end while tell still exists: the observation writes
    // to that local variable when it goes.
    DeviceState::releasesharedInstance();
}

// Writes the calls down in order, so one comparison shows both which came and how often.
struct Delegate : RaNetWorkSwitcherDelegate {
    std::string heard;
    void trunOnNetworkSwitcher(RaNetworkSwitcher &) override { heard += "on "; }
    void trunOffNetworkSwitcher(RaNetworkSwitcher &) override { heard += "off "; }
};

TEST_F(Device, KeepsToWiFiWhenTold) {
    std::vector<QString> toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.push_back(text); };
    int limited = 0;
    const auto watching = Notices::NetLimited.observe([&] { ++limited; });
    const auto delegate = std::make_shared<Delegate>();
    // Asked for before the status changes, so that the shared parameter is there to follow it.
    GeneralParameter::sharedParameter();
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);

    auto &switcher = RaNetworkSwitcher::shared();
    switcher.setDelegate(delegate);
    EXPECT_FALSE(switcher.onlyWifiMode() || switcher.warnning());
    switcher.warned = 1;
    switcher.setOnlyWifiMode(true);
    // Setting the same mode again does nothing: the delegate hears one "on " and one toast is
    // shown.
    switcher.setOnlyWifiMode(true);
    EXPECT_EQ(delegate->heard, "on ");
    EXPECT_EQ(toasts.size(), 1);
    EXPECT_EQ(switcher.warned, 0);
    EXPECT_TRUE(switcher.warnning());

    // The new instance has to find the mode in the settings. The reference taken above ends with
    // the old instance, so the lines below ask for the shared one again.
    RaNetworkSwitcher::releasesharedInstance(); // the next start
    EXPECT_TRUE(RaNetworkSwitcher::shared().onlyWifiMode());
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    EXPECT_FALSE(RaNetworkSwitcher::shared().warnning());
    // Switching the mode on while already on the mobile network did not count as being limited;
    // moving from WiFi to it with the mode on does.
    EXPECT_EQ(limited, 0);
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    EXPECT_EQ(limited, 1);
    RaNetworkSwitcher::releasesharedInstance();
}

} // namespace
