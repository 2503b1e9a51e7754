// Replication in real streams, looked at in the bands of its filters: there it gives each band the energy of
// the source. What is heard in the end is a little less, since inverse filtering takes the bands out of step.
#include "decoders/aac/RawFrameReader.h"
#include "decoders/aac/sbr/SbrChannel.h"
#include "support/AacSession.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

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
        bits.skip(4);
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

} // namespace

TEST(SbrEnergy, isTheSourcesInEveryBand) {
    constexpr int Second = 44100 / QmfBands, Seconds = 5;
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
        for (int channel = 0; channel < channels; ++channel) {
            std::vector<float> from, core;
            for (std::size_t i = 0; i < source.samples.size(); i += 2)
                from.push_back(channels == 2 ? source.samples[i + channel]
                                             : (source.samples[i] + source.samples[i + 1]) / 2.0f);
            for (std::size_t i = channel; i < session.samples.size(); i += channels)
                core.push_back(session.samples[i]);
            const auto wanted = energiesOf(from);
            const auto rebuilt =
                rebuild(M4aFile(file).packets, session.info.sampleRate, channels, channel, core);
            ASSERT_GE(rebuilt.size(), Seconds * Second + delay);
            for (int second = 0; second < Seconds; ++second) {
                for (int group = first; group < end; ++group) {
                    double before = 0, after = 0;
                    for (int slot = second * Second; slot < (second + 1) * Second; ++slot) {
                        before += wanted[slot][group] / 2;
                        after += rebuilt[slot + delay][group];
                    }
                    EXPECT_NEAR(10 * std::log10(after / before), 0, 2)
                        << name << ", channel " << channel << ", second " << second << ", group " << group;
                }
            }
        }
    }
}
