/*
 * Connects the WMA Pro decoder to the ASF payload handling, with floating-point sound as an
 * intermediate step.
 */
#pragma once

#include "decoders/wmapro/WmaProDecoder.h"
#include "engine/plugins/CRaAsfPlugin.h"

class CRaWMAProPlugin final : public CRaAsfPlugin {
public:
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::WmaPro; }

private:
    [[nodiscard]] bool start(const AsfAudioStreamRecord &stream,
                             const std::shared_ptr<const WmaTables> &tables) override;
    void stop() override { wmaProDecoderReset(decoder_); }
    void beginPayload(Payload payload) override { rest_ = payload; }
    [[nodiscard]] Outcome decodeFrame() override;

    WmaProDecoder decoder_;
    // A view, not a copy: the payload's bytes must stay valid until decodeFrame() has used them
    // up.
    Payload rest_;
    std::vector<float> sound_;
    int failures_ = 0; // since the last good frame
};
