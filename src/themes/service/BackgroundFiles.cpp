/*
 * Checks, crops, shrinks and saves background pictures, each under a name that also leads to its
 * preview. A downloaded picture already lies at its place, so it is only decoded and given a
 * preview. A photo is fitted to the display, named by the time and then written. In both cases a
 * preview that can't be written leaves the result as it is.
 */
#include "themes/service/BackgroundFiles.h"

#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Dates.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/drawing/ImageDecoding.h"
#include "themes/ThemeUtil.h"

#include <QBuffer>
#include <QFileInfo>

namespace {

bool writeJpeg(const QImage &picture, const QString &path) {
    // Encoded in memory first, so a picture that can't be encoded never touches the file at the
    // path.
    QBuffer jpeg;
    return ensureDirectoryExists(QFileInfo(path).path()) && picture.save(&jpeg, "JPEG", 100) &&
           writeAtomically(path, jpeg.data());
}

// The largest part in its middle that has the shape.
QImage middleOfShape(const QImage &picture, QSize shape) {
    // For a picture of 400 x 300 and the shape 180 x 290 this gives 186 x 300, cut out from x =
    // 107. A very slim shape could round to a side of 0, hence the least of 1.
    const auto size = shape.scaled(picture.size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    return picture.copy({QPoint(picture.width() - size.width(), picture.height() - size.height()) / 2, size});
}

QImage scaledSmoothly(const QImage &picture, QSize size) {
    return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

double slimness(QSize size) {
    return 1.0 * std::max(size.width(), size.height()) / std::min(size.width(), size.height());
}

bool writePreview(const QImage &picture, QSize size, const QString &name, BackgroundType type) {
    // Only a picture that is larger both ways is cut and shrunk. Any other goes in whole, so a
    // preview is never an enlargement.
    const bool isLarger = picture.width() > size.width() && picture.height() > size.height();
    return writeJpeg(isLarger ? scaledSmoothly(middleOfShape(picture, size), size) : picture,
                     ThemeUtil::backgroundPreviewPathWithName(name, type));
}

QString unusedPhotoName() {
    const auto time = secondString(RunLoop::date());
    // Two photos stored in the same second get the time with ".jpg" and with "_2.jpg".
    QString name = time + ".jpg";
    for (int count = 2; QFileInfo::exists(ThemeUtil::backgroundPathWithName(name, BackgroundType::Photo));
         ++count)
        name = time + u'_' + QString::number(count) + ".jpg";
    return name;
}

} // namespace

bool BackgroundFiles::acceptDownloaded(const QString &name) {
    const auto path = ThemeUtil::backgroundPathWithName(name, BackgroundType::Downloaded);
    const auto picture = decodeImageFile(path).pixels();
    if (picture.isNull()) {
        QFile::remove(path);
        return false;
    }
    writePreview(picture, {180, 290}, name, BackgroundType::Downloaded); // else the picture itself is shown
    return true;
}

QString BackgroundFiles::storePhoto(const QImage &photo, QSize display) {
    if (photo.isNull())
        return {};
    // Only a photo slimmer than the display loses its ends. For a display of 1080 x 1920, one of
    // 4000 x 1000 is cut to 1777 x 1000.
    const bool isTurned = (photo.width() > photo.height()) != (display.width() > display.height());
    auto picture = slimness(photo.size()) > slimness(display)
                       ? middleOfShape(photo, isTurned ? display.transposed() : display)
                       : photo;
    // The smallest size that still covers the display: 4000 x 3000 becomes 2560 x 1920 for 1080 x
    // 1920. A photo below that size is not enlarged.
    const auto covering = picture.size().scaled(display, Qt::KeepAspectRatioByExpanding);
    if (covering.width() < picture.width())
        picture = scaledSmoothly(picture, covering);
    const auto name = unusedPhotoName();
    if (!writeJpeg(picture, ThemeUtil::backgroundPathWithName(name, BackgroundType::Photo)))
        return {};
    writePreview(picture, {180, 280}, name, BackgroundType::Photo);
    return name;
}

bool BackgroundFiles::remove(const QString &name, BackgroundType type) {
    const auto path = ThemeUtil::backgroundPathWithName(name, type);
    // A picture that was already gone counts as removed, and its preview goes too.
    if (!QFile::remove(path) && QFileInfo::exists(path))
        return false;
    QFile::remove(ThemeUtil::backgroundPreviewPathWithName(name, type));
    return true;
}
