#pragma once

#include "decoders/aac/ProgramConfig.h"

#include <optional>

namespace decoders::aac {

constexpr int MostChannels = 8;
constexpr int FrameLength = 1024; // samples of each channel

namespace ObjectType {
constexpr int Main = 1;
constexpr int LowComplexity = 2;
constexpr int ScalableSampleRate = 3;
constexpr int LongTermPrediction = 4;
constexpr int Replication = 5;
constexpr int ResilientLowComplexity = 17;
constexpr int ResilientLongTermPrediction = 19;
constexpr int Bsac = 22;
constexpr int ParametricStereo = 29;
} // namespace ObjectType

// What the header says about the channels.
enum class HeaderChannelMode : std::int32_t { Stereo = 0, Separate = 2, Mono = 3, Surround = 0x7f000001 };

// What the frames of a stream have in common, from its headers, its container or the frames themselves.
struct StreamFormat {
    int objectType = ObjectType::LowComplexity; // of the core
    // Replication or ParametricStereo where it is announced, else 0. It may come unannounced.
    int extensionType = 0;
    int sampleRate = 44100; // of the core
    int channels = 2;
    // The header leaves the channels to the program config in a frame.
    bool channelsInStream = false;
    std::optional<ProgramConfig> program;

    // False when it is none that the decoder knows.
    bool setObjectType(int type) noexcept {
        switch (type) {
        case ObjectType::Main:
        case ObjectType::LowComplexity:
        case ObjectType::LongTermPrediction:
        case ObjectType::ResilientLowComplexity:
        case ObjectType::ResilientLongTermPrediction:
        case ObjectType::Bsac:
            objectType = type;
            extensionType = 0;
            return true;
        case ObjectType::Replication:
        case ObjectType::ParametricStereo:
            objectType = ObjectType::LowComplexity;
            extensionType = type;
            return true;
        default:
            return false;
        }
    }
    // Such frames have another syntax, which can't be read yet.
    [[nodiscard]] bool isErrorResilient() const noexcept {
        return objectType >= ObjectType::ResilientLowComplexity;
    }
    void setProgram(ProgramConfig config) {
        channels = config.channels();
        program = std::move(config);
    }

    [[nodiscard]] int mostChannels() const noexcept {
        // Seven is also what the layout with eight is known by: configuration 7.
        return channels == 7 || (channelsInStream && !program) ? MostChannels : channels;
    }

    [[nodiscard]] HeaderChannelMode headerChannelMode() const noexcept {
        if (channels != 2)
            return channels == 1 ? HeaderChannelMode::Mono : HeaderChannelMode::Surround;
        const bool isSeparate = program ? program->isTwoSingles() : channelsInStream;
        return isSeparate ? HeaderChannelMode::Separate : HeaderChannelMode::Stereo;
    }
};

// How many channels a header's channel configuration from 1 to 7 stands for.
constexpr int channelsOfConfiguration(int configuration) noexcept {
    return configuration == 7 ? 8 : configuration;
}

} // namespace decoders::aac
