/*
 * Translates the host's raw commands and buffers into typed calls on the effect. Sizes are checked
 * before bytes are copied out, and parameter commands are first split into header, parameter and
 * value. For commands such as Configure and SetParam the returned code says only whether the
 * command was well formed, while the effect's own result travels in the reply. Configure also
 * settles whether process writes its output or adds to it.
 */
#include "effects/BuiltInEffect.h"

#include <algorithm>
#include <array>

using effects::AskedValue;
using effects::InvalidArgument;
using effects::Parameter;
using effects::SentValue;

namespace {

// A parameter command, split where its header says.
struct ParameterCommand {
    EffectParamBlock header;
    Parameter parameter;
    // Counted from the start of the command, header included, and used for the reply's layout too.
    std::size_t valueOffset;
};

// The parameter is one or two 32-bit numbers. Both sizes are multiples of four, so the value
// follows directly without padding. The sizes are checked in the order in which they become known:
// the header has to be there before its parameterSize can be read.
std::optional<ParameterCommand> parse(std::span<const std::byte> data) {
    ParameterCommand command{};
    if (data.size() < sizeof command.header)
        return std::nullopt;
    std::memcpy(&command.header, data.data(), sizeof command.header);

    const std::size_t size = command.header.parameterSize;
    if (size != sizeof(std::int32_t) && size != 2 * sizeof(std::int32_t))
        return std::nullopt;
    command.valueOffset = sizeof command.header + size;
    if (data.size() < command.valueOffset)
        return std::nullopt;
    std::memcpy(&command.parameter, data.data() + sizeof command.header, size);
    return command;
}

// Writes four bytes unchecked, so the caller must have found the reply answerable.
void answer(std::span<std::byte> reply, std::int32_t result) {
    std::memcpy(reply.data(), &result, sizeof result);
}

} // namespace

// Takes a 16-bit or a 32-bit value and keeps its sign. Any other size gives no number rather than
// a guess.
std::optional<int> SentValue::number() const {
    if (bytes_.size() == sizeof(std::int16_t))
        return record<std::int16_t>();
    if (bytes_.size() == sizeof(std::int32_t))
        return record<std::int32_t>();
    return std::nullopt;
}

// Copies without a check, so the size has to fit the room.
int AskedValue::put(const void *value, std::size_t size) {
    std::memcpy(room_.data(), value, size);
    size_ = size;
    return effects::Ok;
}

int AskedValue::giveText(std::string_view text) {
    if (room_.empty())
        return InvalidArgument;
    // One byte is kept for the closing zero: "Reverb" in a room of 4 becomes "Rev" and the zero,
    // with size 4. The empty room was refused above, as the subtraction would wrap.
    const auto shown = text.substr(0, room_.size() - 1);
    put(shown.data(), shown.size());
    room_[size_++] = std::byte{0};
    return effects::Ok;
}

int BuiltInEffect::process(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept {
    if (!adding_) {
        render(input, output, frames);
        return effects::Ok;
    }
    // Adding needs the effect's output apart from what is already in the buffer. The 512 samples
    // hold 256 stereo frames, so 600 frames are done as 256, 256 and 88, without allocating.
    std::array<std::int16_t, 512> rendered;
    while (frames > 0) {
        const std::size_t now = std::min(frames, rendered.size() / 2);
        render(input, rendered.data(), now);
        // The sum is formed as an int and then limited, so 30000 + 10000 gives 32767 instead of
        // wrapping to a negative sample.
        for (std::size_t i = 0; i < 2 * now; ++i)
            output[i] = static_cast<std::int16_t>(std::clamp(output[i] + rendered[i], -32768, 32767));
        input += 2 * now;
        output += 2 * now;
        frames -= now;
    }
    return effects::Ok;
}

int BuiltInEffect::command(EffectCommand code, std::span<const std::byte> data, std::span<std::byte> reply) {
    const bool answerable = reply.size() == sizeof(std::int32_t);
    switch (code) {
    case EffectCommand::Init:
        if (!answerable)
            return InvalidArgument;
        initialize();
        answer(reply, effects::Ok);
        return effects::Ok;

    case EffectCommand::Configure: {
        EffectConfigBlock config;
        if (data.size() != sizeof config || !answerable)
            return InvalidArgument;
        std::memcpy(&config, data.data(), sizeof config);
        // A refused configuration still returns Ok here; the refusal is in the reply.
        answer(reply, configure(config));
        return effects::Ok;
    }

    case EffectCommand::Reset:
        reset();
        return effects::Ok;

    case EffectCommand::Enable:
    case EffectCommand::Disable:
        if (!answerable)
            return InvalidArgument;
        answer(reply, setEnabled(code == EffectCommand::Enable));
        return effects::Ok;

    case EffectCommand::SetParam:
        if (!answerable)
            return InvalidArgument;
        answer(reply, setParameter(data));
        return effects::Ok;

    case EffectCommand::GetParam:
        return getParameter(data, reply);

    case EffectCommand::SetDevice: {
        const auto device = SentValue(data).record<std::uint32_t>();
        if (!device)
            return InvalidArgument;
        setDevice(*device);
        return effects::Ok;
    }

    case EffectCommand::SetVolume: {
        using Volumes = std::array<std::uint32_t, 2>;
        // Without room for an answer the command is accepted, but setVolume isn't called.
        if (reply.empty())
            return effects::Ok;
        if (data.size() != sizeof(Volumes) || reply.size() != sizeof(Volumes))
            return InvalidArgument;
        // The size was checked just above, so the record can be taken without a test. Both volumes
        // are copied out before the reply is written, so the two buffers may overlap.
        const auto [left, right] = *SentValue(data).record<Volumes>();
        constexpr Volumes Unity = {1U << 24, 1U << 24}; // the effect sees to the volume
        std::memcpy(reply.data(), &Unity, sizeof Unity);
        return setVolume(left, right);
    }

    case EffectCommand::SetAudioMode:
        return effects::Ok;
    }
    // The switch has no default, so a code outside the listed ones ends here.
    return InvalidArgument;
}

// Only 16-bit stereo at one rate for input and output is taken. The mode changes last, once the
// rate has been accepted, so a refused configuration leaves process working as before.
int BuiltInEffect::configure(const EffectConfigBlock &config) {
    const auto &input = config.inputCfg;
    const auto &output = config.outputCfg;
    const bool playable = input.samplingRate == output.samplingRate && input.channels == ChannelStereo &&
                          output.channels == ChannelStereo && input.format == SampleFormat::Pcm16 &&
                          output.format == SampleFormat::Pcm16;
    const bool adding = output.accessMode == BufferAccess::Accumulate;
    if (!playable || (!adding && output.accessMode != BufferAccess::Write))
        return InvalidArgument;
    const int result = setSampleRate(static_cast<int>(input.samplingRate));
    if (result == effects::Ok)
        adding_ = adding;
    return result;
}

int BuiltInEffect::setParameter(std::span<const std::byte> data) {
    const auto command = parse(data);
    // Parsing has made sure that the data reaches valueOffset, so the subtraction can't wrap,
    // whereas adding a huge valueSize to the offset could. Bytes after the value are ignored.
    if (!command || data.size() - command->valueOffset < command->header.valueSize)
        return InvalidArgument;
    return setParameter(command->parameter,
                        SentValue(data.subspan(command->valueOffset, command->header.valueSize)));
}

int BuiltInEffect::getParameter(std::span<const std::byte> data, std::span<std::byte> reply) const {
    auto command = parse(data);
    if (!command || reply.size() < command->valueOffset ||
        reply.size() - command->valueOffset < command->header.valueSize)
        return InvalidArgument;

    // The value is written straight into its place in the reply, behind the room for header and
    // parameter.
    AskedValue value(reply.subspan(command->valueOffset, command->header.valueSize));
    // An error of the parameter itself goes into the status, and the command still returns Ok. The
    // valueSize, which was the room offered, becomes the size really given.
    command->header.status = getParameter(command->parameter, value);
    command->header.valueSize = static_cast<std::uint32_t>(value.size());
    // The copy brings the parameter along with the old header, so the updated header has to be
    // written after it.
    std::ranges::copy(data.first(command->valueOffset), reply.begin());
    std::memcpy(reply.data(), &command->header, sizeof command->header);
    return effects::Ok;
}
