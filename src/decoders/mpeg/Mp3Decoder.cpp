/*
 * Implements the operations of the codec table on an Mp3Decoder behind an opaque handle, which
 * init creates and uninit frees. A block given to setInputData is cut into frames by the input
 * buffer; each getOutputData takes a frame, decodes it into subband samples and synthesises 16-bit
 * output from them. The caller repeats that call until it gives NeedsInput, then supplies the next
 * block. The header of the latest frame stays in the state, where getParam reads it.
 */
#include "decoders/mpeg/Mp3Decoder.h"

#include "decoders/mpeg/Layer12Decoder.h"
#include "decoders/mpeg/Layer3Codes.h"
#include "decoders/mpeg/Layer3Decoder.h"
#include "decoders/mpeg/Mp3InputBuffer.h"
#include "decoders/mpeg/Mp3Synthesis.h"

#include <new>

namespace {

// Everything that a frame leaves behind for the next one.
struct FrameState {
    MpegFrameHeader header;
    Layer3State layer3;
    std::array<Mp3SynthState, 2> synthesis{};
};

struct Mp3Decoder {
    Mp3InputBuffer input;
    FrameState frame;
    SubbandFrame subbands{};
};

// Time slots in a frame, with 32 samples each for a channel: 12 make 384 samples, 36 make 1152 and
// 18 make 576.
int slotsOf(const MpegFrameHeader &header) {
    if (header.layer == 1)
        return 12;
    return header.layer == 3 && header.lowSampleRate() ? 18 : 36;
}

// NeedsEarlierData can come only from Layer III, whose main data may start in frames before this
// one. The other layers either succeed or are damaged.
Layer3Result decodeFrame(Mp3Decoder &decoder, const MpegFrame &frame) {
    if (frame.header.layer == 3)
        return mp3DecodeLayer3(frame, decoder.frame.layer3, decoder.subbands);
    const auto decode = frame.header.layer == 1 ? mp3DecodeLayer1 : mp3DecodeLayer2;
    return decode(frame, decoder.subbands) ? Layer3Result::Decoded : Layer3Result::Damaged;
}

CodecResult init(CodecHandle *handle) {
    if (handle == nullptr)
        return Mp3Result::NullPointer;
    *handle = nullptr;
    try {
        // Called within the try block so that a failed allocation in it is reported here. The
        // noexcept readLayer3Spectrum calls it too, and an exception there would end the program.
        Layer3Codes::get();
        *handle = new Mp3Decoder;
    } catch (const std::bad_alloc &) {
        return Mp3Result::OutOfMemory;
    }
    return 0;
}

CodecResult setInputData(CodecHandle handle, const CodecBuffer *input) {
    if (handle == nullptr || input == nullptr || input->data == nullptr)
        return Mp3Result::NullPointer;
    // The buffer keeps a view of the block rather than a copy, so the caller has to leave the
    // memory in place until the block is used up.
    static_cast<Mp3Decoder *>(handle)->input.setBlock(
        {static_cast<const std::uint8_t *>(input->data), input->length});
    return 0;
}

CodecResult getOutputData(CodecHandle handle, CodecBuffer *output, CodecOutputInfo *info) {
    if (handle == nullptr)
        return Mp3Result::NullPointer;
    if (output == nullptr || output->data == nullptr)
        return Mp3Result::NoOutputRoom;
    auto &decoder = *static_cast<Mp3Decoder *>(handle);
    const auto capacity = output->length;
    // On entry the length is the room, on return the bytes written. Clearing it now makes the
    // failures below report no output.
    output->length = 0;
    const auto tellPosition = [&] {
        if (info != nullptr)
            info->inputPosition = decoder.input.position();
    };

    auto result = Layer3Result::NeedsEarlierData;
    // Passes silently over frames whose main data began in input that was never seen, as happens
    // when decoding starts in the middle of a stream.
    while (result == Layer3Result::NeedsEarlierData) {
        const auto frame = decoder.input.nextFrame();
        if (!frame) {
            tellPosition();
            return Mp3Result::NeedsInput;
        }
        decoder.frame.header = frame->header;
        result = decodeFrame(decoder, *frame);
    }
    if (result == Layer3Result::Damaged)
        return Mp3Result::DamagedFrame;

    const auto &header = decoder.frame.header;
    const int slots = slotsOf(header);
    // 32 subbands of two bytes each make 64 bytes a slot: stereo with 36 slots takes 2 * 36 * 64 =
    // 4608 bytes.
    const auto size = static_cast<std::uint32_t>(header.channels * slots * 64);
    tellPosition();
    if (capacity < size)
        return Mp3Result::NoOutputRoom;
    mp3Synthesize(decoder.subbands, decoder.frame.synthesis, header.channels, slots,
                  static_cast<std::int16_t *>(output->data));
    output->length = size;
    if (info != nullptr) {
        info->sampleRate = header.sampleRate;
        info->channels = header.channels;
        info->bitsPerSample = 16;
    }
    return 0;
}

CodecResult setParam(CodecHandle handle, std::uint32_t id, const void *value) {
    if (handle == nullptr)
        return Mp3Result::NullPointer;
    if (id != Mp3FlushParam)
        return Mp3Result::UnknownParam;
    if (value == nullptr)
        return Mp3Result::NullPointer;
    // A value of 0 is accepted and does nothing.
    if (*static_cast<const std::int32_t *>(value) != 0) {
        auto &decoder = *static_cast<Mp3Decoder *>(handle);
        decoder.input.flush();
        // Replaces header, Layer III state and synthesis history together, so nothing from before
        // can sound in the next frame. Until that one arrives, getParam answers from a default
        // header.
        decoder.frame = {};
    }
    return 0;
}

CodecResult getParam(CodecHandle handle, std::uint32_t id, void *value) {
    if (handle == nullptr || value == nullptr)
        return Mp3Result::NullPointer;
    const auto &header = static_cast<const Mp3Decoder *>(handle)->frame.header;
    switch (id) {
    case CodecFormatParam:
        *static_cast<CodecAudioFormat *>(value) = {header.sampleRate, header.channels, 16};
        return 0;
    case Mp3BitRateParam:
        *static_cast<std::int32_t *>(value) = header.bitRate;
        return 0;
    default:
        return Mp3Result::UnknownParam;
    }
}

CodecResult uninit(CodecHandle handle) {
    if (handle == nullptr)
        return Mp3Result::NullPointer;
    // The cast matters: the handle has no type of its own, and the destructor has to run.
    delete static_cast<Mp3Decoder *>(handle);
    return 0;
}

} // namespace

// The operations are assigned by position, so their order has to match the fields of
// AudioCodecApi.
CodecResult mp3DecoderGetApi(AudioCodecApi *api) {
    if (api == nullptr)
        return Mp3Result::NullPointer;
    *api = {init, setInputData, getOutputData, setParam, getParam, uninit};
    return 0;
}
