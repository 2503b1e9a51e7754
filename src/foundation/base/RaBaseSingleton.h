#pragma once

#include "foundation/base/KeyValueObseverObject.h"

#include <atomic>
#include <mutex>

// One lock for the making and the end of all singletons, since one may ask for another while it is made.
// Nothing that is made under it may wait for another thread, which may want a singleton too.
std::recursive_mutex &placeHolderIdentiferForSynchronization();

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
        if (auto *made = instance_.load(std::memory_order_acquire))
            return *made;
        const std::lock_guard guard(placeHolderIdentiferForSynchronization());
        if (!instance_)
            instance_ = new Class;
        return *instance_;
    }

    // Only when nobody uses it any more. The next request makes a new one.
    static void releasesharedInstance() {
        const std::lock_guard guard(placeHolderIdentiferForSynchronization());
        delete instance_.exchange(nullptr);
    }

protected:
    RaBaseSingleton() = default;

private:
    static inline std::atomic<Class *> instance_ = nullptr;
};
