/*
 * Checks what the effects do to the loudness of the worst sound they can get: nothing when
 * switched off, a fixed ceiling with the limiter, and silence again after the sound ends. The same
 * loud mixture feeds all the tests, and the peak of what comes out is measured.
 */
#include "effects/EffectSound.h"

#include <algorithm>
#include <cfenv>
#include <random>

namespace {

class Level : public EffectSound {
protected:
    // Noise and square waves, as loud as they can be.
    static Pcm loudSound(int frames) {
        Pcm sound;
        std::mt19937 random(1);
        for (int i = 0; i < frames; ++i)
            for (int channel = 0; channel < 2; ++channel)
                sound.push_back(i % 4000 < 2000
                                    ? static_cast<std::int16_t>(random() & 0xFFFF)
                                    : static_cast<std::int16_t>(i / 50 % 2 == 0 ? 32767 : -32768));
        // Of every 4000 frames the first 2000 are noise, different in each channel, and the rest a
        // square wave with 50 frames up and 50 down. The fixed seed makes each call return the
        // same sound.
        return sound;
    }

    // The start is counted in samples, two to a frame. The peak is an int because -32768 has the
    // absolute value 32768, too large for a sample.
    static int peakOf(const Pcm &sound, std::size_t from) {
        int peak = 0;
        for (std::size_t i = from; i < sound.size(); ++i)
            peak = std::max(peak, std::abs(sound[i]));
        return peak;
    }
};

} // namespace

TEST_F(Level, SwitchedOffEverySamplePassesUnchanged) {
    const Pcm sound = loudSound(50000);
    for (const auto type :
         {AudioEffectType::Virtualizer, AudioEffectType::BassBoost, AudioEffectType::TrebleBoost,
          AudioEffectType::Equalizer, AudioEffectType::Volume, AudioEffectType::Reverb})
        ASSERT_TRUE(effect(type));
    // The limiter is on, but with no other effect at work even full-scale samples above its
    // threshold must pass.
    setLimiter(true);
    Pcm played = sound;
    // A block length that does not divide the sound evenly leaves a short block at the end.
    play(played, 777);
    EXPECT_EQ(played, sound);

    // The same again once all has been on and off.
    setStrength(AudioEffectType::Virtualizer, 1000);
    setStrength(AudioEffectType::BassBoost, 1000);
    setEqualizerPreset(5);
    setReverb(4);
    play(played);
    for (const auto type : {AudioEffectType::Virtualizer, AudioEffectType::BassBoost,
                            AudioEffectType::Equalizer, AudioEffectType::Reverb})
        effect(type)->Disable();
    // This run lets the effects fade out after being disabled. Only the next one, with fresh
    // sound, has to be exact.
    play(played);
    played = sound;
    play(played);
    EXPECT_EQ(played, sound);
}

TEST_F(Level, LimiterLetsNothingAboveItsThreshold) {
    constexpr int Threshold = 31783;
    const std::vector<std::function<void()>> settings = {
        [] { setStrength(AudioEffectType::BassBoost, 1000); },
        [] { setStrength(AudioEffectType::TrebleBoost, 1000); },
        [] { setStrength(AudioEffectType::Virtualizer, 1000); },
        [] { setEqualizerPreset(5); },
    };
    for (const auto &setting : settings) {
        setting();
        setLimiter(false);
        Pcm sound = loudSound(100000);
        play(sound);
        // Without the limiter the setting must go over the threshold, or the check below would
        // prove nothing. The first 10000 frames are left out while the effects settle.
        EXPECT_GT(peakOf(sound, 20000), Threshold);

        setLimiter(true);
        sound = loudSound(100000);
        play(sound);
        EXPECT_LE(peakOf(sound, 20000), Threshold);
        // Just turning everything down would not do: the peak has to stay within 100 of the
        // threshold.
        EXPECT_GT(peakOf(sound, 20000), Threshold - 100);
        // A new manager for each setting, so that the boosts do not add up.
        CRaAudioEffectManager::ReleaseInstance();
    }
}

// Numbers that are no longer numbers, too large, or so small that the processor crawls, leave a mark.
TEST_F(Level, EveryPresetAndStrengthDiesAwayAtEverySampleRate) {
    for (const int rate : {8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000}) {
        AudioEffectSetFormat(2, rate);
        const auto check = [&](const std::string &setting, double seconds, int loudestAtTheEnd = 0) {
            Pcm sound = loudSound(2000);
            Pcm silence(2 * static_cast<std::size_t>(seconds * rate));
            // The processor's flags stay set until cleared, so they are cleared right before
            // playing. Whatever is set afterwards came up on the way through the effects.
            std::feclearexcept(FE_ALL_EXCEPT);
            play(sound);
            play(silence);
            EXPECT_EQ(std::fetestexcept(FE_INVALID | FE_OVERFLOW | FE_UNDERFLOW | FE_DIVBYZERO), 0)
                << setting << " at " << rate << " Hz";
            // Only the last tenth of the silence counts, when the effect should have died away.
            EXPECT_LE(peakOf(silence, silence.size() / 10 * 9), loudestAtTheEnd)
                << setting << " at " << rate << " Hz";
        };
        for (int strength = 0; strength <= 1000; strength += 50)
            for (const auto type :
                 {AudioEffectType::Virtualizer, AudioEffectType::BassBoost, AudioEffectType::TrebleBoost}) {
                setStrength(type, strength);
                check("strength " + std::to_string(strength), 0.5);
                // Each effect is tried alone, so a mark can be traced to one setting.
                effect(type)->Disable();
            }
        for (int preset = 0; preset < 10; ++preset) {
            setEqualizerPreset(preset);
            check("equalizer preset " + std::to_string(preset), 1.5);
        }
        effect(AudioEffectType::Equalizer)->Disable();
        for (int preset = 1; preset < 12; ++preset) {
            // It takes an echo a minute to reach the smallest numbers; one room may stand for all.
            const bool toTheEnd = preset == 2 && rate == 8000;
            setReverb(preset);
            // The full minute runs at the lowest rate, where it takes the fewest frames, 480000.
            // The other rooms get 0.8 seconds and may still echo, but not above 15000.
            check("reverb preset " + std::to_string(preset), toTheEnd ? 60 : 0.8, toTheEnd ? 0 : 15000);
        }
        effect(AudioEffectType::Reverb)->Disable();
    }
}
