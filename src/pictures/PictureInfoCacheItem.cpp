/*
 * Works out from a picture's name and artist where its file lies, where a server offers it and how
 * the user sees it named. The location isn't archived: an item that was read back counts as Remote
 * until its file has been looked for.
 */
#include "pictures/PictureInfoCacheItem.h"

#include "online/ServiceAddress.h"
#include "pictures/PictureUtil.h"
#include "platform/core/Bundle.h"

#include <QFile>

bool PictureInfoCacheItem::isMarker() const {
    // A name alone doesn't make a marker: an artist's picture may be called the same.
    return artist.isEmpty() && (pictureName == PictureMarker::Embedded || pictureName == PictureMarker::None);
}

QString PictureInfoCacheItem::path() const {
    return isMarker() ? pictureName : PictureUtil::pictureFilePathWithArtist(artist, pictureName);
}

QUrl PictureInfoCacheItem::url() const {
    if (ipAddress.isEmpty() || code.isEmpty())
        return {};
    return ServiceAddress::fromReply(ipAddress + u'/' + ServiceAddress::segment(code) + ".jpg");
}

void PictureInfoCacheItem::autoSetLocationTypeLocal() {
    // Changes the location in one direction: an item marked Local stays so, even if its file has
    // gone since.
    if (!isMarker() && QFile::exists(path()))
        locationType = PictureLocation::Local;
}

QString PictureInfoCacheItem::description() const {
    // Goes by the location and not by isMarker(), so a marker needs its own location type to get
    // its text.
    if (locationType == PictureLocation::Embedded)
        return Bundle::text("Embeded Picture");
    if (locationType == PictureLocation::None)
        return Bundle::text("Display No Picture");
    const auto place = Bundle::text(locationType == PictureLocation::Local ? "Local" : "Remote");
    return QStringLiteral("%1[%2](%3)").arg(artist, pictureName, place);
}

QVariantMap PictureInfoCacheItem::archiveFields() const {
    return {
        {"PictureName", pictureName}, {"Artist", artist}, {"PictureCode", code}, {"ipAddress", ipAddress}};
}

PictureInfoCacheItem PictureInfoCacheItem::fromArchive(const QVariantMap &fields) {
    // The keys must match those of archiveFields. One that is missing gives an empty string.
    return {.pictureName = fields["PictureName"].toString(),
            .artist = fields["Artist"].toString(),
            .ipAddress = fields["ipAddress"].toString(),
            .code = fields["PictureCode"].toString()};
}
