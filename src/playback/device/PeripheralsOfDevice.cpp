/*
 * Judges by the name of the current output whether a headset is in use, and does so again at each
 * change of route.
 */
#include "playback/device/PeripheralsOfDevice.h"

bool PeripheralsOfDevice::hasHeadset() {
    const QString name = AudioSession::sharedInstance().currentRoute().name;
    return name.contains(QLatin1String("Headphone")) || name.contains(QLatin1String("Headset"));
}

void PeripheralsOfDevice::addHeadSetListen() {
    // Sets the state at once, without waiting for a first change.
    setIsHeadsetPlugged(hasHeadset());
    listening_ = AudioSession::sharedInstance().observeRoute([this](RouteChangeReason reason) {
        if (reason == RouteChangeReason::OldDeviceUnavailable)
            Notices::HeadsetRemovedNotification.postOnMain();
        setIsHeadsetPlugged(hasHeadset());
    });
}

void PeripheralsOfDevice::setIsHeadsetPlugged(bool plugged) {
    // keyDidChange is called even when old and new are equal.
    const bool old = std::exchange(isHeadsetPlugged_, plugged);
    keyDidChange({QStringLiteral("isHeadsetPlugged"), old, plugged});
}
