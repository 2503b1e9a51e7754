/*
 * Starts the WMA decoder and takes sound from the current packet, one call at a time, until its
 * frames are used up.
 */
#include "engine/plugins/CRaWMAPlugin.h"

bool CRaWMAPlugin::start(const AsfAudioStreamRecord &stream, const std::shared_ptr<const WmaTables> &tables) {
    std::size_t frameBytes = 0;
    const bool isTaken = wmaDecoderInit(decoder_, stream, tables, frameBytes) == 0;
    // The decoder gives its frame size in bytes, known only after the init.
    frame_.resize(frameBytes / sizeof(std::int16_t));
    return isTaken;
}

CRaAsfPlugin::Outcome CRaWMAPlugin::decodeFrame() {
    if (decoder_.packetFrameIndex == decoder_.packetFrameCount)
        return Outcome::PayloadUsed;
    return wmaDecoderDecodeFrames(decoder_, frame_) > 0 ? Outcome::Frame : Outcome::Damaged;
}
