/*
 * Fits the scanning parser to MPEG audio. Parse fills notes_ from the first frame, and the
 * overrides answer from them or fall back on the base class's estimates.
 */
#pragma once

#include "engine/parsers/CRaMP3Header.h"
#include "engine/parsers/CRaScanningParser.h"

// MPEG audio, Layers II and III.
class CRaMP3Parser final : public CRaScanningParser<engine::MpegHeader> {
public:
    using CRaScanningParser::CRaScanningParser;
    [[nodiscard]] RaResult Parse(RaMediaInfo &info) override;
    [[nodiscard]] engine::MediaTime StatedDuration() const override { return stated_; }
    [[nodiscard]] bool IsDurationSure() const override;

private:
    [[nodiscard]] std::int64_t estimatedFrames() const override;
    [[nodiscard]] double bytesPerFrame() const override;
    [[nodiscard]] bool isConstantRate() const override;
    [[nodiscard]] std::int64_t estimatedPosition(std::int64_t number) const override;
    [[nodiscard]] std::int64_t warmUpFrames() const override;

    void lookFurther(RaAudioInfo &sound);

    CRaMP3Header notes_;
    // Taken from the header before lookFurther may empty notes_, so it outlasts them.
    engine::MediaTime stated_{0};
    bool hasOtherRates_ = false; // beyond what is known of the frames
};
