/*
 * Builds every path under which pictures, their cached records and thumbnails are kept, and
 * measures or empties those folders as a whole. The path functions share one cleaning step for
 * names taken from tags and replies, so a writer and a later reader of the same name arrive at the
 * same file. Apart from these stands the code that names a picture on its server.
 */
#include "pictures/PictureUtil.h"

#include "foundation/files/Directories.h"
#include "foundation/files/RaFileManager.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Text.h"
#include "online/ServiceAddress.h"
#include "platform/core/FileNames.h"

#include <QCryptographicHash>
#include <QDir>
#include <QtEndian>

namespace PictureUtil {

namespace {

// The ending goes into fileNameThatFits together with the name, so the fitting takes both into
// account. What isFileName still rejects after that gets a leading underscore.
QString harmless(const QString &name, const QString &ending = {}) {
    const auto legal = stringWithLegalFilePathFormat(name).replace(QChar::Null, u'_');
    const auto fitting = fileNameThatFits(legal, ending);
    return isFileName(fitting) ? fitting : u'_' + fitting;
}

// The artists' thumbnails lie inside the song thumbnail folder and so need no entry of their own.
// The downloaded pictures are in the list, so clearing takes them too.
QStringList cacheDirectories() {
    return {pictureFileDirectory(), pictureCacheFileDirectory(), songThumbnailDirectory()};
}

} // namespace

QString pictureFileDirectory() {
    return dataFolderPath() + "/picture/";
}

QString artistDirectory(const QString &artist) {
    return pictureFileDirectory() + harmless(artist) + u'/';
}

QString pictureFilePathWithArtist(const QString &artist, const QString &name) {
    const auto folder = artistDirectory(artist);
    // The name is tried unchanged first, but only if it is a plain file name, since it is joined
    // straight to the folder. With both files there, ".jpg" wins.
    for (const auto *ending : {".jpg", ".jpeg"})
        if (const QString file = name + ending; isFileName(file) && QFile::exists(folder + file))
            return folder + file;
    return folder + harmless(name, ".jpg");
}

QStringList enumeratePictureArtistDirectory(const QString &artist) {
    if (artist.isEmpty())
        return {};
    // The filter minds case like the lookup above, so "a.JPG" is not listed.
    return QDir(artistDirectory(artist))
        .entryList({"*.jpg", "*.jpeg"}, QDir::Files | QDir::CaseSensitive, QDir::Name);
}

QString pictureCacheFileDirectory() {
    return dataFolderPath() + "/Cache/picture/";
}

QString pictureCacheFilePath(const QString &identifier) {
    return pictureCacheFileDirectory() + harmless(identifier, ".pchache");
}

QString songThumbnailDirectory() {
    return dataFolderPath() + "/Cache/thumbnail/";
}

QString artistThumbnailDirectory() {
    return songThumbnailDirectory() + "artist/";
}

QString songThumbnailFile(const QString &identifier) {
    return songThumbnailDirectory() + harmless(identifier, ".thumb");
}

QString artistThumbnailFile(const QString &artist) {
    return artistThumbnailDirectory() + harmless(artist, ".thumb");
}

void ensurePictureDirectory() {
    for (const auto &folder :
         {pictureFileDirectory(), pictureCacheFileDirectory(), artistThumbnailDirectory()})
        ensureDirectoryExists(folder);
}

quint64 totalCacheSize() {
    quint64 bytes = 0;
    for (const auto &folder : cacheDirectories())
        bytes += directorySizeInBytes(folder);
    return bytes;
}

void clearCaches() {
    for (const auto &folder : cacheDirectories()) {
        RaFileManager::removeFold(folder.chopped(1));
        // The artists' subfolder is not remade here; ensurePictureDirectory does that before
        // thumbnails are next saved.
        ensureDirectoryExists(folder);
    }
}

QString generatePictureCode(const QString &uid0, const QString &uid1, const QString &uid2,
                            const QString &uid3) {
    // The block of the first two, XOR the beginning of the SHA-256 digest of the key and the third.
    const auto number = [](const QString &hex) { return quint64{hex.toUInt(nullptr, 16)}; };
    // The third value enters the digest in decimal: "ff" is appended as "255". Text that is no
    // 32-bit hexadecimal number counts as 0.
    const QString keyed = ServiceAddress::value(ServiceValue::PictureKey) + QString::number(number(uid2));
    const auto digest = QCryptographicHash::hash(keyed.toUtf8(), QCryptographicHash::Sha256);
    // The first value fills the upper 32 bits: "1" and "2" give 0x0000000100000002 before the XOR.
    const auto block = (number(uid0) << 32 | number(uid1)) ^ qFromBigEndian<quint64>(digest.constData());
    // Leading zeros are kept, so the number always takes 16 digits; the fourth value follows
    // unchanged.
    return QString::number(block, 16).rightJustified(16, u'0') + uid3;
}

bool autoDownloadPicture() {
    return AutoDownload.allowsDownload();
}

} // namespace PictureUtil
