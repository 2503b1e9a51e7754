#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Notice.h"

namespace Notices {
inline constexpr Notice<float> hardwareVolumeChangedByUser{u"hardwareVolumeChangedByUser"}; // 0 to 1
} // namespace Notices

// The machine's own volume, 0 to 1. While it is being listened to, each change that the user makes posts
// "hardwareVolumeChangedByUser" with "kCurrentVolume".
class DeviceVolume : public RaBaseSingleton<DeviceVolume> {
    friend RaBaseSingleton;

public:
    static float getVolume();
    static void setVolume(float volume);

    void addListener();
    void removeListener() { listening_.end(); }

private:
    DeviceVolume() = default;

    Observation listening_;
};
