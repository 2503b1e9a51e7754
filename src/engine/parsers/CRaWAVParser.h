#pragma once

#include "engine/parsers/CRaMediaParser.h"

// PCM in a WAVE file. Its frames are blocks of equal size.
class CRaWAVParser final : public CRaMediaParser {
public:
    using CRaMediaParser::CRaMediaParser;

    // RaKErrMpegInWave: the file holds MPEG audio instead.
    [[nodiscard]] RaResult Parse(RaMediaInfo &info) override;
    [[nodiscard]] engine::MediaTime MediaDuration() const override;
    [[nodiscard]] RaResult GetFrameInfo(std::int64_t frame, RaFrameInfo &info) override;
    [[nodiscard]] RaResult Seek(engine::MediaTime time, std::int64_t &frame) override;

private:
    [[nodiscard]] RaResult parseFormat(std::int64_t position, std::int64_t size, RaMediaInfo &info);
    [[nodiscard]] std::int64_t sampleCount() const; // per channel

    int sampleRate_ = 0;
    std::int64_t bytesPerSample_ = 1; // of all channels together
};
