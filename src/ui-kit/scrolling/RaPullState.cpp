/*
 * Runs pull to refresh and load more for a scroll view, with one strip above the content and one
 * below it. Each offset change places the strips and turns the distance past an end into a state;
 * the end of a drag starts a fetch if that state is ReleaseReady. A fetch normally widens the
 * inset on its side by the strip's height and asks the delegate, whose answer through
 * loadingFinished or pullToLoadMoreEnded gives the room back. Meanwhile waitForCallBack refuses
 * further pulls, and baseInset keeps the inset that the screen had set.
 */
#include "ui-kit/scrolling/RaPullState.h"

#include "platform/ui/scrolling/UIScrollView.h"
#include "ui-kit/scrolling/ContentLoadState.h"

#include <algorithm>

namespace {

constexpr double StripHeight = RaPullStateView::Height;
constexpr double LoadMoreThreshold = 36;
constexpr double ShortContentRise = 30; // of the lower strip, into a view that its content doesn't fill
constexpr double HangSeconds = 0.2;

double insetOf(const QMarginsF &insets, PullType type) {
    return type == PullType::Refresh ? insets.top() : insets.bottom();
}

} // namespace

RaPullState &RaPullState::of(UIScrollView &view) {
    auto &pull = view.attached<RaPullState>();
    // view_ is null only on the first call for a view, so the observers are set up once however
    // often this is called.
    if (!std::exchange(pull.view_, &view)) {
        pull.offset_ = view.observeOffset([&pull] { pull.contentOffsetChanged(); });
        pull.dragEnd_ = view.observeDragEnd([&pull] { pull.draggingEnded(); });
    }
    return pull;
}

RaPullStateView &RaPullState::ensureStateView(PullType type) {
    auto &view = strip(type).view;
    if (!view) {
        view = view_->add<RaPullStateView>({}, type);
        view->setAutoresizing(Flexible::Width);
        loadThemeElements();
    }
    adjustFrames();
    return *view;
}

void RaPullState::loadThemeElements() {
    for (const auto &one : strips_)
        if (one.view)
            one.view->setColor(loadStateColors(*view_).secondaryText);
}

void RaPullState::clearStateView() {
    for (const auto type : {PullType::Refresh, PullType::LoadMore})
        if (strip(type).view) {
            // Disabling ends a wait, returns the room and drops the wheel handler while the strip
            // still exists. The exchange then puts its settings back to their defaults as well.
            setEnabled(type, false);
            std::exchange(strip(type), {}).view->removeFromSuperview();
        }
}

void RaPullState::setEnabled(PullType type, bool enabled) {
    auto &view = ensureStateView(type);
    hangTheViewBack(type);
    view.setEnabled(enabled);
    view.setHidden(!enabled || !strip(type).ui);
    if (type != PullType::LoadMore)
        return;
    // hangTheViewUp checks neither for AllLoaded nor for a running refresh, so the wheel has to
    // ask takesPulls first.
    const auto wheeled = [this] {
        if (takesPulls(PullType::LoadMore))
            hangTheViewUp(PullType::LoadMore);
    };
    view_->onWishPastBottom(enabled ? Deferred<>(weak(view_), wheeled) : nullptr);
}

void RaPullState::setUiDisabled(bool disabled, PullType type) {
    strip(type).ui = !disabled;
    auto &view = ensureStateView(type);
    view.setHidden(disabled || !view.enabled());
}

PullState RaPullState::state(PullType type) const {
    return strip(type).view ? strip(type).view->pullState() : PullState::Disabled;
}

// Insets and places

QMarginsF RaPullState::baseContentInsets() const {
    auto insets = view_->contentInset();
    // An inset that is not the one set for the strip is the screen's, and newer.
    const auto base = [&](PullType type) {
        // With a base of 10 the waiting strip makes the inset 80, which is answered with 10. If
        // the screen sets 20 meanwhile, that doesn't match 80 and is itself the base.
        const auto &kept = strip(type).baseInset;
        const double inset = insetOf(insets, type);
        return kept && inset == *kept + StripHeight ? *kept : inset;
    };
    return {insets.left(), base(PullType::Refresh), insets.right(), base(PullType::LoadMore)};
}

void RaPullState::setBaseContentInsets(const QMarginsF &insets) {
    auto wanted = insets;
    for (const auto type : {PullType::Refresh, PullType::LoadMore})
        if (auto &base = strip(type).baseInset) {
            // A strip that takes room keeps it: a new bottom inset of 20 is stored as the base,
            // and the view gets 90.
            base = insetOf(insets, type);
            wanted +=
                type == PullType::Refresh ? QMarginsF(0, StripHeight, 0, 0) : QMarginsF(0, 0, 0, StripHeight);
        }
    view_->setContentInset(wanted);
}

void RaPullState::setInset(PullType type, double inset) {
    auto insets = view_->contentInset();
    type == PullType::Refresh ? insets.setTop(inset) : insets.setBottom(inset);
    view_->setContentInset(insets);
}

void RaPullState::adjustFrames() {
    const auto size = view_->bounds().size();
    if (const auto &top = strip(PullType::Refresh).view)
        top->setFrame({0, -StripHeight, size.width(), StripHeight});
    if (const auto &bottom = strip(PullType::LoadMore).view) {
        const auto base = baseContentInsets();
        // In a view 600 high without insets this is 570. Content of 200 puts the strip at 570, so
        // 30 of it show; content of 800 puts it at 800, right after the last row.
        const double lowest = size.height() - base.top() - base.bottom() - ShortContentRise;
        const double content = view_->contentSize().height();
        bottom->setFrame(
            {0, content > lowest ? content : lowest + bottomOffsetY_, size.width(), StripHeight});
    }
}

void RaPullState::bringViewDown(double offset) {
    UIView::animate(
        HangSeconds, [&] { view_->setContentOffset(view_->contentOffset() + QPointF(0, offset)); });
}

// The pull

bool RaPullState::takesPulls(PullType type) const {
    if (state(type) == PullState::Disabled || strip(type).waitForCallBack)
        return false;
    // Loading more waits until a refresh has ended, but a refresh may start while more is being
    // loaded.
    return type == PullType::Refresh ||
           (state(type) != PullState::AllLoaded && view_->contentSize().height() > 0 &&
            !strip(PullType::Refresh).waitForCallBack);
}

void RaPullState::contentOffsetChanged() {
    adjustFrames(); // the content may have another end now
    const auto base = baseContentInsets();
    const double y = view_->contentOffset().y();
    const double top = -base.top();
    // The offset at which the end of the content rests. Content of 1000 in a view of 600 gives
    // 400, so an offset of 440 is a pull of 40 and passes the threshold of 36. Content that
    // doesn't fill the view rests at the top, hence the max.
    const double bottom =
        std::max(top, view_->contentSize().height() + base.bottom() - view_->bounds().height());
    follow(PullType::Refresh, top + topOriginY_ - y, StripHeight);
    follow(PullType::LoadMore, y - bottom, LoadMoreThreshold);
}

void RaPullState::follow(PullType type, double pull, double threshold) {
    if (!takesPulls(type))
        return;
    // Only a finger arms the strip: not a list that bounces off its end, nor one that is on its way back.
    auto &view = *strip(type).view;
    if (view_->isDragging() && pull > 0) {
        view.setHidden(!strip(type).ui);
        view.setPullState(pull > threshold ? PullState::ReleaseReady : PullState::Pulling);
    } else if (view.pullState() == PullState::ReleaseReady) {
        // Without a finger the next offset change disarms the strip, so draggingEnded has to find
        // ReleaseReady before that happens.
        view.setPullState(PullState::Pulling);
    }
    if (view.pullState() == PullState::Pulling || view.pullState() == PullState::ReleaseReady)
        view.followPull(std::max(0.0, pull) / StripHeight, view_->isDragging());
}

void RaPullState::draggingEnded() {
    for (const auto type : {PullType::LoadMore, PullType::Refresh})
        if (state(type) == PullState::ReleaseReady)
            hangTheViewUp(type);
}

// The fetch

void RaPullState::hangTheViewUp(PullType type) {
    auto &view = ensureStateView(type);
    auto &hung = strip(type);
    if (!view.enabled() || hung.waitForCallBack)
        return;
    const auto delegate = delegate_.lock();
    if (!delegate || contentLoadState(*view_) == LoadState::NoWiFi) // nobody would ever end it
        return view.setPullState(PullState::Pulling);

    // Set ahead of the inset, whose change can move the offset: follow then leaves the fetching
    // strip alone.
    hung.waitForCallBack = true;
    view.setPullState(PullState::Fetching);
    view.setHidden(!hung.ui);
    if (hung.animated) {
        // No wait is running here, so the inset is still free of the strip's room. Without
        // animation baseInset stays empty and the inset is untouched.
        hung.baseInset = insetOf(view_->contentInset(), type);
        UIView::animate(HangSeconds, [&] {
            setInset(type, *hung.baseInset + StripHeight);
            view.setAlpha(1);
        });
    }
    // Comes last, so that a delegate that finishes within this call finds the wait and the base
    // inset already in place to be undone.
    type == PullType::Refresh ? delegate->willPullToRefresh() : delegate->willPullToLoadMore();
}

void RaPullState::hangTheViewBack(PullType type) {
    auto &hung = strip(type);
    if (hung.baseInset)
        view_->layoutIfNeeded(); // the rows that have come take its room, or the list would slide back
    // Has to be read before baseInset is reset; afterwards an inset of 80 would count as the
    // screen's own, and the room would never be given back.
    const double base = insetOf(baseContentInsets(), type);
    hung.waitForCallBack = false;
    hung.baseInset.reset();
    // Unseen, a turning picture would still keep the window busy.
    const auto rest = [view = hung.view.get()](bool finished) {
        // Failed and AllLoaded stay as they are. An alpha above 0 means that the strip has been
        // shown again since, perhaps for a new fetch.
        if (finished && view->alpha() == 0 && view->pullState() == PullState::Fetching)
            view->setPullState(PullState::Pulling);
    };
    UIView::animate(HangSeconds,
                    [&] {
                        setInset(type, base);
                        hung.view->setAlpha(0);
                    },
                    {weak(hung.view.get()), rest});
}

void RaPullState::loadingFinished(bool succeeded, PullType type, const QString &tip) {
    if (state(type) == PullState::Disabled)
        return;
    auto &view = *strip(type).view;
    hangTheViewBack(type);
    if (!succeeded)
        view.setPullState(PullState::Failed);
    else if (view.pullState() == PullState::AllLoaded) // the list has begun anew
        view.setPullState(PullState::Pulling);
    else if (type == PullType::LoadMore && view_->contentSize().height() > view_->bounds().height())
        view.setHidden(true); // the new rows stand in its place
    // Follows the state changes, since each of them writes the state's own text over the label.
    if (!tip.isEmpty())
        view.setStateTip(tip);
}

void RaPullState::pullToLoadMoreEnded(const QString &tip) {
    auto &view = ensureStateView(PullType::LoadMore);
    // From here on takesPulls refuses this strip, for the finger and the wheel alike. Being no
    // longer Fetching, it also keeps this state when the fade ends.
    view.setPullState(PullState::AllLoaded);
    if (!tip.isEmpty())
        view.setStateTip(tip);
    hangTheViewBack(PullType::LoadMore);
}
