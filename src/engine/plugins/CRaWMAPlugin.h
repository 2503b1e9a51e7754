#pragma once

#include "decoders/wma/WmaDecoder.h"
#include "engine/plugins/CRaAsfPlugin.h"

// WMA of versions 1 and 2.
class CRaWMAPlugin : public CRaAsfPlugin {
public:
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::Wma; }

private:
    [[nodiscard]] bool start(const AsfAudioStreamRecord &stream,
                             const std::shared_ptr<const WmaTables> &tables) final;
    void stop() final { decoder_ = {}; }
    void beginPayload(Payload payload) final { wmaDecoderSetPacket(decoder_, payload); }
    [[nodiscard]] Outcome decodeFrame() final;

    WmaDecoder decoder_;
};

// Low and variable bit rates have a format id of their own, and the same decoder.
class CRaWMAFloatPlugin final : public CRaWMAPlugin {
public:
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::WmaFloat; }
};
