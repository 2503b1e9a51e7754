/*
 * Turns a tree of views into pixels in two separate passes. makeFrame lays the tree out, then
 * update walks it, renews the bitmaps of views that draw themselves and gathers in damage_ the
 * window areas that differ from the last frame; repaint_ receives that region. paint then draws
 * the tree through ViewPainter, back to front. Both passes take each view's place and opacity from
 * Shown, so what is damaged and what is painted agree. Whatever still moves, or is marked too
 * late, sets again_ and thereby brings the next frame.
 */
#include "platform/ui/Composer.h"

#include "platform/ui/UIView.h"
#include "platform/ui/UIWindow.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>

namespace {

constexpr Milliseconds FrameTime{16};
constexpr double Invisible = 0.01;
constexpr int MostDamagedParts = 12;

QPainterPath rounded(const QRectF &rect, double radius) {
    QPainterPath path;
    path.addRoundedRect(rect, radius, radius);
    return path;
}

} // namespace

// What is on the screen at this moment, travels and layer animations included.
struct Composer::Shown {
    QRectF bounds;
    // From the view's own coordinates to those of its superview.
    QTransform toSuperview;
    double alpha;
    bool moving; // the next frame will look different

    explicit Shown(const UIView &view)
        : bounds(view.bounds_.shown()),
          alpha(view.alpha_.shown()),
          moving(view.isTravelling() || view.bounds_.moving() || view.alpha_.moving() ||
                 view.background_.moving()) {
        QPointF offset;
        double scale = 1;
        double angle = 0;
        for (const auto &[key, running] : view.animations_) {
            const auto seconds = view.animationSeconds(running);
            // A paused animation keeps its value but asks for no further frame.
            moving |= !running.animation.endedAt(seconds) && !view.pausedAt_;
            double value = 0;
            if (!running.animation.valueAt(seconds, value))
                continue;
            switch (running.animation.kind) {
            case LayerAnimation::MoveX:
                // Several animations add up: shifts and angles are summed and scales multiplied,
                // so 2 and 0.5 cancel out. Height and alpha replace the value, and the last one in
                // animations_ wins.
                offset.rx() += value;
                break;
            case LayerAnimation::MoveY:
                offset.ry() += value;
                break;
            case LayerAnimation::Rotation:
                angle += value;
                break;
            case LayerAnimation::Scale:
                scale *= value;
                break;
            case LayerAnimation::Height:
                bounds.setHeight(value);
                break;
            case LayerAnimation::Alpha:
                alpha = value;
                break;
            }
        }
        const auto anchor = bounds.topLeft() + view.originOfAnchor(bounds.size());
        const auto center = view.center_.shown() + offset;
        // The left factor applies first: the anchor goes to the origin, the view is turned and
        // scaled around it, and then it is moved to its center. With bounds of 100 by 40, the
        // anchor in their middle and a center of (200, 100), the top left corner lands at (150,
        // 80).
        toSuperview = QTransform::fromTranslate(-anchor.x(), -anchor.y());
        if (scale != 1 || angle != 0)
            toSuperview *= QTransform().rotateRadians(angle).scale(scale, scale);
        toSuperview *= view.transform_.shown() * QTransform::fromTranslate(center.x(), center.y());
    }

    bool visible(const UIView &view) const { return !view.hidden() && alpha >= Invisible; }
};

// Paints one view after another, each in its own coordinates.
class Composer::ViewPainter {
public:
    ViewPainter(QPainter &painter) : painter_(painter) {}

    void paint(const UIView &view) {
        const Shown shown(view);
        if (!shown.visible(view))
            return;
        painter_.save();
        painter_.setTransform(shown.toSuperview, true);
        const bool moved = painter_.transform().type() > QTransform::TxTranslate;
        painter_.setRenderHint(QPainter::SmoothPixmapTransform, moved);
        const auto area = extent(view, shown);
        // The clip is read after the transform is set, so it is in the view's coordinates, like
        // area.
        const auto wanted = painter_.hasClipping() ? painter_.clipBoundingRect() & area : area;
        if (!wanted.isEmpty())
            paintVisible(view, shown, wanted);
        painter_.restore();
    }

private:
    static QRectF extent(const UIView &view, const Shown &shown) {
        auto own = shown.bounds;
        if (view.shadowRadius_ > 0) {
            // Twice the radius covers the widest sheet of paintShadow, which reaches 1.375 times
            // the radius. update reckons with the same 2.
            const double reach = 2 * view.shadowRadius_;
            own.adjust(-reach, -reach, reach, reach);
        }
        if (!view.clips_)
            for (const auto &child : view.subviews_) {
                const Shown inner(*child);
                if (inner.visible(*child))
                    own |= inner.toSuperview.mapRect(extent(*child, inner));
            }
        return own;
    }

    void paintVisible(const UIView &view, const Shown &shown, const QRectF &wanted) {
        const bool rounds = view.clips_ && view.cornerRadius_ > 0;
        const bool holds = !view.subviews_.empty();
        const bool fades = shown.alpha < 1;
        // The direct way, without a layer. Rounding needs a layer only if there is content to cut,
        // and fading only if there are children: at half opacity each, a lower child would shine
        // through the one above it.
        if (view.mask_.isNull() && !(rounds && (holds || view.drawsItself_)) && !(fades && holds)) {
            // Opacity multiplies down the tree: 0.5 within 0.5 gives 0.25.
            painter_.setOpacity(painter_.opacity() * shown.alpha);
            paintParts(view, shown, painter_);
            return;
        }
        // Transparency over children, round clipping and masks work on the finished picture.
        const double scale = painter_.device()->devicePixelRatioF();
        const auto area = wanted.toAlignedRect();
        QImage layer(area.size() * scale, QImage::Format_ARGB32_Premultiplied);
        layer.setDevicePixelRatio(scale);
        layer.fill(Qt::transparent);
        QPainter inner(&layer);
        inner.setRenderHints(painter_.renderHints());
        inner.translate(-area.topLeft());
        inner.setClipRect(area);
        // paintParts may narrow the clip and leaves it so; corners and mask must work on the whole
        // layer again.
        inner.save();
        paintParts(view, shown, inner);
        inner.restore();
        inner.setRenderHint(QPainter::Antialiasing);
        if (rounds) {
            QPainterPath outside;
            // One unit wider than the layer, so that the outer edge of this shape isn't smoothed
            // into the picture.
            outside.addRect(QRectF(area).adjusted(-1, -1, 1, 1));
            // Erases wherever the shape is painted; of the black only the opacity counts.
            inner.setCompositionMode(QPainter::CompositionMode_DestinationOut);
            inner.fillPath(outside - rounded(shown.bounds, view.cornerRadius_), Qt::black);
        }
        if (!view.mask_.isNull()) {
            // Keeps the layer only as far as the mask is opaque.
            inner.setCompositionMode(QPainter::CompositionMode_DestinationIn);
            view.mask_.paint(inner, shown.bounds);
        }
        inner.end();
        painter_.setOpacity(painter_.opacity() * shown.alpha);
        painter_.drawImage(area.topLeft(), layer);
    }

    static void paintParts(const UIView &view, const Shown &shown, QPainter &painter) {
        const auto &bounds = shown.bounds;
        if (view.shadowRadius_ > 0)
            paintShadow(view, bounds, painter);
        const auto background = view.background_.shown();
        // Upright rectangles keep sharp edges; only round corners or a turned painter need
        // smoothing.
        const bool smooth = view.cornerRadius_ > 0 || painter.transform().type() > QTransform::TxScale;
        painter.setRenderHint(QPainter::Antialiasing, smooth);
        if (background.style() != Qt::NoBrush) {
            painter.setBrushOrigin(bounds.topLeft());
            if (view.cornerRadius_ > 0)
                painter.fillPath(rounded(bounds, view.cornerRadius_), background);
            else
                painter.fillRect(bounds, background);
        }
        // Set after shadow and background, since the shadow lies outside the bounds. It holds for
        // children and border too, until the caller restores the painter.
        if (view.clips_)
            painter.setClipRect(bounds, Qt::IntersectClip);

        painter.save();
        if (!view.bitmap_.isNull()) {
            painter.drawImage(bounds, view.bitmap_);
        } else {
            // A picture on its way to another size is the finished one, stretched.
            const auto size = view.bounds().size();
            painter.translate(bounds.topLeft());
            // Finished at 100 wide and shown at 150, the content is stretched by 1.5. An empty
            // size is left out, as it would divide by zero.
            if (!size.isEmpty() && size != bounds.size())
                painter.scale(bounds.width() / size.width(), bounds.height() / size.height());
            painter.translate(-view.bounds().topLeft());
            const_cast<UIView &>(view).paintContent(painter);
        }
        painter.restore();

        ViewPainter children(painter);
        const auto visible = painter.hasClipping() ? painter.clipBoundingRect() : bounds;
        // Searches from the front for a child that covers everything visible, and paints from
        // there on. If the fourth of five does, the first three are skipped; if none does, the
        // search ends at the first and all are painted.
        auto first = view.subviews_.end();
        while (first != view.subviews_.begin() && !hides(**--first, visible)) {
        }
        for (; first != view.subviews_.end(); ++first)
            children.paint(**first);
        const_cast<UIView &>(view).paintOverChildren(painter);

        if (view.borderWidth_ > 0) {
            // A pen paints to both sides of its line, so the line moves inwards by half. A border
            // of 4 with corner radius 10 runs 2 inside with radius 8, and its outer edge meets the
            // bounds.
            const double half = view.borderWidth_ / 2;
            const double radius = std::max(0.0, view.cornerRadius_ - half);
            painter.setRenderHint(QPainter::Antialiasing, smooth);
            painter.setPen(QPen(view.borderColor_, view.borderWidth_));
            painter.setBrush(Qt::NoBrush);
            painter.drawRoundedRect(bounds.adjusted(half, half, -half, -half), radius, radius);
        }
    }

    // Nothing of that area shines through the view: what lies behind needn't be painted.
    static bool hides(const UIView &view, const QRectF &area) {
        const Shown shown(view);
        // When in doubt the answer is false: that costs some painting, while a wrong true would
        // leave a hole.
        if (shown.alpha < 1 || view.hidden() || view.cornerRadius_ > 0 || !view.mask_.isNull() ||
            shown.toSuperview.type() > QTransform::TxTranslate)
            return false;
        const auto background = view.background_.shown();
        return background.style() == Qt::SolidPattern && background.color().alpha() == 255 &&
               shown.toSuperview.mapRect(shown.bounds).contains(area);
    }

    static void paintShadow(const UIView &view, const QRectF &bounds, QPainter &painter) {
        // Thin sheets of growing size add up to a soft edge.
        constexpr int Sheets = 8;
        auto color = view.shadowColor_;
        // Each sheet gets the opacity that makes all eight together reach the wanted one: for 0.5
        // it is about 0.083, as 1 - 0.917^8 is 0.5.
        color.setAlphaF(static_cast<float>(1 - std::pow(1 - color.alphaF(), 1.0 / Sheets)));
        painter.setRenderHint(QPainter::Antialiasing);
        for (int sheet = 0; sheet < Sheets; ++sheet) {
            // With a radius of 8 the sheets reach -3, -1, 1 and so on up to 11. All overlap in the
            // middle, fewer and fewer towards the edge.
            const double reach = view.shadowRadius_ * (2.0 * (sheet + 0.5) / Sheets - 0.5);
            const auto box = bounds.adjusted(-reach, -reach, reach, reach);
            painter.fillPath(rounded(box, std::max(view.cornerRadius_, 0.0) + std::max(reach, 0.0)), color);
        }
    }

    QPainter &painter_;
};

Composer::Composer(UIView &root, std::function<void(const QRegion &)> repaint)
    : root_(root), repaint_(std::move(repaint)) {}

void Composer::schedule() {
    // Set even when a frame is being made, so that makeFrame sees the request and schedules
    // another one at its end.
    again_ = true;
    if (scheduled_ || making_)
        return;
    scheduled_ = true;
    // With the last frame at 1000 and now at 1006, it waits 10 ms; after a longer pause, not at
    // all.
    const auto wait = std::max(Milliseconds(0), last_ + FrameTime - RunLoop::now());
    next_ = RunLoop::after(wait, [this] { makeFrame(); });
}

void Composer::makeFrame() {
    // Layout and drawing run the views' own code, which might let go of the root.
    const auto kept = root_.shared_from_this();
    scheduled_ = false;
    last_ = RunLoop::now();
    making_ = true;
    layOut(root_);
    // Requests made during layout are met by the update that follows; later ones need a new frame.
    again_ = false;
    update(root_, {}, root_.bounds(), false);
    making_ = false;
    if (auto *window = root_.window())
        window->frameMade();
    // Emptied before the call, so damage reported during repaint_ is kept for the next time.
    if (!damage_.isEmpty())
        repaint_(std::exchange(damage_, {}));
    if (again_)
        schedule();
}

void Composer::layOut(UIView &view) {
    // A superview comes first, because its layout may place its children, which are then laid out
    // at their new size.
    view.layoutIfNeeded();
    for (const auto &child : view.subviews())
        layOut(*child);
}

void Composer::update(UIView &view, const QTransform &parentToWindow, const QRectF &clip, bool changed) {
    const Shown shown(view);
    again_ |= view.needsLayout_;
    if (!shown.visible(view)) {
        forget(view);
        return;
    }
    again_ |= shown.moving;
    const auto toWindow = shown.toSuperview * parentToWindow;
    // A view that moves or changes with its subtree takes all below it along; lookChanged_ alone
    // concerns just the view itself.
    const bool subtree = changed || view.subtreeChanged_ || shown.moving;
    bool own = subtree || view.lookChanged_;

    const double scale = root_.window() ? root_.window()->scale() : 1;
    const bool rescaled = !view.bitmap_.isNull() && view.bitmap_.devicePixelRatio() != scale;
    if (view.drawsItself_ && (!view.dirty_.isEmpty() || rescaled)) {
        const auto bounds = view.bounds();
        // At least one pixel each way, as an image without pixels can't be painted on.
        const QSize pixels = (bounds.size() * scale).toSize().expandedTo({1, 1});
        if (view.bitmap_.size() != pixels || rescaled) {
            view.bitmap_ = QImage(pixels, QImage::Format_ARGB32_Premultiplied);
            view.bitmap_.fill(Qt::transparent);
            view.bitmap_.setDevicePixelRatio(scale);
            // A new bitmap is blank, so all of it has to be drawn, not just what was marked.
            view.dirty_ = bounds;
        }
        // Taken out before drawRect, so that what is marked while drawing stays for the next
        // frame.
        const auto dirty = std::exchange(view.dirty_, {});
        QPainter painter(&view.bitmap_);
        painter.translate(-bounds.topLeft());
        painter.setClipRect(dirty);
        // Painting transparency over old pixels would change nothing; as the source it replaces
        // them.
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.fillRect(dirty, Qt::transparent);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        view.drawRect(painter, dirty);
        damage(toWindow.mapRect(dirty) & clip);
    }

    auto reach = shown.bounds;
    if (view.shadowRadius_ > 0)
        reach.adjust(-2 * view.shadowRadius_, -2 * view.shadowRadius_, 2 * view.shadowRadius_,
                     2 * view.shadowRadius_);
    const auto area = toWindow.mapRect(reach) & clip;
    if (own || area != view.painted_) {
        // Both places: the old one is uncovered, the new one covered.
        damage(view.painted_);
        damage(area);
        view.painted_ = area;
    }
    // Reached only by visible views; a hidden one keeps its marks until it is shown again.
    view.lookChanged_ = false;
    view.subtreeChanged_ = false;

    const auto inner = view.clips_ ? toWindow.mapRect(shown.bounds) & clip : clip;
    for (const auto &child : view.subviews())
        update(*child, toWindow, inner, subtree);
}

void Composer::forget(UIView &view) {
    // With painted_ empty, a view that comes back differs from its last area and is painted anew.
    if (!view.painted_.isNull())
        damage(std::exchange(view.painted_, {}));
    for (const auto &child : view.subviews_)
        forget(*child);
    // Outside a frame this brings the one that clears the area; during a frame it just sets
    // again_.
    if (!damage_.isEmpty())
        schedule();
}

void Composer::damage(const QRectF &area) {
    if (area.isEmpty())
        return;
    // One pixel more: smooth edges reach beyond the numbers.
    damage_ += area.toAlignedRect().adjusted(-1, -1, 1, 1);
    // From the thirteenth rectangle on, one large area replaces the many small ones.
    if (damage_.rectCount() > MostDamagedParts)
        damage_ = damage_.boundingRect();
}

void Composer::paint(const UIView &view, QPainter &painter) {
    // Nothing is laid out here, and a bitmap_ is shown as update left it.
    ViewPainter(painter).paint(view);
}
