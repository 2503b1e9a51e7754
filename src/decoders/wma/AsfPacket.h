#pragma once

#include "decoders/wma/AsfAudioStreamRecord.h"

#include <cstddef>
#include <span>

enum AsfPacketError : int { AsfNoPacket = -1, AsfPacketTooLong = -3, AsfPacketDamaged = -4 };

// What stands in a data packet before its payloads.
struct AsfPacketHeader {
    static constexpr std::size_t MostBytes = 32;

    std::size_t size = 0;    // of the header
    std::size_t length = 0;  // of the whole packet,
    std::size_t padding = 0; // which ends with so many bytes that mean nothing
    int duration = 0;        // milliseconds
    bool hasSeveralPayloads = false;
    std::uint8_t propertyFlags = 0; // how wide the fields before each payload are
};

// Both return 0 or an AsfPacketError.
int asfParsePacketHeader(std::span<const std::uint8_t> bytes, std::uint32_t packetSize,
                         AsfPacketHeader &header);
// The payloads of this stream, in their order. They point into the packet.
int asfParseDataPacket(std::span<const std::uint8_t> packet, const AsfAudioStreamRecord &stream,
                       std::vector<std::span<const std::uint8_t>> &payloads);
