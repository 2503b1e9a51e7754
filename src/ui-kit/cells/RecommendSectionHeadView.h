#pragma once

#include "platform/ui/scrolling/UICollectionReusableView.h"

class ThemeDescription;
class UILabel;

// The title bar over a section of a collection, in the colours of the skin's tab bar.
class RecommendSectionHeadView : public UICollectionReusableView {
public:
    void init() override;
    void setTextTip(const QString &text);
    UILabel &textTipLabel() { return *label_; }
    void setActiveTheme(const ThemeDescription &theme);
    void setEdegeInsets(const QMarginsF &insets) { insets_ = insets; } // from each frame that it is given

    void setFrame(const QRectF &frame) override;
    void layoutSubviews() override;

private:
    std::shared_ptr<UILabel> label_;
    QMarginsF insets_;
};
