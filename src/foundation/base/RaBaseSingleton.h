#pragma once

#include "foundation/base/KeyValueObseverObject.h"
#include "platform/core/Singleton.h"

// Gives Class one shared instance, made on first use and alive until the process ends or the instance is
// released:
//     class DeviceState : public RaBaseSingleton<DeviceState> {
//         friend RaBaseSingleton;
//         DeviceState();
template <typename Class>
class RaBaseSingleton : public KeyValueObseverObject {
public:
    RaBaseSingleton(const RaBaseSingleton &) = delete;
    RaBaseSingleton &operator=(const RaBaseSingleton &) = delete;

    static Class &shared() {
        return Singleton<Class>::get([] { return new Class; });
    }

    // Only when nobody uses it any more. The next request makes a new one.
    static void releasesharedInstance() { Singleton<Class>::release(); }

protected:
    RaBaseSingleton() = default;
};
