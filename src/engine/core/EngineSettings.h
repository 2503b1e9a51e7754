#pragma once

#include <atomic>

// What the layers above tell the whole engine.

inline std::atomic<int> EngineLogSwitch{0}; // above 0: the engine prints trace lines
// Sound of a higher rate is converted down to this one.
inline std::atomic<int> HighestOutputSampleRate{44100};
// The headphones were pulled: only silence until playback is started or resumed again.
inline std::atomic<bool> OutputRouteLost{false};
