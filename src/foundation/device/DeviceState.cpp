/*
 * Keeps the latest screen flags from the device facts' events and reports every event by key.
 * Index 0 goes with blanked and 1 with locked.
 */
#include "foundation/device/DeviceState.h"

#include "foundation/device/DeviceFacts.h"

void DeviceState::startDeviceState() {
    stopDeviceState();
    watching_ = deviceFacts().watchScreen([this](DeviceFacts::ScreenEvent event, bool isOn) {
        const bool blanks = event == DeviceFacts::ScreenEvent::Blanked;
        // The conditional picks the field itself, so exchange stores the new value before
        // observers are told and hands back the old one.
        const bool old = std::exchange(blanks ? isScreenBlanked_ : isScreenLocked_, isOn);
        keyDidChange({KvoKeyForIndex(blanks ? 0 : 1), old, isOn});
    });
}

QString DeviceState::KvoKeyForIndex(int index) {
    return index == 0   ? QStringLiteral("isScreenBlanked")
           : index == 1 ? QStringLiteral("isScreenLocked")
                        : QString();
}

QVariant DeviceState::valueForKey(const QString &key) const {
    return key == KvoKeyForIndex(0)   ? QVariant(isScreenBlanked_)
           : key == KvoKeyForIndex(1) ? QVariant(isScreenLocked_)
                                      : QVariant();
}
