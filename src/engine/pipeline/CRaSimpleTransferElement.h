#pragma once

#include "engine/pipeline/CRaPorts.h"
#include "engine/plugins/CRaPluginManager.h"

// Decodes compressed frames into buffers of 16-bit sound.
class CRaSimpleTransferElement final : public CRaActive {
public:
    explicit CRaSimpleTransferElement(CRaInputPort &next);

    [[nodiscard]] CRaInputPort &Input() { return input_; }
    // Readies the decoder. The format of the sound put out may still change with the first frame.
    [[nodiscard]] RaResult SetMediaType(const RaAudioInfo &source);
    [[nodiscard]] RaAudioInfo &MediaType() { return format_; }
    void Stop(); // forgets all that is on its way; the next frame comes from elsewhere
    void Close();

private:
    void Run() override;
    void deliver();
    void end(RaResult reason);

    CRaInputPort input_{*this};
    CRaOutputPort output_;
    RaAudioInfo format_; // of the sound put out; the decoder corrects it
    CRaPluginManager decoder_;
    Ref<CRaMediaBuffer> compressed_; // being decoded
    Ref<CRaMediaBuffer> decoded_;    // being filled
    std::size_t nextSize_;
    bool ended_ = false;
};
