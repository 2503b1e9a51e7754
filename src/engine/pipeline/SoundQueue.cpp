/*
 * Keeps decoded buffers in a ring and hands out their sound as stereo, with a way back over what
 * was taken. Buffers from first_ up to current_ have been played, those up to end_ are to come,
 * and indices are wrapped only on access. How far a buffer was played is its own position, which
 * take moves on and goBack moves back. After beginOther, take stops at newSound_ until
 * endRestOfOld is called.
 */
#include "engine/pipeline/SoundQueue.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr std::size_t Channels = 2;

void copyStereo(std::span<const std::uint8_t> sound, int channels, std::int16_t *stereo) {
    if (channels == Channels) {
        std::memcpy(stereo, sound.data(), sound.size());
        return;
    }
    for (std::size_t at = 0; at < sound.size(); at += sizeof(std::int16_t), stereo += Channels) {
        std::memcpy(stereo, sound.data() + at, sizeof(std::int16_t));
        stereo[1] = stereo[0];
    }
}

} // namespace

void SoundQueue::add(Ref<CRaMediaBuffer> buffer) {
    buffers_[end_++ % buffers_.size()] = std::move(buffer);
}

void SoundQueue::beginOther(std::size_t restOfOld) {
    if (restOfOld == 0) {
        newSound_.reset();
    } else if (!newSound_) {
        // Whole buffers are kept: with 1000 frames left in each and 1500 asked for, two stay. If
        // an old rest is still playing, its border stays and only the sound behind it is dropped.
        newSound_ = current_;
        while (newSound_ != end_ && !holds(restOfOld))
            ++*newSound_;
    }
    while (end_ != newSound_.value_or(current_))
        buffers_[--end_ % buffers_.size()].reset();
    // Going back must not lead from the new sound into the old.
    behind_ = 0;
}

void SoundQueue::endRestOfOld() {
    current_ = newSound_.value_or(current_);
    newSound_.reset();
}

std::size_t SoundQueue::take(std::span<std::int16_t> stereo) {
    const std::size_t end = newSound_.value_or(end_);
    std::size_t filled = 0;
    while (filled < stereo.size() && current_ != end) {
        CRaMediaBuffer &buffer = bufferAt(current_);
        const std::span<std::uint8_t> sound = buffer.Remaining();
        const std::size_t frames = std::min(sound.size() / frameSize(), (stereo.size() - filled) / Channels);
        copyStereo(sound.first(frames * frameSize()), format_.channels, stereo.data() + filled);
        buffer.Advance(frames * frameSize());
        filled += frames * Channels;
        // The rest of an old sound moves neither the song's time nor the count of frames to go
        // back over.
        if (!newSound_) {
            behind_ += frames;
            const auto played = static_cast<std::int64_t>(buffer.Position() / frameSize());
            const std::int64_t start = engine::timeToSamples(buffer.StartTime(), format_.sampleRate);
            position_ = engine::samplesToTime(start + played, format_.sampleRate);
        }
        if (buffer.Remaining().size() < frameSize())
            ++current_;
    }
    return filled;
}

// Walks back over the played part of each buffer. With 4-byte frames and the present buffer at
// byte 100, 50 frames ago is 100 bytes before the position of the buffer before it.
SoundQueue::Place SoundQueue::placeBefore(std::size_t frames) const {
    Place place{current_, current_ == end_ ? 0 : bufferAt(current_).Position()};
    std::size_t bytes = frames * frameSize();
    while (bytes > place.byte) {
        bytes -= place.byte;
        --place.buffer;
        place.byte = bufferAt(place.buffer).Position();
    }
    place.byte -= bytes;
    return place;
}

void SoundQueue::goBack(std::size_t frames) {
    const Place place = placeBefore(frames);
    // Buffers that are passed on the way back start at 0 again, so that take reads them whole. At
    // end_ there is no buffer to touch.
    for (; current_ != place.buffer; --current_)
        if (current_ != end_)
            bufferAt(current_).SetPosition(0);
    if (current_ != end_)
        bufferAt(current_).SetPosition(place.byte);
    behind_ -= frames;
    position_ -= engine::samplesToTime(static_cast<std::int64_t>(frames), format_.sampleRate);
}

void SoundQueue::copy(std::size_t framesAgo, std::span<std::int16_t> stereo) const {
    Place place = placeBefore(framesAgo);
    for (; !stereo.empty() && place.buffer != end_; ++place.buffer, place.byte = 0) {
        // Data rather than Remaining, because the part already played is wanted too.
        const std::span<std::uint8_t> sound = bufferAt(place.buffer).Data().subspan(place.byte);
        const std::size_t frames = std::min(sound.size() / frameSize(), stereo.size() / Channels);
        copyStereo(sound.first(frames * frameSize()), format_.channels, stereo.data());
        stereo = stereo.subspan(frames * Channels);
    }
}

Ref<CRaMediaBuffer> SoundQueue::release(std::size_t lastFrames) {
    if (first_ == current_)
        return nullptr;
    const std::size_t bytes = bytesSince(first_ + 1);
    // Counts only what was played after the oldest buffer. With 1000 frames wanted and 500 behind
    // it, it stays; after a jump behind_ is 0, so it goes at once.
    if (bytes < std::min(lastFrames, behind_) * frameSize())
        return nullptr;
    behind_ = std::min(behind_, bytes / frameSize());
    return std::move(buffers_[first_++ % buffers_.size()]);
}

std::size_t SoundQueue::bytesSince(std::size_t buffer) const {
    std::size_t bytes = current_ == end_ ? 0 : bufferAt(current_).Position();
    for (; buffer != current_; ++buffer)
        bytes += bufferAt(buffer).Position();
    return bytes;
}

bool SoundQueue::holds(std::size_t frames) const {
    const std::size_t end = newSound_.value_or(end_);
    for (std::size_t i = current_; i != end && frames > 0; ++i)
        frames -= std::min(frames, bufferAt(i).Remaining().size() / frameSize());
    return frames == 0;
}
