#pragma once

#include "foundation/base/RaBaseSingleton.h"

// Whether the screen is dark or locked. Both can be watched by key: "isScreenBlanked" and "isScreenLocked".
// Main thread.
class DeviceState : public RaBaseSingleton<DeviceState> {
    friend RaBaseSingleton;

public:
    void startDeviceState(); // anew when it was started already
    void stopDeviceState() { watching_.end(); }

    bool isScreenBlanked() const { return isScreenBlanked_; }
    bool isScreenLocked() const { return isScreenLocked_; }

    static QString KvoKeyForIndex(int index); // 0 and 1; null for any other
    QVariant valueForKey(const QString &key) const override;

private:
    DeviceState() = default;

    Observation watching_;
    bool isScreenBlanked_ = false;
    bool isScreenLocked_ = false;
};
