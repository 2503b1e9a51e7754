/*
 * Puts a picture at the top of a scroll view and refits it whenever the offset changes.
 * addCoverWithImage() adds the views and registers follow(), which places the picture, the view
 * over it and the one below, and picks the blur from how far the content is pulled. A weak link
 * attached to the scroll view lets the free functions find the picture again.
 */
#include "ui-kit/scrolling/TVCoverView.h"

#include "pictures/ImageProcessing.h"
#include "platform/ui/scrolling/UIScrollView.h"

#include <algorithm>

namespace {

constexpr int BlurSteps = 21; // the sharp picture is one of them
constexpr double PullPerStep = 10;

struct Cover {
    std::weak_ptr<TVCoverView> view;
};

} // namespace

void addCoverWithImage(UIScrollView &view, const UIImage &image, ViewPtr contentView, ViewPtr bottomView,
                       double height, bool usingBlur) {
    if (const auto former = coverView(view))
        former->removeFromSuperview();
    const auto cover = view.add<TVCoverView>({});
    view.attached<Cover>().view = cover;
    view.addSubview(contentView);
    view.addSubview(bottomView);
    cover->setImage(image);
    cover->contentView_ = contentView;
    cover->bottomView_ = bottomView;
    cover->height_ = height;
    if (usingBlur && !image.isNull()) {
        cover->blurImages_.resize(BlurSteps);
        cover->blurImages_[0] = image;
    }
    // The bare pointer is enough because the cover itself owns the observation.
    cover->offset_ = view.observeOffset([cover = cover.get()] { cover->follow(); });
    cover->follow();
}

std::shared_ptr<TVCoverView> coverView(UIScrollView &view) {
    return view.attached<Cover>().view.lock();
}

double coverHeaderViewHeight(UIScrollView &view) {
    const auto cover = coverView(view);
    return cover ? cover->headerHeight() : 0;
}

void removeCoverView(UIScrollView &view) {
    if (const auto cover = coverView(view))
        cover->offset_ = {};
}

void TVCoverView::init() {
    UIImageView::init();
    setContentMode(ContentMode::Fill);
    setClipsToBounds(true);
    setAutoresizing(Flexible::Width);
}

double TVCoverView::headerHeight() const {
    const auto bottom = bottomView_.lock();
    return height_ + (bottom ? bottom->frame().height() : 0);
}

UIImage TVCoverView::blurred(int step) {
    auto &image = blurImages_[static_cast<std::size_t>(step)];
    if (image.isNull()) {
        // Step 1 gives 0.1, step 2 gives 0.14 and step 20 about 0.86. Step 0 is the sharp picture,
        // which is filled in beforehand and so isn't computed.
        float level = 0.1f; // the boxes' sides depend on how single precision rounds this sum
        for (int before = 1; before < step; ++before)
            level += 0.04f;
        image = boxBlurImageWithBlur(blurImages_[0], level);
    }
    return image;
}

void TVCoverView::follow() {
    if (!superview())
        return;
    const auto visible = superview()->bounds();
    const double pull = std::max(0.0, -visible.top());
    // Pulled down by 50, with a width of 320 and a height of 200, the frame is (-50, -50, 420,
    // 250): it fills the gap above while its lower edge stays at 200.
    setFrame({-pull, -pull, visible.width() + 2 * pull, height_ + pull});
    if (const auto bottom = bottomView_.lock())
        bottom->setFrame({0, height_, visible.width(), bottom->frame().height()});

    // At rest 21 is cut to 20, the most blurred; a pull of 50 gives 16, and beyond 200 it is 0,
    // the sharp one.
    const int step = std::clamp(static_cast<int>(BlurSteps - pull / PullPerStep), 0, BlurSteps - 1);
    if (!blurImages_.empty())
        setImage(blurred(step));
    if (const auto content = contentView_.lock()) {
        const double height = content->frame().height();
        // Uses the centre of the frame set above, so the content stays in the middle of the
        // stretched picture.
        content->setFrame({0, center().y() - height / 2, visible.width(), height});
        content->setAlpha(pull > 0 && !blurImages_.empty() ? static_cast<double>(step) / BlurSteps : 1);
    }
}
