/*
 * Builds WAV files byte by byte, writes them to temporary files and compares what SongReader
 * decodes with the expected 16-bit samples. Small helpers make raw numbers, chunks, format
 * descriptions and the RIFF frame around them, and are joined with operator+. One table goes
 * through the sample codings, the other through the order, sizes and faults of the chunks.
 */
#include "SongReader.h"
#include "support/TemporaryFile.h"

#include <cmath>
#include <cstring>
#include <gmock/gmock.h>

using namespace engine;
using testing::ElementsAreArray;

namespace {

using Bytes = std::vector<std::uint8_t>;

// Copies the values as they lie in memory, so the type of an argument decides its width: a plain
// int gives 4 bytes, a double 8, and 16-bit fields need a cast. WAV wants the lowest byte first,
// so this counts on a little-endian machine.
template <class... Numbers>
Bytes numbers(Numbers... values) {
    Bytes bytes;
    const auto append = [&](const auto &value) {
        const auto old = bytes.size();
        bytes.resize(old + sizeof value);
        std::memcpy(bytes.data() + old, &value, sizeof value);
    };
    (append(values), ...);
    return bytes;
}

Bytes operator+(Bytes first, const Bytes &second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

Bytes text(const char *letters) {
    return {letters, letters + std::strlen(letters)};
}

Bytes chunk(const char *name, Bytes content) {
    // Taken before the padding, since RIFF pads odd chunks to an even length without counting the
    // extra byte: {1, 2, 3} is written as size 3 and 4 bytes.
    const auto size = static_cast<std::uint32_t>(content.size());
    if (content.size() % 2 != 0)
        content.push_back(0);
    return text(name) + numbers(size) + content;
}

Bytes format(int tag, int channels, int bits, int sampleRate = 44100) {
    // For 2 channels of 24 bits this is 6, which makes 264600 bytes per second at 44100 Hz.
    const int frameBytes = channels * bits / 8;
    return numbers(static_cast<std::int16_t>(tag), static_cast<std::int16_t>(channels), sampleRate,
                   sampleRate * frameBytes, static_cast<std::int16_t>(frameBytes),
                   static_cast<std::int16_t>(bits));
}

Bytes wave(const Bytes &chunks) {
    return chunk("RIFF", text("WAVE") + chunks + Bytes(8)); // room for whoever looks for a signature
}

using Samples = std::vector<std::int16_t>;

} // namespace

TEST(Wav, everyWidthBecomesSixteenBitsAndAtMostStereo) {
    constexpr std::int16_t Most = INT16_MAX;
    constexpr std::int16_t Least = INT16_MIN;
    // The 22 counts the bytes after itself: 2 for the valid bits, 4 for the speaker mask and 16
    // for the identifier of the coding. That identifier begins with the real format tag, here 1
    // for PCM.
    const auto extensible = format(0xfffe, 2, 24) + numbers(std::int16_t{22}, std::int16_t{24}, 3) +
                            numbers(std::int16_t{1}) + Bytes(14);
    // 8-bit samples are unsigned around 128, so 0 becomes -32768 and 255 becomes 127 * 256 =
    // 0x7f00. Wider integers keep their upper 16 bits: the bytes ff 34 12 give 0x1234. Floats are
    // scaled by 32768 and clipped, so 0.5 gives 16384 and 1.0 gives 32767, while NAN turns into
    // silence. Of six channels the first two are kept: 129 and 130 become 0x100 and 0x200.
    const struct {
        const char *name;
        Bytes format, data;
        Samples heard;
    } cases[] = {
        {"8 bits", format(1, 1, 8), {0, 128, 255}, {Least, 0, 0x7f00}},
        {"16 bits", format(1, 2, 16), numbers(std::int16_t{1}, std::int16_t{-2}), {1, -2}},
        {"24 bits", format(1, 1, 24), {0xff, 0x34, 0x12, 0, 0, 0x80}, {0x1234, Least}},
        {"32 bits", format(1, 1, 32), numbers(0x12345678, -1), {0x1234, -1}},
        {"float",
         format(3, 1, 32),
         numbers(0.5f, 1.0f, -1.0f, 7.0f, -7.0f, NAN),
         {16384, Most, Least, Most, Least, 0}},
        {"double", format(3, 1, 64), numbers(-0.5, 2.0), {-16384, Most}},
        {"six channels",
         format(1, 6, 8),
         {129, 130, 131, 132, 133, 134, 127, 126, 0, 0, 0, 0},
         {0x100, 0x200, -0x100, -0x200}},
        {"extensible", extensible, {0, 1, 2, 0, 3, 4}, {0x201, 0x403}},
    };
    for (const auto &[name, formatBytes, data, heard] : cases) {
        SCOPED_TRACE(name);
        const TemporaryFile file("song.wav", wave(chunk("fmt ", formatBytes) + chunk("data", data)));
        SongReader song;
        ASSERT_EQ(song.open(file.path()), RaKErrNone);
        EXPECT_THAT(song.decodeFrom(MediaTime::zero()).samples, ElementsAreArray(heard));
    }
}

TEST(Wav, findsItsWayThroughTheChunks) {
    const auto samples = numbers(std::int16_t{5}, std::int16_t{6}, std::int16_t{7});
    const auto data = chunk("data", samples);
    const auto endless = text("data") + numbers(UINT32_MAX) + samples; // as streams begin
    // The size says 0 although 6 bytes follow, and they are still expected to be heard. This file
    // and the endless one do without wave(), whose 8 extra zero bytes would be heard as four more
    // samples.
    const auto unfinished = text("data") + numbers(0) + samples;
    // An ID3v2 header of 10 bytes whose last byte gives a size of 20, so the RIFF chunk begins at
    // byte 30.
    const auto tag = text("ID3\3") + Bytes{0, 0, 0, 0, 0, 20} + Bytes(20);
    const auto mono = chunk("fmt ", format(1, 1, 16));
    const struct {
        const char *name;
        Bytes file;
        RaResult result;
    } cases[] = {
        {"others between, one of odd length", wave(chunk("LIST", {1, 2, 3}) + mono + data), RaKErrNone},
        {"the format last", wave(data + mono), RaKErrNone},
        {"longer than the file", chunk("RIFF", text("WAVE") + mono + endless), RaKErrNone},
        {"a recording that was cut off", chunk("RIFF", text("WAVE") + mono + unfinished), RaKErrNone},
        {"behind a tag", tag + wave(mono + data), RaKErrNone},
        {"no sound", wave(mono), RaKErrNotSupported},
        {"no channels", wave(chunk("fmt ", format(1, 0, 16)) + data), RaKErrNotSupported},
        {"no rate", wave(chunk("fmt ", format(1, 1, 16, 0)) + data), RaKErrNotSupported},
        {"a rate beyond reason", wave(chunk("fmt ", format(1, 1, 16, 1'000'000'000)) + data),
         RaKErrNotSupported},
        {"another coding", wave(chunk("fmt ", format(2, 1, 4)) + data), RaKErrNotSupported},
    };
    for (const auto &[name, bytes, result] : cases) {
        SCOPED_TRACE(name);
        const TemporaryFile file("song.wav", bytes);
        SongReader song;
        EXPECT_EQ(song.open(file.path()), result);
        // A refused file has nothing to decode.
        if (result != RaKErrNone)
            continue;
        EXPECT_THAT(song.decodeFrom(MediaTime::zero()).samples, ElementsAreArray({5, 6, 7}));
    }
}
