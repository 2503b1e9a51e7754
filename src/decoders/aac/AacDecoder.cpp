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

constexpr std::uint32_t LeastOutputBytes = 4096; // A stereo frame.
constexpr int BitsPerSample = 16;

// The other ids of two parameters.
constexpr std::uint32_t ChannelModeParam2 = 0x82220026;
constexpr std::uint32_t HeaderChannelModeParam2 = 0x82220025;
constexpr std::uint32_t StatusParam = 0x82220008;

class AacDecoder {
public:
    void setInput(const CodecBuffer &input) {
        m_units.setInput({static_cast<const std::uint8_t *>(input.data), input.length});
        m_isWaiting = false;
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

    AccessUnitFinder m_units;
    StreamFormat m_format;
    RawFrame m_frame;
    FrameSynthesizer m_synthesizer;
    ReplicationOptions m_replication;
    OutputOptions m_options;

    FrameSound m_sound;
    bool m_isWaiting = false;   // The sound hasn't been put out yet.
    bool m_isDiscarded = false; // The next sound lacks the one before it.
};

AacResult AacDecoder::decode(CodecBuffer &output, CodecOutputInfo &info) {
    const auto capacity = output.length;
    output.length = 0;
    if (capacity < LeastOutputBytes)
        return AacResult::OutputTooSmall;
    if (!m_isWaiting) {
        auto result = readFrame();
        if (result == AacResult::Success)
            result = m_synthesizer.process(m_frame, m_format, m_replication, m_sound);
        info.inputPosition = m_units.position();
        if (result != AacResult::Success)
            return result;
        m_isWaiting = true;
    }

    auto options = m_options;
    options.doublesMono = m_format.channels == 2;
    const bool beginsWithPair = m_frame.elements.front().channelCount == 2;
    const OutputMix mix(channelLayout(m_sound.channels, beginsWithPair, m_format), options);
    const auto length = static_cast<std::uint32_t>(m_sound.length * mix.channels()) * sizeof(std::int16_t);
    if (length > capacity)
        return AacResult::OutputTooSmall;
    m_isWaiting = false;
    info = {m_sound.sampleRate, mix.channels(), BitsPerSample, m_units.position()};
    if (std::exchange(m_isDiscarded, false))
        return AacResult::Success;
    mix.write(m_sound.samples, m_sound.length, static_cast<std::int16_t *>(output.data));
    output.length = static_cast<std::uint32_t>(length);
    return AacResult::Success;
}

AacResult AacDecoder::readFrame() {
    AacResult result{};
    do {
        BitReader bits;
        if (result = m_units.next(m_format, bits); result != AacResult::Success)
            return result;
        const auto problem = m_format.isErrorResilient()          ? AacResult::Unsupported
                             : rateIndex(m_format.sampleRate) < 0 ? AacResult::WrongSampleRate
                                                                  : AacResult::Success;
        auto format = m_format;
        const bool isGood = problem == AacResult::Success && readRawFrame(bits, format, m_frame);
        result = m_units.finish(bits, isGood, m_format);
        if (problem != AacResult::Success)
            return problem;
        if (result == AacResult::Success)
            m_format = std::move(format);
    } while (result == AacResult::DamagedFrame && m_units.canRetry());
    return result;
}

AacResult AacDecoder::setParam(std::uint32_t id, const void *value) {
    const auto number = [&] { return *static_cast<const std::int32_t *>(value); };
    switch (id) {
    case CodecFormatParam:
        setFormat(*static_cast<const CodecAudioFormat *>(value));
        return AacResult::Success;
    case AacConfigurationParam:
        return setConfiguration(*static_cast<const CodecBuffer *>(value));
    case AacFlushParam:
        m_units.flush();
        m_synthesizer.flush();
        m_isWaiting = false;
        m_isDiscarded = true;
        return AacResult::Success;
    case AacObjectTypeParam:
        return m_format.setObjectType(number()) ? AacResult::Success : AacResult::Unsupported;
    case AacTransportParam:
        m_units.transport = static_cast<AacTransport>(number());
        return AacResult::Success;
    case AacChannelModeParam:
    case ChannelModeParam2:
        setChannelMode(static_cast<AacChannelMode>(number()));
        return AacResult::Success;
    case AacChannelMaskParam:
        m_options.speakers = number();
        return AacResult::Success;
    case AacNoReplicationParam:
        m_replication.isOff = number() != 0;
        return AacResult::Success;
    case AacNoParametricStereoParam:
        m_replication.parametricStereoIsOff = number() != 0;
        return AacResult::Success;
    case AacSampleRateParam:
        if (rateIndex(number()) < 0)
            return AacResult::WrongSampleRate;
        m_format.sampleRate = number();
        return AacResult::Success;
    case AacChannelsParam:
        if (number() < 1 || number() > MostChannels)
            return AacResult::WrongChannelCount;
        m_format.channels = number();
        return AacResult::Success;
    default:
        return AacResult::UnknownParam;
    }
}

AacResult AacDecoder::setConfiguration(const CodecBuffer &bytes) {
    if (bytes.data == nullptr)
        return AacResult::NullArgument;
    const std::span data(static_cast<const std::uint8_t *>(bytes.data), bytes.length);
    BitReader bits(data.data(), data.size());
    if (!beginsAdif(data))
        return readAudioSpecificConfig(bits, m_format);
    const auto result = readAdifHeader(bits, m_format);
    if (result == AacResult::Success)
        m_units.transport = AacTransport::Adif;
    return result;
}

void AacDecoder::setFormat(const CodecAudioFormat &format) {
    if (format.sampleRate != 0)
        m_format.sampleRate = format.sampleRate;
    if (format.channels >= 1 && format.channels <= MostChannels)
        m_format.channels = format.channels;
}

void AacDecoder::setChannelMode(AacChannelMode mode) noexcept {
    m_options.mode = mode;
    m_options.speakers = mode == AacChannelMode::LeftOnBoth    ? FrontLeft
                         : mode == AacChannelMode::RightOnBoth ? FrontRight
                                                               : AllSpeakers;
}

int AacDecoder::outputRate() const noexcept {
    return m_synthesizer.doublesRate() ? 2 * m_format.sampleRate : m_format.sampleRate;
}

AacResult AacDecoder::getParam(std::uint32_t id, void *value) const {
    auto &number = *static_cast<std::int32_t *>(value);
    switch (id) {
    case CodecFormatParam:
        if (m_format.sampleRate == 0)
            return AacResult::UnknownFormat;
        *static_cast<CodecAudioFormat *>(value) = {outputRate(), m_format.channels, BitsPerSample};
        return AacResult::Success;
    case AacObjectTypeParam:
        number = m_format.extensionType != 0 ? m_format.extensionType : m_format.objectType;
        return AacResult::Success;
    case AacTransportParam:
        number = static_cast<std::int32_t>(m_units.transport);
        return AacResult::Success;
    case AacChannelModeParam:
    case ChannelModeParam2:
        number = static_cast<std::int32_t>(m_options.mode);
        return AacResult::Success;
    case AacHeaderChannelModeParam:
    case HeaderChannelModeParam2:
        number = static_cast<std::int32_t>(m_format.headerChannelMode());
        return AacResult::Success;
    case StatusParam:
        return AacResult::Success;
    case AacSampleRateParam:
        number = outputRate();
        return AacResult::Success;
    case AacChannelsParam:
        number = m_format.channels;
        return AacResult::Success;
    default:
        return AacResult::UnknownParam;
    }
}

// Runs one operation on the decoder behind a handle. Nothing is thrown past the table.
template <class Operation>
CodecResult run(CodecHandle handle, Operation operation) noexcept {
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
    return run(handle, [&](AacDecoder &decoder) {
        if (input == nullptr || input->data == nullptr)
            return AacResult::NullArgument;
        decoder.setInput(*input);
        return AacResult::Success;
    });
}

CodecResult aacDecoderGetOutputData(CodecHandle handle, CodecBuffer *output, CodecOutputInfo *info) {
    return run(handle, [&](AacDecoder &decoder) {
        if (output == nullptr || output->data == nullptr)
            return AacResult::NullArgument;
        CodecOutputInfo unwanted{};
        return decoder.decode(*output, info != nullptr ? *info : unwanted);
    });
}

CodecResult aacDecoderSetParam(CodecHandle handle, std::uint32_t id, const void *value) {
    return run(handle, [&](AacDecoder &decoder) {
        return value == nullptr ? AacResult::NullArgument : decoder.setParam(id, value);
    });
}

CodecResult aacDecoderGetParam(CodecHandle handle, std::uint32_t id, void *value) {
    return run(handle, [&](AacDecoder &decoder) {
        return value == nullptr ? AacResult::NullArgument : decoder.getParam(id, value);
    });
}

CodecResult aacDecoderUninit(CodecHandle handle) {
    return run(handle, [](AacDecoder &decoder) {
        delete &decoder;
        return AacResult::Success;
    });
}

} // namespace

CodecResult aacDecoderGetApi(AudioCodecApi *api) {
    if (api == nullptr)
        return static_cast<CodecResult>(AacResult::NullArgument);
    *api = {aacDecoderInit,     aacDecoderSetInputData, aacDecoderGetOutputData,
            aacDecoderSetParam, aacDecoderGetParam,     aacDecoderUninit};
    return static_cast<CodecResult>(AacResult::Success);
}
