#pragma once

#include "engine/core/MediaTime.h"
#include "engine/core/RaFormatId.h"

#include <cstdint>
#include <memory>
#include <vector>

// What a decoder must know beyond the fields of RaAudioInfo. A format that needs more derives a record of its
// own, which its parser fills and its plug-in reads.
struct RaDecoderConfig {
    virtual ~RaDecoderConfig() = default;
};

// One stream of sound in a source.
struct RaAudioInfo {
    int iSampleRate = 0;
    int iChannels = 0;
    int iBitRate = 0; // bits per second
    RaFormatId iFourCC = RaFormatId::None;
    std::shared_ptr<const RaDecoderConfig> iDecoderConfig = nullptr;
    bool iFormatChanged = false; // set by the decoder when it puts out another rate or channel count
    int iOutputSampleRate = 0;   // when the decoded sound has another rate than iSampleRate; else 0
};

// What a parser found in a source. The first stream is the one that plays.
struct RaMediaInfo {
    std::vector<RaAudioInfo> streams;
};

// Where one compressed frame lies and when it plays.
struct RaFrameInfo {
    std::int64_t position = 0; // byte offset in the source
    std::int64_t size = 0;
    engine::MediaTime start{0};
    engine::MediaTime end{0};
    std::uint32_t flags = 0; // for the decoder: comes with the buffer that holds the frame
};
