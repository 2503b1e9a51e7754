#include "engine/parsers/AsfHeader.h"

#include "engine/parsers/Bytes.h"
#include "engine/parsers/Tags.h"

#include <array>

namespace engine {
namespace {

using namespace std::string_view_literals;
using Bytes = std::span<const std::uint8_t>;

// GUIDs as they stand in the file.
constexpr auto FileProperties = "\xa1\xdc\xab\x8c\x47\xa9\xcf\x11\x8e\xe4\x00\xc0\x0c\x20\x53\x65"sv;
constexpr auto StreamProperties = "\x91\x07\xdc\xb7\xb7\xa9\xcf\x11\x8e\xe6\x00\xc0\x0c\x20\x53\x65"sv;
constexpr auto HeaderExtension = "\xb5\x03\xbf\x5f\x2e\xa9\xcf\x11\x8e\xe3\x00\xc0\x0c\x20\x53\x65"sv;
constexpr auto Metadata = "\xea\xcb\xf8\xc5\xaf\x5b\x77\x48\x84\x67\xaa\x8c\x44\xfa\x4c\xca"sv;
constexpr auto Data = "\x36\x26\xb2\x75\x8e\x66\xcf\x11\xa6\xd9\x00\xaa\x00\x62\xce\x6c"sv;
constexpr auto AudioMedia = "\x40\x9e\x69\xf8\x4d\x5b\xcf\x11\xa8\xfd\x00\x80\x5f\x5c\x44\x2b"sv;

constexpr std::size_t ObjectHeaderBytes = 24; // its GUID and its size
constexpr std::uint64_t FirstObjectAt = 30;
constexpr std::uint64_t MostHeaderBytes = 64 * 1024 * 1024; // pictures may stand in it
constexpr std::uint32_t MostPacketBytes = 1 << 20;

// Those of this kind among objects that follow each other.
std::vector<Bytes> objectsOf(Bytes objects, std::string_view guid, std::size_t leastSize) {
    std::vector<Bytes> found;
    while (objects.size() >= ObjectHeaderBytes) {
        const auto size = littleEndian64(&objects[16]);
        if (size < ObjectHeaderBytes || size > objects.size())
            break;
        if (beginsWith(objects, guid) && size >= leastSize)
            found.push_back(objects.first(size));
        objects = objects.subspan(size);
    }
    return found;
}

// The stated one includes the time that a player is to buffer first.
MediaTime durationOf(Bytes fileProperties) {
    constexpr std::uint64_t TicksPerMillisecond = 10'000;
    const auto stated = littleEndian64(&fileProperties[64]) / TicksPerMillisecond;
    const auto milliseconds = stated - std::min(littleEndian64(&fileProperties[80]), stated);
    return std::chrono::milliseconds(milliseconds <= INT32_MAX ? milliseconds : 0);
}

RaResult readStream(Bytes objects, AsfAudioStreamRecord &stream) {
    constexpr std::size_t WaveFormatAt = 78, CodecDataAt = 96;
    constexpr int Encrypted = 0x8000;
    for (const Bytes object : objectsOf(objects, StreamProperties, CodecDataAt)) {
        if (!beginsWith(object.subspan(ObjectHeaderBytes), AudioMedia))
            continue;
        const int flags = littleEndian16(&object[72]);
        const auto *const format = &object[WaveFormatAt];
        const Bytes codecData = object.subspan(CodecDataAt);
        stream.streamNumber = flags & 0x7f;
        stream.formatTag = static_cast<WmaFormatTag>(littleEndian16(format));
        stream.channels = littleEndian16(format + 2);
        stream.sampleRate = static_cast<int>(std::min<std::uint32_t>(littleEndian32(format + 4), INT32_MAX));
        stream.bitRate = std::int64_t{8} * littleEndian32(format + 8);
        stream.blockAlign = littleEndian16(format + 12);
        stream.codecData.assign(codecData.begin(), codecData.end());
        stream.codecData.resize(std::min<std::size_t>(littleEndian16(format + 16), codecData.size()));
        const bool isWma =
            stream.formatTag >= WmaFormatTag::Version1 && stream.formatTag <= WmaFormatTag::Pro;
        return isWma && !(flags & Encrypted) ? RaKErrNone : RaKErrNotSupported;
    }
    return RaKErrNotSupported;
}

bool saysVariableBitRate(Bytes objects) {
    constexpr std::size_t FirstExtensionAt = 46;
    constexpr auto Name = "I\0s\0V\0B\0R\0\0\0"sv;
    for (const Bytes extension : objectsOf(objects, HeaderExtension, FirstExtensionAt)) {
        for (const Bytes metadata : objectsOf(extension.subspan(FirstExtensionAt), Metadata, 0)) {
            const auto name = std::search(metadata.begin(), metadata.end(), Name.begin(), Name.end());
            if (metadata.end() - name > std::ssize(Name))
                return name[std::ssize(Name)] & 1;
        }
    }
    return false;
}

} // namespace

RaResult AsfHeader::read(IRaDataReader &reader) {
    constexpr std::int64_t DataHeaderBytes = 50;
    const auto begin = endOfLeadingTags(reader);
    std::array<std::uint8_t, 32> start;
    if (reader.Read(start, begin) != std::ssize(start))
        return RaKErrNoData;
    const auto size = littleEndian64(&start[16]);
    if (size < FirstObjectAt || size > MostHeaderBytes)
        return RaKErrArgument;
    const auto dataObjectAt = begin + static_cast<std::int64_t>(size);
    dataBegin = dataObjectAt + DataHeaderBytes;
    if (dataBegin > reader.Size())
        return RaKErrNoData;
    std::vector<std::uint8_t> bytes(size + DataHeaderBytes);
    if (reader.Read(bytes, begin) != std::ssize(bytes))
        return RaKErrNoData;

    const Bytes objects = Bytes(bytes).first(size).subspan(FirstObjectAt);
    if (const auto result = readStream(objects, stream); result != RaKErrNone)
        return result;
    const auto files = objectsOf(objects, FileProperties, 96);
    const Bytes data = Bytes(bytes).subspan(size);
    if (files.empty() || !beginsWith(data, Data))
        return RaKErrArgument;
    duration = durationOf(files.front());
    stream.packetSize = littleEndian32(&files.front()[92]);
    stream.isVariableBitRate = saysVariableBitRate(objects);

    // Indexes may follow the packets. A recording tells no size, or one that it didn't reach.
    const auto dataSize = static_cast<std::int64_t>(littleEndian64(&data[16]));
    const bool isBelieved = dataSize > DataHeaderBytes && dataSize <= reader.Size() - dataObjectAt;
    dataEnd = isBelieved ? dataObjectAt + dataSize : reader.Size();
    return stream.packetSize > 0 && stream.packetSize <= MostPacketBytes ? RaKErrNone : RaKErrArgument;
}

} // namespace engine
