#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/audio/AudioSession.h"
#include "platform/core/Notice.h"

namespace Notices {
inline constexpr Notice<> HeadsetRemovedNotification{u"HeadsetRemovedNotification"};
} // namespace Notices

// Where the sound goes: to a headset or not, which can be watched as the key "isHeadsetPlugged", and to which
// kind of output. A headset that is pulled out also posts "HeadsetRemovedNotification". Main thread.
class PeripheralsOfDevice : public RaBaseSingleton<PeripheralsOfDevice> {
    friend RaBaseSingleton;

public:
    void addHeadSetListen();
    void removeHeadsetListen() { listening_.end(); }

    [[nodiscard]] bool isHeadsetPlugged() const { return isHeadsetPlugged_; }
    static OutputKind currentOutputDeviceType() { return AudioSession::sharedInstance().currentRoute().kind; }

    static bool hasHeadset(); // by the output's name

private:
    PeripheralsOfDevice() = default;
    void setIsHeadsetPlugged(bool plugged);

    Observation listening_;
    bool isHeadsetPlugged_ = false;
};
