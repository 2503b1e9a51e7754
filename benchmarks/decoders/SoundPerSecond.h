#pragma once

#include <benchmark/benchmark.h>

// Reports how many seconds of sound one core decodes in a second. `decodeOnce` decodes a sample and returns
// its length. The samples are short, so each is decoded often enough to make a minute.
template <typename DecodeOnce>
void measureSoundPerSecond(benchmark::State &state, DecodeOnce decodeOnce) {
    constexpr double LeastSeconds = 60;
    double seconds = 0;
    for (auto _ : state)
        for (const double end = seconds + LeastSeconds; seconds < end;)
            seconds += decodeOnce();
    state.counters["sound/s"] = benchmark::Counter(seconds, benchmark::Counter::kIsRate);
}
