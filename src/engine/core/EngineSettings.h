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

// Where the next network source is kept.
class CacheFilePath {
public:
    static void set(std::string path) {
        const std::lock_guard guard(lock);
        current = std::move(path);
    }
    [[nodiscard]] static std::string get() {
        const std::lock_guard guard(lock);
        return current;
    }

private:
    static inline std::mutex lock; // guards the path
    static inline std::string current;
};
