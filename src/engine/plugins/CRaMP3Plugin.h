/*
 * Binds the MP3 decoder to the shared codec driver, with filtered resampling.
 */
#pragma once

#include "decoders/mpeg/Mp3Decoder.h"
#include "engine/plugins/CRaCodecPlugin.h"

class CRaMP3Plugin final : public CRaCodecPlugin {
public:
    CRaMP3Plugin() : CRaCodecPlugin(mp3DecoderGetApi, Mp3Result::NeedsInput, Resampler::Method::Filtered) {}
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::Mp3; }

private:
    // A lower rate at the beginning is thus not taken as a correction of the announced one.
    [[nodiscard]] bool isRateSure() const override { return true; }
    [[nodiscard]] RaResult configure(const RaAudioInfo &) override { return RaKErrNone; } // the frames say it
};
