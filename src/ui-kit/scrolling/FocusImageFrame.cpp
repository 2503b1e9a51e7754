/*
 * Runs a carousel on a paging scroll view whose content is two pages wider than the number of
 * items. Page p lies at offset (p + 1) * width, so that a copy of the last item fits before page 0
 * and a copy of the first after the last page. The scroll offset is the one record of the
 * position: the current item, the dots and the spoken title are derived from it. Moves by code go
 * to an original page and restart the timer; a drag stops the timer and may end on a copy, which
 * didEndDecelerating swaps for its original.
 */
#include "ui-kit/scrolling/FocusImageFrame.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/Unheard.h"
#include "platform/ui/controls/UIPageControl.h"
#include "platform/ui/views/UIImageView.h"

#include <QUrl>
#include <cmath>

namespace {

constexpr Milliseconds SwitchTime{5000};
constexpr double WindowWidth = 404;
constexpr double DotRoom = 16;
constexpr double DotsHeight = 24;

} // namespace

void FocusImageFrame::init() {
    UIView::init();
    setAutoresizing(Flexible::Width | Flexible::Height);
    // Cuts off at the frame what the scroll view, which doesn't clip, shows beside its window.
    setClipsToBounds(true);
    placeholder_ = UIImage::named("RecommendPosterDefaultImage.jpg");

    scrollView_ = add<Unheard<UIScrollView>>({});
    scrollView_->setDelegate(weak(this));
    scrollView_->setPaging(true);
    scrollView_->setShowsIndicators(false, false);
    scrollView_->setClipsToBounds(false); // the neighbours show beside the window
    scrollView_->addGestureRecognizer(std::make_shared<UIGestureRecognizer>(
        UIGestureRecognizer::Tap, weak(this), [this](UIGestureRecognizer &) {
            // The item is copied, so the delegate may set new items during the call. On an empty
            // list the index is 0, which would be out of range.
            if (const auto delegate = delegate_.lock(); delegate && !items_.isEmpty())
                delegate->didSelectItem(*this, FocusImageItem(items_[indexOfCurrentItem()]));
        }));
    leftMark_ = addMarkView(-1);
    rightMark_ = addMarkView(1);
    pageControl_ = add<Unheard<UIPageControl>>({});
    pageControl_->addTarget(
        weak(this), [this](UIControl &) { switchToFocusImage(pageControl_->currentPage()); },
        ControlEvent::ValueChanged);
}

AccessibleElement FocusImageFrame::accessibleElement() {
    if (items_.isEmpty())
        return {};
    const auto title = items_[indexOfCurrentItem()].title;
    // The qualified call skips virtual dispatch and so gets the page control's own answer, not
    // that of the Unheard type it was made as.
    return {.role = QAccessible::Button,
            .name = title.isEmpty() ? Bundle::text("Spoken Poster") : title,
            .isPressable = true,
            .scale = count() > 1 ? pageControl_->UIPageControl::accessibleElement().scale : std::nullopt};
}

ViewPtr FocusImageFrame::addMarkView(int step) {
    const auto mark = add<Unheard<UIView>>({});
    mark->setBackground(QColor(0, 0, 0, 102));
    // A tap and a sideways drag do the same: the step belongs to the side, whichever way the
    // finger went.
    const auto ended = [this, step](UIGestureRecognizer &gesture) {
        if (gesture.state() == GestureState::Ended)
            switchToFocusImage(indexOfCurrentItem() + step);
    };
    // The page around the carousel keeps the drags that go up and down.
    struct Sideways : UIGestureRecognizerDelegate {
        bool shouldBegin(UIGestureRecognizer &pan) override {
            const auto way = pan.translationIn(*pan.view());
            return std::abs(way.x()) > std::abs(way.y());
        }
    };
    const auto pan = std::make_shared<UIGestureRecognizer>(UIGestureRecognizer::Pan, weak(this), ended);
    // The pointer shares ownership with the mark but points to the Sideways attached to it, so
    // that needs no owner of its own.
    pan->setDelegate(std::shared_ptr<Sideways>(mark, &mark->attached<Sideways>()));
    mark->addGestureRecognizer(pan);
    mark->addGestureRecognizer(
        std::make_shared<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this), ended));
    return mark;
}

void FocusImageFrame::setPosterStyle(PosterStyle style) {
    style_ = style;
    layoutSubviews();
}

void FocusImageFrame::setBackgroundColor(const QColor &color) {
    scrollView_->setBackground(color);
}

void FocusImageFrame::setFocusImageItems(const QList<FocusImageItem> &items) {
    if (items == items_) {
        // Position and timer stay as they are; only the pictures are asked for again.
        for (const auto &[page, poster] : posters_)
            loadPicture(page);
        return;
    }
    // buildPages fills in missing pages only, so posters of the old items have to go before the
    // new items are laid out.
    for (const auto &[page, poster] : std::exchange(posters_, {}))
        poster->removeFromSuperview();
    items_ = items;
    pageControl_->setPageCount(count() > 1 ? count() : 0);
    scrollView_->setScrollEnabled(count() > 1);
    layoutSubviews();
    moveToPage(0, false);
    // New items also end an earlier pause.
    resume();
}

// The pages

void FocusImageFrame::layoutSubviews() {
    const auto size = bounds().size();
    // In Window style a frame 1000 wide gives a window of 404 with 298 on each side; in a frame
    // narrower than 404 the sides are 0.
    const double width = style_ == PosterStyle::Window ? std::min(WindowWidth, size.width()) : size.width();
    const double side = (size.width() - width) / 2;
    // Read before the scroll view is resized, because the page is offset divided by width: offset
    // 808 is page 1 at width 404, but would be taken for page 2 at width 320.
    const int current = indexOfCurrentItem();
    const bool resized = width != scrollView_->bounds().width();
    scrollView_->setFrame({side, 0, width, size.height()});
    // Room for the items and one copy at each end; further copies lie outside the content, where
    // they can be seen but not scrolled to.
    scrollView_->setContentSize({width * (count() + 2), size.height()});
    if (resized)
        moveToPage(current, false);
    buildPages();

    leftMark_->setFrame({0, 0, side, size.height()});
    rightMark_->setFrame({side + width, 0, side, size.height()});
    const double dots = DotRoom * (pageControl_->pageCount() + 1);
    pageControl_->setFrame({(size.width() - dots) / 2, size.height() - DotsHeight, dots, DotsHeight});
    pageControl_->setHidden(count() < 2);
}

// Beyond each end stands a copy of the other end, to be swiped to; and beyond that as many more as can be
// seen beside the window.
void FocusImageFrame::buildPages() {
    const auto size = scrollView_->bounds().size();
    if (items_.isEmpty() || size.isEmpty())
        return;
    // With 298 beside a window of 404 this is 1 + 1 = 2 copies at each end; at full width the side
    // is 0 and one copy is enough.
    const int copies = 1 + static_cast<int>(std::ceil(scrollView_->frame().left() / size.width()));
    for (int page = -copies; page < count() + copies; ++page)
        if (!posters_.contains(page)) {
            posters_[page] = scrollView_->add<UIImageView>({});
            posters_[page]->setContentMode(ContentMode::Fill);
            posters_[page]->setClipsToBounds(true);
            loadPicture(page);
        }
    // Posters that were kept are placed again too, since the page size may have changed.
    for (const auto &[page, poster] : posters_)
        poster->setFrame({QPointF(size.width() * (page + 1), 0), size});
}

void FocusImageFrame::loadPicture(int page) {
    posters_[page]->setImageUrl(QUrl(items_[wrapped(page)].imageUrl), placeholder_);
}

int FocusImageFrame::wrapped(int page) const {
    // The remainder of a negative number is negative or zero in C++, hence the added count: of 5
    // items, page -1 gives 4 and page 5 gives 0. An empty list must not reach the division.
    return items_.isEmpty() ? 0 : (page % count() + count()) % count();
}

int FocusImageFrame::shownPage() const {
    const double width = scrollView_->bounds().width();
    // Rounds to the nearest page: offset 808 at width 404 is 2 - 1 = 1. Before the first layout
    // the width is 0, which can't be divided by.
    return width > 0 ? qRound(scrollView_->contentOffset().x() / width) - 1 : 0;
}

int FocusImageFrame::indexOfCurrentItem() const {
    return wrapped(shownPage());
}

void FocusImageFrame::moveToPage(int page, bool animated) {
    // Wrapping makes the target an original page, never a copy.
    scrollView_->setContentOffset({scrollView_->bounds().width() * (wrapped(page) + 1), 0}, animated);
}

// Moving on

void FocusImageFrame::switchToFocusImage(int page) {
    moveToPage(page, true);
    scheduleSwitch();
}

void FocusImageFrame::pause() {
    // The flag outlasts moves by code: switchToFocusImage still moves, but scheduleSwitch sets no
    // timer until resume.
    paused_ = true;
    nextSwitch_ = {};
}

void FocusImageFrame::resume() {
    paused_ = false;
    scheduleSwitch();
}

void FocusImageFrame::scheduleSwitch() {
    // Each timer stands for one switch, and that switch schedules the next. Assigning replaces the
    // one that was waiting, so a move by hand starts the 5 seconds anew.
    nextSwitch_ = !paused_ && count() > 1 ? RunLoop::after(
                                                SwitchTime, [this] { switchNextFocusImage(); })
                                          : Timer();
}

void FocusImageFrame::didScroll(UIScrollView &) {
    pageControl_->setCurrentPage(indexOfCurrentItem());
}

void FocusImageFrame::willBeginDragging(UIScrollView &) {
    nextSwitch_ = {}; // nothing is taken from under the finger
}

void FocusImageFrame::didEndDragging(UIScrollView &view, bool willDecelerate) {
    // Without momentum no deceleration follows, so the end of the move is handled here.
    if (!willDecelerate)
        didEndDecelerating(view);
}

void FocusImageFrame::didEndDecelerating(UIScrollView &) {
    // From a copy to its original, which nobody sees; a finger may have stopped it between two pages.
    const int pages = indexOfCurrentItem() - shownPage();
    scrollView_->setContentOffset(scrollView_->contentOffset() +
                                  QPointF(pages * scrollView_->bounds().width(), 0));
    scheduleSwitch();
}
