/*
 * Measures how loud tones come out of the sound effects and compares that with analogue filter
 * formulas or with fixed decibel values. relative() turns hertz into the s that the formulas take,
 * a formula gives a complex response, and decibels() of its magnitude is what gainAt() should
 * find. An effect has to be set before gainAt() or play() runs, as they hear whatever is set at
 * that moment.
 */
#include "effects/EffectSound.h"

#include <complex>

namespace {

using Complex = std::complex<double>;

// The filters as analogue circuits have them. `s` is the frequency over that of the filter.
Complex lowShelf(Complex s, double gain) {
    // At s = 0 this is gain and for a large s it nears 1, so the low end is raised.
    return (s * s + std::sqrt(2 * gain) * s + gain) / (s * s + std::numbers::sqrt2 * s + 1.0);
}
Complex highShelf(Complex s, double gain) {
    // Taking 1 / s mirrors the curve about the filter's frequency, so s must not be 0.
    return lowShelf(1.0 / s, gain);
}
Complex peak(Complex s, double quality, double gain) {
    // At s = i the squares cancel the ones and exactly gain is left; far off on either side it
    // nears 1.
    return (s * s + gain / quality * s + 1.0) / (s * s + s / quality + 1.0);
}

// Digital filters bend the frequencies.
Complex relative(double frequency, double centre, int sampleRate) {
    // The centre itself gives s = i. Frequencies have to stay below half the sample rate, where
    // the tangent has its pole.
    return {0, std::tan(std::numbers::pi * frequency / sampleRate) /
                   std::tan(std::numbers::pi * centre / sampleRate)};
}

double decibels(double amplitude) {
    return 20 * std::log10(amplitude);
}

class Response : public EffectSound {};

} // namespace

TEST_F(Response, EveryEqualizerBandRaisesAndLowersItsRange) {
    constexpr std::array Centres = {31, 62, 125, 250, 500, 1000, 2000, 4000, 8000, 16000};
    // Bands 0 and 9 are shelves and don't reach peak(), which would divide by their 0.0.
    constexpr std::array Qualities = {0.0, 2.8125, 2.5, 2.1875, 1.875, 1.5625, 1.25, 0.9375, 0.625, 0.0};
    constexpr std::array Headroom = {4.0, 5.0, 5.0, 4.5, 5.0,
                                     3.5, 2.0, 1.5, 1.5, 0.5}; // dB at the highest gain

    setEqualizerPreset(3);
    for (int band = 0; band < 10; ++band)
        for (const int gain : {15, -12}) {
            setBand(band, gain);
            const auto place = static_cast<std::size_t>(band);
            const double amplitude = std::pow(10, std::abs(gain) / 20.0);
            for (double frequency = 25; frequency < 20000; frequency *= 1.7) {
                const Complex s = relative(frequency, Centres[place], 44100);
                const Complex raised = band == 0   ? lowShelf(s, amplitude)
                                       : band == 9 ? highShelf(s, amplitude)
                                                   : peak(s, Qualities[place], amplitude);
                // A cut is the raised curve upside down: -12 dB computes with amplitude 3.98 and
                // negates the result, without headroom. At 15 dB the factor gain / 15 is 1 and the
                // band's whole headroom comes off.
                const double expected = gain < 0 ? -decibels(std::abs(raised))
                                                 : decibels(std::abs(raised)) - Headroom[place] * gain / 15;
                EXPECT_NEAR(gainAt(frequency), expected, 0.1)
                    << frequency << " Hz, band " << band << ", " << gain << " dB";
            }
            // Flat again, or this band would still colour the next one's curve.
            setBand(band, 0);
        }
}

TEST_F(Response, BassBoostIsAShelfUpTo140Hz) {
    for (const auto &[strength, raised, lowered] :
         {std::array{1000.0, 12.0, 3.75}, std::array{500.0, 5.0, 1.75}}) {
        setStrength(AudioEffectType::BassBoost, static_cast<int>(strength));
        for (double frequency = 25; frequency < 20000; frequency *= 1.7) {
            // At full strength the lowest tones come near 12 - 3.75 = 8.25 dB, the highest near
            // -3.75 dB.
            const Complex shelf = lowShelf(relative(frequency, 140, 44100), std::pow(10, raised / 20));
            EXPECT_NEAR(gainAt(frequency), decibels(std::abs(shelf)) - lowered, 0.1) << frequency << " Hz";
        }
    }
}

TEST_F(Response, TrebleBoostIsAShelfFrom4000Hz) {
    setStrength(AudioEffectType::TrebleBoost, 1000);
    EXPECT_NEAR(gainAt(100), -2, 0.1);
    // Half the boost is reached here: 6.18 - 2 = 4.18 dB.
    EXPECT_NEAR(gainAt(4000), 12.36 / 2 - 2, 0.1);
    EXPECT_NEAR(gainAt(18000), 12.36 - 2, 0.2);
}

// A tone on the left alone, and what comes out on either side.
TEST_F(Response, VirtualizerWidens) {
    struct Heard {
        int strength;
        double frequency;
        double left;
        double right;
    };
    for (const auto &heard :
         {Heard{1000, 60, 0.29, -1.46}, Heard{1000, 300, 2.89, 0.14}, Heard{1000, 1000, -5.02, 2.47},
          Heard{1000, 5000, 5.05, -7.81}, Heard{1000, 12000, -3.05, -6.48}, Heard{500, 300, 2.09, -5.57},
          Heard{500, 5000, 3.3, -13.69}}) {
        setStrength(AudioEffectType::Virtualizer, heard.strength);
        Pcm sound = tone(heard.frequency, 44100, 8000, 1);
        for (std::size_t i = 1; i < sound.size(); i += 2)
            sound[i] = 0;
        play(sound);
        EXPECT_NEAR(decibels(amplitudeOf(heard.frequency, 44100, sound) / 8000), heard.left, 0.1);
        // Without its first sample the sound has the right side in the even places, where the left
        // was measured before. The 0 keeps the number of samples even.
        sound.erase(sound.begin());
        sound.push_back(0);
        EXPECT_NEAR(decibels(amplitudeOf(heard.frequency, 44100, sound) / 8000), heard.right, 0.1);
    }
}
