#pragma once

#include <atomic>
#include <mutex>

// Every singleton lives the same way: made on first use, on any thread, and never destroyed while the program
// runs or ends. Classes derive from RaBaseSingleton; this serves it, and tables of hooks and caches.
namespace Singletons {

// Ends them all, the newest first, when nobody uses them any more: between tests, or to act out a restart.
void releaseAll();

using Release = void (*)();
void add(Release release);
void remove(Release release);

} // namespace Singletons

template <class Object>
class Singleton {
public:
    static Object &get() {
        return get([] { return new Object; });
    }

    // The constructor may ask for other singletons, but not for its own.
    static Object &get(Object *(*make)()) {
        if (auto *made = instance_.load(std::memory_order_acquire))
            return *made;
        const std::lock_guard guard(making_);
        if (!instance_) {
            instance_ = make();
            Singletons::add(release);
        }
        return *instance_;
    }

    // The next request makes a new one.
    static void release() {
        Singletons::remove(release);
        delete instance_.load(); // while it ends, its last work may still ask for it
        instance_ = nullptr;
    }

private:
    static inline std::atomic<Object *> instance_ = nullptr;
    static inline std::mutex making_;
};
