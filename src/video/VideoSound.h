#pragma once

#include "decoders/AudioCodecApi.h"
#include "engine/AudioOutput.h"
#include "engine/parsers/Mp4Boxes.h"
#include "engine/plugins/Resampler.h"
#include "platform/core/Timer.h"

#include <mutex>
#include <vector>

// The sound of a video, and the clock that its pictures follow: the time is that of what is heard. Where
// the track has no sound, silence is played, so that the clock goes on. Main thread.
class VideoSound {
public:
    // From an AudioSpecificConfig, or from none for a silent film. Null when it can't be played.
    [[nodiscard]] static std::unique_ptr<VideoSound> create(engine::Bytes config,
                                                            const AudioOutputFactory &createOutput);
    ~VideoSound();

    void beginAt(double time); // it stops, and what waits is dropped
    void setRunning(bool running);
    [[nodiscard]] double time();

    // What lies before filledUntil() is left out.
    void add(engine::Bytes sample, double time);
    void addSilenceUntil(double time);
    [[nodiscard]] double filledUntil() const { return timeOf(added_); }

private:
    VideoSound() = default;
    bool newDecoder();
    void append(std::span<const std::int16_t> samples, double time);
    std::size_t render(std::span<std::int16_t> block);
    double timeOf(std::int64_t frames) const { return begin_ + static_cast<double>(frames) / rate_; }

    std::vector<std::uint8_t> config_;
    AudioCodecApi api_{};
    CodecHandle decoder_ = nullptr;
    Resampler resampler_{Resampler::Method::Linear};
    int decodedRate_ = 0;
    int rate_ = 44100;
    std::unique_ptr<AudioOutput> output_;
    bool running_ = false;
    double begin_ = 0;
    double time_ = 0;
    std::int64_t added_ = 0; // frames since the beginning

    std::mutex lock_; // guards what follows, which the output's thread uses
    std::vector<std::int16_t> waiting_;
    std::int64_t handedOver_ = 0;
    Milliseconds handedOverAt_{};
};
