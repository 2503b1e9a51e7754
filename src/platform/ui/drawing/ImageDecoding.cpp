#include "platform/ui/drawing/ImageDecoding.h"

#include "platform/core/PictureLimit.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>

namespace {

// Qt makes no bitmap beyond its limit, and decodes photos at a half, a quarter or an eighth of their size.
QSize largestBitmap(QSize whole) {
    const qint64 mostPixels = QImageReader::allocationLimit() * qint64{1024 * 1024} / 4;
    while (mostPixels > 0 && qint64{whole.width()} * whole.height() > mostPixels)
        whole /= 2;
    return whole;
}

UIImage decode(QIODevice &device, QSize toCover) {
    QImageReader reader(&device);
    reader.setAutoTransform(true);
    if (reader.transformation() & QImageIOHandler::TransformationRotate90)
        toCover.transpose();
    const QSize whole = reader.size();
    if (!isReadablePictureSize(whole))
        return {};
    const QSize most = largestBitmap(whole);
    const QSize enough =
        toCover.isEmpty() ? most : whole.scaled(toCover, Qt::KeepAspectRatioByExpanding).boundedTo(most);
    if (enough.isEmpty() || enough == whole)
        return UIImage(reader.read());
    reader.setScaledSize(enough); // large photos are decoded at a fraction of their size
    return UIImage(reader.read(), double(enough.width()) / whole.width());
}

} // namespace

UIImage decodeImage(const QByteArray &bytes, QSize pixelsToCover) {
    QBuffer buffer;
    buffer.setData(bytes);
    return buffer.open(QIODevice::ReadOnly) ? decode(buffer, pixelsToCover) : UIImage();
}

UIImage decodeImageFile(const QString &path, QSize pixelsToCover) {
    QFile file(path);
    return !path.isEmpty() && file.open(QIODevice::ReadOnly) ? decode(file, pixelsToCover) : UIImage();
}
