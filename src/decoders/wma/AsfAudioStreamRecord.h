#pragma once

#include <cstdint>
#include <vector>

enum class WmaFormatTag : std::uint16_t { Version1 = 0x160, Version2 = 0x161, Pro = 0x162 };

// What the header of an ASF file says of its audio stream.
struct AsfAudioStreamRecord {
    std::uint32_t packetSize = 0; // of the file's data packets
    int streamNumber = 0;
    WmaFormatTag formatTag{};
    int channels = 0;
    int sampleRate = 0;
    std::int64_t bitRate = 0; // bits per second
    int blockAlign = 0;       // bytes in a payload
    std::vector<std::uint8_t> codecData = {};
    bool isVariableBitRate = false;
};
