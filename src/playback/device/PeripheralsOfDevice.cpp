#include "playback/device/PeripheralsOfDevice.h"

namespace {
const QString HeadsetKey = QStringLiteral("isHeadsetPlugged");
const QString OutputKey = QStringLiteral("currentOutputDeviceType");
} // namespace

bool PeripheralsOfDevice::hasHeadset() {
    const QString name = AudioSession::sharedInstance().currentRoute().name;
    return name.contains(QLatin1String("Headphone")) || name.contains(QLatin1String("Headset"));
}

void PeripheralsOfDevice::addHeadSetListen() {
    if (hasHeadset())
        setIsHeadsetPlugged(true);
    listening_ = AudioSession::sharedInstance().observeRoute([this](auto reason) { routeChanged(reason); });
}

QVariant PeripheralsOfDevice::valueForKey(const QString &key) const {
    return key == HeadsetKey  ? QVariant(isHeadsetPlugged_)
           : key == OutputKey ? QVariant(static_cast<int>(currentOutputDeviceType_))
                              : QVariant();
}

void PeripheralsOfDevice::routeChanged(RouteChangeReason reason) {
    if (reason == RouteChangeReason::CategoryChange)
        return;
    if (reason == RouteChangeReason::NewDeviceAvailable)
        setIsHeadsetPlugged(hasHeadset()); // a screen with sound is none
    if (reason == RouteChangeReason::OldDeviceUnavailable) {
        Notices::HeadsetRemovedNotification.postOnMain();
        setIsHeadsetPlugged(false);
    }
    setCurrentOutputDeviceType(AudioSession::sharedInstance().currentRoute().kind);
}

void PeripheralsOfDevice::setIsHeadsetPlugged(bool plugged) {
    const bool old = std::exchange(isHeadsetPlugged_, plugged);
    keyDidChange({HeadsetKey, old, plugged});
}

void PeripheralsOfDevice::setCurrentOutputDeviceType(OutputKind kind) {
    const OutputKind old = std::exchange(currentOutputDeviceType_, kind);
    keyDidChange({OutputKey, static_cast<int>(old), static_cast<int>(kind)});
}
