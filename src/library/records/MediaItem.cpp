/*
 * Turns a song record's stored fields into answers: the address to read it from, the offered file
 * that suits a quality or bit rate, its picture, and the name of its cached files. Place and kind
 * are kept apart: address_ with addressIsFile_ holds the text, locationType_ says how to read it,
 * and absoluteUrl() brings them together. The searches for a file run from the back of the lists,
 * so of equal entries the later one wins. The identifier is built from the names and the duration,
 * so whoever changes these calls keepChoices() with the old and the new state to carry lyric and
 * picture along.
 */
#include "library/records/MediaItem.h"

#include "foundation/settings/RaSetting.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Text.h"
#include "library/LibraryServices.h"
#include "library/tags/EmbeddedPicture.h"
#include "platform/core/Home.h"
#include "platform/core/PictureLimit.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>
#include <algorithm>

QUrl MediaItem::url() const {
    return addressIsFile_ ? QUrl::fromLocalFile(address_) : QUrl(address_);
}

// A local file is kept as a bare path and other addresses as encoded text; the flag must change
// together with the text, since url() picks its parser by it.
void MediaItem::setUrl(const QUrl &url) {
    addressIsFile_ = url.isLocalFile();
    address_ = addressIsFile_ ? url.toLocalFile() : url.toString(QUrl::FullyEncoded);
}

void MediaItem::setFilePath(const QString &path) {
    addressIsFile_ = true;
    address_ = path;
}

void MediaItem::setDuration(int seconds) noexcept {
    // A debug build stops here on a negative value; where assertions are compiled out, the next
    // line stores 0 instead.
    Q_ASSERT_X(seconds >= 0, "MediaItem", "duration must greater than or equal to 0");
    duration_ = std::max(seconds, 0);
}

void MediaItem::setItemWithId(int songId, LocationType type, const QString &title, const QString &artist,
                              const QString &album) {
    songId_ = songId;
    locationType_ = type;
    title_ = title;
    artist_ = artist;
    album_ = album;
}

bool MediaItem::isUUIdFolderLocated() const noexcept {
    return locationType_ == LocationType::HomeRelative || locationType_ == LocationType::CachedRelative;
}

bool MediaItem::isFullPathLocated() const noexcept {
    return locationType_ == LocationType::AbsolutePath || locationType_ == LocationType::CachedAbsolute;
}

int MediaItem::onlineSongId() const noexcept {
    // For an item of the device's library the persistent id belongs to the device, so it must not
    // pass for an online song's id. Files on disk do keep their online id here.
    return locationType_ == LocationType::MediaLibrary ? 0 : static_cast<int>(persistentID_.value_or(0));
}

QString MediaItem::identifier() const {
    return identifierWithTitle(title_, artist_, album_, duration_);
}

QString MediaItem::identifierWithTitle(const QString &title, const QString &artist, const QString &album,
                                       int duration) {
    // Cached lyrics are stored under this digest, so another order of the parts or another format
    // of the duration would cut songs off from their files.
    return stringWithMD5Encryption(title + artist + album + QString::number(duration));
}

QUrl MediaItem::absoluteUrl() const {
    // A record without an address, such as one made by copy(), falls back to its listening
    // address. This comes first because a home-relative record would otherwise yield the home
    // folder itself.
    if (address_.isEmpty())
        return getDefaultAuditionUrl();
    // The home path is put in front at each call and is not stored, so "/Documents/a.mp3" stays
    // right when the home folder moves.
    return isUUIdFolderLocated() ? QUrl::fromLocalFile(Home::path() + contentOfURL()) : url();
}

QString MediaItem::contentOfURL() const {
    return address_;
}

QUrl MediaItem::getDefaultAuditionUrl() const {
    const auto info = getUrlInfoByQulityType(RaSetting::getAuditionType(), false);
    return info ? QUrl(info->url) : QUrl();
}

QUrl MediaItem::auditionURL() const {
    // Any record with an online id qualifies, downloaded files included, not just streamed songs.
    return onlineSongId() > 0 ? getDefaultAuditionUrl() : QUrl();
}

std::optional<OnlineMusicUrlInfoModel> MediaItem::getUrlInfoByQulityType(int type, bool forDownload) const {
    constexpr int QualityTypes = 6;
    const QList<OnlineMusicUrlInfoModel> &infos = forDownload ? downloadUrls_ : auditionUrls_;
    if (type < 0)
        return std::nullopt;
    const auto ofType = [&](int wanted) {
        return std::find_if(infos.rbegin(), infos.rend(),
                            [=](const auto &info) { return info.type == wanted; });
    };
    // Down to the lowest, then from the highest on.
    for (int tried = type, left = std::max(type + 1, QualityTypes); left > 0; --left) {
        if (const auto info = ofType(tried); info != infos.rend())
            return *info;
        tried = tried > 0 ? tried - 1 : QualityTypes - 1;
    }
    return std::nullopt;
}

std::optional<OnlineMusicUrlInfoModel> MediaItem::getDownloadUrlInfoByQualityType(int type) const {
    return getUrlInfoByQulityType(type, true);
}

std::optional<OnlineMusicUrlInfoModel> MediaItem::getUrlInfoByBitrate(int bitrate) const {
    constexpr int HighestLossy = 320;
    // Takes the last entry that fits, not the one with the highest rate, so the order of the list
    // counts. With 128, 320 and 1000 on offer, 192 gives 128 and 320 gives 320. Above 320 every
    // entry fits, so 900 gives 1000.
    const auto fits = [=](const OnlineMusicUrlInfoModel &info) {
        return bitrate >= info.bitrate || (bitrate > HighestLossy && info.bitrate > HighestLossy);
    };
    const auto info = std::find_if(downloadUrls_.rbegin(), downloadUrls_.rend(), fits);
    return info == downloadUrls_.rend() ? std::nullopt : std::optional(*info);
}

// Files are asked for their embedded picture first; a streamed song has neither source and gets a
// null image.
QImage MediaItem::artwork() const {
    if (isLocalFile())
        return generateImage(embeddedPicture(absoluteUrl().toLocalFile()));
    if (locationType_ == LocationType::MediaLibrary && persistentID_)
        return artworkWithPersistentId(*persistentID_);
    return {};
}

QImage MediaItem::artworkWithPersistentId(qint64 persistentId) {
    return libraryServices().deviceMediaLibrary->artwork(persistentId);
}

QImage MediaItem::generateImage(const QByteArray &bytes) {
    constexpr int LongestSide = 1024;
    QBuffer buffer;
    buffer.setData(bytes);
    QImageReader reader(&buffer);
    reader.setDecideFormatFromContent(true);
    // The size is asked for before decoding, so a picture that the check refuses costs no memory
    // for its pixels.
    const auto size = reader.size();
    if (!isReadablePictureSize(size))
        return {};
    // The limit is on the area, not on the sides: 2000x500 stays as it is, while 4000x3000 becomes
    // 1024x768. The product is taken in 64 bits because large sides would overflow an int. In a
    // very narrow picture the short side would round to 0, hence the lower bound of 1.
    if (static_cast<qint64>(size.width()) * size.height() > LongestSide * LongestSide)
        reader.setScaledSize(size.scaled(LongestSide, LongestSide, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return reader.read();
}

bool MediaItem::isEqual(const MediaItem &other) const {
    // Records that are not stored share row 0, so between them the persistent id decides; two
    // absent ids count as equal.
    return songId_ == other.songId_ && persistentID_ == other.persistentID_;
}

void MediaItem::renew(const MediaItem &newest) {
    // The assignment overwrites every field of the record, so the start position is saved before
    // it and put back after. The record itself stays the same object, and its holders see the new
    // data.
    const float start = startPlayAtTime_;
    *this = newest;
    startPlayAtTime_ = start;
}

MediaItemPtr MediaItem::copy() const {
    // Fields are taken over one by one, so a new field of the class stays at its default in copies
    // until it is added here.
    const auto item = std::make_shared<MediaItem>();
    item->setItemWithId(songId_, locationType_, title_, artist_, album_);
    item->persistentID_ = persistentID_;
    item->appBundleID_ = appBundleID_;
    item->beginPos_ = beginPos_;
    item->duration_ = duration_;
    item->size_ = size_;
    item->realBitrate_ = realBitrate_;
    item->mvUrls_ = mvUrls_;
    item->downloadUrls_ = downloadUrls_;
    item->auditionUrls_ = auditionUrls_;
    return item;
}

QString MediaItem::description() const {
    const auto list = OnlineMusicUrlInfoModel::JSONStringWithUrlInfos;
    return QStringLiteral(
               "MediaItem, {songId=%1, url=%2, title=%3, artist=%4, album=%5, duration=%6 ,persistenid=%7, "
               "location=%8, auditionURLLists=%9, downloadingURLLists=%10, MVURLLists=%11}")
        .arg(QString::number(songId_), address_, title_, artist_, album_, QString::number(duration_),
             persistentID_ ? QString::number(*persistentID_) : QString(),
             QString::number(static_cast<int>(locationType_)), list(auditionUrls_))
        .arg(list(downloadUrls_), list(mvUrls_));
}

void MediaItem::updateLyricPictureInfoOfOldIdentifier(const QString &oldIdentifier,
                                                      const QString &newIdentifier, bool isLent) {
    // Another song may have the same names.
    const QString lyric = dataFolderPath() + "/Cache/lyric/%1.lch";
    // QFile::copy does not overwrite, so a lyric already stored under the new identifier stays.
    QFile::copy(lyric.arg(oldIdentifier), lyric.arg(newIdentifier));
    libraryServices().keepPicture(oldIdentifier, newIdentifier, isLent);
}

void MediaItem::keepChoices(const MediaItem &before, const MediaItem &after, bool isLent) {
    // With equal identifiers the cached files already bear the right name. The first record must
    // still hold the old names and duration, so it has to be copied before a shared record is
    // changed; copy() keeps all four.
    if (before.identifier() == after.identifier())
        return;
    updateLyricPictureInfoOfOldIdentifier(before.identifier(), after.identifier(), isLent);
    libraryServices().keepLyric(before, after, isLent);
}
