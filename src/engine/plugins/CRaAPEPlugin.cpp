/*
 * Decodes an APE frame in pieces of at most BlocksAtOnce blocks, one for each call of decodeNext.
 * The input's position tells how far the frame was read, and byteIndex_, crc_ and the decoder
 * carry the rest from piece to piece. Each piece is turned back into PCM bytes for the CRC and
 * then into 16-bit samples for put.
 */
#include "engine/plugins/CRaAPEPlugin.h"

#include "engine/core/Trace.h"
#include "engine/parsers/DecoderConfigs.h"
#include "engine/plugins/PcmWidth.h"

#include <algorithm>

using namespace engine;

RaResult CRaAPEPlugin::open(const RaAudioInfo &format) {
    const auto config = std::dynamic_pointer_cast<const RaApeConfig>(format.iDecoderConfig);
    if (!config)
        return RaKErrArgument;
    decoder_ = ApeDecoder(config->stream);
    return RaKErrNone;
}

bool CRaAPEPlugin::startFrame(CRaMediaBuffer &input) {
    const auto &stream = decoder_.stream;
    byteIndex_ = static_cast<int>(input.Flags());
    crc_ = apeCrcInit();
    std::size_t consumed = 0;
    if (input.Size() == 0 || apeDecoderStartFrame(decoder_, input.Remaining(), byteIndex_, consumed) != 0)
        return false;
    input.Advance(std::min(consumed, input.Remaining().size()));
    // The start time gives the frame's number: with 73728 blocks per frame, sample 147456 is in
    // frame 2. If there are three frames, that is the last and has finalFrameBlocks.
    const auto frame = timeToSamples(input.StartTime(), stream.sampleRate) / stream.blocksPerFrame;
    decoder_.frameBlocks = frame + 1 < stream.totalFrames ? stream.blocksPerFrame : stream.finalFrameBlocks;
    return true;
}

// A frame that can't be decoded further stays silent from there on.
CRaBasePlugin::Step CRaAPEPlugin::decodeNext(CRaMediaBuffer &input) {
    if (input.Position() == 0 && !startFrame(input))
        return Step::InputUsed;
    const auto &stream = decoder_.stream;
    // Read before decoding moves it on, as it gives the time of this piece's first block.
    const auto done = decoder_.blocksDone;
    // A frame of 2500 blocks comes as 1024, 1024 and 452; the next call finds 0 and gives the
    // input back.
    const auto count = std::min<std::size_t>(decoder_.frameBlocks - done, BlocksAtOnce);
    std::size_t consumed = 0;
    if (count == 0 ||
        apeDecoderDecodeBlocks(decoder_, input.Remaining(), byteIndex_, consumed, left_.data(),
                               stream.channels == 2 ? right_.data() : nullptr,
                               static_cast<int>(count)) != 0 ||
        consumed > input.Remaining().size())
        return Step::InputUsed;
    input.Advance(consumed);
    interleave(count);
    toSixteenBits(pcm_, static_cast<std::size_t>(stream.bitsPerSample / 8), samples_);
    crc_ = apeCrcUpdate(pcm_.data(), pcm_.size(), crc_);
    // The CRC is known only at the frame's end, when the earlier pieces have been handed on, so a
    // mismatch silences just the last piece.
    if (decoder_.blocksDone == decoder_.frameBlocks && apeCrcFinish(crc_) != decoder_.frameCrc) {
        trace("APE frame at %lld ms Error!", static_cast<long long>(toMilliseconds(input.StartTime())));
        std::ranges::fill(samples_, std::int16_t{0});
    }
    put(samples_, stream.channels, static_cast<int>(stream.sampleRate),
        input.StartTime() + samplesToTime(done, stream.sampleRate));
    return Step::Decoded;
}

// Into the bytes that the encoder was given, over which the CRC runs.
void CRaAPEPlugin::interleave(std::size_t blocks) {
    const auto channels = static_cast<std::size_t>(decoder_.stream.channels);
    const auto width = static_cast<std::size_t>(decoder_.stream.bitsPerSample / 8);
    // 8-bit PCM is unsigned, so -128 to 127 becomes 0 to 255. Wider samples are signed, lowest
    // byte first: -2 in 16 bits gives FE FF.
    const std::int32_t offset = width == 1 ? 128 : 0;
    pcm_.resize(blocks * channels * width);
    auto byte = pcm_.begin();
    for (std::size_t i = 0; i < blocks; ++i) {
        for (std::size_t channel = 0; channel < channels; ++channel) {
            auto sample = static_cast<std::uint32_t>((channel == 0 ? left_ : right_)[i] + offset);
            for (std::size_t n = 0; n < width; ++n, sample >>= 8)
                *byte++ = static_cast<std::uint8_t>(sample);
        }
    }
}
