#pragma once

#include "platform/ui/views/UIView.h"

// How far something has come: a line of 2 points across the middle of the view. Lets touches through.
class UIProgressView : public UIView {
public:
    void init() override;

    double progress() const { return progress_; }
    void setProgress(double progress); // 0 to 1
    void setProgressColor(const QColor &color);
    void setTrackColor(const QColor &color);
    AccessibleElement accessibleElement() override;

protected:
    virtual QRectF trackRect() const;
    void paintContent(QPainter &painter) override;

private:
    double progress_ = 0;
    QColor progressColor_{0, 122, 255};
    QColor trackColor_{128, 128, 128, 90};
};
