/*
 * Runs a whole encoded stream through the matching decoder while the object is being built, so
 * that a test then just reads the 16-bit samples and the number of failures. Both ways count a
 * refused set-up as one failure and go on to no payload.
 */
#pragma once

#include "decoders/wma/WmaDecoder.h"
#include "decoders/wmapro/WmaProDecoder.h"
#include "support/wma/Encoding.h"

namespace wmatest {

// Feeds a stream's payloads to its decoder.
struct Decoded {
    explicit Decoded(const Stream &stream, bool keepsSamples = true) : keepsSamples_(keepsSamples) {
        if (stream.record.formatTag == WmaFormatTag::Pro)
            decodePro(stream);
        else
            decode(stream);
    }

    std::vector<std::int16_t> samples; // interleaved
    int failures = 0;

private:
    void decode(const Stream &stream) {
        WmaDecoder decoder;
        std::size_t frameBytes = 0;
        failures = wmaDecoderInit(decoder, stream.record, parsedTables(), frameBytes) != 0;
        std::vector<std::int16_t> frame(frameBytes / 2);
        // After a failed set-up the range is empty, so no packet reaches the decoder.
        for (const auto &payload : std::span(stream.payloads).first(failures ? 0 : stream.payloads.size())) {
            wmaDecoderSetPacket(decoder, payload.bytes);
            // The count belongs to the packet just set. A frame that fails adds no samples, so
            // what follows moves up.
            for (int i = 0; i < decoder.packetFrameCount; ++i)
                if (wmaDecoderDecodeFrames(decoder, frame) < 0)
                    ++failures;
                else if (keepsSamples_)
                    samples.insert(samples.end(), frame.begin(), frame.end());
        }
    }

    void decodePro(const Stream &stream) {
        WmaProDecoder decoder;
        if ((failures = wmaProDecoderInit(stream.record, parsedTables(), decoder) != 0))
            return;
        std::vector<float> frame(stream.record.channels * decoder.frames->config().frameLength);
        for (const auto &payload : stream.payloads) {
            for (std::span<const std::uint8_t> rest = payload.bytes; !rest.empty();) {
                std::size_t written = 0;
                const int consumed = wmaProDecoderDecodePacket(decoder, frame, written, rest);
                failures += consumed <= 0;
                // A call that fails or consumes nothing gives up the rest of the payload;
                // otherwise the loop would not end.
                rest = rest.subspan(consumed > 0 ? consumed : rest.size());
                for (std::size_t i = 0; i < written && keepsSamples_; ++i)
                    samples.push_back(decoders::wma::roundedSample(frame[i] * 32767));
            }
        }
    }

    bool keepsSamples_;
};

} // namespace wmatest
