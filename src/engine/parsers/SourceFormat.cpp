/*
 * Tells the format of a source by its content first and by its name only when that fails. sniff
 * skips the leading tags, compares the bytes behind them with the signatures, then tries them as
 * an MPEG and as an AAC frame header. FormatOf turns to the extension when sniff finds nothing,
 * and ends with MP3.
 */
#include "engine/parsers/SourceFormat.h"

#include "engine/core/AsciiText.h"
#include "engine/parsers/AdtsHeader.h"
#include "engine/parsers/Bytes.h"
#include "engine/parsers/MpegHeader.h"
#include "engine/parsers/Tags.h"

#include <algorithm>
#include <array>

namespace engine {
namespace {

using namespace std::string_view_literals;

// Other marks formats that are recognised, which keeps them from being tried as MP3. The last text
// needs its sv suffix: it contains zero bytes, and the first would end a plain literal.
constexpr struct {
    std::size_t offset;
    std::string_view text;
    SourceFormat format;
} Signatures[] = {
    {0, "caff", SourceFormat::Alac},
    {0, "#!AMR\n", SourceFormat::Amr},
    {0, "FORM", SourceFormat::Aiff},
    {0, "MAC ", SourceFormat::Ape},
    {0, "fLaC", SourceFormat::Flac},
    {4, "ftyp", SourceFormat::Mp4},
    {0, "MThd", SourceFormat::Midi},
    {0, "OggS", SourceFormat::Ogg},
    {0, "RIFF", SourceFormat::Wav},
    {0, "wvpk", SourceFormat::Other},
    {0, "TTA1", SourceFormat::Other},
    {0, "tBaK", SourceFormat::Other},
    {0, "MPCK", SourceFormat::Other},
    {0, "MP+", SourceFormat::Other},
    {0, "DSD ", SourceFormat::Other},
    {0, "FRM8", SourceFormat::Other},
    {0, "\x1a\x45\xdf\xa3", SourceFormat::Other},
    {0, "\x30\x26\xb2\x75\x8e\x66\xcf\x11\xa6\xd9\x00\xaa\x00\x62\xce\x6c"sv, SourceFormat::Wma},
};

// The other formats begin with a signature. A file that is only named like one of them is none.
constexpr struct {
    // A file named as FLAC but without its signature isn't looked up here, and so comes out as
    // MP3.
    std::string_view extension;
    SourceFormat format;
} ByNameAlone[] = {
    {"AAC", SourceFormat::Aac},
    {"AMR", SourceFormat::Amr},
    {"MID", SourceFormat::Midi},
    {"OGG", SourceFormat::Ogg},
};

SourceFormat sniff(IRaDataReader &reader) {
    std::array<std::uint8_t, 32> start;
    // A source with fewer than 32 bytes behind its tags is left to its name.
    if (reader.Read(start, endOfLeadingTags(reader)) != std::ssize(start))
        return SourceFormat::Unknown;
    for (const auto &signature : Signatures)
        if (beginsWith(std::span(start).subspan(signature.offset), signature.text))
            return signature.format;
    // Both kinds of header begin with the same sync bits; MPEG can go first because it refuses the
    // layer bits of AAC.
    return MpegHeader::decode(start)   ? SourceFormat::Mp3
           : AdtsHeader::decode(start) ? SourceFormat::Aac
                                       : SourceFormat::Unknown;
}

} // namespace

SourceFormat FormatOf(IRaDataReader &reader, const std::string &source) {
    const auto format = sniff(reader);
    if (format != SourceFormat::Unknown)
        return format;
    const bool hasQuery = reader.ReaderId() == RaReaderId::Http;
    // Over HTTP, "song.ogg?id=1.mid" must count as OGG. In other sources a question mark may
    // belong to the name.
    const auto name = std::string_view(source).substr(0, hasQuery ? source.find('?') : std::string::npos);
    const auto *const named =
        std::ranges::find_if(ByNameAlone, [extension = extensionOf(name)](const auto &row) {
            return equalsIgnoringCase(row.extension, extension);
        });
    return named == std::end(ByNameAlone) ? SourceFormat::Mp3 : named->format;
}

bool canBeStreamed(SourceFormat format) {
    return format == SourceFormat::Mp3 || format == SourceFormat::Mp4 || format == SourceFormat::Aac;
}

} // namespace engine
