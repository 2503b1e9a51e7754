#pragma once

#include "platform/ui/scrolling/UICollectionReusableView.h"

class StrengthDials;
class TVCurveView;
class UIImageView;
class UILabel;
struct TAEqualizerModel;

// What the cards of shared and of bound effects have in common: the curve and the three dials, on white, or
// on blue while the card is the chosen one.
class EffectCard : public UICollectionReusableView {
public:
    static constexpr QSizeF Size{304, 50};

    // A grid for cards, and the insets that keep them together in its middle.
    [[nodiscard]] static std::shared_ptr<UICollectionView> makeGrid();
    [[nodiscard]] static QMarginsF gridInsets(double width);

    void init() override;
    bool chosen() const { return chosen_; }
    virtual void setChosen(bool chosen);

protected:
    void placeSound(const QRectF &curve, const QRectF &dials);
    void showSound(const TAEqualizerModel &model);

private:
    std::shared_ptr<UIImageView> cardImageView_;
    std::shared_ptr<TVCurveView> curveView_;
    std::shared_ptr<StrengthDials> dials_;
    bool chosen_ = false;
};

// The line above the cards that says what they are.
class EffectCardsHeader : public UICollectionReusableView {
public:
    static constexpr double Height = 30;

    void init() override;
    void setText(const QString &text);
    void layoutSubviews() override;

private:
    std::shared_ptr<UILabel> label_;
};

// Makes a square view round and loads the picture into it.
void showEffectAvatar(UIImageView &view, const QString &address);
