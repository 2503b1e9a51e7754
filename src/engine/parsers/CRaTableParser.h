#pragma once

#include "engine/parsers/CRaMediaParser.h"

#include <vector>

// Formats that say at once where every frame lies. All frames but the last have the same number of samples.
class CRaTableParser : public CRaMediaParser {
public:
    using CRaMediaParser::CRaMediaParser;

    [[nodiscard]] engine::MediaTime MediaDuration() const final;
    [[nodiscard]] engine::MediaTime StatedDuration() const final;
    [[nodiscard]] RaResult GetFrameInfo(std::int64_t frame, RaFrameInfo &info) final;
    [[nodiscard]] RaResult Seek(engine::MediaTime time, std::int64_t &frame) final;

protected:
    struct Frame {
        std::int64_t position;
        std::uint32_t size;
        std::uint32_t flags = 0; // see RaFrameInfo
    };

    // Ends the parsing. The stated number of samples is believed if it ends within the last frame.
    [[nodiscard]] RaResult settle(std::uint64_t statedSamples);
    // Over all frames.
    [[nodiscard]] int bitsPerSecond() const;

    std::vector<Frame> frames_;
    std::int64_t sampleRate_ = 0;
    std::int64_t samplesPerFrame_ = 0;
    std::int64_t warmUpFrames_ = 0; // that a decoder needs before the one that shall sound right

private:
    std::int64_t sampleCount_ = 0; // per channel
    std::int64_t statedSamples_ = 0;
};
