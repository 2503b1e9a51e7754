#pragma once

#include "engine/parsers/IRaMediaParser.h"
#include "engine/readers/CRaPcmReader.h"

// Cuts the sound of a CRaPcmReader into blocks of equal size.
class CRaExtAudioFileParser : public IRaMediaParser {
public:
    explicit CRaExtAudioFileParser(const CRaPcmReader &reader) : format_(reader.Format()) {}

    [[nodiscard]] RaResult Parse(RaMediaInfo &info) final;
    [[nodiscard]] engine::MediaTime MediaDuration() const final;
    [[nodiscard]] RaResult GetFrameInfo(std::int64_t frame, RaFrameInfo &info) final;
    [[nodiscard]] RaResult Seek(engine::MediaTime time, std::int64_t &frame) final;

private:
    [[nodiscard]] virtual RaFormatId formatId() const { return RaFormatId::Wav; }
    [[nodiscard]] virtual std::int64_t sampleCount() const { return format_.frames; }  // per channel
    [[nodiscard]] std::int64_t bytesPerSample() const { return 2 * format_.channels; } // of all channels

    const engine::PcmSource::Format format_;
};

// The length that the media library states is an estimate: the song goes on until its reader has no more.
class CRaIPodLibraryParser final : public CRaExtAudioFileParser {
public:
    using CRaExtAudioFileParser::CRaExtAudioFileParser;

private:
    [[nodiscard]] RaFormatId formatId() const override { return RaFormatId::MediaLibrary; }
    [[nodiscard]] std::int64_t sampleCount() const override { return INT64_MAX; }
};
