// What the effects take of one core: the time for a minute of stereo at 44.1 kHz, by the way it is played, in
// blocks of 1024 frames. One per cent is 600 ms.
#include "effects/AudioEffectType.h"
#include "effects/CRaAudioEffect.h"
#include "effects/CRaAudioEffectManager.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <initializer_list>
#include <vector>

namespace {

// A frame is one sample for each channel, so a block is 2048 samples or 4096 bytes.
constexpr std::size_t BlockFrames = 1024;
// Counted in frames, like the sum that is compared with it.
constexpr double Minute = 60 * 44100;

// Chords that swell up to the limiters' threshold.
std::vector<std::int16_t> music() {
    std::vector<std::int16_t> samples;
    // Each step gives a left sample and then a right one, whose pitch is 1% higher so that the
    // channels differ.
    for (int i = 0; i < 10 * 44100; ++i)
        for (const double detune : {1.0, 1.01}) {
            // Dividing by 7018.7, which is 44100 / 2π, turns the frame number times a frequency
            // into an angle.
            double sum = 0;
            for (const double frequency : {55.0, 220.0, 330.0, 1760.0, 7040.0})
                sum += std::sin(i * frequency * detune / 7018.7);
            // Five sines add up to 5 at most, and 6500 * 5 = 32,500 still fits into 16 bits.
            samples.push_back(static_cast<std::int16_t>(6500 * sum * std::abs(std::sin(i / 40000.0))));
        }
    return samples;
}

void measure(benchmark::State &state, std::initializer_list<AudioEffectType> types) {
    auto &manager = CRaAudioEffectManager::Instance();
    for (const auto type : types) {
        const auto effect = manager.GetEffect(effects::uuidOf(type));
        // The virtualizer and both boosts fall through to parameter 1 and so get the value 1000;
        // the other types get 1.
        const std::int32_t parameter = type == AudioEffectType::Reverb      ? 0
                                       : type == AudioEffectType::Volume    ? 5
                                       : type == AudioEffectType::Equalizer ? 6
                                                                            : 1;
        const std::int16_t value = parameter == 1 ? 1000 : 1;
        effect->SetParameter({parameter}, value);
        // Neighbouring bands are moved in opposite directions, so none of the ten stays at zero.
        if (type == AudioEffectType::Equalizer)
            for (int band = 0; band < 10; ++band)
                effect->SetParameter({2, band}, static_cast<std::int16_t>(band % 2 == 0 ? 600 : -400));
        effect->Enable();
    }
    const auto sound = music();
    auto played = sound;
    for (auto _ : state)
        for (double frames = 0; frames < Minute;) {
            // Process works in place, so without a fresh copy the effects would be applied to
            // their own output. The copying is part of the time.
            played = sound;
            // Only whole blocks are played: of 882,000 samples 430 blocks fit, and the last 1360
            // samples are left out.
            for (std::size_t i = 0; i + 2 * BlockFrames <= played.size(); i += 2 * BlockFrames) {
                manager.Process(&played[i], 2 * BlockFrames * sizeof(std::int16_t));
                frames += BlockFrames;
            }
        }
    // The manager is shared, so its enabled effects go with it; otherwise they would still be on
    // in the next benchmark.
    CRaAudioEffectManager::ReleaseInstance();
}

// The baseline: what the manager and the copying cost by themselves, which is also contained in
// the other results.
void allOff(benchmark::State &state) {
    measure(state, {});
}
void equalizer(benchmark::State &state) {
    measure(state, {AudioEffectType::Equalizer});
}
void virtualizer(benchmark::State &state) {
    measure(state, {AudioEffectType::Virtualizer});
}
void boosts(benchmark::State &state) {
    measure(state, {AudioEffectType::BassBoost, AudioEffectType::TrebleBoost});
}
void reverb(benchmark::State &state) {
    measure(state, {AudioEffectType::Reverb});
}
void allOn(benchmark::State &state) {
    measure(state, {AudioEffectType::Virtualizer, AudioEffectType::BassBoost, AudioEffectType::TrebleBoost,
                    AudioEffectType::Volume, AudioEffectType::Equalizer, AudioEffectType::Reverb});
}

} // namespace

BENCHMARK(allOff)->Unit(benchmark::kMillisecond);
BENCHMARK(equalizer)->Unit(benchmark::kMillisecond);
BENCHMARK(virtualizer)->Unit(benchmark::kMillisecond);
BENCHMARK(boosts)->Unit(benchmark::kMillisecond);
BENCHMARK(reverb)->Unit(benchmark::kMillisecond);
BENCHMARK(allOn)->Unit(benchmark::kMillisecond);
