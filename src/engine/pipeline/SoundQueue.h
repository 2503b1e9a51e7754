#pragma once

#include "engine/AudioOutput.h"
#include "engine/core/MediaTime.h"
#include "engine/pipeline/CRaMediaBuffer.h"

#include <array>
#include <optional>

// The decoded sound around the place that is played next: what has been played, as far as it may be needed
// once more, and what comes. After a jump the rest of the old sound comes first, to fade out.
class SoundQueue {
public:
    [[nodiscard]] AudioFormat format() const { return format_; }
    void setFormat(AudioFormat newFormat) { format_ = newFormat; }

    void add(Ref<CRaMediaBuffer> buffer);
    // What is added from now on is other sound. Of the old one at least so many frames are still played, as
    // far as they are there.
    void beginOther(std::size_t restOfOld);
    [[nodiscard]] bool playsRestOfOld() const { return newSound_.has_value(); }
    void endRestOfOld();

    // Interleaved, always two channels; answers how many samples there were.
    [[nodiscard]] std::size_t take(std::span<std::int16_t> stereo);
    // So that they are taken once more. They must still be there.
    void goBack(std::size_t frames);
    // What was taken so many frames ago and what follows that, as far as it is there; the place stays.
    void copy(std::size_t framesAgo, std::span<std::int16_t> stereo) const;
    // The oldest buffer that has been played, unless it holds some of the last so many frames.
    [[nodiscard]] Ref<CRaMediaBuffer> release(std::size_t lastFrames);

    // The song's time at the present place; the rest of an old sound has none.
    [[nodiscard]] engine::MediaTime position() const { return position_; }
    void setPosition(engine::MediaTime newPosition) { position_ = newPosition; }

    [[nodiscard]] std::size_t buffersPlayed() const { return current_; } // ever
    [[nodiscard]] std::size_t buffersLeft() const { return end_ - current_; }
    [[nodiscard]] bool hasNewest() const { return newSound_.value_or(current_) != end_; }
    [[nodiscard]] std::size_t framesBehind() const { return behind_; } // of the newest sound
    [[nodiscard]] bool holds(std::size_t frames) const;                // of the kind that plays now

private:
    struct Place {
        std::size_t buffer;
        std::size_t byte;
    };
    [[nodiscard]] Place placeBefore(std::size_t frames) const; // the present one
    [[nodiscard]] std::size_t bytesSince(std::size_t buffer) const;
    [[nodiscard]] std::size_t frameSize() const {
        return sizeof(std::int16_t) * static_cast<std::size_t>(format_.channels);
    }
    [[nodiscard]] CRaMediaBuffer &bufferAt(std::size_t index) const {
        return *buffers_[index % buffers_.size()];
    }

    AudioFormat format_;
    // A ring buffer with ever-growing indices. The pool that the buffers are from can't fill it.
    std::array<Ref<CRaMediaBuffer>, 128> buffers_;
    std::size_t first_ = 0;
    std::size_t current_ = 0;
    std::size_t end_ = 0;
    std::optional<std::size_t> newSound_; // where it begins, while the rest of the old one is played
    std::size_t behind_ = 0;              // frames of the newest sound that were taken and are still there
    engine::MediaTime position_{0};
};
