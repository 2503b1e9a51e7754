#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <utility>

// What the layers above tell the whole engine.

inline std::atomic<int> EngineLogSwitch{0}; // above 0: the engine prints trace lines
// Sound of a higher rate is converted down to this one.
inline std::atomic<int> HighestOutputSampleRate{44100};
// The headphones were pulled: only silence until playback is started or resumed again.
inline std::atomic<bool> OutputRouteLost{false};
// 5: Wi-Fi or unknown; 6 and 7: slower, so that a network source is read further ahead.
inline std::atomic<int> ActiveNetworkType{5};

// One that is too large to be atomic.
template <class Value>
class GuardedSetting {
public:
    void set(Value value) {
        const std::lock_guard guard(lock_);
        value_ = std::move(value);
    }
    [[nodiscard]] Value get() const {
        const std::lock_guard guard(lock_);
        return value_;
    }

private:
    mutable std::mutex lock_; // guards the value
    Value value_;
};

inline GuardedSetting<std::string> CacheFilePath; // where the next network source is kept
inline GuardedSetting<std::string> WmaTablesPath; // see decoders/wma/tables.md
