#pragma once

#include "effects/bundle/BundleEffect.h"

// The equalizer: ten levels, set one by one or by a preset.
class EqualizerEffect final : public BundleEffect {
public:
    explicit EqualizerEffect(std::shared_ptr<BundleSession> session)
        : BundleEffect(std::move(session), BundleEffectType::Equalizer) {}

    // All that is set, as one value. Levels are in hundredths of a dB.
    struct Properties {
        std::int16_t preset;
        std::int16_t bandCount;
        std::array<std::int16_t, GraphicEqualizer::Centres.size()> levels;
    };

protected:
    void initialize() override { setPreset(0); }
    int setParameter(effects::Parameter parameter, effects::SentValue value) override;
    int getParameter(effects::Parameter parameter, effects::AskedValue &value) const override;

private:
    void setPreset(int preset);
    int setProperties(const Properties &properties);
    Properties properties() const;
};
