#pragma once

#include "lyrics/screens/LyricRowImages.h"
#include "platform/ui/views/UIView.h"

// One row of a LyricView, as large as its text and the glow around it. Scrolling only moves it; karaoke draws
// the strip that has been sung since the last frame; letters and effects are drawn once.
class LyricLineView : public UIView {
public:
    static constexpr double Margin = LyricRowLook::Margin;

    // The value on the pixel grid of the screen, rounded down.
    [[nodiscard]] static double makeValueRegular(double value);

    // Without its images the row draws them itself, in the next frame.
    void setLook(const LyricRowLook &look, const LyricRowImages &images = {});
    const LyricRowLook &look() const { return look_; }
    QSizeF textSize() const { return textSize_; }
    void setTextOrigin(QPointF origin);

    // The first so many points of the text have the sung colour, the rest the other.
    void setColors(const QColor &color, const QColor &sungColor = {}, double sungWidth = 0);
    QColor color() const { return color_; }
    double sungWidth() const { return sungWidth_; }

    QString readableText() const override { return look_.text; }
    void drawRect(QPainter &painter, const QRectF &dirty) override;

private:
    LyricRowLook look_;
    LyricRowImages images_;
    QSizeF textSize_;
    QColor color_;
    QColor sungColor_;
    double sungWidth_ = 0;
};
