/*
 * Plays one unbroken tone in parts of half a second and makes one change before each part but the
 * first. The waveform must stay smooth through every change. The settings add up from turn to
 * turn, so the order of the list matters.
 */
#include "effects/EffectSound.h"
#include "support/SoundComparison.h"

namespace {

class Change : public EffectSound {};

} // namespace

TEST_F(Change, NoTurnOfAKnobClicks) {
    const std::vector<std::pair<std::string, std::function<void()>>> turns = {
        {"bass on", [] { setStrength(AudioEffectType::BassBoost, 700); }},
        {"bass up", [] { setStrength(AudioEffectType::BassBoost, 1000); }},
        {"treble on", [] { setStrength(AudioEffectType::TrebleBoost, 1000); }},
        {"treble down", [] { setStrength(AudioEffectType::TrebleBoost, 200); }},
        {"equalizer on", [] { setEqualizerPreset(5); }},
        {"other preset", [] { setEqualizerPreset(8); }},
        {"one band", [] { setBand(2, 15); }},
        {"the band cut", [] { setBand(2, -15); }},
        {"virtualizer on", [] { setStrength(AudioEffectType::Virtualizer, 1000); }},
        {"virtualizer down", [] { setStrength(AudioEffectType::Virtualizer, 300); }},
        {"reverb on", [] { setReverb(4); }},
        {"other room", [] { setReverb(2); }},
        {"smaller room", [] { switchOn(AudioEffectType::Reverb, {12}, std::int16_t{300}); }},
        {"reverb off", [] { effect(AudioEffectType::Reverb)->Disable(); }},
        {"virtualizer off", [] { effect(AudioEffectType::Virtualizer)->Disable(); }},
        {"virtualizer on again", [] { effect(AudioEffectType::Virtualizer)->Enable(); }},
        {"bass off", [] { effect(AudioEffectType::BassBoost)->Disable(); }},
        {"equalizer off", [] { effect(AudioEffectType::Equalizer)->Disable(); }},
        {"treble off", [] { effect(AudioEffectType::TrebleBoost)->Disable(); }},
        {"virtualizer off at last", [] { effect(AudioEffectType::Virtualizer)->Disable(); }},
    };
    // Twenty turns need 21 parts, which makes 10.5 seconds. One long tone keeps its phase from
    // part to part, so a sharp bend can only come from the effects.
    const Pcm sound = tone(100.3, 44100, 3000, 0.5 * (static_cast<double>(turns.size()) + 1));
    // 22050 frames of two samples each.
    const std::size_t part = 2 * 22050;
    Pcm played(sound.begin(), sound.begin() + part);
    play(played);
    for (std::size_t i = 0; i < turns.size(); ++i) {
        const auto &[name, turn] = turns[i];
        turn();
        const auto start = sound.begin() + static_cast<std::ptrdiff_t>((i + 1) * part);
        Pcm now(start, start + part);
        play(now);
        // The last four frames of the part before go in front, so that the seam, where a click is
        // likeliest, is measured too.
        const Pcm last(played.end() - 8, played.end());
        now.insert(now.begin(), last.begin(), last.end());
        EXPECT_LE(sharpestBend(now), 12) << name;
        // Kept with its borrowed frames in front; only the end is needed for the next seam.
        played = now;
    }
}
