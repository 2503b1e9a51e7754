/*
 * Paints a box's shadow by stretching a small picture of it, computed pixel by pixel once for each
 * colour, blur, corner and scale. The corners keep their size while the middle grows, so one
 * picture serves boxes of many sizes.
 */
#include "platform/ui/drawing/Shadow.h"

#include "platform/ui/drawing/UIImage.h"
#include "platform/ui/drawing/ViewPainter.h"

#include <QPainter>
#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

namespace {

constexpr std::size_t MostPictures = 40;

// A small box with its shadow, which stretches between the corners.
UIImage softBox(const QColor &color, double radius, double corner, double scale) {
    const double curve = std::max(corner, radius); // sharp corners throw round shadows
    // The part of each cap inside the box must hold the curve and the blur's inner fade. A radius
    // of 10 and a corner of 4 give a curve of 10, 20 inside and a cap of 40, so 162 pixels a side
    // at scale 2.
    const double inside = std::max(curve, 2 * radius);
    const double cap = 2 * radius + inside;
    const double half = cap + 0.5;
    const int side = static_cast<int>(std::ceil(2 * half * scale));
    QImage pixels(side, side, QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < side; ++y) {
        auto *line = reinterpret_cast<QRgb *>(pixels.scanLine(y));
        for (int x = 0; x < side; ++x) {
            // How far the point is from the middle of the nearest corner's curve.
            const double right = std::abs((x + 0.5) / scale - half) - (inside + 0.5 - curve);
            const double down = std::abs((y + 0.5) / scale - half) - (inside + 0.5 - curve);
            // The distance from the box's outline, negative inside it.
            const double beyond = std::hypot(std::max(right, 0.0), std::max(down, 0.0)) +
                                  std::min(std::max(right, down), 0.0) - curve;
            // A Gaussian blur's falloff: half at the outline, about 16% one radius out and 2% at
            // two, where the picture ends.
            const double strength = std::erfc(beyond / radius / std::sqrt(2.0)) / 2;
            line[x] = qPremultiply(qRgba(color.red(), color.green(), color.blue(),
                                         static_cast<int>(std::lround(color.alpha() * strength))));
        }
    }
    return UIImage(pixels, scale).resizable({cap, cap, cap, cap});
}

} // namespace

void Shadow::paint(QPainter &painter, const QRectF &box, double cornerRadius, bool hidden) const {
    static std::map<std::tuple<QRgb, double, double, double>, UIImage> pictures;
    const double scale = pixelsPerPoint(painter);
    const std::tuple look(color.rgba(), radius, cornerRadius, scale);
    // All go at once when a new look finds no room; known looks never cause it.
    if (pictures.size() >= MostPictures && !pictures.contains(look))
        pictures.clear();
    auto &picture = pictures[look];
    if (picture.isNull())
        picture = softBox(color, radius, cornerRadius, scale);
    const auto whole = box.adjusted(-reach(), -reach(), reach(), reach());
    painter.save();
    if (hidden) {
        const double corner = cornerRadius + 1;
        // Inset by the corner and one more point, this stays within the rounded box: a corner of 8
        // leaves out 82 x 42 of a box of 100 x 60. In a box too small for that it is empty, and
        // nothing is cut out.
        const QRegion middle(box.adjusted(corner, corner, -corner, -corner).toRect());
        painter.setClipRegion(QRegion(whole.toAlignedRect()) - middle, Qt::IntersectClip);
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    picture.paint(painter, whole);
    painter.restore();
}
