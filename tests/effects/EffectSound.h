/*
 * Gives the effect tests ways to set effects, play sound through them and measure the result.
 * Settings go to the shared manager's effects, and play() then sends a buffer through that
 * manager, which changes it in place. A test therefore makes its settings first, plays, and then
 * looks at the same buffer.
 */
#pragma once

#include "effects/AudioEffectType.h"
#include "effects/CRaAudioEffect.h"
#include "effects/CRaAudioEffectManager.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

// Plays sound through the effects as the audio output does.
class EffectSound : public testing::Test {
protected:
    using Pcm = std::vector<std::int16_t>; // interleaved stereo

    // The manager is shared, so it has to go after each test or its settings would reach the next
    // one.
    ~EffectSound() override { CRaAudioEffectManager::ReleaseInstance(); }

    static std::shared_ptr<CRaAudioEffect> effect(AudioEffectType type) {
        return CRaAudioEffectManager::Instance().GetEffect(effects::uuidOf(type));
    }

    // Sets the value before enabling, so the effect never starts with an old one. If the value is
    // refused, the assertion leaves only this helper: the effect is not enabled, but the test runs
    // on.
    template <typename Value>
    static void switchOn(AudioEffectType type, std::initializer_list<std::int32_t> parameter, Value value) {
        const auto chosen = effect(type);
        ASSERT_EQ(chosen->SetParameter(parameter, value), effects::Ok);
        chosen->Enable();
    }
    static void setStrength(AudioEffectType type, int strength) {
        switchOn(type, {1}, static_cast<std::int16_t>(strength));
    }
    static void setBand(int band, int decibels) {
        // The equalizer counts in hundredths of a decibel, so 3 dB is sent as 300.
        switchOn(AudioEffectType::Equalizer, {2, band}, static_cast<std::int16_t>(100 * decibels));
    }
    static void setEqualizerPreset(int preset) {
        switchOn(AudioEffectType::Equalizer, {6}, static_cast<std::int16_t>(preset));
    }
    static void setReverb(int preset) {
        switchOn(AudioEffectType::Reverb, {0}, static_cast<std::int16_t>(preset));
    }
    static void setLimiter(bool on) { switchOn(AudioEffectType::Volume, {5}, static_cast<std::int16_t>(on)); }

    static void play(Pcm &sound, std::size_t blockFrames = 1024) {
        for (std::size_t done = 0; done < sound.size(); done += 2 * blockFrames) {
            // The last block may be shorter. Of 4410 frames in blocks of 1024, four are full and
            // the fifth has 314. Process() wants bytes, 4096 for a full block.
            const std::size_t samples = std::min(2 * blockFrames, sound.size() - done);
            CRaAudioEffectManager::Instance().Process(&sound[done], samples * sizeof(std::int16_t));
        }
    }

    static Pcm tone(double frequency, int sampleRate, double amplitude, double seconds) {
        Pcm sound;
        const auto frames = static_cast<int>(seconds * sampleRate);
        for (int i = 0; i < frames; ++i) {
            const double angle = 2 * std::numbers::pi * frequency * i / sampleRate;
            // The same sample goes to the left and the right.
            sound.insert(sound.end(), 2, static_cast<std::int16_t>(std::lrint(amplitude * std::sin(angle))));
        }
        return sound;
    }

    // How loud a tone is in the last half of the sound, whatever else is in there.
    static double amplitudeOf(double frequency, int sampleRate, const Pcm &sound) {
        double real = 0;
        double imaginary = 0;
        double weights = 0;
        const std::size_t frames = sound.size() / 2;
        // Skipping the first half gives the effects time to settle. Only the left channel is
        // measured.
        for (std::size_t i = frames / 2; i < frames; ++i) {
            const double angle = 2 * std::numbers::pi * frequency * static_cast<double>(i) / sampleRate;
            // The weight rises from 0 at the middle of the sound to 1 at three quarters and falls
            // back to 0 at the end. Without these soft edges other tones would leak into the
            // result.
            const double weight = 0.5 - 0.5 * std::cos(4 * std::numbers::pi * static_cast<double>(i) /
                                                       static_cast<double>(frames));
            real += weight * sound[2 * i] * std::cos(angle);
            imaginary += weight * sound[2 * i] * std::sin(angle);
            weights += weight;
        }
        // A sine times itself averages half its amplitude, hence the 2. Using both sine and cosine
        // makes the phase irrelevant.
        return 2 * std::hypot(real, imaginary) / weights;
    }

    // What the effects make of a tone, in dB.
    static double gainAt(double frequency, int sampleRate = 44100) {
        constexpr double Amplitude = 2000;
        Pcm sound = tone(frequency, sampleRate, Amplitude, 0.6);
        play(sound);
        // An unchanged tone gives 0 dB, one of twice the amplitude about 6.
        return 20 * std::log10(amplitudeOf(frequency, sampleRate, sound) / Amplitude);
    }
};
