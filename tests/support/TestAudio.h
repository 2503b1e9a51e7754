#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A file of tests/audio.
std::string testAudioPath(const std::string &name);
std::vector<std::uint8_t> readFile(const std::string &path);

// The samples of a PCM WAV file, interleaved, at the file's own width.
struct WavSound {
    int sampleRate = 0;
    int channels = 0;
    int bits = 0;
    std::vector<std::int32_t> samples;

    std::size_t frames() const {
        return channels == 0 ? 0 : samples.size() / static_cast<std::size_t>(channels);
    }
};
WavSound readWav(const std::string &path);
void writeWav(const std::string &path, const std::vector<std::int16_t> &samples, int sampleRate,
              int channels = 2);
