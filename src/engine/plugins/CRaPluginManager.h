#pragma once

#include "engine/plugins/IRaPlugin.h"

#include <memory>

// Knows which formats can be decoded, and keeps the one decoder that a pipeline uses at a time.
class CRaPluginManager {
public:
    [[nodiscard]] static bool IsSupported(RaFormatId format);

    // Readies the decoder for the format's iFourCC; the one at hand stays when it fits. See InitDecoder.
    [[nodiscard]] RaResult Create(RaAudioInfo &format);
    void Uninit();
    void Reset();
    [[nodiscard]] RaDecodeResult Decode(CRaMediaBuffer &input, CRaMediaBuffer &output);
    [[nodiscard]] RaDecodeResult Drain(CRaMediaBuffer &output);

private:
    std::unique_ptr<IRaPlugin> plugin_;
};
