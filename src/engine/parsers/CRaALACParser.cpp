#include "engine/parsers/CRaALACParser.h"

#include "engine/parsers/Bytes.h"
#include "engine/parsers/DecoderConfigs.h"

#include <array>
#include <bit>
#include <utility>

using namespace engine;

RaResult CRaALACParser::Parse(RaMediaInfo &info) {
    constexpr std::int64_t FileHeaderBytes = 8;
    constexpr std::int64_t MostBytes = 64 * 1024 * 1024;
    const auto config = std::make_shared<RaCookieConfig>();
    std::vector<std::uint8_t> description;
    std::vector<std::uint8_t> table;
    std::array<std::uint8_t, 12> chunk;
    for (auto position = FileHeaderBytes; reader_.Read(chunk, position) == std::ssize(chunk);) {
        position += std::ssize(chunk);
        const auto left = static_cast<std::uint64_t>(reader_.Size() - position);
        const auto stated = bigEndian64(&chunk[4]); // all ones for sound up to the end of the file
        const auto size = static_cast<std::int64_t>(std::min(stated, left));
        const auto load = [&](std::vector<std::uint8_t> &content) {
            content.resize(static_cast<std::size_t>(std::min(size, MostBytes)));
            if (reader_.Read(content, position) != std::ssize(content))
                content.clear();
        };
        if (beginsWith(chunk, "desc")) {
            load(description);
        } else if (beginsWith(chunk, "kuki")) {
            load(config->cookie);
        } else if (beginsWith(chunk, "pakt")) {
            load(table);
        } else if (beginsWith(chunk, "data")) {
            constexpr std::int64_t EditCountBytes = 4;
            dataBegin_ = position + std::min(EditCountBytes, size);
            dataEnd_ = position + size;
        }
        position += size;
    }
    constexpr std::size_t TableHeaderBytes = 24; // packet count, samples, samples to drop at either end
    if (!parseDescription(description) || config->cookie.empty() || table.size() < TableHeaderBytes)
        return RaKErrNotSupported;
    parsePackets(std::span(table).subspan(TableHeaderBytes));
    if (settle(bigEndian64(&table[8])) != RaKErrNone)
        return RaKErrNotSupported;
    info.streams.push_back({.iSampleRate = static_cast<int>(sampleRate_),
                            .iChannels = channels_,
                            .iFourCC = RaFormatId::Alac,
                            .iDecoderConfig = config});
    return RaKErrNone;
}

bool CRaALACParser::parseDescription(std::span<const std::uint8_t> description) {
    // The format flags name the width of the samples, which the cookie tells the decoder too.
    constexpr std::uint32_t From16Bits = 1;
    constexpr std::uint32_t From32Bits = 4;
    constexpr double MostRate = 1'000'000;
    if (description.size() < 32 || !beginsWith(description.subspan(8), "alac") ||
        bigEndian32(&description[12]) < From16Bits || bigEndian32(&description[12]) > From32Bits)
        return false;
    const auto rate = std::bit_cast<double>(bigEndian64(description.data()));
    sampleRate_ = rate >= 1 && rate <= MostRate ? static_cast<int>(rate) : 0;
    samplesPerFrame_ = bigEndian32(&description[20]);
    channels_ = static_cast<int>(std::min<std::uint32_t>(bigEndian32(&description[24]), 64));
    return channels_ > 0;
}

// Seven bits a byte, the highest first; the top bit says that another byte follows.
void CRaALACParser::parsePackets(std::span<const std::uint8_t> sizes) {
    auto position = dataBegin_;
    std::uint32_t size = 0;
    for (const auto byte : sizes) {
        size = size << 7 | (byte & 0x7f);
        if (byte & 0x80)
            continue;
        if (position + size > dataEnd_)
            return;
        frames_.push_back({position, size});
        position += std::exchange(size, 0);
    }
}
