/*
 * Holds pictures as shared, unchanging values and paints them at the size asked for. A UIImage
 * points to a Picture, which has either a bitmap or a drawing to render on demand. resizable and
 * saying copy the Picture but share its bitmap and caches; resized and tinted wrap the old picture
 * in a new drawing. A scalable picture is painted from a rendering made for the size, a plain one
 * from reduced or kept scaled copies, and one with caps in nine pieces. Mutexes guard the caches,
 * as painting may happen on several threads.
 */
#include "platform/ui/drawing/UIImage.h"

#include "platform/ui/drawing/ImageDecoding.h"
#include "platform/ui/drawing/KeptBitmap.h"
#include "platform/ui/drawing/PaintBitmap.h"
#include "platform/ui/drawing/PicturePainter.h"
#include "platform/ui/drawing/ViewPainter.h"

#include <QDateTime>
#include <QFileInfo>
#include <QHash>
#include <QMutex>
#include <QPainter>
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

namespace {

constexpr int MostCachedFiles = 300;
constexpr qsizetype LargeFileBytes = 4 * 1024 * 1024; // of its pixels
constexpr double ScalableScale = 2;
constexpr int LongestRenderedSide = 8192;

UIImage (*sourceOfNamed)(const QString &) = nullptr; // set before the program begins

double scaleOfName(const QString &path) {
    return QFileInfo(path).completeBaseName().endsWith(u"@2x") ? 2 : 1;
}

// Such a picture is copied rather than blended, which for a small one makes no difference.
bool isOpaqueBackdrop(const QImage &pixels) {
    constexpr qsizetype FewestPixels = 400'000;
    // Reads the bitmap as one run of 32-bit pixels, so it must have a 32-bit format, whose rows
    // lie without gaps. The count is tested first, which spares small ones the scan.
    const auto *first = reinterpret_cast<const QRgb *>(pixels.constBits());
    const auto count = qsizetype(pixels.width()) * pixels.height();
    return count >= FewestPixels &&
           std::all_of(first, first + count, [](QRgb one) { return qAlpha(one) == 255; });
}

// A drawing with the last few bitmaps that were made of it.
class Renderings {
public:
    explicit Renderings(UIImage::Drawing drawing) : drawing_(std::move(drawing)) {}

    QImage at(QSizeF size, double scale) {
        // Keeps the longer side within 8192 pixels: 10000 by 100 points are rendered at no more
        // than 0.8192 pixels a point.
        scale = std::min(scale, LongestRenderedSide / std::max({size.width(), size.height(), 1.0}));
        const auto extent = (size * scale).toSize().expandedTo({1, 1});
        // Held while drawing too, so a second thread that wants the same bitmap waits instead of
        // making it again. A drawing must therefore not ask for its own picture, or it would wait
        // for ever.
        const QMutexLocker lock(&mutex_);
        const auto known = std::ranges::find_if(
            recent_, [&](const Rendering &one) { return one.size == size && one.extent == extent; });
        if (const auto kept = known != recent_.end() ? known->bitmap.pixels() : QImage(); !kept.isNull())
            return kept;

        QImage pixels(extent, QImage::Format_ARGB32_Premultiplied);
        pixels.fill(Qt::transparent);
        if (!size.isEmpty()) {
            QPainter painter(&pixels);
            painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
            // Scales by the rounded extent, so that the drawing reaches the last pixel: 10.3
            // points at scale 2 make 21 pixels, not 20.6.
            painter.scale(extent.width() / size.width(), extent.height() / size.height());
            drawing_(painter, size);
        }
        if (isOpaqueBackdrop(pixels))
            pixels.reinterpretAsFormat(QImage::Format_RGB32);
        // A known rendering whose bitmap came back null is renewed in its place; a new one
        // overwrites the three places in turn.
        auto &place = known != recent_.end() ? *known : recent_[made_++ % recent_.size()];
        place = {size, extent, KeptBitmap(pixels)};
        return pixels;
    }

private:
    struct Rendering {
        QSizeF size;
        QSize extent;
        KeptBitmap bitmap;
    };
    const UIImage::Drawing drawing_;
    QMutex mutex_; // guards what follows
    std::array<Rendering, 3> recent_;
    std::size_t made_ = 0;
};

// Painting samples only neighbouring pixels, so a bitmap shown at less than half its size would be jagged.
class Mipmaps {
public:
    QImage toCover(const QImage &whole, QSizeF extent) {
        // The smaller ratio counts, so that neither side gets fewer pixels than it shows. For 1000
        // pixels shown on 150 the excess is 6.7 and the divisor 4, which leaves 250 for the
        // painter to reduce by less than two.
        const double excess = std::min(whole.width() / std::max(extent.width(), 1.0),
                                       whole.height() / std::max(extent.height(), 1.0));
        if (!(excess > 2))
            return whole;
        const auto divisor = std::bit_floor(static_cast<unsigned>(excess));
        const QMutexLocker lock(&mutex_);
        auto &level = levels_[divisor];
        // Levels are kept by divisor alone, so one Mipmaps can serve only one bitmap.
        if (level.isNull())
            level = whole.scaled(whole.size() / divisor, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        return level;
    }

    // Scaling a background takes as long as all the rest of a frame, so a large size that is asked for again
    // and again is kept. Null until then: it may be a step of a zoom, or a frame of a video.
    QImage keptAt(const QImage &source, QSize extent) {
        constexpr double FewestPixels = 5e5, MostPixels = 16e6;
        constexpr int FewestUses = 4;
        const double area = static_cast<double>(extent.width()) * extent.height();
        if (area < FewestPixels || area > MostPixels || extent == source.size())
            return {};
        const QMutexLocker lock(&mutex_);
        const auto known = std::ranges::find(kept_, extent, &Kept::extent);
        if (known == kept_.end()) {
            // The first asking takes a place and counts as one use. The fourth in the same size
            // scales the bitmap, unless two other new sizes have taken both places by then.
            kept_[sizesAsked_++ % kept_.size()] = {extent};
            return {};
        }
        auto pixels = known->bitmap.pixels();
        // When a kept bitmap comes back null, uses is already high enough, and it is scaled again
        // at once.
        if (pixels.isNull() && ++known->uses >= FewestUses) {
            pixels = source.scaled(extent, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
            known->bitmap = KeptBitmap(pixels);
        }
        return pixels;
    }

private:
    struct Kept {
        QSize extent;
        int uses = 1;
        KeptBitmap bitmap = {};
    };
    QMutex mutex_; // guards what follows
    QHash<unsigned, QImage> levels_;
    std::array<Kept, 2> kept_; // a screen, and a narrower one over it
    std::size_t sizesAsked_ = 0;
};

// Pixels a point. A view that shrinks away keeps the bitmap that it has.
double scaleOf(const QPainter &painter) {
    // The determinant gives the scale whatever the rotation. At 2 pixels a point, a view shrunk to
    // half still gets 2, and one enlarged by half gets 3.
    return std::max(pixelsPerPoint(painter), std::sqrt(std::abs(painter.deviceTransform().determinant())));
}

void paintScaled(QPainter &painter, const QRectF &rect, const QImage &whole, Mipmaps &mipmaps) {
    const auto pixels = mipmaps.toCover(whole, rect.size() * scaleOf(painter));
    const auto kept = mipmaps.keptAt(pixels, painter.deviceTransform().mapRect(rect).size().toSize());
    paintOnPixels(painter, rect, kept.isNull() ? pixels : kept);
}

} // namespace

struct UIImage::Picture {
    QSizeF size;
    double scale = 1;
    QImage pixels;                          // or
    std::shared_ptr<Renderings> renderings; // of a scalable one
    QMarginsF caps;
    // Behind a pointer, so that it can fill up while the Picture is const, and copies of the
    // Picture use the same levels.
    std::shared_ptr<Mipmaps> mipmaps = std::make_shared<Mipmaps>();
    QString text = {};
};

UIImage::UIImage(const QImage &pixels, double scale) {
    if (pixels.isNull())
        return;
    const bool solid = !pixels.hasAlphaChannel();
    auto converted =
        pixels.convertToFormat(solid ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
    // The Picture keeps the scale, and paint counts its source in pixels, so the bitmap must not
    // carry a ratio of its own.
    converted.setDevicePixelRatio(1);
    picture_ = std::make_shared<Picture>(Picture{QSizeF(pixels.size()) / scale, scale, converted, {}, {}});
}

UIImage UIImage::fromFile(const QString &path, const QString &text) {
    struct Entry {
        QDateTime date;
        UIImage image;
    };
    static QMutex guardsFiles;
    static QHash<QString, Entry> files;

    const QFileInfo info(path);
    if (!info.isFile())
        return {};
    const auto date = info.lastModified();
    {
        const QMutexLocker lock(&guardsFiles);
        if (const auto known = files.constFind(path); known != files.constEnd() && known->date == date)
            return known->image;
    }
    // Decoded without the lock, so that a slow file doesn't hold up other threads; two may decode
    // the same one at once.
    const auto decoded = decodeImageFile(path);
    const auto image = UIImage(decoded.pixels(), decoded.scale() * scaleOfName(path)).saying(text);
    const QMutexLocker lock(&guardsFiles);
    // Pictures in use elsewhere survive this, since the cache gives up only its own share of them.
    if (files.size() >= MostCachedFiles)
        files.clear();
    // Of backgrounds only the last is kept.
    const auto isLarge = [](const UIImage &one) { return one.pixels().sizeInBytes() > LargeFileBytes; };
    if (isLarge(image))
        files.removeIf([&](QHash<QString, Entry>::iterator known) { return isLarge(known->image); });
    files.insert(path, {date, image});
    return image;
}

UIImage UIImage::named(const QString &name) {
    if (!sourceOfNamed)
        qFatal("The picture %s is asked for, but the program has no pictures.", qUtf8Printable(name));
    return sourceOfNamed(name);
}

void UIImage::setSourceOfNamed(UIImage (*source)(const QString &)) {
    sourceOfNamed = source;
}

UIImage UIImage::scalable(QSizeF size, Drawing drawing) {
    UIImage result;
    // Nothing is drawn yet: Renderings::at does that when paint or pixels asks.
    result.picture_ = std::make_shared<Picture>(
        Picture{size, ScalableScale, {}, std::make_shared<Renderings>(std::move(drawing)), {}});
    return result;
}

UIImage UIImage::draw(QSizeF size, const std::function<void(QPainter &)> &drawing, double scale) {
    QImage pixels((size * scale).toSize().expandedTo({1, 1}), QImage::Format_ARGB32_Premultiplied);
    pixels.fill(Qt::transparent);
    pixels.setDevicePixelRatio(scale);
    PicturePainter painter(pixels);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    drawing(painter);
    // A QImage shouldn't be copied while a painter works on it, so painting ends before the
    // constructor converts the bitmap.
    painter.end();
    return UIImage(pixels, scale);
}

QSizeF UIImage::size() const {
    return picture_ ? picture_->size : QSizeF(0, 0);
}

double UIImage::scale() const {
    return picture_ ? picture_->scale : 1;
}

QImage UIImage::pixels() const {
    if (!picture_)
        return {};
    return picture_->renderings ? picture_->renderings->at(size(), scale()) : picture_->pixels;
}

UIImage UIImage::resizable(const QMarginsF &caps) const {
    if (!picture_)
        return {};
    auto copy = *picture_;
    copy.caps = caps;
    UIImage result;
    result.picture_ = std::make_shared<Picture>(std::move(copy));
    return result;
}

UIImage UIImage::resized(QSizeF size) const {
    if (!picture_)
        return {};
    // The captured copy keeps the old picture alive, with its caps. It is painted through a
    // painter that carries the new scale, so it picks its own bitmap to suit.
    return scalable(size,
                    [image = *this](QPainter &painter, QSizeF area) {
                        image.paint(painter, {{}, area});
                    })
        .saying(text());
}

UIImage UIImage::tinted(const QColor &color) const {
    if (!picture_)
        return {};
    return scalable(size(),
                    [image = *this, color](QPainter &painter, QSizeF area) {
                        image.paint(painter, {{}, area});
                        // SourceIn takes the colour from the fill and keeps the alpha of what is
                        // already there. That works because Renderings::at gives the drawing a
                        // transparent bitmap of its own; straight on a screen it would colour the
                        // whole area.
                        painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
                        painter.fillRect(QRectF({}, area), color);
                    })
        .saying(text());
}

UIImage UIImage::saying(const QString &text) const {
    // The same text gives back the same object, so == still holds; another text makes a picture
    // that isn't equal to this one.
    if (!picture_ || picture_->text == text)
        return *this;
    auto copy = *picture_;
    copy.text = text;
    UIImage result;
    result.picture_ = std::make_shared<Picture>(std::move(copy));
    return result;
}

QString UIImage::text() const {
    return picture_ ? picture_->text : QString();
}

void UIImage::paint(QPainter &painter, const QRectF &rect) const {
    if (!picture_ || rect.isEmpty())
        return;
    if (picture_->renderings) {
        paintOnPixels(painter, rect, picture_->renderings->at(rect.size(), scaleOf(painter)));
        return;
    }
    const auto &caps = picture_->caps;
    if (caps.isNull()) {
        paintScaled(painter, rect, picture_->pixels, *picture_->mipmaps);
        return;
    }
    // Nine-slice scaling: the corners keep their size unless the place is smaller than they are together.
    const auto columns = [](double start, double length, double first, double last) {
        // Gives the four edges of three strips. With caps of 10 and 10, a length of 100 gives 0,
        // 10, 90 and 100. A length of 15 shrinks the caps by 0.75, giving 0, 7.5, 7.5 and 15, and
        // the empty middle is skipped below. The tiny number avoids dividing by zero where there
        // are no caps.
        const double shrink = std::min(1.0, length / std::max(first + last, 1e-9));
        return std::array{start, start + first * shrink, start + length - last * shrink, start + length};
    };
    const auto whole = size();
    const auto fromX = columns(0, whole.width(), caps.left(), caps.right());
    const auto fromY = columns(0, whole.height(), caps.top(), caps.bottom());
    const auto toX = columns(rect.x(), rect.width(), caps.left(), caps.right());
    const auto toY = columns(rect.y(), rect.height(), caps.top(), caps.bottom());
    const double scale = picture_->scale;
    for (std::size_t row = 0; row < 3; ++row)
        for (std::size_t column = 0; column < 3; ++column) {
            const QRectF target({toX[column], toY[row]}, QPointF(toX[column + 1], toY[row + 1]));
            const QRectF source(QPointF(fromX[column], fromY[row]) * scale,
                                QPointF(fromX[column + 1], fromY[row + 1]) * scale);
            if (!target.isEmpty() && !source.isEmpty())
                painter.drawImage(target, picture_->pixels, source);
        }
}
