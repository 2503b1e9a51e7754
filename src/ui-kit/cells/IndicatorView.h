#pragma once

#include "platform/ui/views/UIView.h"

// The thin bar at the left edge that marks the selected row: a picture, else a colour.
class IndicatorView : public UIView {
public:
    UIImage indicatorImage() const { return image_; }
    void setIndicatorImage(const UIImage &image);
    QColor indicatorColor() const { return color_; }
    void setIndicatorColor(const QColor &color);

protected:
    void paintContent(QPainter &painter) override;

private:
    UIImage image_;
    QColor color_;
};
