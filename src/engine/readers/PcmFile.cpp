/*
 * Finds the uncompressed sound in AIFF, AIFF-C and CAF files and delivers it as 16-bit samples.
 * openPcmFile looks at the first 12 bytes, has the chunks walked to fill a Layout, and makes a
 * PcmFile only if that is playable. From then on the layout is fixed, and reading just moves a
 * frame position through the sound's bytes.
 */
#include "engine/readers/PcmFile.h"

#include "engine/parsers/Bytes.h"
#include "engine/plugins/PcmWidth.h"

#include <array>
#include <bit>
#include <cmath>

namespace engine {
namespace {

// Where the samples lie and how they are written.
struct Layout {
    double sampleRate = 0;
    std::int64_t channels = 0;
    std::int64_t width = 0; // bytes of a sample; 0 when the sound is compressed
    bool isFloat = false;
    bool isLowestFirst = false;
    std::int64_t begin = 0;
    std::int64_t end = 0;
    // Stays unlimited for CAF, where the length of the data alone decides.
    std::int64_t mostFrames = INT64_MAX;

    // Everything that divides by a frame's size relies on this, as it rules out zero channels and
    // zero width. It also refuses a file that lacks the format or the sound chunk, whose fields
    // keep their defaults.
    [[nodiscard]] bool isPlayable() const {
        constexpr int MostRate = 768'000, MostChannels = 64;
        return sampleRate >= 1 && sampleRate <= MostRate && channels >= 1 && channels <= MostChannels &&
               (isFloat ? width == 4 || width == 8 : width >= 1 && width <= 4) && begin < end;
    }
};

// The beginning of a chunk's content, filled up with zeros.
using ChunkStart = std::array<std::uint8_t, 32>;

// Tells each chunk's header, the start of its content, and where that begins and ends. The size follows the
// four letters of the name.
template <std::size_t SizeBytes>
void walkChunks(IRaDataReader &file, std::int64_t position, int alignment, const auto &visit) {
    std::array<std::uint8_t, 4 + SizeBytes> header;
    while (file.Read(header, position) == std::ssize(header)) {
        position += std::ssize(header);
        // Recordings that were cut off announce more than there is.
        const std::uint64_t stated = SizeBytes == 4 ? bigEndian32(&header[4]) : bigEndian64(&header[4]);
        // The comparison is unsigned, so a CAF size of -1, which means up to the end of the file,
        // becomes huge and is cut to what remains.
        const auto size = static_cast<std::int64_t>(std::min<std::uint64_t>(stated, file.Size() - position));
        ChunkStart start{};
        (void)file.Read(std::span(start).first(std::min<std::size_t>(size, start.size())), position);
        visit(header, start, position, position + size);
        // AIFF pads chunks to even lengths: after 5 bytes the next header is 6 further on. With an
        // alignment of 1 nothing is added.
        position += size + size % alignment;
    }
}

void readAiffFormat(const ChunkStart &common, bool namesItsCoding, Layout &layout) {
    // The rate has 80 bits: sign and exponent, then a mantissa that shows its leading 1.
    layout.sampleRate =
        std::ldexp(static_cast<double>(bigEndian64(&common[10])), bigEndian16(&common[8]) - 16383 - 63);
    layout.channels = bigEndian16(&common[0]);
    layout.mostFrames = bigEndian32(&common[2]);
    // Plain AIFF has no coding at byte 18, so there every comparison is false and the samples
    // count as integers.
    const auto is = [&](std::string_view coding) {
        return namesItsCoding && beginsWith(std::span(common).subspan(18), coding);
    };
    const int floatWidth = is("fl32") || is("FL32") ? 4 : is("fl64") || is("FL64") ? 8 : 0;
    layout.isFloat = floatWidth > 0;
    layout.isLowestFirst = is("sowt");
    const bool isInteger = !namesItsCoding || is("NONE") || is("twos") || is("sowt");
    // Rounds bits up to bytes, so 12 bits take 2. An unknown coding ends with width 0 and is
    // refused later.
    layout.width = isInteger ? (bigEndian16(&common[6]) + 7) / 8 : floatWidth;
}

Layout aiffLayout(IRaDataReader &file, bool namesItsCoding) {
    Layout layout;
    // The first chunk follows "FORM", the size and the form type, 4 bytes each.
    walkChunks<4>(file, 12, 2, [&](const auto &name, const ChunkStart &start, auto begin, auto end) {
        if (beginsWith(name, "COMM")) {
            readAiffFormat(start, namesItsCoding, layout);
        } else if (beginsWith(name, "SSND")) {
            layout.begin = begin + 8 + bigEndian32(&start[0]); // an offset and a block size come first
            layout.end = end;
        }
    });
    return layout;
}

Layout cafLayout(IRaDataReader &file) {
    Layout layout;
    walkChunks<8>(file, 8, 1, [&](const auto &name, const ChunkStart &start, auto begin, auto end) {
        if (beginsWith(name, "desc") && beginsWith(std::span(start).subspan(8), "lpcm")) {
            layout.sampleRate = std::bit_cast<double>(bigEndian64(&start[0]));
            layout.isFloat = start[15] & 1;
            layout.isLowestFirst = start[15] & 2;
            layout.channels = bigEndian32(&start[24]);
            const std::int64_t width = (std::int64_t{bigEndian32(&start[28])} + 7) / 8;
            // A packet must split evenly among the channels: 4 bytes for stereo give 2 each, but 5
            // also give 2, and 2 * 2 isn't 5, so the width becomes 0. The maximum avoids dividing
            // by zero channels.
            layout.width = bigEndian32(&start[16]) / std::max<std::int64_t>(layout.channels, 1);
            if (layout.width < width || layout.width * layout.channels != bigEndian32(&start[16]))
                layout.width = 0;
        } else if (beginsWith(name, "data")) {
            layout.begin = begin + 4; // an edit count comes first
            layout.end = end;
        }
    });
    return layout;
}

class PcmFile final : public PcmSource {
public:
    PcmFile(Ref<IRaDataReader> file, const Layout &layout) : file_(std::move(file)), layout_(layout) {}

    Format format() const override {
        // The shorter of the two lengths counts: 1000 bytes of 4-byte frames hold 250, even if the
        // file announces 300.
        return {static_cast<int>(layout_.sampleRate), static_cast<int>(layout_.channels),
                std::min((layout_.end - layout_.begin) / frameBytes(), layout_.mostFrames)};
    }

    std::int64_t read(std::span<std::int16_t> samples) override {
        // Room for 1024 stereo samples is 512 frames, but with 100 left it reads 100. A position
        // past the end makes this negative and counts as the end.
        const auto count = std::min(std::ssize(samples) / layout_.channels, format().frames - next_);
        if (count <= 0)
            return 0;
        bytes_.resize(static_cast<std::size_t>(count * frameBytes()));
        if (file_->Read(bytes_, layout_.begin + next_ * frameBytes()) != std::ssize(bytes_))
            return static_cast<std::int64_t>(RaKErrAccessFailed);
        // As a WAVE file has them: the lowest byte first, and single ones without a sign.
        for (auto sample = bytes_.begin(); sample != bytes_.end(); sample += layout_.width)
            if (layout_.width == 1)
                *sample ^= 0x80;
            else if (!layout_.isLowestFirst)
                std::reverse(sample, sample + layout_.width);
        (layout_.isFloat ? floatsToSixteenBits : toSixteenBits)(bytes_, layout_.width, converted_);
        std::ranges::copy(converted_, samples.begin());
        next_ += count;
        return count;
    }

    // Takes any position without a check; read finds out whether it lies past the end.
    bool seek(std::int64_t frame) override {
        next_ = frame;
        return true;
    }

private:
    std::int64_t frameBytes() const { return layout_.channels * layout_.width; }

    const Ref<IRaDataReader> file_;
    const Layout layout_;
    std::int64_t next_ = 0;
    std::vector<std::uint8_t> bytes_;
    std::vector<std::int16_t> converted_;
};

} // namespace

std::unique_ptr<PcmSource> openPcmFile(Ref<IRaDataReader> file) {
    std::array<std::uint8_t, 12> header{};
    (void)file->Read(header, 0);
    const auto form = std::span(header).subspan(8);
    // Not playable as it stands, so an unknown header leads to null.
    Layout layout;
    if (beginsWith(header, "caff"))
        layout = cafLayout(*file);
    else if (beginsWith(header, "FORM") && (beginsWith(form, "AIFF") || beginsWith(form, "AIFC")))
        layout = aiffLayout(*file, beginsWith(form, "AIFC"));
    return layout.isPlayable() ? std::make_unique<PcmFile>(std::move(file), layout) : nullptr;
}

} // namespace engine
