#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/audio/AudioSession.h"
#include "platform/core/Notice.h"

namespace Notices {
inline constexpr Notice<> HeadsetRemovedNotification{u"HeadsetRemovedNotification"};
} // namespace Notices

// Where the sound goes: to a headset or not, and to which kind of output. Both can be watched by key:
// "isHeadsetPlugged" and "currentOutputDeviceType". A headset that is pulled out also posts
// "HeadsetRemovedNotification". Main thread.
class PeripheralsOfDevice : public RaBaseSingleton<PeripheralsOfDevice> {
    friend RaBaseSingleton;

public:
    void addHeadSetListen();
    void removeHeadsetListen() { listening_.end(); }

    [[nodiscard]] bool isHeadsetPlugged() const { return isHeadsetPlugged_; }
    [[nodiscard]] OutputKind currentOutputDeviceType() const { return currentOutputDeviceType_; }
    [[nodiscard]] QVariant valueForKey(const QString &key) const override;

    static bool hasHeadset(); // by the output's name

private:
    PeripheralsOfDevice() = default;
    void routeChanged(RouteChangeReason reason);
    void setIsHeadsetPlugged(bool plugged);
    void setCurrentOutputDeviceType(OutputKind kind);

    Observation listening_;
    bool isHeadsetPlugged_ = false;
    OutputKind currentOutputDeviceType_ = OutputKind::LineOut;
};
