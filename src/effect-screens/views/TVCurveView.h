#pragma once

#include "effect-settings/EqualizerLevels.h"
#include "platform/ui/views/UIView.h"

#include <QPainterPath>

// A band's height on a curve, its tune: 0 is the top, +15 dB, and 1 the bottom.
[[nodiscard]] constexpr double tuneOfGain(int millibels) {
    return (HighestBandLevel - millibels) / (2.0 * HighestBandLevel);
}
[[nodiscard]] constexpr int gainOfTune(double tune) {
    return static_cast<int>(HighestBandLevel - 2 * HighestBandLevel * tune);
}

// The equalizer's ten bands as one smooth curve from edge to edge.
class TVCurveView : public UIView {
public:
    void setTunes(const EqualizerLevels &gains);
    void setTune(int band, double tune);
    void reset() { setTunes(flatLevels()); }
    [[nodiscard]] QPointF point(int band) const;

    void setLineColor(const QColor &color) { change(lineColor_, color); }
    void setLineWidth(double width) { change(lineWidth_, width); }
    void setFillColor(const QColor &color) { change(fillColor_, color); } // between the curve and 0 dB
    void showOnGrid();                                                    // in white, on the blue pattern

    void drawRect(QPainter &painter, const QRectF &dirty) override;

private:
    template <class T>
    void change(T &value, const T &to) {
        if (std::exchange(value, to) != to)
            setNeedsDisplay();
    }

    QList<double> tunes_ = QList<double>(EqualizerBandCount, 0.5);
    QColor lineColor_{0xb5, 0xd1, 0xd9};
    QColor fillColor_;
    double lineWidth_ = 1;
    bool onGrid_ = false;
};

// Tiles the blue pattern that lies behind curves, with one of its lines through the middle.
void drawEqualizerGrid(QPainter &painter, const QRectF &area);
