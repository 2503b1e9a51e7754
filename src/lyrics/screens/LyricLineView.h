#pragma once

#include "platform/ui/views/UIView.h"

#include <QFont>

// One row of a LyricView, as large as its text and the glow around it. Scrolling only moves it; karaoke draws
// the strip that has been sung since the last frame; glow, shadow and outline are drawn once.
class LyricLineView : public UIView {
public:
    static constexpr double Margin = 6;

    // An invalid colour leaves its effect out.
    struct Look {
        QString text;
        QFont font;
        QColor shadow = {};
        QColor glow = {};
        QColor outline = {};
        QColor sungOutline = {}; // lies over the other as far as the row is sung
        bool operator==(const Look &) const = default;
    };

    // The value on the pixel grid of the screen, rounded down.
    [[nodiscard]] static double makeValueRegular(double value);

    void setLook(const Look &look);
    const Look &look() const { return look_; }
    QSizeF textSize() const { return textSize_; }
    void setTextOrigin(QPointF origin);

    // The first so many points of the text have the sung colour, the rest the other.
    void setColors(const QColor &color, const QColor &sungColor = {}, double sungWidth = 0);
    QColor color() const { return color_; }
    double sungWidth() const { return sungWidth_; }

    QString readableText() const override { return look_.text; }
    void drawRect(QPainter &painter, const QRectF &dirty) override;

private:
    void drawLetters(QPainter &painter, const QColor &color, QPointF shift = {}) const;
    void drawBorder(QPainter &painter, const QColor &color) const;
    void prepareEffects(double scale);

    Look look_;
    QSizeF textSize_;
    QColor color_;
    QColor sungColor_;
    double sungWidth_ = 0;

    UIImage back_;
    UIImage sungOutline_;
    double effectsScale_ = 0; // 0: not drawn yet
};
