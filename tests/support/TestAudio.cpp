/*
 * Reads and writes small PCM WAV files for the tests. Reading loads the whole file and walks its
 * chunks, taking the format from one and the samples from another; writing puts out a fixed header
 * and 16-bit samples. A file that can't be opened or yields no samples ends in an exception, so a
 * test never goes on with silence by mistake.
 */
#include "TestAudio.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace {

// Goes from the last byte down: 34 12 gives 0x1234. At most 4 bytes fit.
std::uint32_t littleEndian(const std::uint8_t *bytes, int count) {
    std::uint32_t value = 0;
    for (int i = count; i-- > 0;)
        value = value << 8 | bytes[i];
    return value;
}

} // namespace

std::string testAudioPath(const std::string &name) {
    return std::string(TEST_AUDIO) + "/" + name;
}

std::vector<std::uint8_t> readFile(const std::string &path) {
    std::ifstream file(path, std::ios::binary);
    if (!file)
        throw std::runtime_error("no such file: " + path);
    return {std::istreambuf_iterator<char>(file), {}};
}

WavSound readWav(const std::string &path) {
    const auto file = readFile(path);
    WavSound sound;
    // The first chunk follows the 12 bytes of the RIFF header, which are not checked.
    for (std::size_t at = 12; at + 8 <= file.size();) {
        const auto *chunk = file.data() + at;
        // A chunk that claims more than the file holds is cut to what is there.
        const auto size = std::min<std::size_t>(littleEndian(chunk + 4, 4), file.size() - at - 8);
        if (std::memcmp(chunk, "fmt ", 4) == 0) {
            sound.channels = static_cast<int>(littleEndian(chunk + 10, 2));
            sound.sampleRate = static_cast<int>(littleEndian(chunk + 12, 4));
            sound.bits = static_cast<int>(littleEndian(chunk + 22, 2));
        } else if (std::memcmp(chunk, "data", 4) == 0) {
            const int width = sound.bits / 8;
            const int unused = 32 - sound.bits;
            // A width of 0, as when no format came before the data, would never advance, so it
            // ends the loop at once.
            for (std::size_t i = 0; width > 0 && i + static_cast<std::size_t>(width) <= size;
                 i += static_cast<std::size_t>(width)) {
                // Moving the sample to the top and back spreads its sign: 16 bits of 0xFFFE become
                // 0xFFFE0000 and then -2.
                const auto shifted = littleEndian(chunk + 8 + i, width) << unused;
                sound.samples.push_back(static_cast<std::int32_t>(shifted) >> unused);
            }
        }
        // Chunks start at even offsets: one of 5 bytes is followed by a padding byte, so the step
        // is 14.
        at += 8 + size + (size & 1);
    }
    if (sound.samples.empty())
        throw std::runtime_error("no sound in " + path);
    return sound;
}

void writeWav(const std::string &path, const std::vector<std::int16_t> &samples, int sampleRate,
              int channels) {
    std::ofstream file(path, std::ios::binary);
    // Puts the lowest byte first, whatever the machine's own order.
    const auto number = [&](std::size_t value, int bytes) {
        while (bytes-- > 0) {
            file.put(static_cast<char>(value));
            value >>= 8;
        }
    };
    const std::size_t size = samples.size() * sizeof(std::int16_t);
    const auto frameSize = sizeof(std::int16_t) * static_cast<std::size_t>(channels);
    file << "RIFF";
    // Counts what follows this field: 4 bytes of "WAVE", 24 of the format chunk, 8 of the data
    // chunk's head, then the samples. Four samples give 44.
    number(36 + size, 4);
    file << "WAVEfmt ";
    number(16, 4);
    number(1, 2);
    number(static_cast<std::size_t>(channels), 2);
    number(static_cast<std::size_t>(sampleRate), 4);
    number(static_cast<std::size_t>(sampleRate) * frameSize, 4);
    number(frameSize, 2);
    number(16, 2);
    file << "data";
    number(size, 4);
    for (const std::int16_t sample : samples)
        number(static_cast<std::uint16_t>(sample), 2);
}
