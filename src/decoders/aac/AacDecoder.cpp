/*
 * Puts an AAC decoder behind a table of plain functions. Input goes to the AccessUnitFinder;
 * decode() has readFrame() parse one access unit from it into frame_, the synthesizer turns that
 * into sound_, and an OutputMix writes 16-bit samples. Parameters, headers and frames all work on
 * the same format_, which one frame leaves to the next. The functions of the table reach the
 * decoder through run(), except aacDecoderInit, which creates it.
 */
#include "decoders/aac/AacDecoder.h"

#include "decoders/aac/AccessUnitFinder.h"
#include "decoders/aac/ChannelLayout.h"
#include "decoders/aac/FrameSynthesizer.h"
#include "decoders/aac/OutputMix.h"
#include "decoders/aac/RawFrameReader.h"
#include "decoders/aac/StreamHeaders.h"

#include <algorithm>
#include <new>
#include <utility>

namespace {

using namespace decoders::aac;
using decoders::BitReader;

// 1024 samples of 2 channels at 2 bytes each. A frame may need more, which decode() knows only
// once it has the sound.
constexpr std::uint32_t LeastOutputBytes = 4096; // a stereo frame
constexpr int BitsPerSample = 16;

// The other ids of two parameters.
constexpr std::uint32_t ChannelModeParam2 = 0x82220026;
constexpr std::uint32_t HeaderChannelModeParam2 = 0x82220025;
constexpr std::uint32_t StatusParam = 0x82220008;

class AacDecoder {
public:
    // New input gives up a sound that still waits for a larger output buffer.
    void setInput(const CodecBuffer &input) {
        units_.setInput({static_cast<const std::uint8_t *>(input.data), input.length});
        isWaiting_ = false;
    }
    AacResult decode(CodecBuffer &output, CodecOutputInfo &info);
    AacResult setParam(std::uint32_t id, const void *value);
    AacResult getParam(std::uint32_t id, void *value) const;

private:
    AacResult readFrame();
    AacResult setConfiguration(const CodecBuffer &bytes);
    void setFormat(const CodecAudioFormat &format);
    void setChannelMode(AacChannelMode mode) noexcept;
    [[nodiscard]] int outputRate() const noexcept;

    AccessUnitFinder units_;
    StreamFormat format_;
    RawFrame frame_;
    FrameSynthesizer synthesizer_;
    ReplicationOptions replication_;
    OutputOptions options_;

    FrameSound sound_;
    bool isWaiting_ = false;   // the sound hasn't been put out yet
    bool isDiscarded_ = false; // the next sound lacks the one before it
};

// On entry output.length is the room in bytes, on return the bytes written, which is 0 unless
// samples were put out.
AacResult AacDecoder::decode(CodecBuffer &output, CodecOutputInfo &info) {
    const auto capacity = output.length;
    output.length = 0;
    if (capacity < LeastOutputBytes)
        return AacResult::OutputTooSmall;
    // A sound refused for lack of room is decoded already. Reading again would take the next
    // access unit and lose this one, so a repeated call goes straight to the output.
    if (!isWaiting_) {
        auto result = readFrame();
        if (result == AacResult::Success)
            result = synthesizer_.process(frame_, format_, replication_, sound_);
        // Set before the result is looked at, so that the caller learns the position after a
        // failure too.
        info.inputPosition = units_.position();
        if (result != AacResult::Success)
            return result;
        isWaiting_ = true;
    }

    auto options = options_;
    options.doublesMono = format_.channels == 2;
    const bool beginsWithPair = frame_.elements.front().channelCount == 2;
    const OutputMix mix(channelLayout(sound_.channels, beginsWithPair, format_), options);
    // 2048 samples of 2 channels make 8192 bytes, twice what the first check asks for.
    const auto length = static_cast<std::uint32_t>(sound_.length * mix.channels()) * sizeof(std::int16_t);
    if (length > capacity)
        return AacResult::OutputTooSmall;
    isWaiting_ = false;
    info = {sound_.sampleRate, mix.channels(), BitsPerSample, units_.position()};
    // Comes after the room check, so that only a sound that would have been put out uses up the
    // flag. The caller gets Success with a length of 0, and info is filled in all the same.
    if (std::exchange(isDiscarded_, false))
        return AacResult::Success;
    mix.write(sound_.samples, sound_.length, static_cast<std::int16_t *>(output.data));
    output.length = static_cast<std::uint32_t>(length);
    return AacResult::Success;
}

// Parses one access unit into frame_. The finder hands out a reader, the parser tries it, and
// finish() judges by both how much input is used up. The loop goes round again only if the unit
// was damaged but the finder has another way to read the input, as when a piece turns out not to
// be a whole unit.
AacResult AacDecoder::readFrame() {
    AacResult result{};
    do {
        BitReader bits;
        if (result = units_.next(format_, bits); result != AacResult::Success)
            return result;
        // Such a unit isn't parsed, yet finish() still hears of it as a bad one, so that the
        // finder can deal with its bytes.
        const auto problem = format_.isErrorResilient()          ? AacResult::Unsupported
                             : rateIndex(format_.sampleRate) < 0 ? AacResult::WrongSampleRate
                                                                 : AacResult::Success;
        // The parser works on a copy, so that a unit that is damaged or cut short leaves nothing
        // of its own in format_ for the next try.
        auto format = format_;
        const bool isGood = problem == AacResult::Success && readRawFrame(bits, format, frame_);
        result = units_.finish(bits, isGood, format_);
        if (problem != AacResult::Success)
            return problem;
        if (result == AacResult::Success)
            format_ = std::move(format);
    } while (result == AacResult::DamagedFrame && units_.canRetry());
    return result;
}

AacResult AacDecoder::setParam(std::uint32_t id, const void *value) {
    // Read only where it is called, since some parameters point to a struct and not to a number.
    const auto number = [&] { return *static_cast<const std::int32_t *>(value); };
    switch (id) {
    case CodecFormatParam:
        setFormat(*static_cast<const CodecAudioFormat *>(value));
        return AacResult::Success;
    case AacConfigurationParam:
        return setConfiguration(*static_cast<const CodecBuffer *>(value));
    // Input and synthesizer both hold something of the old position, so they are flushed together.
    // The next sound lacks its predecessor, and decode() holds it back.
    case AacFlushParam:
        units_.flush();
        synthesizer_.flush();
        isWaiting_ = false;
        isDiscarded_ = true;
        return AacResult::Success;
    case AacObjectTypeParam:
        return format_.setObjectType(number()) ? AacResult::Success : AacResult::Unsupported;
    case AacTransportParam:
        units_.transport = static_cast<AacTransport>(number());
        return AacResult::Success;
    case AacChannelModeParam:
    case ChannelModeParam2:
        // This sets options_.speakers as well, so a channel mask lasts only if it is set after the
        // mode.
        setChannelMode(static_cast<AacChannelMode>(number()));
        return AacResult::Success;
    case AacChannelMaskParam:
        options_.speakers = number();
        return AacResult::Success;
    case AacNoReplicationParam:
        replication_.isOff = number() != 0;
        return AacResult::Success;
    case AacNoParametricStereoParam:
        replication_.parametricStereoIsOff = number() != 0;
        return AacResult::Success;
    case AacSampleRateParam:
        if (rateIndex(number()) < 0)
            return AacResult::WrongSampleRate;
        format_.sampleRate = number();
        return AacResult::Success;
    case AacChannelsParam:
        if (number() < 1 || number() > MostChannels)
            return AacResult::WrongChannelCount;
        format_.channels = number();
        return AacResult::Success;
    default:
        return AacResult::UnknownParam;
    }
}

// Takes a configuration that comes apart from the stream. An ADIF header also settles the
// transport, while an AudioSpecificConfig leaves it alone.
AacResult AacDecoder::setConfiguration(const CodecBuffer &bytes) {
    if (bytes.data == nullptr)
        return AacResult::NullArgument;
    const std::span data(static_cast<const std::uint8_t *>(bytes.data), bytes.length);
    BitReader bits(data.data(), data.size());
    if (!beginsAdif(data))
        return readAudioSpecificConfig(bits, format_);
    const auto result = readAdifHeader(bits, format_);
    if (result == AacResult::Success)
        units_.transport = AacTransport::Adif;
    return result;
}

// Passes over unusable values without an error: with 0 channels the old count stays. A rate other
// than 0 is taken as it is, and readFrame() checks it before it parses a unit.
void AacDecoder::setFormat(const CodecAudioFormat &format) {
    if (format.sampleRate != 0)
        format_.sampleRate = format.sampleRate;
    if (format.channels >= 1 && format.channels <= MostChannels)
        format_.channels = format.channels;
}

// The two one-sided modes work by the choice of speakers. The others let all speakers through,
// which undoes an earlier mask.
void AacDecoder::setChannelMode(AacChannelMode mode) noexcept {
    options_.mode = mode;
    options_.speakers = mode == AacChannelMode::LeftOnBoth    ? FrontLeft
                        : mode == AacChannelMode::RightOnBoth ? FrontRight
                                                              : AllSpeakers;
}

// With the rate doubled, 24000 Hz in format_ are 48000 Hz for the caller.
int AacDecoder::outputRate() const noexcept {
    return synthesizer_.doublesRate() ? 2 * format_.sampleRate : format_.sampleRate;
}

AacResult AacDecoder::getParam(std::uint32_t id, void *value) const {
    auto &number = *static_cast<std::int32_t *>(value);
    switch (id) {
    case CodecFormatParam:
        if (format_.sampleRate == 0)
            return AacResult::UnknownFormat;
        *static_cast<CodecAudioFormat *>(value) = {outputRate(), format_.channels, BitsPerSample};
        return AacResult::Success;
    case AacObjectTypeParam:
        // An extension type of 0 means there is none; otherwise it goes before the object type.
        number = format_.extensionType != 0 ? format_.extensionType : format_.objectType;
        return AacResult::Success;
    case AacTransportParam:
        number = static_cast<std::int32_t>(units_.transport);
        return AacResult::Success;
    case AacChannelModeParam:
    case ChannelModeParam2:
        number = static_cast<std::int32_t>(options_.mode);
        return AacResult::Success;
    case AacHeaderChannelModeParam:
    case HeaderChannelModeParam2:
        number = static_cast<std::int32_t>(format_.headerChannelMode());
        return AacResult::Success;
    case StatusParam:
        return AacResult::Success;
    case AacSampleRateParam:
        number = outputRate();
        return AacResult::Success;
    case AacChannelsParam:
        number = format_.channels;
        return AacResult::Success;
    default:
        return AacResult::UnknownParam;
    }
}

// Runs one operation on the decoder behind a handle. Nothing is thrown past the table.
template <class Operation>
CodecResult run(CodecHandle handle, Operation operation) noexcept {
    // An operation may let only std::bad_alloc out: run() is noexcept, so any other exception
    // would end the program.
    if (handle == nullptr)
        return static_cast<CodecResult>(AacResult::NullArgument);
    try {
        return static_cast<CodecResult>(operation(*static_cast<AacDecoder *>(handle)));
    } catch (const std::bad_alloc &) {
        return static_cast<CodecResult>(AacResult::OutOfMemory);
    }
}

CodecResult aacDecoderInit(CodecHandle *handle) {
    if (handle == nullptr)
        return static_cast<CodecResult>(AacResult::NullArgument);
    try {
        *handle = new AacDecoder;
        return static_cast<CodecResult>(AacResult::Success);
    } catch (const std::bad_alloc &) {
        return static_cast<CodecResult>(AacResult::OutOfMemory);
    }
}

CodecResult aacDecoderSetInputData(CodecHandle handle, const CodecBuffer *input) {
    return run(
        handle,
        [&](AacDecoder &decoder) {
            if (input == nullptr || input->data == nullptr)
                return AacResult::NullArgument;
            decoder.setInput(*input);
            return AacResult::Success;
        });
}

CodecResult aacDecoderGetOutputData(CodecHandle handle, CodecBuffer *output, CodecOutputInfo *info) {
    return run(
        handle,
        [&](AacDecoder &decoder) {
            if (output == nullptr || output->data == nullptr)
                return AacResult::NullArgument;
            // The caller may leave info out; decode() then fills this one, which is thrown away.
            CodecOutputInfo unwanted{};
            return decoder.decode(*output, info != nullptr ? *info : unwanted);
        });
}

CodecResult aacDecoderSetParam(CodecHandle handle, std::uint32_t id, const void *value) {
    return run(
        handle,
        [&](AacDecoder &decoder) {
            return value == nullptr ? AacResult::NullArgument : decoder.setParam(id, value);
        });
}

CodecResult aacDecoderGetParam(CodecHandle handle, std::uint32_t id, void *value) {
    return run(
        handle,
        [&](AacDecoder &decoder) {
            return value == nullptr ? AacResult::NullArgument : decoder.getParam(id, value);
        });
}

CodecResult aacDecoderUninit(CodecHandle handle) {
    return run(
        handle,
        [](AacDecoder &decoder) {
            // After this run() only passes on the result and doesn't touch the decoder again. The
            // caller's handle is dead from here on.
            delete &decoder;
            return AacResult::Success;
        });
}

} // namespace

// The table is filled by position, so the order here has to follow the members of AudioCodecApi.
CodecResult aacDecoderGetApi(AudioCodecApi *api) {
    if (api == nullptr)
        return static_cast<CodecResult>(AacResult::NullArgument);
    *api = {aacDecoderInit,     aacDecoderSetInputData, aacDecoderGetOutputData,
            aacDecoderSetParam, aacDecoderGetParam,     aacDecoderUninit};
    return static_cast<CodecResult>(AacResult::Success);
}
