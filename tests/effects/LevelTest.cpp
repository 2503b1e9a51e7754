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
        return sound;
    }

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
    setLimiter(true);
    Pcm played = sound;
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
    play(played);
    played = sound;
    play(played);
    EXPECT_EQ(played, sound);
}

TEST_F(Level, LimiterLetsNothingAboveItsThreshold) {
    constexpr int threshold = 31783;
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
        EXPECT_GT(peakOf(sound, 20000), threshold);

        setLimiter(true);
        sound = loudSound(100000);
        play(sound);
        EXPECT_LE(peakOf(sound, 20000), threshold);
        EXPECT_GT(peakOf(sound, 20000), threshold - 100);
        CRaAudioEffectManager::ReleaseInstance();
    }
}

// Numbers that are no longer numbers, too large, or so small that the processor crawls, leave a mark.
TEST_F(Level, EveryPresetAndStrengthIsStableAtEverySampleRate) {
    Pcm silence;
    for (const int rate : {8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000}) {
        AudioEffectSetFormat(2, rate);
        const auto check = [&](const std::string &setting) {
            Pcm sound = loudSound(2000);
            std::feclearexcept(FE_ALL_EXCEPT);
            play(sound);
            silence.assign(static_cast<std::size_t>(4 * rate), 0);
            play(silence);
            EXPECT_EQ(std::fetestexcept(FE_INVALID | FE_OVERFLOW | FE_UNDERFLOW | FE_DIVBYZERO), 0)
                << setting << " at " << rate << " Hz";
        };
        for (int strength = 0; strength <= 1000; strength += 100)
            for (const auto type :
                 {AudioEffectType::Virtualizer, AudioEffectType::BassBoost, AudioEffectType::TrebleBoost}) {
                setStrength(type, strength);
                check("strength " + std::to_string(strength));
                EXPECT_EQ(peakOf(silence, silence.size() / 2), 0);
                effect(type)->Disable();
            }
        for (int preset = 0; preset < 10; ++preset) {
            setEqualizerPreset(preset);
            check("equalizer preset " + std::to_string(preset));
            EXPECT_EQ(peakOf(silence, silence.size() / 2), 0);
        }
        effect(AudioEffectType::Equalizer)->Disable();
        for (int preset = 1; preset < 12; ++preset) {
            setReverb(preset);
            check("reverb preset " + std::to_string(preset));
        }
        effect(AudioEffectType::Reverb)->Disable();
    }
}
