#include "platform/ui/drawing/UIImage.h"

#include <QDateTime>
#include <QFileInfo>
#include <QHash>
#include <QImageReader>
#include <QMutex>
#include <QPainter>
#include <algorithm>
#include <array>

namespace {

constexpr auto PicturesFolder = ":/pictures/";
constexpr int MostCachedFiles = 300;

QImage read(const QString &path) {
    QImageReader reader(path);
    reader.setAutoTransform(true);
    return reader.read();
}

double scaleOfName(const QString &path) {
    return QFileInfo(path).completeBaseName().endsWith(u"@2x") ? 2 : 1;
}

} // namespace

struct UIImage::Picture {
    QImage pixels;
    double scale = 1;
    QMarginsF caps;
};

UIImage::UIImage(const QImage &pixels, double scale) {
    if (pixels.isNull())
        return;
    const bool solid = !pixels.hasAlphaChannel();
    auto converted =
        pixels.convertToFormat(solid ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
    converted.setDevicePixelRatio(1);
    picture_ = std::make_shared<Picture>(Picture{std::move(converted), scale, {}});
}

UIImage UIImage::fromFile(const QString &path) {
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
    const UIImage image(read(path), scaleOfName(path));
    const QMutexLocker lock(&guardsFiles);
    if (files.size() >= MostCachedFiles)
        files.clear();
    files.insert(path, {date, image});
    return image;
}

UIImage UIImage::named(const QString &name) {
    const QFileInfo info(name);
    const auto suffix = info.suffix().isEmpty() ? QStringLiteral("png") : info.suffix();
    const auto base = PicturesFolder + (info.suffix().isEmpty() ? name : name.chopped(suffix.size() + 1));
    for (const auto *density : {"@2x.", "."})
        if (auto image = fromFile(base + QLatin1String(density) + suffix); !image.isNull())
            return image;
    return {};
}

UIImage UIImage::draw(QSizeF size, const std::function<void(QPainter &)> &drawing, double scale) {
    QImage pixels((size * scale).toSize().expandedTo({1, 1}), QImage::Format_ARGB32_Premultiplied);
    pixels.fill(Qt::transparent);
    pixels.setDevicePixelRatio(scale);
    QPainter painter(&pixels);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    drawing(painter);
    painter.end();
    return UIImage(pixels, scale);
}

QSizeF UIImage::size() const {
    return picture_ ? QSizeF(picture_->pixels.size()) / picture_->scale : QSizeF(0, 0);
}

double UIImage::scale() const {
    return picture_ ? picture_->scale : 1;
}

QImage UIImage::pixels() const {
    return picture_ ? picture_->pixels : QImage();
}

UIImage UIImage::resizable(const QMarginsF &caps) const {
    UIImage result;
    if (picture_)
        result.picture_ = std::make_shared<Picture>(Picture{picture_->pixels, picture_->scale, caps});
    return result;
}

void UIImage::paint(QPainter &painter, const QRectF &rect) const {
    if (!picture_ || rect.isEmpty())
        return;
    const auto &caps = picture_->caps;
    if (caps.isNull()) {
        painter.drawImage(rect, picture_->pixels);
        return;
    }
    // Nine-slice scaling: the corners keep their size unless the place is smaller than they are together.
    const auto columns = [](double start, double length, double first, double last) {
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
