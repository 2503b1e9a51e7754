/*
 * Answers a search for singers with an XML list of picture ids, and serves each picture only under
 * a path computed from its id and a shared key. The search names the parts that go into the path,
 * so whoever has the key can work out where to download.
 */
#include "stand-in/Catalogue.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"

#include <QCryptographicHash>

// Each singer has three pictures, whose ids begin at ten times the singer's.
namespace stand_in {
namespace {

const QByteArray Key = "a key for pictures";

// The first two uids are the picture's id and the third is 7.
QString codeOf(int id) {
    auto block = QCryptographicHash::hash(Key + '7', QCryptographicHash::Sha256).left(8);
    for (int byte = 0; byte < 8; ++byte)
        block[byte] = char(block[byte] ^ id >> (24 - 8 * (byte % 4)));
    return block.toHex() + '_' + QByteArray::number(id);
}

Answer search(Call &call) {
    const auto artist = call.query.value("artist");
    call.integer("auto");
    call.expect("maxcount", "5");
    call.expect("multi", "1");
    call.expectCommonParameters();
    QString xml = "<ra_song_list ip=\"" + call.url("/artistpic") + "\">\n";
    for (const Singer &singer : singers()) {
        // Every name contains the empty string, so an empty search would otherwise list everyone.
        if (artist.isEmpty() || !singer.name.contains(artist, Qt::CaseInsensitive))
            continue;
        xml += "<ra_songinfo artist=\"" + singer.name.toHtmlEscaped() + "\">\n";
        for (const int id : {singer.id * 10, singer.id * 10 + 1, singer.id * 10 + 2})
            xml += QString("<pic id=\"%1\" uid0=\"%2\" uid1=\"%2\" uid2=\"7\" uid3=\"_%1\"/>\n")
                       .arg(id)
                       .arg(id, 0, 16);
        xml += "</ra_songinfo>\n";
    }
    return bytes((xml + "</ra_song_list>").toUtf8(), "text/xml");
}

Answer download(Call &call) {
    const int id = call.path.section(u'_', -1).section(u'.', 0, 0).toInt();
    // The id is read from the path's end, then the whole path must match the one computed from it.
    if (call.path != "/artistpic/" + codeOf(id) + ".jpg")
        return notFound();
    return bytes(encoded(portrait(id, {480, 640})), "image/jpeg");
}

const bool ArePictureSearchPathsAdded = StandInService::addPaths([](StandInService &service) {
    service.configure("pictures.key", Key);
    service.serve("/picsearch", search);
    service.serve("/artistpic/", download);
});

} // namespace
} // namespace stand_in
