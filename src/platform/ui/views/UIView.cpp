/*
 * Keeps the tree of views, their looks, layout, hit testing and keyed animations, and tells the
 * window's composer when a frame is needed. A parent owns its subviews, while the pointers back to
 * superview and window are plain and cleared by hand. Changes of look or place drop cached
 * pictures up the chain of superviews in pictureChanged, which ends in scheduleFrame.
 * setNeedsLayout just marks a view, and layoutIfNeeded does the work. Animations are measured from
 * a stored start time, so a pause is made up for by moving that start.
 */
#include "platform/ui/views/UIView.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/animation/FrameMoment.h"
#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/drawing/Composer.h"
#include "platform/ui/drawing/StillPart.h"
#include "platform/ui/drawing/ViewPainter.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/window/Application.h"
#include "platform/ui/window/UIWindow.h"

#include <algorithm>
#include <cmath>

// Gestures and subviews may be held elsewhere and live on, so their plain pointers to this view
// must go.
UIView::~UIView() {
    for (const auto &gesture : gestures_)
        gesture->view_ = nullptr;
    for (const auto &view : subviews_) {
        view->superview_ = nullptr;
        view->setWindow(nullptr);
    }
}

UIResponder *UIView::nextResponder() const {
    // The controller comes between its view and the superview in the chain.
    if (const auto controller = controller_.lock())
        return controller.get();
    return superview_;
}

// The tree

void UIView::addSubview(ViewPtr view) {
    insertSubview(std::move(view), static_cast<int>(subviews_.size()));
}

void UIView::insertSubview(ViewPtr view, int index) {
    // The last test keeps the tree free of cycles: a view cannot go into its own descendant.
    if (!view || view.get() == this || isDescendantOf(*view))
        return;
    // Within the same parent only the order changes, so neither the superview nor the window is
    // announced anew. The index counts the subviews without this one.
    if (view->superview_ == this) {
        takeOut(view);
        putIn(view, index);
        view->placeChanged();
        return;
    }
    view->willMoveToSuperview(this);
    if (view->superview_) {
        auto &parent = *std::exchange(view->superview_, nullptr);
        parent.takeOut(view);
        parent.setNeedsLayout();
        parent.pictureChanged();
    }
    view->superview_ = this;
    putIn(view, index);
    // A view that moves within one window never passes through null here, so setWindow returns
    // early and its gestures and movements go on.
    view->setWindow(window_);
    view->placeChanged();
    setNeedsLayout();
}

// Subviews come, go and change places by these two alone.

void UIView::putIn(const ViewPtr &view, int index) {
    subviews_.insert(subviews_.begin() + std::clamp(index, 0, static_cast<int>(subviews_.size())), view);
    forgetStillPart();
}

void UIView::takeOut(const ViewPtr &view) {
    std::erase(subviews_, view);
    forgetStillPart();
}

// The last frame counted how many subviews lie still. Others do now, and the window may be painted before the
// next frame counts again.
void UIView::forgetStillPart() {
    fromPicture_ = false;
    picture_ = {};
}

void UIView::insertSubviewBelow(ViewPtr view, const UIView &sibling) {
    const auto at = std::find_if(subviews_.begin(), subviews_.end(),
                                 [&](const auto &one) { return one.get() == &sibling; });
    // Taking the view out moves later ones down by one. In A, B, C, putting A below C gives index
    // 2 - 1 = 1 and so B, A, C. A sibling that is not found means the top.
    auto index = static_cast<int>(at - subviews_.begin());
    const auto old = std::find(subviews_.begin(), subviews_.end(), view);
    if (old < at)
        --index;
    insertSubview(std::move(view), index);
}

void UIView::bringSubviewToFront(UIView &view) {
    if (view.superview_ == this)
        addSubview(std::static_pointer_cast<UIView>(view.shared_from_this()));
}

void UIView::sendSubviewToBack(UIView &view) {
    if (view.superview_ == this)
        insertSubview(std::static_pointer_cast<UIView>(view.shared_from_this()), 0);
}

void UIView::removeFromSuperview() {
    if (!superview_)
        return;
    // The parent may hold the last reference, and the view is still used after takeOut.
    const auto self = std::static_pointer_cast<UIView>(shared_from_this());
    if (window_)
        window_->touches().leave(*this);
    willMoveToSuperview(nullptr);
    // willMoveToSuperview can be overridden and may have removed the view already.
    if (!superview_)
        return;
    // Has to run before superview_ is cleared, as it walks up through it to drop the parents'
    // pictures.
    placeChanged();
    auto &parent = *std::exchange(superview_, nullptr);
    parent.takeOut(self);
    setWindow(nullptr);
    parent.setNeedsLayout();
    keepForThisTurn(self);
}

void UIView::setWindow(UIWindow *window) {
    if (window_ == window)
        return;
    if (window_) {
        // Leaves the old window tidily: movements jump to their targets and gestures are
        // cancelled. The loop runs over a copy, because a cancelled gesture may change the list.
        window_->composer().forget(*this);
        arrive();
        for (const auto &gesture : std::vector(gestures_))
            gesture->cancel();
    }
    window_ = window;
    // Subviews get the window first, so their didMoveToWindow runs before this view's own.
    for (const auto &view : subviews())
        view->setWindow(window);
    didMoveToWindow();
}

bool UIView::isDescendantOf(const UIView &view) const {
    for (const UIView *one = this; one; one = one->superview_)
        if (one == &view)
            return true;
    return false;
}

ViewPtr UIView::viewWithTag(int tag) const {
    // Looks at itself first, then depth first through the subviews in order.
    if (tag_ == tag)
        return std::const_pointer_cast<UIView>(std::static_pointer_cast<const UIView>(shared_from_this()));
    for (const auto &view : subviews_)
        if (auto found = view->viewWithTag(tag))
            return found;
    return nullptr;
}

// Looks

void UIView::setHidden(bool hidden) {
    if (std::exchange(hidden_, hidden) != hidden)
        placeChanged();
}

void UIView::setAlpha(double alpha) {
    if (alpha_.set(alpha, window_))
        placeChanged();
}

void UIView::setBackground(const QBrush &background) {
    if (background_.set(background, window_))
        lookChanged();
}

void UIView::setClipsToBounds(bool clips) {
    if (std::exchange(clips_, clips) != clips)
        lookChanged(true);
}

void UIView::setCornerRadius(double radius) {
    // The radius shapes the subviews too, but only where they are clipped to it.
    if (std::exchange(cornerRadius_, radius) != radius)
        lookChanged(clips_);
}

void UIView::setBorder(double width, const QColor &color) {
    borderWidth_ = width;
    borderColor_ = color;
    lookChanged();
}

void UIView::setShadow(const QColor &color, double radius) {
    shadow_ = {color, radius};
    lookChanged();
}

void UIView::setMask(const UIImage &mask) {
    mask_ = mask;
    lookChanged(true);
}

void UIView::lookChanged(bool ofSubtree) {
    lookChanged_ = true;
    subtreeChanged_ |= ofSubtree;
    pictureChanged();
}

void UIView::placeChanged() {
    subtreeChanged_ = true;
    // A view that is merely moved or faded still looks the same inside. pictureChanged clears the
    // whole chain, this view included, so its own picture and count are saved and put back.
    const auto ownPicture = picture_;
    const int ownStillFrames = stillFrames_;
    pictureChanged();
    picture_ = ownPicture;
    stillFrames_ = ownStillFrames;
}

void UIView::pictureChanged() {
    const UIView *changed = nullptr;
    // Goes from this view to the root, with changed as the child it came from. A superview whose
    // picture covers only its still subviews keeps it if that child is not among them; the walk
    // goes on above it all the same.
    for (auto *view = this; view; changed = std::exchange(view, view->superview_)) {
        if (changed && view->fromPicture_ && !view->attached<StillPart>().holds(*changed, view->subviews_))
            continue;
        view->picture_ = {};
        view->stillFrames_ = 0;
    }
    scheduleFrame();
}

void UIView::contentChanged() {
    lookChanged();
}

// Every change to a view comes by here.
void UIView::scheduleFrame() const {
    if (!RunLoop::isMain())
        qFatal("A view was changed outside the main thread");
    if (window_)
        window_->composer().schedule();
}

// Layout and drawing

void UIView::setNeedsLayout() {
    // Layout that a view asks of itself while it lays out would loop for ever.
    if (layingOut_)
        return;
    needsLayout_ = true;
    scheduleFrame();
}

void UIView::layOutLater() {
    // Asks in a later turn, when layingOut_ no longer swallows the request.
    RunLoop::onMain({weak(this), [this] { setNeedsLayout(); }});
}

void UIView::layoutIfNeeded() {
    if (!needsLayout_ || layingOut_)
        return;
    // Layout code may drop the last outside reference to the view or its controller; both are held
    // until the flags are reset.
    const auto self = shared_from_this();
    const auto controller = controller_.lock();
    layingOut_ = true;
    if (controller)
        controller->viewWillLayoutSubviews();
    layoutSubviews();
    if (controller)
        controller->viewDidLayoutSubviews();
    layingOut_ = false;
    needsLayout_ = false;
}

void UIView::setNeedsDisplay() {
    setNeedsDisplay(bounds());
}

void UIView::setNeedsDisplay(const QRectF &rect) {
    // Areas add up in dirty_; what lies outside the bounds, or belongs to a view that does not
    // draw itself, is ignored.
    const auto visible = rect & bounds();
    if (!drawsItself_ || visible.isEmpty())
        return;
    dirty_ |= visible;
    pictureChanged();
}

void UIView::drawRect(QPainter &painter, const QRectF &dirty) {
    Q_UNUSED(painter)
    Q_UNUSED(dirty)
}

UIImage UIView::snapshot() {
    const double scale = Screen::scale();
    Composer::prepare(*this, scale);
    return UIImage(ViewPainter::picture(*this, scale), scale);
}

AccessibleElement UIView::accessibleElement() {
    // An enabled tap recognizer makes the view a button, with or without text. Text alone makes it
    // static text.
    const bool hearsTaps = std::ranges::any_of(gestures_, [](const GesturePtr &gesture) {
        return gesture->enabled() && gesture->kind() == UIGestureRecognizer::Tap;
    });
    auto text = readableText();
    if (hearsTaps && text.isEmpty() && subviews_.empty())
        text = Bundle::text("Spoken Close"); // the bare ground beside a menu
    const auto role = hearsTaps        ? QAccessible::Button
                      : text.isEmpty() ? QAccessible::NoRole
                                       : QAccessible::StaticText;
    return {.role = role, .name = text, .isPressable = hearsTaps};
}

// Touches

UIView *UIView::hitTest(QPointF point) {
    // A view that fails here hides its subviews from touches as well, even those that reach beyond
    // its bounds.
    if (hidden_ || alpha() < 0.01 || !interactive_ || !pointInside(point))
        return nullptr;
    const auto children = subviews();
    // Backwards, since the last subview lies on top. The inverse transform turns the point into
    // the subview's own coordinates.
    for (auto view = children.rbegin(); view != children.rend(); ++view)
        if (auto *hit = (*view)->hitTest((*view)->toSuperview().inverted().map(point)))
            return hit;
    return this;
}

void UIView::addGestureRecognizer(GesturePtr gesture) {
    // A gesture belongs to one view at a time.
    if (auto *former = gesture->view())
        former->removeGestureRecognizer(*gesture);
    gesture->view_ = this;
    gestures_.push_back(std::move(gesture));
}

void UIView::removeGestureRecognizer(UIGestureRecognizer &gesture) {
    const auto at = std::find_if(gestures_.begin(), gestures_.end(),
                                 [&](const auto &one) { return one.get() == &gesture; });
    if (at == gestures_.end())
        return;
    keepForThisTurn(*at);
    gesture.leaveView();
    gestures_.erase(at);
}

void highlightInside(UIView &view, bool highlighted) {
    for (const auto &child : view.subviews()) {
        // Leaves out controls with all they contain, as they have a highlight of their own.
        if (dynamic_cast<UIControl *>(child.get()))
            continue;
        child->setHighlighted(highlighted);
        highlightInside(*child, highlighted);
    }
}

// Movement

bool UIView::isTravelling() const {
    // A change of the bounds' origin alone, as in scrolling, does not count as travelling.
    const bool resizes = bounds_.moving() && bounds_.shown().size() != bounds().size();
    return resizes || center_.moving() || transform_.moving();
}

void UIView::arrive() {
    bounds_.arrive();
    center_.arrive();
    transform_.arrive();
    alpha_.arrive();
    background_.arrive();
}

void UIView::addAnimation(const QString &key, LayerAnimation animation) {
    // An animation with the same key is replaced, and its stopped callback hears false.
    removeAnimation(key);
    auto &running = animations_[key];
    // Added during a pause, it starts at the moment of the pause. Resuming moves that by the
    // pause's length, so it begins just then.
    running.start = pausedAt_.value_or(RunLoop::now());
    running.animation = std::move(animation);
    if (!pausedAt_)
        awaitEnd(key, running);
    placeChanged();
}

void UIView::awaitEnd(const QString &key, RunningAnimation &running) {
    const auto &animation = running.animation;
    if (animation.repeat <= 0)
        return;
    // With a delay of 0.5, 3 rounds of 2 seconds and 2 seconds gone, 4.5 are left. An overdue end
    // is set to 0.
    const double rest = animation.delay + animation.duration * animation.repeat - animationSeconds(running);
    running.end = RunLoop::after(Milliseconds(std::max(0ll, std::llround(rest * 1000))),
                                 [this, key] { endAnimation(key, true); });
}

void UIView::removeAnimation(const QString &key) {
    const auto at = animations_.find(key);
    if (at == animations_.end())
        return;
    // Saved before erase destroys the entry. It is called by way of the run loop, so the caller is
    // not interrupted by foreign code.
    auto stopped = std::move(at->second.animation.stopped);
    animations_.erase(at);
    if (stopped)
        RunLoop::onMain({Unowned, [stopped = std::move(stopped)] { stopped(false); }});
    placeChanged();
}

void UIView::endAnimation(const QString &key, bool finished) {
    auto &running = animations_.at(key);
    // Taken out so that it is called once, even if holdEnd leaves the entry in place to keep
    // showing the last state.
    const auto stopped = std::exchange(running.animation.stopped, {});
    const auto self = shared_from_this();
    if (!running.animation.holdEnd)
        animations_.erase(key);
    placeChanged();
    if (stopped)
        stopped(finished);
}

void UIView::setAnimationsPaused(bool paused) {
    if (paused == pausedAt_.has_value())
        return;
    if (paused) {
        pausedAt_ = RunLoop::now();
        // Without their timers the animations cannot end during the pause.
        for (auto &[key, running] : animations_)
            running.end = {};
        return;
    }
    // Started at 1000, paused at 1400 and resumed at 3000, an animation gets the start 2600 and
    // goes on at 400 ms. pausedAt_ must be cleared before awaitEnd, which would otherwise measure
    // against the old moment.
    const auto rest = RunLoop::now() - *pausedAt_;
    pausedAt_.reset();
    for (auto &[key, running] : animations_) {
        running.start += rest;
        awaitEnd(key, running);
    }
    placeChanged();
}

double UIView::animationSeconds(const RunningAnimation &running) const {
    // What begins between a frame and its painting is shown at its beginning.
    const auto now = pausedAt_.value_or(std::max(FrameMoment::now(), running.start));
    return static_cast<double>((now - running.start).count()) / 1000;
}
