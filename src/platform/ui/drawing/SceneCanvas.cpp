/*
 * Adds light to a black RGB32 image: sprites, bars and strips each work out which pixels they
 * touch and add their colour there, up to white. A frame starts with clear(), which sets the size,
 * the scale and the pointer that the other calls write through. Textures are flattened onto black
 * beforehand, so they have no alpha left to blend. Sprites go through one buffered row, four
 * pixels at a time, while bars and strips add single pixels dimmed by how much of each is covered.
 */
#include "platform/ui/drawing/SceneCanvas.h"

#include <QPainter>
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

// SIMD: the compiler computes all lanes of these at once.
using FourPixels = QRgb __attribute__((vector_size(16)));
using EightChannels = quint16 __attribute__((vector_size(16)));
using SixteenChannels = quint8 __attribute__((vector_size(16)));

// With 256 rather than 255, a full share leaves light as it is: 255 * 256 >> 8 is 255.
constexpr int FullLight = 256;
constexpr QRgb OpaqueBlack = 0xff000000;

int lightShare(double share) {
    return static_cast<int>(std::clamp(share, 0.0, 1.0) * FullLight);
}

QRgb dimmedLight(QRgb light, int share) {
    const auto factor = static_cast<QRgb>(share);
    // Red and blue share one multiplication, as they lie 16 bits apart and 255 * 256 still fits in
    // 16 bits. A share above 256 would spill over. Alpha comes out as 0, and addedLight() sets it
    // again.
    return ((light & 0xff00ff) * factor >> 8 & 0xff00ff) | ((light & 0xff00) * factor >> 8 & 0xff00);
}

// Saturating addition of all three channels within one word.
QRgb addedLight(QRgb one, QRgb other) {
    // The low seven bits are added apart, so that no channel runs into the next. For 200 + 100
    // that is 72 + 100 = 172, the carry bit is set, and its channel is filled with 255.
    const QRgb low = (one & 0x7f7f7f) + (other & 0x7f7f7f);
    const QRgb carries = ((one & other) | ((one | other) & low)) & 0x808080;
    return (low ^ ((one ^ other) & 0x808080)) | ((carries << 1) - (carries >> 7)) | OpaqueBlack;
}

// The factors are 256ths.
FourPixels tintedLight(FourPixels light, QRgb factors) {
    const auto times = [](FourPixels values, QRgb by) {
        return std::bit_cast<FourPixels>(std::bit_cast<EightChannels>(values) *
                                         std::bit_cast<EightChannels>(FourPixels{by, by, by, by}));
    };
    // Red and blue each have a 16-bit lane. Green is multiplied in the low lane, where the high
    // byte of the product is already green's place, so it needs no shift. Alpha becomes 0 and adds
    // nothing to the target's.
    return (times(light & 0xff00ff, factors & 0xff00ff) >> 8 & 0xff00ff) |
           (times(light >> 8 & 0xff, factors >> 8 & 0xff) & 0xff00);
}

void addLine(QRgb *target, const QRgb *line, int width) {
    int x = 0;
    for (; x + 4 <= width; x += 4) {
        SixteenChannels there, light;
        std::memcpy(&there, target + x, sizeof there);
        std::memcpy(&light, line + x, sizeof light);
        // What each channel can still take: at 200 it is 55, so light of 100 adds 55 and stops at
        // 255 instead of wrapping.
        const SixteenChannels room = ~there;
        there += light < room ? light : room;
        std::memcpy(target + x, &there, sizeof there);
    }
    // The rest goes one by one, as four more would write beyond the sprite's right edge.
    for (; x < width; ++x)
        target[x] = addedLight(target[x], line[x]);
}

// The pixels that a stretch of that axis touches.
std::pair<int, int> pixelsUnder(double from, double to, int count) {
    // The end is exclusive: 2.3 to 4.1 gives 2 and 5. A stretch outside the image gives an empty
    // range.
    return {static_cast<int>(std::clamp<double>(std::floor(from), 0, count)),
            static_cast<int>(std::clamp<double>(std::ceil(to), 0, count))};
}

double coverageOf(int pixel, double from, double to) {
    // For a stretch from 2.3, pixel 2 counts 0.7. A pixel that isn't touched would give a negative
    // number.
    return std::min<double>(pixel + 1, to) - std::max<double>(pixel, from);
}

} // namespace

SceneTexture::SceneTexture(const UIImage &image, QSize pixels) {
    QImage level(pixels, QImage::Format_RGB32);
    level.fill(Qt::black);
    {
        QPainter painter(&level);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        image.paint(painter, level.rect());
    }
    levels_.push_back(level);
    // 512 x 512 pixels give seven levels, down to 8 x 8.
    while (std::min(level.width(), level.height()) >= 16) {
        level = level.scaled(level.size() / 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        levels_.push_back(level);
    }
}

const QImage &SceneTexture::levelFor(double width) const {
    // From the smallest up: a width of 100 gets the level of 128. Wider than all gets the largest.
    // A texture without levels mustn't be asked.
    const auto found = std::find_if(levels_.rbegin(), levels_.rend(),
                                    [&](const QImage &level) { return level.width() >= width; });
    return found == levels_.rend() ? levels_.front() : *found;
}

QRgb SceneTexture::at(double across, double down) const {
    const auto &level = levels_.front();
    const auto index = [](double share, int count) {
        return static_cast<int>(std::clamp<double>(share * count, 0, count - 1));
    };
    return reinterpret_cast<const QRgb *>(
        level.constScanLine(index(down, level.height())))[index(across, level.width())];
}

void SceneCanvas::clear(QSizeF size, double scale) {
    const auto pixels = QSize(qCeil(size.width() * scale), qCeil(size.height() * scale)).expandedTo({1, 1});
    if (image_.size() != pixels) {
        // Four bytes a pixel leave no padding between lines, which row() relies on.
        image_ = QImage(pixels, QImage::Format_RGB32);
        columns_.resize(pixels.width() + 3); // they are worked on in fours
        line_.resize(columns_.size());
    }
    scale_ = scale;
    image_.fill(OpaqueBlack);
    // Taken anew for each frame, because the image detaches from copies that are still held
    // elsewhere, and its pixels then move.
    pixels_ = reinterpret_cast<QRgb *>(image_.bits());
}

void SceneCanvas::addSprite(const SceneTexture &texture, QPointF centre, double size, const QColor &tint) {
    const double side = size * scale_;
    const QPointF corner(centre.x() * scale_ - side / 2, rowOf(centre.y()) - side / 2);
    const auto [left, right] = pixelsUnder(corner.x(), corner.x() + side, image_.width());
    const auto [top, bottom] = pixelsUnder(corner.y(), corner.y() + side, image_.height());
    if (side <= 0 || left >= right || tint.alpha() == 0)
        return;

    const auto &level = texture.levelFor(side);
    const auto texel = [&](int pixel, double from, int count) {
        // The nearest texel to the pixel's middle: with a side of 100 and 128 texels, the pixel at
        // 10 reads 10.5 / 100 * 128, so texel 13.
        return static_cast<int>(std::clamp<double>((pixel + 0.5 - from) / side * count, 0, count - 1));
    };
    const int width = right - left;
    int *const columns = columns_.data();
    QRgb *const line = line_.data();
    // Up to three more than the width, so that the last group of four has valid indices to read.
    for (int x = 0; x < width + 3; ++x)
        columns[x] = texel(left + x, corner.x(), level.width());
    const auto factor = [&](int channel) { return channel * tint.alpha() / 255; };
    const QRgb factors = qRgb(factor(tint.red()), factor(tint.green()), factor(tint.blue()));

    int lineOf = -1;
    for (int y = top; y < bottom; ++y) {
        // An enlarged sprite shows a texture row on several lines, which then reuse the tinted
        // one.
        if (const int down = texel(y, corner.y(), level.height()); std::exchange(lineOf, down) != down) {
            const auto *source = reinterpret_cast<const QRgb *>(level.constScanLine(down));
            for (int x = 0; x < width; x += 4) {
                const int *const at = columns + x;
                const auto light = tintedLight(
                    FourPixels{source[at[0]], source[at[1]], source[at[2]], source[at[3]]}, factors);
                std::memcpy(line + x, &light, sizeof light);
            }
        }
        addLine(row(y) + left, line, width);
    }
}

void SceneCanvas::addBar(const Bar &bar, const SceneTexture *texture, double alpha) {
    const double from = rowOf(bar.from);
    const double to = rowOf(bar.to);
    // Also keeps the division by to - from below from being one by zero.
    if (from == to)
        return;
    // Whole pixels across, so that all bars are equally sharp and wide.
    const double edge = std::round((bar.x - bar.width / 2) * scale_);
    const auto [left, right] =
        pixelsUnder(edge, edge + std::max(1.0, std::round(bar.width * scale_)), image_.width());
    const auto [upper, lower] = std::minmax(from, to);
    const auto [top, bottom] = pixelsUnder(upper, lower, image_.height());
    const int width = right - left;
    for (int y = top; y < bottom; ++y) {
        // Both differences have the same sign whether the bar goes up or down, so fromDown stays
        // at its from end.
        const double down = std::lerp(bar.fromDown, bar.toDown, (y + 0.5 - from) / (to - from));
        const QRgb light = dimmedLight(texture ? texture->at(0.5, down) : 0xffffff,
                                       lightShare(alpha * coverageOf(y, upper, lower)));
        QRgb *const target = row(y) + left;
        for (int x = 0; x < width; ++x)
            target[x] = addedLight(target[x], light);
    }
}

void SceneCanvas::addStrip(std::span<const QPointF> points, double thickness, const SceneTexture &texture,
                           double alpha) {
    if (points.size() < 2)
        return;
    const auto [left, right] =
        pixelsUnder(points.front().x() * scale_, points.back().x() * scale_, image_.width());
    const double half = thickness * scale_ / 2;
    const auto rowAt = [&](double column) {
        const double x = column / scale_;
        // The search leaves out the first and the last point, so there is a point before and after
        // whatever it finds, even with only two.
        const auto after = std::ranges::upper_bound(points.subspan(1, points.size() - 2), x, {}, &QPointF::x);
        const QPointF from = *std::prev(after), to = *after;
        // Points at the same x would divide by zero. Beyond the ends, the clamp continues the
        // strip level.
        const double share = to.x() > from.x() ? (x - from.x()) / (to.x() - from.x()) : 0;
        return rowOf(std::lerp(from.y(), to.y(), std::clamp(share, 0.0, 1.0)));
    };
    // A column holds what the strip passes within half its thickness,
    // so steep parts are as thick as flat ones.
    for (int column = left; column < right; ++column) {
        const double middle = column + 0.5;
        const auto [top, bottom] = std::minmax({rowAt(middle - half), rowAt(middle), rowAt(middle + half)});
        const QRgb light = texture.at((middle - left) / (right - left), 0.5);
        addColumn(column, top - half, bottom + half, dimmedLight(light, lightShare(alpha)));
    }
}

void SceneCanvas::addColumn(int column, double top, double bottom, QRgb light) {
    const auto [first, end] = pixelsUnder(top, bottom, image_.height());
    for (int y = first; y < end; ++y) {
        // Only the ends can be partly covered. If both lie in one pixel, as 2.2 and 2.7 do, it
        // gets 0.5 of the light.
        const bool isEdge = y == first || y == end - 1;
        QRgb &pixel = row(y)[column];
        pixel =
            addedLight(pixel, isEdge ? dimmedLight(light, lightShare(coverageOf(y, top, bottom))) : light);
    }
}
