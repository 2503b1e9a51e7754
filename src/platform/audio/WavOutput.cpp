/*
 * Gathers rendered samples in a buffer and appends them to the file when the buffer is full or the
 * output stops. The header goes in first with a sound size of 0, and stop() rewrites it once the
 * thread has ended and the last samples are in the file.
 */
#include "platform/audio/WavOutput.h"

#include <algorithm>
#include <bit>
#include <filesystem>
#include <utility>

using namespace std::chrono_literals;

static_assert(std::endian::native == std::endian::little, "the samples are written as they lie in memory");

namespace {

constexpr std::uint32_t HeaderBytes = 44;
constexpr std::size_t BlockFrames = 1024;
constexpr std::size_t BufferSamples = 128 * 1024; // few large writes, from memory that stays in the cache

// The first file keeps its name; the second for out.wav is out-2.wav.
std::string numbered(const std::string &path, int number) {
    if (number == 1)
        return path;
    const std::filesystem::path name(path);
    const auto added = name.stem().string() + '-' + std::to_string(number) + name.extension().string();
    return name.parent_path() / added;
}

} // namespace

RaResult WavOutput::open(AudioFormat format, RenderCallback render) {
    stop();
    render_ = std::move(render);
    // Sound of the same format continues the open file, whose position writeHeader() left at the
    // end.
    if (format == format_ && file_.is_open())
        return RaKErrNone;
    format_ = format;
    bytes_ = 0;
    buffer_.resize(BufferSamples);
    file_ = std::ofstream(numbered(path_, ++files_), std::ios::binary);
    writeHeader();
    return file_.good() ? RaKErrNone : RaKErrAccessFailed;
}

RaResult WavOutput::start() {
    thread_.start([this]() -> std::chrono::nanoseconds {
        const std::size_t block = BlockFrames * static_cast<std::size_t>(format_.channels);
        // With two channels a block is 2048 samples, so 64 blocks fill the buffer and the next
        // call writes it out first.
        if (buffered_ + block > buffer_.size())
            writeBuffer();
        const std::size_t samples = render_(std::span(buffer_).subspan(buffered_, block));
        buffered_ += samples;
        // Pauses only when nothing was rendered, so that an idle source does not keep the thread
        // spinning.
        return samples == 0 ? 1ms : 0ms;
    });
    return RaKErrNone;
}

void WavOutput::stop() {
    thread_.stop();
    if (file_.is_open()) {
        writeBuffer();
        writeHeader();
    }
}

void WavOutput::writeBuffer() {
    const std::size_t bytes = std::exchange(buffered_, 0) * sizeof(std::int16_t);
    file_.write(reinterpret_cast<const char *>(buffer_.data()), static_cast<std::streamsize>(bytes));
    bytes_ += bytes;
}

void WavOutput::writeHeader() {
    const auto number = [this](std::uint64_t value, int bytes) {
        // Sizes beyond 32 bits stay at the greatest value instead of wrapping. The low bytes lie
        // first, so a field of two bytes gets the right ones.
        const auto fitting = static_cast<std::uint32_t>(std::min<std::uint64_t>(value, UINT32_MAX));
        file_.write(reinterpret_cast<const char *>(&fitting), bytes);
    };
    const auto frameBytes = static_cast<std::uint64_t>(format_.channels) * sizeof(std::int16_t);
    const auto rate = static_cast<std::uint64_t>(format_.sampleRate);
    file_.seekp(0);
    file_ << "RIFF";
    // Counts what follows the first 8 bytes: 36 of the header, and the sound.
    number(HeaderBytes - 8 + bytes_, 4);
    file_ << "WAVEfmt ";
    number(16, 4); // bytes of the format
    number(1, 2);  // plain samples
    number(static_cast<std::uint64_t>(format_.channels), 2);
    number(rate, 4);
    number(rate * frameBytes, 4);
    number(frameBytes, 2);
    number(16, 2); // bits per sample
    file_ << "data";
    number(bytes_, 4);
    file_.seekp(0, std::ios::end);
    file_.flush();
}
