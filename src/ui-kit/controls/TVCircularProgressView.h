#pragma once

#include "platform/ui/views/UIView.h"

#include <numbers>

// A ring whose value is an arc over a track, in a gradient from the bottom to the top, over a picture.
class TVCircularProgressView : public UIView {
public:
    void init() override;

    double value() const { return value_; }
    void setValue(double value); // 0 to 1
    UIImage backgroundImage() const { return backgroundImage_; }
    void setBackgroundImage(const UIImage &image) { change(backgroundImage_, image); }

    void setBeginColor(const QColor &color) { change(beginColor_, color); } // at the bottom
    void setEndColor(const QColor &color) { change(endColor_, color); }
    void setTrackColor(const QColor &color) { change(trackColor_, color); }
    void setCircleWidth(double width) { change(circleWidth_, width); } // at first a fifth of the smaller side
    void setRadius(double radius) { change(radius_, radius); }         // the outer one; 0: as large as fits

    // Radians, clockwise from the right. Equal angles make a full circle; at first it begins at the bottom.
    void setStartingAngle(double angle) { change(startingAngle_, angle); }
    void setEndAngle(double angle) { change(endAngle_, angle); }
    double usedAngle() const;

    void drawRect(QPainter &painter, const QRectF &dirty) override;

private:
    template <class T>
    void change(T &value, const T &to) {
        if (std::exchange(value, to) != to)
            setNeedsDisplay();
    }

    double value_ = 0;
    QColor beginColor_{0x24, 0xea, 0x3b};
    QColor endColor_{0xb5, 0xee, 0xff};
    QColor trackColor_{0xe4, 0xe8, 0xea};
    double circleWidth_ = 0;
    double radius_ = 0;
    double startingAngle_ = std::numbers::pi / 2;
    double endAngle_ = std::numbers::pi / 2;
    UIImage backgroundImage_;
};
