/*
 * Answers requests for skins and backgrounds with lists in JSON, pictures drawn to the size that a
 * path names, and zip archives put together from the built-in skin's files. A skin's id ties these
 * together: it is the index of its name and hue, and 40 + id is the number of its picture in the
 * lists and in the archive. Nothing is kept between calls. The paths are registered while static
 * objects are initialised, so a service made in main or in a test has them.
 */
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"
#include "stand-in/Zip.h"

// Five skins, which are the light built-in one in other colours, and five backgrounds.
namespace stand_in {
namespace {

const QStringList SkinNames = {"暖阳", "竹林", "薰衣草", "珊瑚", "远山"};
// Degrees, in the order of SkinNames: id 1 has the second name and hue 120.
constexpr std::array SkinHues = {32, 120, 270, 355, 225};

QByteArray fileOfBuiltInSkin(const QString &path) {
    QFile file(":/Skin/Day/" + path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// Saturation and lightness stay, so greys such as #808080 don't change. Only colours in lower-case
// digits are found.
QByteArray withHue(const QByteArray &xml, int hue) {
    auto text = QString::fromUtf8(xml);
    // The matches come from an untouched copy, and seven characters replace seven, so their
    // positions stay right in the changed text.
    for (const auto &match : QRegularExpression("#[0-9a-f]{6}").globalMatch(QString::fromUtf8(xml))) {
        const QColor color(match.captured());
        text.replace(match.capturedStart(), 7,
                     QColor::fromHsl(hue, color.hslSaturation(), color.lightness()).name());
    }
    return text.toUtf8();
}

// Enough to work the player by: arrows, bars and rings.
QByteArray playerPicture(const QString &name) {
    QImage picture(88, 88, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::white, 5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    const auto is = [&](const char *pattern) { return name.contains(QRegularExpression(pattern)); };
    // The first pattern that fits decides. The shadows, shades and veils of the last one stay
    // transparent, and an unknown name gets a ring.
    if (is("_(bkg|cover|cover_mini)$"))
        return encoded(cover(7), "PNG");
    if (is("_(track|played|buffered)$"))
        painter.fillRect(0, 40, 88, 8, QColor(255, 255, 255, is("played") ? 255 : 90));
    else if (is("_(play|next)$"))
        painter.drawPolygon(QPolygon({{32, 26}, {62, 44}, {32, 62}}));
    else if (is("_(prev|return)$"))
        painter.drawPolygon(QPolygon({{56, 26}, {26, 44}, {56, 62}}));
    else if (is("_pause$"))
        painter.drawLines(QList<QLine>{{35, 27, 35, 61}, {53, 27, 53, 61}});
    else if (!is("_(shadow|shade|veil)$"))
        painter.drawEllipse(QPoint(44, 44), 14, 14);
    painter.end();
    return encoded(picture, "PNG");
}

Answer skinArchive(Call &call) {
    const int id = call.integer("id");
    if (id < 0 || id >= SkinNames.size())
        return notFound();
    // Only the list's XML gets the new hue; the player's goes in unchanged.
    QList<ZipEntry> files{
        {"skin/list/skin-list.xml", withHue(fileOfBuiltInSkin("list/skin-list.xml"), SkinHues.at(id))},
        {"skin/background.jpg", encoded(cover(40 + id, {768, 1024}))},
        {"skin/preview.jpg", encoded(cover(40 + id, {180, 280}))}};
    // The three layouts may name the same picture; a set keeps it from being in the archive twice.
    QSet<QString> pictures;
    for (const auto *name : {"play/skin.xml", "play/skin-pad.xml", "play/skin-h568.xml"}) {
        const auto xml = fileOfBuiltInSkin(name);
        files.append({QByteArray("skin/") + name, xml});
        for (const auto &match : QRegularExpression("player_\\w+").globalMatch(QString::fromUtf8(xml)))
            pictures.insert(match.captured());
    }
    for (const auto &name : std::as_const(pictures))
        files.append({"skin/play/" + name.toUtf8() + "@2x.png", playerPicture(name)});
    return bytes(zip(files), "application/zip");
}

// "/skin/picture/40_180x280.jpg"
Answer skinServicePicture(Call &call) {
    // Splits into 40, 180 and 280, then empty strings for the ending. A missing number becomes 0,
    // so a path without a full size is not found.
    const auto numbers = call.path.section(u'/', -1).split(QRegularExpression("\\D"));
    const QSize size(numbers.value(1).toInt(), numbers.value(2).toInt());
    return size.isEmpty() ? notFound() : bytes(encoded(cover(numbers[0].toInt(), size)), "image/jpeg");
}

// The ids have to be valid indexes of SkinNames. Id 2 gives picture 42 and the size 0.4M.
QVariantList skinEntries(std::initializer_list<int> ids) {
    QVariantList entries;
    for (const int id : ids)
        entries.append(QVariantMap{{"id", id},
                                   {"recommendName", SkinNames[id]},
                                   {"recommendPicUrl", QString("/picture/%1_180x280.jpg").arg(40 + id)},
                                   {"size", QString("0.%1M").arg(2 + id)}});
    return entries;
}

QVariantList backgroundEntries() {
    QVariantList entries;
    for (int seed = 60; seed < 65; ++seed)
        entries.append(QVariantMap{{"recommendName", QString("view%1").arg(seed)},
                                   {"recommendPicUrl", QString("/picture/%1_180x280.jpg").arg(seed)},
                                   {"downUrl", QString("/picture/%1_1152x1536.jpg").arg(seed)}});
    return entries;
}

const bool AreSkinPathsAdded = StandInService::addPaths([](StandInService &service) {
    // The number in timestamp.json is the one in the list's name, so both have to change together.
    const auto publish = [&](const QString &folder, const QVariantList &entries) {
        service.serve(folder + "timestamp.json", success("1001"));
        service.serve(folder + "list_1001.json", success(entries));
    };
    publish("/skin/recommend_skin/", skinEntries({0, 1, 2, 3}));
    publish("/skin/hot_skin/", skinEntries({4, 2, 0}));
    publish("/skin/recommend_background/", backgroundEntries());
    service.serve("/skin/apiSkin/download", skinArchive);
    service.serve("/skin/picture/", skinServicePicture);
});

} // namespace
} // namespace stand_in
