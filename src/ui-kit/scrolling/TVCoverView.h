#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/views/UIImageView.h"

class UIScrollView;

// A picture at the top of a scroll view that stretches when the content is pulled down. A blurred one grows
// sharp meanwhile, and the view laid over it fades.
class TVCoverView : public UIImageView {
public:
    void init() override;
    void layoutSubviews() override { follow(); } // the scroll view has another width
    double headerHeight() const;                 // at rest, with the view under it

private:
    friend void addCoverWithImage(UIScrollView &, const UIImage &, ViewPtr, ViewPtr, double, bool);
    friend void removeCoverView(UIScrollView &);

    void follow();
    UIImage blurred(int step);

    std::weak_ptr<UIView> contentView_;
    std::weak_ptr<UIView> bottomView_;
    double height_ = 0;
    std::vector<UIImage> blurImages_; // from sharp to most blurred, each made when first shown; none: no blur
    Observation offset_;
};

// The content view lies over the picture and the bottom view right under it; either may be null.
void addCoverWithImage(UIScrollView &view, const UIImage &image, ViewPtr contentView, ViewPtr bottomView,
                       double height = 200, bool usingBlur = true);
[[nodiscard]] std::shared_ptr<TVCoverView> coverView(UIScrollView &view);
[[nodiscard]] double coverHeaderViewHeight(UIScrollView &view);
void removeCoverView(UIScrollView &view); // it stays where it is, and no longer follows
