// Replication in real streams, looked at in the bands of its filters: there it gives each band the energy of
// the source. What is heard in the end is a little less, since inverse filtering takes the bands out of step.
#include "decoders/aac/RawFrameReader.h"
#include "decoders/aac/sbr/SbrChannel.h"
#include "support/AacSession.h"
#include "support/SoundComparison.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <optional>

using namespace decoders::aac;

namespace {

constexpr int Groups = 16; // of neighbouring bands
using Energies = std::array<double, Groups>;

void add(const QmfSlot &slot, int bands, Energies &energies) {
    for (int band = 0; band < bands; ++band)
        energies[band * Groups / bands] +=
            slot.real[band] * slot.real[band] + slot.imaginary[band] * slot.imaginary[band];
}

// In the steps of 16 bits that the decoder computes with.
std::vector<float> inSteps(const std::vector<double> &sound) {
    std::vector<float> result;
    for (const double sample : sound)
        result.push_back(static_cast<float>(32768 * sample));
    return result;
}

// For 64 samples each.
std::vector<Energies> energiesOf(const std::vector<float> &sound) {
    QmfAnalysis analysis;
    std::array<QmfSlot, FrameSlots> slots;
    std::vector<Energies> result(sound.size() / QmfBands);
    for (std::size_t start = 0; start + FrameLength <= sound.size(); start += FrameLength) {
        analysis.run(&sound[start], slots.data());
        for (int slot = 0; slot < FrameSlots; ++slot)
            add(slots[slot], CoreBands, result[start / QmfBands + slot / 2]);
    }
    return result;
}

// The same for one channel of a stream, from its core and its replication data.
std::vector<Energies> rebuild(const std::vector<Bytes> &packets, int coreRate, int channels, int channel,
                              const std::vector<float> &core) {
    StreamFormat format;
    format.sampleRate = coreRate;
    RawFrame frame;
    SbrHeader header;
    std::optional<FrequencyBands> bands;
    SbrFrameData data;
    StereoData stereo;
    SbrChannel replication;
    std::vector<Energies> result;
    for (std::size_t start = 0; const auto packet : packets) {
        decoders::BitReader packetBits(packet.data(), packet.size());
        EXPECT_TRUE(readRawFrame(packetBits, format, frame));
        const auto &payload = frame.elements[0].replicationData;
        decoders::BitReader bits(payload.data(), payload.size());
        bits.skip(4); // kind of payload
        if (bits.readBit()) {
            header = readSbrHeader(bits);
            bands = makeFrequencyBands(header.range, header.limiterBands, 2 * coreRate);
        }
        if (!bands || !readSbrData(bits, channels, header, *bands, data, &stereo)) {
            ADD_FAILURE() << "damaged data";
            return {};
        }
        replication.analyze(&core[start]);
        replication.replicate(header, *bands, data.channels[channel], sbrLevels(data, channel));
        for (int slot = 0; slot < FrameSlots; ++slot)
            add(replication.spectrum()[slot], QmfBands, result.emplace_back());
        start += FrameLength;
    }
    return result;
}

constexpr int Second = 44100 / QmfBands, Seconds = 5; // in rows of energies

double energyOfSecond(const std::vector<Energies> &energies, int start, int group) {
    double sum = 0;
    for (int i = start; i < start + Second; ++i)
        sum += energies[i][group];
    return sum;
}

} // namespace

TEST(SbrEnergy, isTheSourcesInEveryBand) {
    const struct {
        const char *name;
        int channels; // of the core, which may be the middle of both sides
        int first, end;
        int delay; // in slots
    } cases[] = {
        {"m4a-he-64.m4a", 2, 7, 14, 72},
        {"m4a-hev2-40.m4a", 1, 5, 12, 104},
    };
    const auto source = readWav(testAudioPath("music-44100-stereo.wav"));
    for (const auto &[name, channels, first, end, delay] : cases) {
        const auto file = readFile(testAudioPath(name));
        AacSession session;
        session.set(AacNoReplicationParam, 1);
        session.play(name, file);
        ASSERT_EQ(session.info.channels, channels);
        const auto packets = M4aFile(file).packets;
        for (int channel = 0; channel < channels; ++channel) {
            auto from = channelOf(source, channel);
            if (channels == 1)
                std::ranges::transform(from, channelOf(source, 1), from.begin(),
                                       [](double left, double right) { return (left + right) / 2; });
            const auto core = inSteps(channelOf(session.samples, channels, channel));
            ASSERT_EQ(core.size(), packets.size() * FrameLength);

            const auto wanted = energiesOf(inSteps(from));
            const auto rebuilt = rebuild(packets, session.info.sampleRate, channels, channel, core);
            ASSERT_GE(rebuilt.size(), Seconds * Second + delay);
            for (int start = 0; start < Seconds * Second; start += Second) {
                for (int group = first; group < end; ++group) {
                    // The source has two slots in each row.
                    const double before = energyOfSecond(wanted, start, group) / 2;
                    const double after = energyOfSecond(rebuilt, start + delay, group);
                    EXPECT_NEAR(10 * std::log10(after / before), 0, 2)
                        << name << ", channel " << channel << ", second " << start / Second << ", group "
                        << group;
                }
            }
        }
    }
}
