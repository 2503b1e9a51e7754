/*
 * Works through a payload piece by piece: the decoder writes floats to sound_, which are rounded
 * into frame_ for the base class. The unread part stays in rest_ between calls.
 */
#include "engine/plugins/CRaWMAProPlugin.h"

#include "engine/core/Trace.h"

namespace {
constexpr int MostFailures = 10;
}

bool CRaWMAProPlugin::start(const AsfAudioStreamRecord &stream,
                            const std::shared_ptr<const WmaTables> &tables) {
    if (wmaProDecoderInit(stream, tables, decoder_) != 0)
        return false;
    // Room for one frame of all channels: 2 channels of 2048 samples need 4096.
    sound_.resize(stream.channels * decoder_.frames->config().frameLength);
    frame_.resize(sound_.size());
    failures_ = 0;
    return true;
}

// A lost packet needs no word to the decoder: it sees the gap in the sequence numbers.
CRaAsfPlugin::Outcome CRaWMAProPlugin::decodeFrame() {
    while (!rest_.empty()) {
        std::size_t written = 0;
        const int consumed = wmaProDecoderDecodePacket(decoder_, sound_, written, rest_);
        if (consumed <= 0) {
            engine::trace("Decoder Error");
            // Ten failures in a row count as damage; the eleventh gives the stream up.
            return ++failures_ > MostFailures ? Outcome::Hopeless : Outcome::Damaged;
        }
        // A piece may be used without giving sound, so the loop goes on with what follows it.
        rest_ = rest_.subspan(static_cast<std::size_t>(consumed));
        if (written > 0) {
            std::ranges::transform(sound_, frame_.begin(),
                                   [](float sample) { return decoders::wma::roundedSample(sample * 32767); });
            failures_ = 0;
            return Outcome::Frame;
        }
    }
    return Outcome::PayloadUsed;
}
