// What the samples don't show: each path of replication and of parametric stereo by itself, with data written
// here and noise as the core's sound.
#include "SbrPayload.h"
#include "decoders/aac/RawFrameReader.h"
#include "decoders/aac/sbr/QmfFilterBank.h"
#include "decoders/aac/sbr/SbrElement.h"
#include "support/M4aFile.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <random>

using namespace decoders::aac;

namespace {

constexpr int CoreRate = 22050;
// The first 8 frames are left out of the sound, so that the start of the filters doesn't count in
// the measured power.
constexpr int Frames = 40, SettledAfter = 8;
constexpr std::uint32_t Loud = 40; // so much louder than the core that the sum tells the level

// The energy of a sine of amplitude 1 in a slot of the filters.
constexpr double SineEnergy = 2048;

using Sound = std::array<std::vector<double>, 2>;

// A tone, if there is one, lies in the middle of its band.
struct CoreTone {
    int band;
    double loudness;
};

// Sends the same payload with each of 40 frames and returns what comes out once things have
// settled. The noise has a fixed seed, so two calls with the same loudness get the same core and
// their results can be compared directly. The second channel stays empty unless the element writes
// one, as it does for a coupled pair or a stereo image.
Sound play(const SbrPayload &payload, float loudness = 20, CoreTone tone = {}) {
    const auto data = payload.write(CoreRate);
    const int channels = payload.balance ? 2 : 1;
    auto element = SbrElement::create(CoreRate);
    std::mt19937 random(1);
    std::uniform_real_distribution<float> noise(-loudness, loudness);
    Sound sound;
    for (int i = 0; i < Frames; ++i) {
        std::vector<float> core(FrameLength);
        for (int at = 0; at < FrameLength; ++at) {
            // Counts the samples through all frames, so that the tone goes on without a jump at
            // their borders.
            const double phase = std::numbers::pi / CoreBands * (tone.band + 0.5) * (i * FrameLength + at);
            core[at] = noise(random) + static_cast<float>(tone.loudness * std::sin(phase));
        }
        std::array<std::vector<float>, 2> output{std::vector<float>(2 * FrameLength),
                                                 std::vector<float>(2 * FrameLength)};
        // Both core pointers lead to the same sound, so a coupled pair differs only by its
        // replication data. The result is the number of channels written, and 0 would mean refused
        // data.
        const int written = element->process({data,
                                              channels,
                                              channels,
                                              channels == 1,
                                              {core.data(), core.data()},
                                              {output[0].data(), output[1].data()}});
        EXPECT_GT(written, 0);
        for (int channel = 0; i >= SettledAfter && channel < written; ++channel)
            sound[channel].insert(sound[channel].end(), output[channel].begin(), output[channel].end());
    }
    return sound;
}

// The mean of the products, which for a sound with itself is its power. The second sound must be
// at least as long as the first, and an empty one would divide by 0.
double product(const std::vector<double> &a, const std::vector<double> &b) {
    double sum = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        sum += a[i] * b[i];
    return sum / static_cast<double>(a.size());
}
double power(const std::vector<double> &sound) {
    return product(sound, sound);
}
double decibels(double ratio) {
    return 10 * std::log10(ratio);
}
// Two steps double the energy, so one step is 1.5 dB. Level 40 is 64 * 2^20 = 67108864.
double energyOfLevel(double level) {
    return 64 * std::exp2(level / 2);
}

} // namespace

TEST(Sbr, givesTheHighBandItsLevel) {
    for (const std::uint32_t level : {Loud, Loud + 10}) {
        const auto sound = play({.level = level});
        // A sine of amplitude 1 has a power of 1/2, hence the division by 2 after that by its
        // energy. Level 40 gives 67108864 / 2048 / 2 = 16384 for each band, while the noise of the
        // core has only 20² / 3 = 133 in all.
        const double expected = SbrPayload::bands(CoreRate).count * energyOfLevel(level) / SineEnergy / 2;
        EXPECT_NEAR(decibels(power(sound[0]) / expected), 0, 0.5) << level;
        // The checksum that the payload carries is wrong, yet the sound must be the same to the
        // last bit. That also shows that the fields after it are still found.
        EXPECT_TRUE(play({.level = level, .hasChecksum = true}) == sound);
    }
}

TEST(Sbr, losesOnlyWhatInverseFilteringCosts) {
    // Each band is filtered by itself, so that neighbours no longer add up where they overlap. For noise the
    // losses follow from the shape of the bands.
    constexpr double Losses[] = {0, 1.2, 2.0, 2.5};
    // The filtered sounds are measured against this one, from the same noise, so only the
    // filtering makes a difference.
    const double unfiltered = power(play({.level = Loud})[0]);
    for (const std::uint32_t filtering : {1, 2, 3}) {
        const double filtered = power(play({.level = Loud, .inverseFiltering = filtering})[0]);
        EXPECT_NEAR(decibels(unfiltered / filtered), Losses[filtering], 0.2) << filtering;
    }
}

TEST(Sbr, leavesSilentNeighboursOfAToneAlmostSilent) {
    // Copied twice, into both of the upper limiter bands. There the tone gets its own level and 4 dB of what
    // its neighbours don't get.
    const double expected = (6 + 2 * 2.51) / 28;
    // The expected value rests on these borders. The 6 bands below 25 hold no tone and get their
    // full level; each of the two limiter bands above holds one copy of the tone, at 10^0.4 = 2.51
    // times the level of a band. Over all 28 bands that is 11.02 / 28 = 0.39, or about -4 dB. With
    // other borders the test stops here instead of reporting a puzzling level.
    ASSERT_EQ(SbrPayload::bands(CoreRate).limiter.start[1], 25);
    ASSERT_EQ(SbrPayload::bands(CoreRate).limiter.count, 3);
    const double even = power(play({.level = Loud})[0]);
    // The noise is far below the tone, so that the neighbours of the tone are almost silent before
    // replication.
    const double uneven = power(play({.level = Loud}, 0.5f, {.band = 10, .loudness = 50})[0]);
    EXPECT_NEAR(decibels(uneven / even), decibels(expected), 0.2);
}

TEST(Sbr, addsTonesInTheMiddleOfTheirBands) {
    const auto bands = SbrPayload::bands(CoreRate).envelope[1];
    for (const int band : {0, 3, 7}) {
        SCOPED_TRACE(band);
        const auto sound = play({.level = Loud, .tone = band})[0];
        // The tone is expected in the middle one of the filter bands that its envelope band
        // covers, rounded down.
        const int middle = (bands.start[band] + bands.start[band + 1]) / 2;
        const double frequency = std::numbers::pi / 64 * (middle + 0.5);
        // One term of a Fourier transform, at the expected frequency. The tone adds up in it while
        // the noise around mostly cancels out, and twice its size per sample is the amplitude. For
        // level 40 the square of that should be near 67108864 / 2048 = 32768, an amplitude of
        // about 181.
        std::complex<double> sum;
        for (std::size_t i = 0; i < sound.size(); ++i)
            sum += sound[i] * std::polar(1.0, frequency * static_cast<double>(i));
        const double amplitude = 2 * std::abs(sum) / static_cast<double>(sound.size());
        // A little louder where its band is wide and otherwise silent.
        EXPECT_NEAR(decibels(amplitude * amplitude * SineEnergy / energyOfLevel(Loud)), 0.5, 0.6);
    }
}

// Each step of the balance away from 12 doubles the ratio of the sides, while their mean keeps the
// level of a single channel. For 14 the ratio is 4, or 6.02 dB: the left gets 1.6 and the right
// 0.4 of the level.
TEST(Sbr, dividesTheLevelOfACoupledPair) {
    const double alone = power(play({.level = Loud})[0]);
    for (const std::uint32_t balance : {9, 12, 14}) {
        SCOPED_TRACE(balance);
        const auto sound = play({.level = Loud, .balance = balance});
        const double left = power(sound[0]), right = power(sound[1]);
        EXPECT_NEAR(decibels(left / right), 3.01 * (static_cast<int>(balance) - 12), 0.1);
        EXPECT_NEAR(decibels((left + right) / 2 / alone), 0, 0.1);
    }
}

TEST(Sbr, makesTheStereoImageThatIsTold) {
    // By their difference from 0.
    using Code = SbrPayload::Code;
    constexpr Code Level0{0, 1}, Level2{12, 4}, LevelMinus4{60, 6}, FineLevel0{1, 1}, FineLevel8{508, 10};
    constexpr Code Same{0, 1}, Alike{14, 4}, Unlike{510, 9}, Opposite{8190, 13};
    const struct {
        SbrPayload::StereoImage image;
        double difference; // of left over right, in dB
        double coherence;
    } cases[] = {
        {{0, 0, Level0, Same}, 0, 1},
        {{1, 1, Level2, Same}, 4, 1},
        {{2, 2, LevelMinus4, Alike}, -10, 0.84},
        {{4, 1, FineLevel8, Unlike}, 19, 0},
        {{1, 1, Level0, Opposite}, 0, -1},
        {{1, 4, Level2, Same}, 4, 1},
        {{3, 3, FineLevel0, Alike}, 0, 0.84},
        {{1, 4, LevelMinus4, Unlike}, -10, 0.05},
    };
    // Loud enough for the core to drown the replicated bands, whose level here is 0. What is
    // measured is then how the core is spread over the two sides.
    constexpr float Loudness = 8000;
    const double alone = power(play({}, Loudness)[0]);
    for (const auto &[image, difference, coherence] : cases) {
        SCOPED_TRACE(testing::Message() << "modes " << image.levelMode << " and " << image.coherenceMode);
        const auto sound = play({.stereo = image}, Loudness);
        // Without a second channel the powers below would be divided by a length of 0.
        ASSERT_FALSE(sound[1].empty());
        const double left = power(sound[0]), right = power(sound[1]);
        // The decorrelated part is a little quieter, since it avoids sudden noises.
        EXPECT_NEAR(decibels(left / right), difference, 1.2);
        // The image may only distribute the sound: the mean power of the sides stays that of the
        // mono output.
        EXPECT_NEAR(decibels((left + right) / 2 / alone), 0, 1.2);
        // The product of the sides divided by their loudness: 1 for equal sides, -1 for opposite
        // ones and 0 for unrelated ones, whatever their levels.
        EXPECT_NEAR(product(sound[0], sound[1]) / std::sqrt(left * right), coherence, 0.05);
    }
}

// One element takes all these frames in turn, so it also shows that a damaged frame doesn't harm
// the intact one after it.
TEST(Sbr, losesOnlyFramesWithDamagedData) {
    auto element = SbrElement::create(CoreRate);
    const std::vector<float> core(FrameLength, 100);
    std::vector<float> output(2 * FrameLength);
    const auto process = [&](std::span<const std::uint8_t> data) {
        return element->process({data, 1, 1, true, {core.data()}, {output.data(), output.data()}});
    };
    const auto data = SbrPayload{.level = Loud}.write(CoreRate);
    // A frame without any data is not a damaged one: it still gives its one channel.
    EXPECT_EQ(process({}), 1);
    // Whole and cut data take turns, and the expected results are 1, 0, 1, 0, 1. The comparison
    // with the full size serves as the expected number of channels.
    for (const auto size : {data.size(), data.size() / 2, data.size(), std::size_t{1}, data.size()})
        EXPECT_EQ(process(std::span(data).first(size)), size == data.size());
    constexpr std::uint32_t FullScale = 70; // louder is damage too, and would scream
    EXPECT_EQ(process(SbrPayload{.level = FullScale}.write(CoreRate)), 1);
    EXPECT_EQ(process(SbrPayload{.level = FullScale + 20}.write(CoreRate)), 0);
}

// Flips bits in the replication data of real streams and expects the element to go on, with output
// that stays within bounds. The fixed seed makes a failure repeatable. The element is kept for all
// six rounds over a file, so that what damaged frames leave behind meets the frames after them.
TEST(Sbr, survivesAnyData) {
    for (const auto *name : {"m4a-he-64.m4a", "m4a-hev2-40.m4a"}) {
        const auto bytes = readFile(testAudioPath(name));
        const M4aFile file(bytes);
        StreamFormat format;
        format.sampleRate = CoreRate;
        RawFrame frame;
        auto element = SbrElement::create(CoreRate);
        std::mt19937 random(1);
        std::vector<float> core(FrameLength), left(2 * FrameLength), right(2 * FrameLength);
        for (float &sample : core)
            sample = static_cast<float>(random() % 65536) - 32768;
        int damaged = 0;
        for (int round = 0; round < 6; ++round) {
            for (const auto packet : file.packets) {
                decoders::BitReader bits(packet.data(), packet.size());
                ASSERT_TRUE(readRawFrame(bits, format, frame));
                // A reference into the frame, so the changes are made in place, and reading the
                // next packet replaces them. Up to three bits are flipped. The index is drawn
                // below a limit that is itself random, which favours the front and never passes
                // the end, but the data must not be empty.
                auto &data = frame.elements[0].replicationData;
                // The first bytes decide most.
                for (auto changes = random() % 4; changes > 0; --changes)
                    data[random() % (1 + random() % data.size())] ^= 1 << random() % 8;
                const int channels = frame.channelCount;
                damaged += element->process({data,
                                             channels,
                                             channels,
                                             channels == 1,
                                             {core.data(), core.data()},
                                             {left.data(), right.data()}}) == 0;
                // Both sides are looked at even if only one was written. A sample that is not a
                // number fails as well, since no comparison with it is true.
                for (const auto *side : {&left, &right})
                    for (const float sample : *side)
                        ASSERT_LT(std::abs(sample), 1e20f);
            }
        }
        // Makes sure that some of the changes were bad enough to be refused; otherwise the test
        // would say little about damage.
        EXPECT_GT(damaged, 0);
    }
}
