/*
 * Gives a view one load overlay and reaches it by searching the view's direct subviews, so nothing
 * else has to remember it. Most setters go through singleContentLoadView, which adds the overlay
 * on first use; the getters, the background colour and the recolouring go through
 * subviewKindOfContentLoadView and leave a view without one as it is. The colours depend on a flag
 * attached to views, which loadStateColors looks for from the view up to its root.
 */
#include "ui-kit/scrolling/ContentLoadState.h"

#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/scrolling/RaPullState.h"

namespace {

struct LoadStateTheme {
    bool insensitive = false;
};

} // namespace

RaContentLoadView &singleContentLoadView(UIView &view) {
    if (auto *overlay = subviewKindOfContentLoadView(view))
        return *overlay;
    const auto overlay = view.add<RaContentLoadView>({{}, view.bounds().size()}, loadStateColors(view));
    overlay->setAutoresizing(Flexible::Width | Flexible::Height);
    return *overlay;
}

RaContentLoadView *subviewKindOfContentLoadView(const UIView &view) {
    // Looks at direct children alone: an overlay deeper down belongs to the view that holds it.
    // The first match wins.
    for (const auto &child : view.subviews())
        if (auto *overlay = dynamic_cast<RaContentLoadView *>(child.get()))
            return overlay;
    return nullptr;
}

void setContentLoadState(UIView &view, LoadState state) {
    singleContentLoadView(view).setState(state);
}

LoadState contentLoadState(const UIView &view) {
    const auto *overlay = subviewKindOfContentLoadView(view);
    return overlay ? overlay->state() : LoadState::NoOverlay;
}

void setContentLoadDelegate(UIView &view, std::weak_ptr<RaContentNetworkStateDelegate> delegate) {
    singleContentLoadView(view).setDelegate(std::move(delegate));
}

void setRemindType(UIView &view, RemindType type) {
    singleContentLoadView(view).setRemindType(type);
}

void setContentTip(UIView &view, const QString &tip, LoadState state) {
    // Stores the text for that state without touching the label, so it has to be set before the
    // state is shown.
    singleContentLoadView(view).setTip(tip, state);
}

void setContentStateTip(UIView &view, const QString &tip) {
    auto &overlay = singleContentLoadView(view);
    // Writes to the label and not to the stored tips, so the next state that shows its text
    // replaces this one. The layout depends on the text's height.
    overlay.tipLabel().setText(tip);
    overlay.setNeedsLayout();
}

QString contentStateTip(const UIView &view) {
    auto *overlay = subviewKindOfContentLoadView(view);
    return overlay ? overlay->tipLabel().text() : QString();
}

void setContentBackgroundColor(UIView &view, const QColor &color) {
    if (auto *overlay = subviewKindOfContentLoadView(view))
        overlay->setBackground(color);
}

void bringStateToFront(UIView &view) {
    // A loaded page has nothing to show, and must keep its touches.
    if (auto &overlay = singleContentLoadView(view); overlay.state() != LoadState::Loaded)
        overlay.setCover();
}

void setLoadStateViewFrame(UIView &view, const QRectF &frame) {
    auto &overlay = singleContentLoadView(view);
    // Without this flag the next setState would stretch the overlay over its superview again.
    overlay.setFrameFixed(true);
    overlay.setFrame(frame);
}

void setLoadStateViewOrigin(UIView &view, QPointF origin) {
    setLoadStateViewFrame(view, {origin, singleContentLoadView(view).frame().size()});
}

void adjustLoadStateFrame(UIView &view, const QRectF &frame) {
    // Cleared first, so that a later resize of the view leaves the given frame alone.
    singleContentLoadView(view).setAutoresizing({});
    setLoadStateViewFrame(view, frame);
}

void loadThemeElementsForLoadStateView(UIView &view) {
    if (auto *scrollView = dynamic_cast<UIScrollView *>(&view))
        RaPullState::of(*scrollView).loadThemeElements();
    if (auto *overlay = subviewKindOfContentLoadView(view))
        overlay->setColors(loadStateColors(view));
}

void setLoadStateThemeInsensitive(UIView &view, bool insensitive) {
    // Set before the recolouring, which reads it through loadStateColors.
    view.attached<LoadStateTheme>().insensitive = insensitive;
    loadThemeElementsForLoadStateView(view);
}

SkinColors loadStateColors(UIView &view) {
    // One flagged ancestor is enough; false on an inner view doesn't cancel true on an outer one.
    for (auto *one = &view; one; one = one->superview())
        if (one->attached<LoadStateTheme>().insensitive)
            return SkinColors::light();
    return SkinColors::current();
}

void clearStateView(UIView &view) {
    if (auto *scrollView = dynamic_cast<UIScrollView *>(&view))
        RaPullState::of(*scrollView).clearStateView();
    else if (auto *overlay = subviewKindOfContentLoadView(view))
        overlay->removeFromSuperview();
}
