#pragma once

#include "effect-settings/cloud/TAEqualizerModel.h"
#include "platform/ui/views/UIView.h"

class StrengthDials;
class UILabel;

// One effect at a glance: its bands as a single Bézier curve, its three strengths and its preset's name.
class TVAudioEffectView : public UIView {
public:
    void init() override;
    void setEqData(const TAEqualizerModel &model);
    void setMusicStyle(MusicStyle style);

    void layoutSubviews() override;
    void drawRect(QPainter &painter, const QRectF &dirty) override;

private:
    EqualizerLevels gains_;
    std::shared_ptr<StrengthDials> dials_;
    std::shared_ptr<UILabel> musicStyleLabel_;
};
