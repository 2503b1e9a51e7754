/*
 * Reads the movie box and fills the frame table of the base class from it. Parse calls readMovie
 * and then parseTrack, which takes the codec from parseDescription and the length from
 * statedSamples.
 */
#pragma once

#include "engine/parsers/CRaTableParser.h"
#include "engine/parsers/Mp4Boxes.h"

// The first sound track of an MP4 file: AAC or Apple Lossless.
class CRaMP4Parser final : public CRaTableParser {
public:
    using CRaTableParser::CRaTableParser;
    [[nodiscard]] RaResult Parse(RaMediaInfo &info) override;

private:
    [[nodiscard]] RaResult readMovie(std::vector<std::uint8_t> &movie);
    [[nodiscard]] RaResult parseTrack(engine::Bytes media, RaAudioInfo &stream);
    [[nodiscard]] RaResult parseDescription(engine::Bytes box, RaAudioInfo &stream);
    [[nodiscard]] RaResult parseAac(engine::Bytes boxes, RaAudioInfo &stream);
    [[nodiscard]] RaResult parseAlac(engine::Bytes boxes, RaAudioInfo &stream);
    // Counted at the sound's own sample rate; 0 if the header is too short or its numbers are
    // unusable.
    [[nodiscard]] std::uint64_t statedSamples(engine::Bytes mediaHeader) const;
};
