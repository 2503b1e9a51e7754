/*
 * Checks the reverb by its echoes of a single click and by how much of a tone on one side reaches
 * the other. echoes() plays the click and sums the energy in windows after it, so tests can
 * compare levels with fixed values or with a rate of decay. The format and preset have to be set
 * before it is called.
 */
#include "effects/EffectSound.h"

namespace {

class Reverb : public EffectSound {
protected:
    // What is heard of a single loud sample, in dB, between two moments after it.
    static std::vector<double> echoes(int sampleRate, const std::vector<double> &moments) {
        // Three seconds of stereo with the click after one second, so moments must ascend and stay
        // within 2 s.
        Pcm sound(static_cast<std::size_t>(6 * sampleRate), 0);
        const auto click = static_cast<std::size_t>(2 * sampleRate);
        sound[click] = sound[click + 1] = 20000;
        play(sound);

        std::vector<double> levels;
        for (std::size_t i = 0; i + 1 < moments.size(); ++i) {
            double energy = 0;
            // The cast comes before the doubling, which keeps the index even: 0.01 s at 44100 Hz
            // is 441 frames, or 882 samples.
            for (auto at = click + 2 * static_cast<std::size_t>(moments[i] * sampleRate);
                 at < click + 2 * static_cast<std::size_t>(moments[i + 1] * sampleRate); ++at)
                energy += sound[at] * sound[at];
            levels.push_back(10 * std::log10(energy));
        }
        return levels;
    }
};

} // namespace

TEST_F(Reverb, AnswersAsLoudAndAsLongAsTheRoomDoes) {
    const std::vector<double> moments = {0.01, 0.2, 0.4, 0.8};
    for (const auto &[preset, levels] : std::vector<std::pair<int, std::array<double, 3>>>{
             {1, {85.65, 77.61, 72.85}}, {4, {80.83, 76.01, 73.63}}, {7, {70.12, 62.45, 55.22}}}) {
        setReverb(preset);
        const auto heard = echoes(44100, moments);
        for (std::size_t i = 0; i < levels.size(); ++i)
            EXPECT_NEAR(heard[i], levels[i], 0.5) << "preset " << preset << ", from " << moments[i] << " s";
    }
}

TEST_F(Reverb, SoundsAlikeAtEverySampleRateAfterAReset) {
    for (const int rate : {22050, 32000, 44100, 48000}) {
        AudioEffectSetFormat(2, rate);
        setReverb(3);
        effect(AudioEffectType::Reverb)->Reset();
        const auto heard = echoes(rate, {0.2, 0.5, 0.8});
        // Both windows last 0.3 s and start 0.3 s apart, so their difference is the decay in that
        // time. Falling 60 dB in 2.31 s makes that 7.79 dB.
        EXPECT_NEAR(heard[0] - heard[1], 60 * 0.3 / 2.31, 1.5) << rate << " Hz";
    }
}

TEST_F(Reverb, LeavesLeftOnTheLeft) {
    setReverb(7);
    Pcm sound = tone(1000, 44100, 10000, 1);
    for (std::size_t i = 1; i < sound.size(); i += 2)
        sound[i] = 0;
    play(sound);
    double left = 0;
    double right = 0;
    // The first half, where the reverb builds up, is left out.
    for (std::size_t i = sound.size() / 2; i < sound.size(); i += 2) {
        left += std::abs(sound[i]);
        right += std::abs(sound[i + 1]);
    }
    EXPECT_GT(left, 4 * right);
}
