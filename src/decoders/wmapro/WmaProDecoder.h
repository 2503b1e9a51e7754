#pragma once

#include "decoders/wma/BitReservoir.h"
#include "decoders/wmapro/FrameDecoder.h"

#include <optional>

// WMA Pro, with up to eight channels. Each payload is one of its packets,
// and frames run on from one into the next.
struct WmaProDecoder {
    std::optional<decoders::wmapro::FrameDecoder> frames;
    decoders::wma::BitReservoir carry; // empty when the frame's beginning was lost
    unsigned lastSequence = 0;
    bool packetFinished = true;
    std::size_t resumeBitOffset = 0; // in the first byte that wasn't consumed
    bool dropNextFrame = true;       // the first one has nothing to overlap with
};

// Returns 0 or a WmaProError.
int wmaProDecoderInit(const AsfAudioStreamRecord &stream, std::shared_ptr<const WmaTables> tables,
                      WmaProDecoder &decoder);
void wmaProDecoderReset(WmaProDecoder &decoder); // gives its memory back

// Decodes at most one frame and returns the bytes consumed: the caller comes again with the rest, until there
// is none. `sound` needs room for frameLength samples of each channel; they are interleaved, full scale is
// 1, and `written` tells how many there are. 0 for a packet that is too short and WmaProInvalid for a damaged
// frame: the rest of that packet is lost, and the next call takes a new one.
int wmaProDecoderDecodePacket(WmaProDecoder &decoder, std::span<float> sound, std::size_t &written,
                              std::span<const std::uint8_t> data);
