/*
 * Reads the notes that an encoder left in the first MPEG frame and turns frame numbers into byte
 * offsets with them. The Xing or Info layout is tried first, and VBRI when that gives no frame
 * count. offsetOf refines an even spread by the table of hundredths if there is one.
 */
#include "engine/parsers/CRaMP3Header.h"

#include "engine/parsers/Bytes.h"

#include <cmath>

using namespace engine;

namespace {

// A fixed order of fields; the flags say which are there.
CRaMP3Header parseXing(std::span<const std::uint8_t> notes) {
    enum Flags : std::uint32_t { HasFrameCount = 1, HasByteCount = 2, HasTable = 4 };
    CRaMP3Header header;
    header.isConstantRate = beginsWith(notes, "Info");
    // 16 bytes cover the mark, the flags and both counts; the table is checked on its own.
    if (notes.size() < 16 || !(header.isConstantRate || beginsWith(notes, "Xing")))
        return header;
    const auto flags = bigEndian32(&notes[4]);
    std::size_t at = 8;
    if (flags & HasFrameCount) {
        header.frameCount = bigEndian32(&notes[at]);
        at += 4;
    }
    if (flags & HasByteCount) {
        header.byteCount = bigEndian32(&notes[at]);
        at += 4;
    }
    // Absent fields take no room: the table begins at 16 behind both counts, at 12 behind one.
    if (flags & HasTable) {
        header.tableOfContents.emplace();
        // A table that is cut off discards the counts too, and parse goes on to VBRI.
        if (notes.size() < at + header.tableOfContents->size())
            return {};
        std::copy_n(notes.begin() + static_cast<std::ptrdiff_t>(at), header.tableOfContents->size(),
                    header.tableOfContents->begin());
    }
    return header;
}

CRaMP3Header parseVbri(std::span<const std::uint8_t> notes) {
    CRaMP3Header header;
    if (notes.size() >= 18 && beginsWith(notes, "VBRI")) {
        header.byteCount = bigEndian32(&notes[10]);
        header.frameCount = bigEndian32(&notes[14]);
    }
    return header;
}

} // namespace

CRaMP3Header CRaMP3Header::parse(std::span<const std::uint8_t> frame, const MpegHeader &header) {
    constexpr std::size_t HeaderBytes = 4; // a CRC doesn't move the VBR header
    constexpr std::size_t VbriOffset = HeaderBytes + 32;
    const auto xingOffset = HeaderBytes + static_cast<std::size_t>(header.sideInformationBytes());
    // An offset beyond the frame gives an empty span, which both readers turn down.
    const auto from = [&](std::size_t offset) { return frame.subspan(std::min(offset, frame.size())); };
    const auto xing = parseXing(from(xingOffset));
    return xing.frameCount > 0 ? xing : parseVbri(from(VbriOffset));
}

std::optional<std::int64_t> CRaMP3Header::offsetOf(std::int64_t frame) const {
    if (frameCount == 0 || byteCount == 0)
        return {};
    if (!tableOfContents || frame < 0 || frame >= frameCount)
        return byteCount * frame / frameCount;
    // Frame 255 of 1000 is at 25.5 hundredths. Between entries of 60 and 64 that makes 62, and of
    // 2,560,000 bytes 62/256 are 620,000.
    const auto hundredths = 100.0 * static_cast<double>(frame) / static_cast<double>(frameCount);
    const auto entry = static_cast<std::size_t>(hundredths);
    const double low = (*tableOfContents)[entry];
    const double high = entry + 1 < tableOfContents->size() ? (*tableOfContents)[entry + 1] : 256;
    const double share = low + (high - low) * (hundredths - static_cast<double>(entry));
    return static_cast<std::int64_t>(static_cast<double>(byteCount) * share / 256);
}
