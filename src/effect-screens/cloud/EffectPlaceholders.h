#pragma once

#include "platform/ui/views/UIView.h"

class UILabel;

// What stands in the middle of a grid without cards: an icon, a line that says why, and perhaps a tip.
class EffectPlaceholder : public UIView {
public:
    explicit EffectPlaceholder(const char *glyph) : glyph_(glyph) {}
    void init() override;
    void setTexts(const char *descriptionKey, const char *tipKey = nullptr);
    void layoutSubviews() override;

private:
    const char *glyph_;
    ViewPtr icon_;
    std::shared_ptr<UILabel> descLabel_;
    std::shared_ptr<UILabel> tipsLabel_;
};

// Nobody has shared an effect for the song, or the service didn't say.
class TAEmptyListView : public EffectPlaceholder {
public:
    TAEmptyListView() : EffectPlaceholder("cloud_queue") {}
    void setFailed(bool failed);
};

// Cloud effects are off, or can't be had.
class TAEffectDisabledView : public EffectPlaceholder {
public:
    TAEffectDisabledView() : EffectPlaceholder("cloud_off") {}
    void init() override;
};
