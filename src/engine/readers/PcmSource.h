#pragma once

#include "engine/core/EngineSettings.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

namespace engine {

// Sound that somebody else decodes. A frame is one sample of each channel. Used by one thread at a time.
class PcmSource {
public:
    struct Format {
        int sampleRate = 0;
        int channels = 0;
        std::int64_t frames = 0;
    };

    virtual ~PcmSource() = default;
    [[nodiscard]] virtual Format format() const = 0;
    // The next frames, interleaved, as many as it likes and as have room. Answers their number, 0 at the end,
    // or the negative RaResult: RaKErrSourceInterrupted when it may go on after a seek,
    // else RaKErrAccessFailed.
    [[nodiscard]] virtual std::int64_t read(std::span<std::int16_t> samples) = 0;
    [[nodiscard]] virtual bool seek(std::int64_t frame) = 0;
};

// Opens the items of the device's media library, on the play thread. Null for any other address, and for an
// item that may not be played.
using PcmSourceFactory = std::function<std::unique_ptr<PcmSource>(const std::string &address)>;
inline GuardedSetting<PcmSourceFactory> MediaLibrarySources;

} // namespace engine
