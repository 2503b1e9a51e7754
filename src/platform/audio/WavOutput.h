#pragma once

#include "engine/AudioOutput.h"
#include "platform/audio/RenderThread.h"

#include <fstream>
#include <string>
#include <vector>

// Writes the sound to a WAV file, as fast as it comes and before volume and balance: lossless songs come out
// as they are. Sound of another format goes to a file of its own, with a number added to the name.
class WavOutput final : public AudioOutput {
public:
    explicit WavOutput(std::string path) : path_(std::move(path)) {}
    ~WavOutput() override { stop(); }

    RaResult open(AudioFormat format, RenderCallback render) override;
    RaResult start() override;
    void stop() override;
    void setVolume(float) override {}
    void setPan(float) override {}
    std::chrono::milliseconds latency() const override { return {}; }

private:
    void writeBuffer();
    void writeHeader();

    const std::string path_;
    int files_ = 0;
    std::ofstream file_;
    AudioFormat format_;
    RenderCallback render_;
    std::vector<std::int16_t> buffer_;
    std::size_t buffered_ = 0; // samples that are not in the file yet
    std::uint64_t bytes_ = 0;  // of sound in the file
    RenderThread thread_;
};
