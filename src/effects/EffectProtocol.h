#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// The command protocol between the player and the effect libraries.

struct EffectUuid {
    std::uint32_t timeLow;
    std::uint16_t timeMid;
    std::uint16_t timeHiAndVersion;
    std::uint16_t clockSeq;
    std::array<std::uint8_t, 6> node;

    bool operator==(const EffectUuid &) const = default;
};

enum class EffectCommand : std::uint32_t {
    Init = 0,
    Configure = 1,
    Reset = 2,
    Enable = 3,
    Disable = 4,
    SetParam = 5,
    GetParam = 8,
    SetDevice = 9,
    SetVolume = 10,
    SetAudioMode = 11,
};

// The results of commands. A refused setting is answered in the reply, a malformed command by the result.
namespace effects {
constexpr int Ok = 0;
constexpr int NotFound = -2;
constexpr int NotCreated = -8;
constexpr int InvalidArgument = -22;
constexpr int LibraryGone = -32;
constexpr int FormatRefused = -39;
} // namespace effects

enum class SampleFormat : std::uint8_t { Pcm16 = 0 };
enum class BufferAccess : std::uint8_t { Write = 0, Read = 1, Accumulate = 2 };
constexpr std::uint32_t ChannelMono = 1;
constexpr std::uint32_t ChannelStereo = 3;

// Sent with EffectCommand::Configure.
struct EffectConfigBlock {
    struct Half {
        std::uint32_t samplingRate = 44100;
        std::uint32_t channels = ChannelStereo;
        SampleFormat format = SampleFormat::Pcm16;
        BufferAccess accessMode = BufferAccess::Write;
    };
    Half inputCfg{.accessMode = BufferAccess::Read};
    Half outputCfg;
};

// Begins the data of the two parameter commands. The parameter follows, then, at the next multiple of four
// bytes, the value.
struct EffectParamBlock {
    std::int32_t status = 0;
    std::uint32_t parameterSize = 0;
    std::uint32_t valueSize = 0;
};

// One effect as its library offers it.
class EffectInterface {
public:
    virtual ~EffectInterface() = default;

    // Turns interleaved stereo frames into others; input and output may be the same. Runs on the audio
    // thread, perhaps while another thread is inside command, so it must neither allocate nor wait.
    virtual int process(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept = 0;

    // On the audio thread too: what is processed next doesn't go on from what came before.
    virtual void forget() noexcept = 0;

    // Calls never overlap.
    virtual int command(EffectCommand code, std::span<const std::byte> data, std::span<std::byte> reply) = 0;
};
