#pragma once

#include "decoders/flac/FlacFrameDecoder.h"
#include "engine/parsers/CRaMediaParser.h"

#include <optional>
#include <vector>

// Native FLAC files. They have no table of frames:
// each one is found by its header, which tells what it plays.
class CRaFLACParser final : public CRaMediaParser {
public:
    using CRaMediaParser::CRaMediaParser;

    [[nodiscard]] RaResult Parse(RaMediaInfo &info) override;
    [[nodiscard]] engine::MediaTime MediaDuration() const override;
    [[nodiscard]] engine::MediaTime StatedDuration() const override;
    [[nodiscard]] RaResult GetFrameInfo(std::int64_t number, RaFrameInfo &info) override;
    [[nodiscard]] RaResult Seek(engine::MediaTime time, std::int64_t &number) override;

private:
    struct Frame {
        std::int64_t position = 0;
        std::int64_t firstSample = 0;
        int samples = 0;

        [[nodiscard]] std::int64_t nextSample() const { return firstSample + samples; }
    };
    struct SeekPoint {
        std::int64_t sample;
        std::int64_t offset; // from the first frame
    };

    [[nodiscard]] RaResult parseMetadata(std::int64_t position);
    void parseStreamInfo(const std::vector<std::uint8_t> &block);
    void parseSeekTable(const std::vector<std::uint8_t> &block);

    // The first header from the position on that begins with this sample, or with any at all.
    [[nodiscard]] std::optional<Frame> findHeader(std::int64_t position, std::int64_t end,
                                                  std::optional<std::int64_t> firstSample);
    // The first frame from the position on that is followed by another.
    [[nodiscard]] std::optional<Frame> findFrame(std::int64_t position, std::int64_t end);
    [[nodiscard]] std::optional<Frame> frameAfter(const Frame &frame);
    [[nodiscard]] std::optional<Frame> frameWith(std::int64_t sample);
    void moveTo(std::int64_t number, const Frame &frame);

    FlacStreamInfo stream_;
    std::int64_t statedSamples_ = 0;
    std::int64_t totalSamples_ = 0;
    std::int64_t mostFrameBytes_ = 0;
    std::vector<SeekPoint> seekPoints_;

    // The frame asked for last, and the one behind it.
    std::int64_t currentNumber_ = -1;
    Frame current_;
    std::optional<Frame> following_;
    std::vector<std::uint8_t> window_;
};
