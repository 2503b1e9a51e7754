#pragma once

#include <cstdint>

namespace engine {
// Four characters as a number, the first one in the lowest byte.
constexpr std::uint32_t fourCharacters(const char (&text)[5]) {
    std::uint32_t id = 0;
    for (int i = 3; i >= 0; --i)
        id = id << 8 | static_cast<std::uint8_t>(text[i]);
    return id;
}
} // namespace engine

// The coding of a stream. It chooses the decoder and the size of the stream's buffers.
enum class RaFormatId : std::uint32_t {
    None = 0,
    Aac = engine::fourCharacters(" AAC"),
    Mp3 = engine::fourCharacters(" MP3"),
    Wma = engine::fourCharacters(" WMA"),
    WmaFloat = engine::fourCharacters("!WMA"),
    WmaPro = engine::fourCharacters("\"WMA"),
    Ape = engine::fourCharacters(" APE"),
    Flac = engine::fourCharacters("FLAC"),
    MediaLibrary = engine::fourCharacters("#WMA"),
    Wav = engine::fourCharacters(" WAV"),
    Alac = engine::fourCharacters("ALAC"),
    Dts = engine::fourCharacters(" DTS"),
    Pcm16 = engine::fourCharacters(" P16"), // what every decoder puts out
};
