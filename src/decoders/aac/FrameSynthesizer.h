#pragma once

#include "decoders/aac/AacDecoder.h"
#include "decoders/aac/FilterBank.h"
#include "decoders/aac/LongTermPredictor.h"
#include "decoders/aac/MainPredictor.h"
#include "decoders/aac/RawFrame.h"
#include "decoders/aac/SpectralTools.h"
#include "decoders/aac/sbr/SbrElement.h"

#include <array>
#include <memory>

namespace decoders::aac {

struct ReplicationOptions {
    bool isOff = false; // the core plays at its own rate
    bool parametricStereoIsOff = false;
};

// One frame's sound, valid until the next frame.
struct FrameSound {
    int sampleRate = 0;
    int length = 0; // samples of each channel
    int channels = 0;
    std::array<const float *, MostChannels> samples{}; // on the scale of 16-bit PCM
};

// Turns parsed frames into PCM. It remembers of each channel what the next frame needs.
class FrameSynthesizer {
public:
    AacResult process(const RawFrame &frame, const StreamFormat &format, const ReplicationOptions &options,
                      FrameSound &sound);
    // The next frame comes from another place of the stream.
    void flush() noexcept;
    // Whether the sound has twice the core's rate.
    [[nodiscard]] bool doublesRate() const noexcept { return replication_ == Replication::Running; }

private:
    struct Channel {
        FilterBankState filterBank;
        std::unique_ptr<MainPredictor> mainPredictor;
        std::unique_ptr<LongTermPredictor> longTermPredictor;
        // This frame's sound and the last one's, in turns.
        std::array<Samples, 2> core{};
    };
    using Replicated = std::array<float, 2 * FrameLength>;

    bool continues(const RawFrame &frame, const StreamFormat &format) const noexcept;
    void begin(const RawFrame &frame, const StreamFormat &format);
    void forgetSound() noexcept;
    bool synthesizeCore(const RawFrame &frame, const ChannelElement &element, const StreamFormat &format);
    bool startReplication(const RawFrame &frame, int sampleRate);
    bool replicate(const RawFrame &frame, const ReplicationOptions &options, FrameSound &sound);
    SbrFrame replicationFrame(const RawFrame &frame, const ChannelElement &element, int core);
    void leadOver(const FrameSound &core, int channels) noexcept;

    int sampleRate_ = 0;
    std::vector<int> elements_; // channels of each one
    std::array<std::unique_ptr<Channel>, MostChannels> channels_;
    int core_ = 0; // which of a channel's core sounds is this frame's
    std::array<Samples, 2> spectra_;
    FilterBank filterBank_;
    NoiseGenerator noise_;

    enum class Replication { Awaited, Running, Impossible } replication_ = Replication::Awaited;
    std::vector<std::unique_ptr<SbrElement>> replicators_; // one for each element
    // By channel. One more, since a single channel may become two.
    std::vector<Replicated> replicated_;
    bool hasParametricStereo_ = false;
    bool hasPlayedCore_ = false; // the last frame came at the core's own rate
};

} // namespace decoders::aac
