#pragma once

#include "platform/ui/views/UIImageView.h"

// The ground of a bar: a skin's picture, or else a plain colour with a thin line along one edge.
class BlurredBackgroundView : public UIView {
public:
    enum class EdgeLineStyle { Bottom = 0, Top = 1, None = 2 };

    void setBackgroundImage(const UIImage &image);       // null: no picture
    void setBlurredBackgroundColor(const QColor &color); // ignored while there is a picture
    void clearContent() { setBackgroundImage({}); }

    ContentMode imageContentMode() const { return imageContentMode_; }
    void setImageContentMode(ContentMode mode);
    EdgeLineStyle edgeLineStyle() const { return edgeLineStyle_; }
    void setEdgeLineStyle(EdgeLineStyle style);

    std::shared_ptr<UIImageView> imageView() const { return imageView_; } // null without a picture
    ViewPtr edgeLine() const { return edgeLine_; }                        // null without a line

    void layoutSubviews() override;

private:
    void setHasEdgeLine(bool has);

    ContentMode imageContentMode_ = ContentMode::Top;
    EdgeLineStyle edgeLineStyle_ = EdgeLineStyle::Bottom;
    std::shared_ptr<UIImageView> imageView_;
    ViewPtr edgeLine_;
};
