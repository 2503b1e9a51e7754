#pragma once

#include "engine/plugins/IRaPlugin.h"
#include "engine/plugins/Resampler.h"

#include <cstdint>
#include <span>
#include <vector>

// What the plug-ins share. Each one decodes a piece of its input and puts the sound here; from here it goes
// out in the stream's one format, as far as the output buffers have room.
class CRaBasePlugin : public IRaPlugin {
public:
    explicit CRaBasePlugin(Resampler::Method interpolation = Resampler::Method::Filtered)
        : resampler_(interpolation) {}

    [[nodiscard]] RaResult InitDecoder(RaAudioInfo &format) final;
    void ResetDecoder() final;
    [[nodiscard]] RaDecodeResult Decode(CRaMediaBuffer &input, CRaMediaBuffer &output) final;
    [[nodiscard]] RaDecodeResult Drain(CRaMediaBuffer &output) final;

protected:
    enum class Step { Decoded, InputUsed, Failed };

    [[nodiscard]] virtual RaResult open(const RaAudioInfo &format) = 0;
    virtual void reset() = 0;
    // Decodes the next piece of the input and puts its sound.
    [[nodiscard]] virtual Step decodeNext(CRaMediaBuffer &input) = 0;
    // Else a lower rate at the beginning shows that the announced one was a guess.
    [[nodiscard]] virtual bool isRateSure() const { return false; }

    // Interleaved samples of any number of channels, the first one of which plays at this time.
    void put(std::span<const std::int16_t> samples, int channels, int sampleRate, engine::MediaTime time);

private:
    void forget();
    void settleFormat();
    void beginAt(engine::MediaTime time);
    void convert(std::span<const std::int16_t> samples, int channels, int sampleRate);
    void mixInto(std::vector<std::int16_t> &target, std::span<const std::int16_t> samples,
                 int channels) const;
    [[nodiscard]] engine::MediaTime timeOfNext() const;
    [[nodiscard]] bool writeTo(CRaMediaBuffer &output); // false: the output is full

    RaAudioInfo *reported_ = nullptr;
    bool settled_ = false; // the first sound has come, and what follows is fitted to it
    struct Block {
        std::vector<std::int16_t> samples;
        int channels;
        int sampleRate;
        engine::MediaTime time;
    };
    std::vector<Block> opening_; // what has come until then
    int silentInputs_ = 0;       // in a row
    int outputChannels_ = 0;
    int outputRate_ = 0;

    Resampler resampler_;
    int resampledFrom_ = 0; // 0: the resampler isn't in use
    std::vector<std::int16_t> mixed_;

    std::vector<std::int16_t> waiting_; // for room in the output
    std::size_t taken_ = 0;             // of it
    bool timeKnown_ = false;
    engine::MediaTime origin_{0};  // the time from which samples are counted ...
    std::int64_t sinceOrigin_ = 0; // ... up to the next one to be written
};
