#pragma once

#include "engine/pipeline/CRaPorts.h"
#include "engine/plugins/CRaPluginManager.h"

// Decodes compressed frames into buffers of 16-bit sound.
class CRaSimpleTransferElement final : public CRaActive {
public:
    explicit CRaSimpleTransferElement(CRaInputPort &next);

    [[nodiscard]] CRaInputPort &Input() { return input; }
    // Readies the decoder. The format of the sound put out may still change with the first frame.
    [[nodiscard]] RaResult SetMediaType(const RaAudioInfo &source);
    [[nodiscard]] RaAudioInfo &MediaType() { return format; }
    void Stop(); // forgets all that is on its way; the next frame comes from elsewhere
    void Close();

private:
    void Run() override;
    void deliver();
    void end(RaResult reason);

    CRaInputPort input{*this};
    CRaOutputPort output;
    RaAudioInfo format; // of the sound put out; the decoder corrects it
    CRaPluginManager decoder;
    Ref<CRaMediaBuffer> compressed; // being decoded
    Ref<CRaMediaBuffer> decoded;    // being filled
    std::size_t nextSize;
    bool ended = false;
};
