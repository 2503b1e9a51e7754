#pragma once

#include "effects/bundle/BundleEffect.h"

// Switches the limiters of all the bundle's effects and holds the volume and the stereo position that it is
// told. The volume itself is applied by the audio output.
class VolumeEffect final : public BundleEffect {
public:
    explicit VolumeEffect(std::shared_ptr<BundleSession> session)
        : BundleEffect(std::move(session), BundleEffectType::Volume) {}

    static constexpr int Silence = -96; // dB

protected:
    void initialize() override { level_ = 0; }
    int setParameter(effects::Parameter parameter, effects::SentValue value) override;
    int getParameter(effects::Parameter parameter, effects::AskedValue &value) const override;
    int setVolume(std::uint32_t left, std::uint32_t right) override;

private:
    void setBalance(int balance);
    int positionBalance() const { return positioned_ ? position_ * -Silence / 1000 : 0; }

    int level_ = 0; // dB
    bool muted_ = false;
    bool positioned_ = false; // the stereo position counts
    int position_ = 0;        // -1000, all left, to 1000
};
