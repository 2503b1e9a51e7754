#include "platform/ui/drawing/ViewPainter.h"

#include "platform/ui/drawing/PicturePainter.h"
#include "platform/ui/drawing/ShownView.h"
#include "platform/ui/views/UIView.h"

#include <QPainterPath>
#include <QVarLengthArray>
#include <algorithm>
#include <cmath>

namespace {

constexpr double MostKeptPixels = 8e6;
// Of a view that only slides. Making the bitmap of a whole screen would take longer than two frames without
// it.
constexpr double MostKeptSlidingPixels = 5e5;

QPainterPath rounded(const QRectF &rect, double radius) {
    QPainterPath path;
    path.addRoundedRect(rect, radius, radius);
    return path;
}

bool isSolid(const QBrush &brush) {
    return brush.style() == Qt::SolidPattern && brush.color().alpha() == 255;
}

// The area, less a cover that reaches across it from one edge. It keeps a point under the cover's own edge,
// which may fall between two pixels.
QRectF without(QRectF area, const QRectF &cover) {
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

// Half a point is a thin line on every screen, wherever it lies.
QRectF atLeastOnePixel(const QRectF &rect, const QPainter &painter) {
    const auto toDevice = painter.deviceTransform();
    const auto pixels = toDevice.mapRect(rect);
    if (rect.isEmpty() || toDevice.type() > QTransform::TxScale ||
        std::min(pixels.width(), pixels.height()) >= 1)
        return rect;
    const auto place = [](double from, double length) {
        return length >= 1 ? std::pair(from, length) : std::pair(std::floor(from), 1.0);
    };
    const auto [x, width] = place(pixels.x(), pixels.width());
    const auto [y, height] = place(pixels.y(), pixels.height());
    return toDevice.inverted().mapRect(QRectF(x, y, width, height));
}

} // namespace

double pixelsPerPoint(const QPainter &painter) {
    const double zoom = static_cast<double>(painter.viewport().width()) / painter.window().width();
    return painter.device()->devicePixelRatioF() * zoom;
}

QRectF ViewPainter::extent(const UIView &view, const ShownView &shown) {
    auto whole = shown.extent(view);
    if (!view.clips_)
        for (const auto &child : view.subviews_)
            if (const ShownView inner(*child); inner.visible)
                whole |= inner.toSuperview.mapRect(extent(*child, inner));
    return whole;
}

void ViewPainter::paint(UIView &view) {
    const ShownView shown(view);
    if (!shown.visible)
        return;
    painter_.save();
    painter_.setTransform(shown.toSuperview, true);
    painter_.setRenderHint(QPainter::SmoothPixmapTransform,
                           painter_.transform().type() > QTransform::TxTranslate);
    const auto wanted = painter_.hasClipping() ? painter_.clipBoundingRect() : shown.extent(view);
    if (wanted.intersects(shown.extent(view)) || wanted.intersects(extent(view, shown)))
        paintVisible(view, shown);
    painter_.restore();
}

void ViewPainter::paintVisible(UIView &view, const ShownView &shown) {
    const bool holds = !view.subviews_.empty();
    const double scale = pixelsPerPoint(painter_);
    const auto whole = [&] { return extent(view, shown).toAlignedRect(); };

    if (view.fromPicture_) {
        const auto area = view.picture_.isNull() ? whole() : view.pictureArea_;
        const bool onlySlides = shown.alpha >= 1 && shown.toSuperview.type() <= QTransform::TxTranslate &&
                                view.cornerRadius_ == 0 && view.mask_.isNull();
        if (area.width() * area.height() * scale * scale <=
            (onlySlides ? MostKeptSlidingPixels : MostKeptPixels)) {
            if (view.picture_.isNull() || view.picture_.devicePixelRatio() != scale) {
                view.picture_ = finished(view, shown, area, scale, painter_.renderHints());
                view.pictureArea_ = area;
            }
            painter_.setOpacity(painter_.opacity() * shown.alpha);
            painter_.drawImage(area.topLeft(), view.picture_);
            return;
        }
    }
    // Transparency over children, round clipping and masks work on the finished picture.
    const bool rounds = view.clips_ && view.cornerRadius_ > 0;
    const bool fades = shown.alpha < 1 && holds;
    painter_.setOpacity(painter_.opacity() * shown.alpha);
    if (view.mask_.isNull() && !rounds && !fades)
        return paintParts(view, shown);
    auto area = whole();
    if (painter_.hasClipping())
        area &= painter_.clipBoundingRect().toAlignedRect();
    if (!area.isEmpty())
        painter_.drawImage(area.topLeft(), finished(view, shown, area, scale, painter_.renderHints()));
}

QImage ViewPainter::finished(UIView &view, const ShownView &shown, const QRect &area, double scale,
                             QPainter::RenderHints hints) {
    const bool solid = isSolid(view.background_.shown()) && view.cornerRadius_ == 0 && view.mask_.isNull() &&
                       shown.bounds.contains(area);
    QImage picture(area.size() * scale, solid ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(scale);
    if (!solid)
        picture.fill(Qt::transparent);
    PicturePainter painter(picture);
    painter.setRenderHints(hints);
    painter.translate(-area.topLeft());
    painter.setClipRect(area);
    painter.save();
    ViewPainter(painter).paintParts(view, shown);
    painter.restore();
    painter.setRenderHint(QPainter::Antialiasing);
    if (view.clips_ && view.cornerRadius_ > 0) {
        QPainterPath outside;
        outside.addRect(QRectF(area).adjusted(-1, -1, 1, 1));
        painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
        painter.fillPath(outside - rounded(shown.bounds, view.cornerRadius_), Qt::black);
    }
    if (!view.mask_.isNull()) {
        painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
        view.mask_.paint(painter, shown.bounds);
    }
    return picture;
}

void ViewPainter::paintParts(UIView &view, const ShownView &shown) {
    const auto &bounds = shown.bounds;
    const auto background = view.background_.shown();
    if (view.shadow_.radius > 0)
        view.shadow_.paint(painter_, bounds, view.cornerRadius_, isSolid(background));
    const bool smooth = view.cornerRadius_ > 0 || painter_.transform().type() > QTransform::TxScale;
    painter_.setRenderHint(QPainter::Antialiasing, smooth);
    const auto isCovered = [&] {
        const auto visible = painter_.hasClipping() ? painter_.clipBoundingRect() : bounds;
        return std::ranges::any_of(view.subviews_,
                                   [&](const ViewPtr &child) { return hides(*child, visible); });
    };
    if (background.style() != Qt::NoBrush && !isCovered()) {
        painter_.setBrushOrigin(bounds.topLeft());
        if (view.cornerRadius_ > 0)
            painter_.fillPath(rounded(bounds, view.cornerRadius_), background);
        else
            painter_.fillRect(atLeastOnePixel(bounds, painter_), background);
    }
    if (view.clips_)
        painter_.setClipRect(bounds, Qt::IntersectClip);
    paintContent(view, shown);
    paintChildren(view, shown);
    view.paintOverChildren(painter_);

    if (view.borderWidth_ > 0) {
        const double half = view.borderWidth_ / 2;
        const double radius = std::max(0.0, view.cornerRadius_ - half);
        painter_.setRenderHint(QPainter::Antialiasing, smooth);
        painter_.setPen(QPen(view.borderColor_, view.borderWidth_));
        painter_.setBrush(Qt::NoBrush);
        painter_.drawRoundedRect(bounds.adjusted(half, half, -half, -half), radius, radius);
    }
}

void ViewPainter::paintContent(UIView &view, const ShownView &shown) {
    const auto &bounds = shown.bounds;
    painter_.save();
    if (!view.bitmap_.isNull()) {
        painter_.drawImage(bounds, view.bitmap_);
    } else {
        // A picture on its way to another size is the finished one, stretched.
        const auto size = view.bounds().size();
        painter_.translate(bounds.topLeft());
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
    if (view.cornerRadius_ > 0 || !view.mask_.isNull())
        return area;
    const ShownView shown(view);
    if (!shown.visible || shown.alpha < 1 || shown.toSuperview.type() > QTransform::TxTranslate)
        return area;
    const QPointF offset(shown.toSuperview.dx(), shown.toSuperview.dy());
    const auto cover = shown.bounds.translated(offset) & limit;
    const auto atBest = without(area, cover);
    if (atBest == area || isSolid(view.background_.shown()))
        return atBest;
    auto rest = area.translated(-offset);
    for (auto child = view.subviews_.rbegin(); child != view.subviews_.rend() && !rest.isEmpty(); ++child)
        rest = uncovered(**child, rest, cover.translated(-offset));
    return rest.translated(offset);
}

// What lies behind solid views isn't painted: of a screen under one that slides in, only the part that shows.
void ViewPainter::paintChildren(UIView &view, const ShownView &shown) {
    const auto &children = view.subviews_;
    const auto visible = painter_.hasClipping() ? painter_.clipBoundingRect() : shown.bounds;
    QVarLengthArray<QRectF, 32> wanted; // of each child, front to back
    auto rest = visible;
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
        wanted.append(rest);
        rest = uncovered(**child, rest, visible);
        if (rest.isEmpty() && !visible.isEmpty())
            break;
    }
    for (; !wanted.isEmpty(); wanted.removeLast()) {
        auto &child = *children.end()[-wanted.size()];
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
    return finished(view, shown, shown.bounds.toAlignedRect(), scale, {});
}
