/*
 * Feeds volume and route changes into the shared audio session and checks what the volume and
 * peripheral singletons make of them. Each test first starts the listening, then reports changes
 * as the system would, and at the end releases the singleton that it used.
 */
#include "playback/device/DeviceVolume.h"
#include "playback/device/PeripheralsOfDevice.h"

#include <gmock/gmock.h>

namespace {

class Device : public testing::Test {
protected:
    // Initialised before session, so the variable is set by the time this fixture asks for the
    // shared session.
    const bool withoutSound = qputenv("ORVAN_AUDIO", "silent");
    AudioSession &session = AudioSession::sharedInstance();
};

TEST_F(Device, TellsWhatTheUserDoesToTheVolume) {
    QList<float> told;
    const auto observing =
        Notices::hardwareVolumeChangedByUser.observe([&](float volume) { told.append(volume); });
    DeviceVolume::shared().addListener();
    DeviceVolume::setVolume(0.5F);
    session.reportVolume(0.25F);
    // The 0.5 that the program set itself is not told as a change by the user.
    EXPECT_EQ(told, QList{0.25F});
    EXPECT_EQ(DeviceVolume::getVolume(), 0.25F);
    DeviceVolume::releasesharedInstance();
    session.reportVolume(1);
    EXPECT_EQ(told.size(), 1);
}

TEST_F(Device, KnowsAHeadset) {
    auto &peripherals = PeripheralsOfDevice::shared();
    peripherals.addHeadSetListen();
    int removed = 0;
    const auto observing = Notices::HeadsetRemovedNotification.observe([&] { ++removed; });
    const AudioRoute headphones{"Headphones", OutputKind::Headphones};
    const AudioRoute headset{"Headset", OutputKind::UsbAudio};
    const AudioRoute screen{"Screen", OutputKind::Hdmi};
    const AudioRoute speaker;
    using enum RouteChangeReason;
    // The order matters, as each route replaces the one before. Only the step from headset to
    // speaker counts as a removal: changing headphones for a headset, or speaker for screen, does
    // not.
    const struct {
        AudioRoute route;
        RouteChangeReason reason;
        bool isHeadset;
        OutputKind kind;
    } steps[] = {
        {headphones, NewDeviceAvailable, true, OutputKind::Headphones},
        {headset, NewDeviceAvailable, true, OutputKind::UsbAudio},
        {speaker, OldDeviceUnavailable, false, OutputKind::BuiltInSpeaker},
        {screen, NewDeviceAvailable, false, OutputKind::Hdmi},
    };
    for (const auto &step : steps) {
        session.reportRoute(step.route, step.reason);
        EXPECT_EQ(peripherals.isHeadsetPlugged(), step.isHeadset);
        EXPECT_EQ(peripherals.currentOutputDeviceType(), step.kind);
    }
    EXPECT_EQ(removed, 1);
    PeripheralsOfDevice::releasesharedInstance();
}

} // namespace
