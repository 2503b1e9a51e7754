/*
 * Paints a view and its subviews back to front and leaves out much of what can't be seen. paint
 * sets the view's transform, and paintVisible then picks one of three ways: straight on the
 * device, through a bitmap when opacity, round clipping or a mask concerns the whole, or from a
 * kept picture with the remaining subviews over it. paintInto fills such bitmaps with a second
 * ViewPainter that runs the same paintBack and paintFront. Clip and opacity set on the way last
 * until paint restores the painter.
 */
#include "platform/ui/drawing/ViewPainter.h"

#include "platform/ui/drawing/LargeBitmap.h"
#include "platform/ui/drawing/PaintBitmap.h"
#include "platform/ui/drawing/PicturePainter.h"
#include "platform/ui/drawing/ShownView.h"
#include "platform/ui/drawing/StillPart.h"
#include "platform/ui/views/UIView.h"

#include <QPainterPath>
#include <QVarLengthArray>
#include <algorithm>
#include <cmath>
#include <span>

namespace {

constexpr double MostKeptPixels = 8e6;
constexpr QMarginsF LastDigits(1e-5, 1e-5, 1e-5, 1e-5); // of a place, in points: nobody sees them

QPainterPath rounded(const QRectF &rect, double radius) {
    QPainterPath path;
    path.addRoundedRect(rect, radius, radius);
    return path;
}

// A gradient or texture counts as not solid, even if it is opaque.
bool isSolid(const QBrush &brush) {
    return brush.style() == Qt::SolidPattern && brush.color().alpha() == 255;
}

// The area, less a cover that reaches across it from one edge. It keeps a point under the cover's own edge,
// which may fall between two pixels.
QRectF without(QRectF area, const QRectF &cover) {
    // Only a cover that passes at least three edges leaves a rectangle. An area from 0 to 100
    // under a cover from 30 to 100 of full height shrinks to 0 to 31; a cover past all four edges
    // leaves nothing.
    const bool left = cover.left() <= area.left(), right = cover.right() >= area.right();
    const bool top = cover.top() <= area.top(), bottom = cover.bottom() >= area.bottom();
    if (!cover.intersects(area) || left + right + top + bottom < 3)
        return area;
    if (!left)
        area.setRight(std::min(area.right(), cover.left() + 1));
    else if (!right)
        area.setLeft(std::max(area.left(), cover.right() - 1));
    else if (!top)
        area.setBottom(std::min(area.bottom(), cover.top() + 1));
    else if (!bottom)
        area.setTop(std::max(area.top(), cover.bottom() - 1));
    else
        return {};
    return area;
}

// The pixels whose middle lies in that area of a view which begins at that place of the device.
QRectF nearestPixels(const QRectF &area, const QPointF &origin, double scale) {
    // Rounds a corner on the device and maps it back. At scale 2 with the origin at 0.4, a corner
    // at 10 falls on 20.4, becomes 20 and returns as 9.8.
    const auto nearest = [&](const QPointF &corner) {
        return (QPointF((corner * scale + origin).toPoint()) - origin) / scale;
    };
    return {nearest(area.topLeft()), nearest(area.bottomRight())};
}

// Half a point is a thin line on every screen, wherever it lies.
QRectF atLeastOnePixel(const QRectF &rect, const QPainter &painter) {
    const auto toDevice = painter.deviceTransform();
    const auto pixels = toDevice.mapRect(rect);
    if (rect.isEmpty() || toDevice.type() > QTransform::TxScale ||
        std::min(pixels.width(), pixels.height()) >= 1)
        return rect;
    // Only a side thinner than a pixel changes: half a pixel from 10.5 becomes the whole one from
    // 10 to 11.
    const auto place = [](double from, double length) {
        return length >= 1 ? std::pair(from, length) : std::pair(std::floor(from), 1.0);
    };
    const auto [x, width] = place(pixels.x(), pixels.width());
    const auto [y, height] = place(pixels.y(), pixels.height());
    return toDevice.inverted().mapRect(QRectF(x, y, width, height));
}

} // namespace

double pixelsPerPoint(const QPainter &painter) {
    // A window of 400 on a viewport of 600 is a zoom of 1.5, so a device ratio of 2 gives 3. The
    // transforms of views don't count, so the result stays the same while a view grows.
    const double zoom = static_cast<double>(painter.viewport().width()) / painter.window().width();
    return painter.device()->devicePixelRatioF() * zoom;
}

QRectF onWholePixels(const QRectF &area, const QPainter &painter) {
    const auto toDevice = painter.deviceTransform();
    // Rounds outward, so that the result still holds the area. A rotated area has no such
    // rectangle and stays as it is.
    return toDevice.type() > QTransform::TxScale
               ? area
               : toDevice.inverted().mapRect(QRectF(toDevice.mapRect(area).toAlignedRect()));
}

// Of all that it paints with so many of its subviews. A plain view without looks shows only these.
QRectF ViewPainter::extent(const UIView &view, const ShownView &shown, std::size_t subviews) {
    const auto own = shown.extent(view);
    // Compares the exact type, since a subclass may paint content of its own.
    const bool isBare = typeid(view) == typeid(UIView) && view.background_.shown().style() == Qt::NoBrush &&
                        view.shadow_.radius <= 0 && view.borderWidth_ <= 0;
    if (view.clips_ && !isBare)
        return own;
    QRectF whole = isBare ? QRectF() : own;
    for (const auto &child : std::span(view.subviews_).first(subviews))
        if (const ShownView inner(*child); inner.visible)
            whole |= inner.toSuperview.mapRect(extent(*child, inner, child->subviews_.size()));
    return view.clips_ ? whole & own : whole;
}

void ViewPainter::paint(UIView &view) {
    const ShownView shown(view);
    if (!shown.visible)
        return;
    painter_.save();
    painter_.setTransform(shown.toSuperview, true);
    painter_.setRenderHint(QPainter::SmoothPixmapTransform,
                           painter_.transform().type() > QTransform::TxTranslate);
    // The clip is read after the transform is set, so it is in the view's coordinates. The view's
    // own extent is the quick test; if it misses, the whole tree is asked, for children that reach
    // out of their superview.
    const auto wanted = painter_.hasClipping() ? painter_.clipBoundingRect() : shown.extent(view);
    if (wanted.intersects(shown.extent(view)) ||
        wanted.intersects(extent(view, shown, view.subviews_.size())))
        paintVisible(view, shown);
    painter_.restore();
}

bool ViewPainter::isRounded(const UIView &view) {
    return view.clips_ && view.cornerRadius_ > 0;
}

bool ViewPainter::needsSmoothEdge(const UIView &view) const {
    return view.cornerRadius_ > 0 || painter_.transform().type() > QTransform::TxScale;
}

void ViewPainter::paintVisible(UIView &view, const ShownView &shown) {
    painter_.setOpacity(painter_.opacity() * shown.alpha);
    const auto all = view.subviews_.size();
    // Transparency over children, round clipping and masks work on the finished picture.
    const bool isOnePiece = (shown.alpha < 1 && all > 0) || isRounded(view) || !view.mask_.isNull();
    // A picture of everything can be painted as one piece. One of the back alone won't do for a
    // view that must be one, since its front is painted straight on top.
    if (view.fromPicture_)
        if (const auto still = view.attached<StillPart>().subviews; still == all || !isOnePiece)
            if (paintStillPart(view, shown, still)) {
                if (still < all) {
                    // The clip that paintBack sets held only inside the picture.
                    if (view.clips_)
                        painter_.setClipRect(shown.bounds, Qt::IntersectClip);
                    paintFront(view, shown, still);
                }
                return;
            }
    // Painted one by one at half opacity, overlapping children would show through each other. The
    // bitmap below is put together at full opacity, and the painter's opacity applies once, when
    // it is painted.
    if (!isOnePiece)
        return paintParts(view, shown);
    const auto visible = visiblePart(extent(view, shown, all).toAlignedRect());
    if (visible.isEmpty())
        return;
    const auto area = onWholePixels(visible, painter_);
    auto picture = blankPicture(view, shown, area, pixelsPerPoint(painter_), all);
    paintInto(picture, area, view, shown, area, all);
    paintOnPixels(painter_, area, picture);
}

QRect ViewPainter::visiblePart(const QRect &area) const {
    return painter_.hasClipping() ? area & painter_.clipBoundingRect().toAlignedRect() : area;
}

// Painted once, as it comes into sight; after that only its picture is. Says whether that isn't too large.
bool ViewPainter::paintStillPart(UIView &view, const ShownView &shown, std::size_t subviews) {
    const double scale = pixelsPerPoint(painter_);
    const auto whole = extent(view, shown, subviews).toAlignedRect();
    if (whole.width() * whole.height() * scale * scale > MostKeptPixels)
        return false;
    const auto visible = visiblePart(whole);
    // Nothing in sight is no refusal: true keeps paintVisible from painting the view another way.
    if (visible.isEmpty())
        return true;
    auto &part = view.attached<StillPart>();
    // A change in what the view shows isn't noticed here; for that, the picture or the painted
    // region has to be reset.
    if (view.picture_.isNull() || view.picture_.devicePixelRatio() != scale || view.pictureArea_ != whole) {
        // Replaces the view's present transform with the one at rest, so that the picture's pixels
        // meet the device's once the movement ends.
        const auto toDevice = painter_.deviceTransform();
        const auto atRest = view.toSuperview() * shown.toSuperview.inverted() * toDevice;
        part.area = nearestPixels(whole, atRest.map(QPointF()), scale);
        view.picture_ = blankPicture(view, shown, part.area, scale, subviews);
        view.pictureArea_ = whole;
        part.painted = {};
    }
    const auto wanted = visible.adjusted(-1, -1, 1, 1) & whole; // smoothing looks at the neighbours too
    // If rows 0 to 99 are painted and 0 to 149 are wanted, only 100 to 149 are painted now.
    for (const auto &missing : QRegion(wanted) - part.painted)
        paintInto(view.picture_, part.area, view, shown, missing, subviews);
    part.painted += wanted;

    const auto place = painter_.deviceTransform().mapRect(part.area);
    // One inexact painting makes this false, and later exact ones don't undo it. Exact means
    // opaque, at full opacity, neither scaled nor turned, and on whole pixels in the picture's own
    // size.
    part.isExact &= !view.picture_.hasAlphaChannel() && painter_.opacity() >= 1 &&
                    painter_.transform().type() <= QTransform::TxTranslate &&
                    place == QRectF(place.topLeft().toPoint(), view.picture_.size());
    paintOnPixels(painter_, part.area, view.picture_);
    return true;
}

// For an area of the view, with so many of its subviews.
QImage ViewPainter::blankPicture(const UIView &view, const ShownView &shown, const QRectF &area, double scale,
                                 std::size_t subviews) {
    const double half = 0.5 / scale;
    const auto middles = area.adjusted(half, half, -half, -half); // of its pixels: they decide who fills them
    // A picture without alpha isn't cleared in paintInto, so something must be sure to fill each
    // pixel. A fill takes the pixels whose middle it covers: at scale 2, bounds that end at 100.3
    // still fill the last pixel, whose middle is at 100.25.
    const bool isOpaque = view.cornerRadius_ == 0 && view.mask_.isNull() && shown.bounds.contains(middles) &&
                          (isSolid(view.background_.shown()) ||
                           std::ranges::any_of(std::span(view.subviews_).first(subviews),
                                               [&](const ViewPtr &child) { return hides(*child, middles); }));
    auto picture = largeBitmap((area.size() * scale).toSize(),
                               isOpaque ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(scale);
    return picture;
}

// Paints one part of a picture, which shows that area of the view.
void ViewPainter::paintInto(QImage &picture, const QRectF &area, UIView &view, const ShownView &shown,
                            const QRectF &wanted, std::size_t subviews) {
    PicturePainter painter(picture);
    painter.translate(-area.topLeft());
    const auto part = onWholePixels(wanted, painter); // or a line would remain between two parts
    // Protects the parts that earlier calls painted; without the clip, corners and mask would be
    // applied to them again.
    painter.setClipRect(part);
    if (picture.hasAlphaChannel()) {
        // Source replaces what is there; a transparent fill in the usual mode would change
        // nothing.
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.fillRect(part, Qt::transparent);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    }
    painter.save();
    ViewPainter inner(painter);
    inner.paintBack(view, shown, subviews);
    if (subviews == view.subviews_.size())
        inner.paintFront(view, shown, subviews);
    painter.restore();
    painter.setRenderHint(QPainter::Antialiasing);
    if (isRounded(view)) {
        // Under the path's odd-even rule, the two shapes leave what lies between them, which is
        // all outside the round corners. The extra point keeps the outer rectangle's edge off the
        // picture.
        auto outside = rounded(shown.bounds, view.cornerRadius_);
        outside.addRect(area.adjusted(-1, -1, 1, 1));
        painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
        painter.fillPath(outside, Qt::black);
    }
    if (!view.mask_.isNull()) {
        painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
        view.mask_.paint(painter, shown.bounds);
    }
}

void ViewPainter::paintParts(UIView &view, const ShownView &shown) {
    const auto all = view.subviews_.size();
    paintBack(view, shown, all);
    paintFront(view, shown, all);
}

// The ground, the view's own content and the first of its subviews.
void ViewPainter::paintBack(UIView &view, const ShownView &shown, std::size_t subviews) {
    const auto &bounds = shown.bounds;
    const auto background = view.background_.shown();
    // Comes before the clip, which would cut off the shadow around the bounds.
    if (view.shadow_.radius > 0)
        view.shadow_.paint(painter_, bounds, view.cornerRadius_, isSolid(background));
    painter_.setRenderHint(QPainter::Antialiasing, needsSmoothEdge(view));
    const auto isCovered = [&] {
        const auto visible = painter_.hasClipping() ? painter_.clipBoundingRect() : bounds;
        return std::ranges::any_of(std::span(view.subviews_).first(subviews),
                                   [&](const ViewPtr &child) { return hides(*child, visible); });
    };
    if (background.style() != Qt::NoBrush && !isCovered()) {
        painter_.setBrushOrigin(bounds.topLeft());
        if (view.cornerRadius_ > 0)
            painter_.fillPath(rounded(bounds, view.cornerRadius_), background);
        else
            painter_.fillRect(atLeastOnePixel(bounds, painter_), background);
    }
    // Stays in force after this method, so in paintParts it holds for the front too.
    if (view.clips_)
        painter_.setClipRect(bounds, Qt::IntersectClip);
    paintContent(view, shown);
    paintChildren(view, shown, 0, subviews);
}

// The rest of the subviews, and what lies over them.
void ViewPainter::paintFront(UIView &view, const ShownView &shown, std::size_t firstSubview) {
    paintChildren(view, shown, firstSubview, view.subviews_.size());
    view.paintOverChildren(painter_);
    if (view.borderWidth_ > 0) {
        // A pen paints half its width to each side, so the path moves in by that much: width 2 and
        // radius 10 give a path of radius 9 whose stroke ends at the bounds.
        const double half = view.borderWidth_ / 2;
        const double radius = std::max(0.0, view.cornerRadius_ - half);
        painter_.setRenderHint(QPainter::Antialiasing, needsSmoothEdge(view));
        painter_.setPen(QPen(view.borderColor_, view.borderWidth_));
        painter_.setBrush(Qt::NoBrush);
        painter_.drawRoundedRect(shown.bounds.adjusted(half, half, -half, -half), radius, radius);
    }
}

void ViewPainter::paintContent(UIView &view, const ShownView &shown) {
    const auto &bounds = shown.bounds;
    painter_.save();
    if (!view.bitmap_.isNull()) {
        paintOnPixels(painter_, bounds, view.bitmap_);
    } else {
        // A picture on its way to another size is the finished one, stretched.
        const auto size = view.bounds().size();
        painter_.translate(bounds.topLeft());
        // Shown at a height of 50 on its way to 100, the content is painted for 100 and scaled by
        // 0.5.
        if (!size.isEmpty() && size != bounds.size())
            painter_.scale(bounds.width() / size.width(), bounds.height() / size.height());
        painter_.translate(-view.bounds().topLeft());
        view.paintContent(painter_);
    }
    painter_.restore();
}

bool ViewPainter::hides(const UIView &view, const QRectF &area) {
    return !area.isEmpty() && uncovered(view, area, area).isEmpty();
}

// What the view leaves to be seen of that area of its superview, as far as that is a rectangle. It covers
// nothing outside the limit.
QRectF ViewPainter::uncovered(const UIView &view, const QRectF &area, const QRectF &limit) {
    // In doubt the area comes back unchanged. An answer too large costs only time, while one too
    // small would leave a hole in what is painted.
    if (view.cornerRadius_ > 0 || !view.mask_.isNull())
        return area;
    const ShownView shown(view);
    if (!shown.visible || shown.alpha < 1 || shown.toSuperview.type() > QTransform::TxTranslate)
        return area;
    const QPointF offset(shown.toSuperview.dx(), shown.toSuperview.dy());
    const auto cover = shown.bounds.translated(offset) & limit;
    // Taken as if the view were solid. If even that gains nothing, its subviews can't either, as
    // they count only within it.
    const auto atBest = without(area, cover.marginsAdded(LastDigits));
    if (atBest == area || isSolid(view.background_.shown()))
        return atBest;
    auto rest = area.translated(-offset);
    // Each child, front to back, takes from what is left. Two solid ones from 0 to 50 and from 50
    // to 100 still leave about 49 to 51, because without keeps a point under each edge.
    for (auto child = view.subviews_.rbegin(); child != view.subviews_.rend() && !rest.isEmpty(); ++child)
        rest = uncovered(**child, rest, cover.translated(-offset));
    return rest.translated(offset);
}

// What lies behind solid views isn't painted: of a screen under one that slides in, only the part that shows.
void ViewPainter::paintChildren(UIView &view, const ShownView &shown, std::size_t first, std::size_t end) {
    const auto children = std::span(view.subviews_).subspan(first, end - first);
    const auto visible = painter_.hasClipping() ? painter_.clipBoundingRect() : shown.bounds;
    QVarLengthArray<QRectF, 32> wanted; // of each child, front to back
    auto rest = visible;
    // Notes from the front what is left for each child. If the third from the front of five covers
    // the rest, wanted has three entries, and painting starts at index 2.
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
        wanted.append(rest);
        rest = uncovered(**child, rest, visible);
        // An empty visible area proves nothing, as children may lie outside a view without size.
        if (rest.isEmpty() && !visible.isEmpty())
            break;
    }
    for (; !wanted.isEmpty(); wanted.removeLast()) {
        auto &child = *children[children.size() - static_cast<std::size_t>(wanted.size())];
        // Without a clip, visible is just the view's bounds, and a child may reach beyond them.
        if (wanted.last() == visible || !painter_.hasClipping()) {
            paint(child);
            continue;
        }
        painter_.save();
        painter_.setClipRect(wanted.last().toAlignedRect(), Qt::IntersectClip);
        paint(child);
        painter_.restore();
    }
}

QImage ViewPainter::picture(UIView &view, double scale) {
    const ShownView shown(view);
    // The picture ends at the bounds, so a shadow around them is left out. Opacity and visibility
    // aren't looked at: a hidden view gives a picture too.
    const auto area = shown.bounds.toAlignedRect();
    const auto all = view.subviews_.size();
    auto picture = blankPicture(view, shown, area, scale, all);
    paintInto(picture, area, view, shown, area, all);
    return picture;
}
