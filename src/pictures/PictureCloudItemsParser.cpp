/*
 * Reads the reply as a stream in one pass. Outer elements leave the server's address and the
 * artist in one reused item; a picture's element adds its name and code, and a copy of the item
 * joins the list.
 */
#include "pictures/PictureCloudItemsParser.h"

#include "pictures/PictureUtil.h"

#include <QXmlStreamReader>

QList<PictureInfoCacheItem> PictureCloudItemsParser::parse(const QByteArray &reply) {
    QList<PictureInfoCacheItem> items;
    // Lives across elements, so a picture takes the address and artist that were read last before
    // it.
    PictureInfoCacheItem item;
    QXmlStreamReader xml(reply);
    const auto attribute = [&](const char *name) { return xml.attributes().value(name).toString(); };
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        if (xml.name() == u"ra_song_list") {
            item.ipAddress = attribute("ip");
        } else if (xml.name() == u"ra_songinfo") {
            item.artist = attribute("artist");
        } else if (xml.name() == u"pic") {
            item.pictureName = attribute("id");
            item.code = PictureUtil::generatePictureCode(attribute("uid0"), attribute("uid1"),
                                                         attribute("uid2"), attribute("uid3"));
            if (!item.pictureName.isEmpty() && !item.isMarker())
                items += item;
        }
    }
    // Damage shows only when the reader gets there, so pictures read before it are dropped too.
    return xml.hasError() ? QList<PictureInfoCacheItem>() : items;
}
