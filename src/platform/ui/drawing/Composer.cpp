#include "platform/ui/drawing/Composer.h"

#include "platform/ui/animation/FrameMoment.h"
#include "platform/ui/drawing/PicturePainter.h"
#include "platform/ui/drawing/ShownView.h"
#include "platform/ui/drawing/StillPart.h"
#include "platform/ui/drawing/ViewPainter.h"
#include "platform/ui/views/UIView.h"
#include "platform/ui/window/UIWindow.h"

#include <QPainter>
#include <QWidget>
#include <algorithm>

namespace {

constexpr Milliseconds FrameTime{16};
constexpr int MostDamagedParts = 12;
constexpr int MostBusyFrames = 1; // a view that changes in each frame isn't worth a cached bitmap

// Under a clip of one rectangle Qt copies pictures plainly, which is much faster than span by span.
QRegion simplified(const QRegion &damage) {
    const auto areaOf = [](const QRect &rect) { return qint64(rect.width()) * rect.height(); };
    qint64 damaged = 0;
    for (const auto &part : damage)
        damaged += areaOf(part);
    return 3 * damaged >= 2 * areaOf(damage.boundingRect()) ? damage.boundingRect() : damage;
}

// Those before it lie behind a screen that fills the area, and cost nothing however they move.
auto firstUncovered(const std::vector<ViewPtr> &views, const QRectF &area) {
    for (auto view = views.end(); view - views.begin() > 1;)
        if (--view; (*view)->frame().contains(area) && ViewPainter::hides(**view, area))
            return view;
    return views.begin();
}

// Something large changes in front of a ground that lies still and hides all behind it.
bool isVeiled(const UIView &view, const std::vector<ViewPtr> &children,
              std::vector<ViewPtr>::const_iterator firstBusy) {
    const auto bounds = view.bounds();
    return firstBusy != children.end() && (*firstBusy)->frame().contains(bounds) &&
           std::any_of(children.begin(), firstBusy,
                       [&](const ViewPtr &child) { return ViewPainter::hides(*child, bounds); });
}

} // namespace

Composer::Composer(UIView &root, std::function<void(const QRegion &)> repaint)
    : root_(root), repaint_(std::move(repaint)) {}

void Composer::schedule() {
    again_ = true;
    if (scheduled_ || making_)
        return;
    if (auto *window = root_.window(); window && !window->surface().updatesEnabled())
        return; // out of sight; it asks again when it comes back
    scheduled_ = true;
    const auto wait = std::max(Milliseconds(0), last_ + FrameTime - RunLoop::now());
    next_ = RunLoop::after(wait, [this] { makeFrame(); });
}

void Composer::makeFrame() {
    const auto kept = root_.shared_from_this();
    scheduled_ = false;
    next_ = {};
    last_ = RunLoop::now();
    const FrameMoment moment(last_);
    making_ = true;
    layOut(root_);
    again_ = false;
    update(root_, {}, root_.bounds(), false);
    making_ = false;
    if (auto *window = root_.window())
        window->frameMade();
    if (!damage_.isEmpty())
        repaint_(simplified(std::exchange(damage_, {})));
    if (again_)
        schedule();
    again_ = false;
}

// A finger that moves on in between would leave half of what it drags where it was.
void Composer::catchUp() {
    if (again_ && !making_)
        makeFrame();
}

void Composer::layOut(UIView &view) {
    view.layoutIfNeeded();
    for (const auto &child : view.subviews())
        layOut(*child);
}

QRectF Composer::draw(UIView &view, double scale) {
    const auto bounds = view.bounds();
    const QSize pixels = (bounds.size() * scale).toSize().expandedTo({1, 1});
    const bool outdated = view.bitmap_.size() != pixels || view.bitmap_.devicePixelRatio() != scale;
    if (!view.drawsItself_ || (view.dirty_.isEmpty() && (!outdated || view.bitmap_.isNull())))
        return {};
    if (outdated) {
        view.bitmap_ = QImage(pixels, QImage::Format_ARGB32_Premultiplied);
        view.bitmap_.fill(Qt::transparent);
        view.bitmap_.setDevicePixelRatio(scale);
        view.dirty_ = bounds;
    }
    PicturePainter painter(view.bitmap_);
    painter.translate(-bounds.topLeft());
    // A clip that ends within a pixel would leave some of what was there.
    const auto dirty = onWholePixels(std::exchange(view.dirty_, {}), painter);
    painter.setClipRect(dirty);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.fillRect(dirty, Qt::transparent);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    view.drawRect(painter, dirty);
    return dirty;
}

void Composer::prepare(UIView &view, double scale) {
    view.layoutIfNeeded();
    draw(view, scale);
    for (const auto &child : view.subviews())
        prepare(*child, scale);
}

bool Composer::update(UIView &view, const QTransform &parentToWindow, const QRectF &clip, bool changed) {
    const ShownView shown(view);
    const bool moves = shown.moving || shown.changing;
    again_ |= view.needsLayout_ || moves;
    if (!shown.visible) {
        forget(view);
        return std::exchange(view.subtreeChanged_, false) || moves;
    }
    const auto toWindow = shown.toSuperview * parentToWindow;
    const bool placed = moves || view.subtreeChanged_;
    const bool isExact = !view.attached_.contains(typeid(StillPart)) ||
                         std::exchange(view.attached<StillPart>().isExact, true);
    const bool subtree = changed || placed || !isExact;
    const auto drawn =
        view.drawsItself_ ? draw(view, root_.window() ? root_.window()->scale() : 1) : QRectF();
    damage(toWindow.mapRect(drawn) & clip);

    const auto area = toWindow.mapRect(shown.extent(view)) & clip;
    if (subtree || view.lookChanged_ || area != view.painted_) {
        damage(view.painted_);
        damage(area);
        view.painted_ = area;
    }
    view.lookChanged_ = false;
    view.subtreeChanged_ = moves; // the frame after the last step of a movement shows where it led

    const bool still = !shown.changing && drawn.isEmpty();
    const auto inner = view.clips_ ? toWindow.mapRect(shown.bounds) & clip : clip;
    const auto children = view.subviews();
    const auto firstSeen =
        firstUncovered(children, view.clips_ ? shown.bounds : toWindow.inverted().mapRect(clip));
    auto firstBusy = children.end();
    for (auto child = children.begin(); child != children.end(); ++child)
        if (child < firstSeen)
            forget(**child);
        else if (update(**child, toWindow, inner, subtree) && firstBusy == children.end())
            firstBusy = child;

    // Of what moves, and of what lies under something large that changes, all that lies still at its back is
    // painted once into a bitmap. At the end the view itself is painted again,
    // unless that would change nothing.
    view.fromPicture_ = false;
    if (!children.empty() && (placed || isVeiled(view, children, firstBusy))) {
        const bool lasts = placed || view.attached_.contains(typeid(StillPart));
        auto &part = view.attached<StillPart>();
        const auto subviews = static_cast<std::size_t>(firstBusy - children.begin());
        if (std::exchange(part.subviews, subviews) != subviews)
            view.picture_ = {};
        const bool isBusy = !still || subviews == 0 || view.stillFrames_ == 0;
        part.busyFrames = isBusy ? part.busyFrames + 1 : 0;
        view.fromPicture_ =
            still && lasts && subviews > 0 && part.busyFrames <= (moves || !placed ? MostBusyFrames : 0);
    } else {
        view.attached_.erase(typeid(StillPart));
    }
    ++view.stillFrames_;
    if (!view.fromPicture_)
        view.picture_ = {};
    again_ |= view.fromPicture_;
    return !still || placed || firstBusy != children.end();
}

void Composer::forget(UIView &view) {
    if (!view.painted_.isNull()) {
        damage(std::exchange(view.painted_, {}));
        schedule();
    }
    if (std::exchange(view.fromPicture_, false))
        view.picture_ = {};
    for (const auto &child : view.subviews_)
        forget(*child);
}

void Composer::damage(const QRectF &area) {
    if (area.isEmpty())
        return;
    // One pixel more: antialiased edges reach beyond the rectangle.
    damage_ += area.toAlignedRect().adjusted(-1, -1, 1, 1);
    if (damage_.rectCount() > MostDamagedParts)
        damage_ = damage_.boundingRect();
}
