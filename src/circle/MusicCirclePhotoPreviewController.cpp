/*
 * Lays pictures out side by side in a paging scroll view and lets the chosen one grow from a given
 * rectangle. viewDidLoad makes the pages without frames, viewDidLayoutSubviews sizes them, and
 * viewDidAppear animates.
 */
#include "circle/MusicCirclePhotoPreviewController.h"

#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/views/UIImageView.h"

void MusicCirclePhotoPreviewController::viewDidLoad() {
    view()->setBackground(QColor(Qt::black));
    pager_ = view()->add<UIScrollView>({});
    pager_->setPaging(true);
    pager_->addGestureRecognizer(make<UIGestureRecognizer>(
        UIGestureRecognizer::Tap, weak(this), [this](UIGestureRecognizer &) { dismiss(false); }));
    for (const QUrl &url : imageArray) {
        const auto page = pager_->add<UIImageView>({});
        page->setContentMode(ContentMode::Fit);
        page->setImageUrl(url);
        pages_.push_back(page);
    }
    // Clamps the index to the pages: with three of them 7 becomes 2, and with none the result is
    // 0.
    selectedIndex = std::max(0, std::min(selectedIndex, static_cast<int>(pages_.size()) - 1));
}

void MusicCirclePhotoPreviewController::viewDidAppear(bool) {
    if (pages_.empty() || photoOriginRect.isEmpty())
        return;
    // The frame read below must be the final one, so the layout has to be done first.
    view()->layoutIfNeeded();
    UIView &page = *pages_[static_cast<std::size_t>(selectedIndex)];
    const QRectF place = page.frame();
    // Pages lie in the scrolled content, so the window rectangle is shifted by the page's origin:
    // on page 2 at a width of 400, x 50 becomes 850. Emptying photoOriginRect keeps the growth
    // from repeating at a later appearance.
    page.setFrame(std::exchange(photoOriginRect, {}).translated(place.topLeft()));
    UIView::animate(0.3, [&] { page.setFrame(place); });
}

void MusicCirclePhotoPreviewController::viewDidLayoutSubviews() {
    const QSizeF size = view()->bounds().size();
    if (size == pager_->frame().size())
        return;
    // The page in view is worked out from the old width, before the frame changes: offset 800 at
    // width 400 is page 2, which at width 700 goes to offset 1400. At the first layout
    // selectedIndex stands as it was set.
    if (const double width = pager_->frame().width(); width > 0)
        selectedIndex = qRound(pager_->contentOffset().x() / width);
    pager_->setFrame({{}, size});
    double x = 0;
    for (const auto &page : pages_)
        page->setFrame({QPointF(std::exchange(x, x + size.width()), 0), size});
    pager_->setContentSize({x, size.height()});
    pager_->setContentOffset({selectedIndex * size.width(), 0});
}
