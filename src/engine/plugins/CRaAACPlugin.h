/*
 * Names the AAC format and configures its decoder; the base class does the rest.
 */
#pragma once

#include "engine/plugins/CRaCodecPlugin.h"

class CRaAACPlugin final : public CRaCodecPlugin {
public:
    CRaAACPlugin();
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::Aac; }

private:
    [[nodiscard]] RaResult configure(const RaAudioInfo &format) override;
};
