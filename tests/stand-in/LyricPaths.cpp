/*
 * Answers lyric searches with an XML list of ids, and downloads with a text made from fixed verses
 * and the song's title. The id links the two steps: search multiplies the song's id by ten,
 * download divides again to find the song. A download must also carry a code, a digest over the
 * shared key, the song's names and the id. The key is passed to the program's configuration, so
 * both sides compute the same code.
 */
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"

#include <QCryptographicHash>
#include <QRegularExpression>

// Each song of the catalogue has two lyrics: with word times under ten times its id, and without under the
// next number.
namespace stand_in {
namespace {

const QString Key = "a key for lyrics";

// "%1" is the song's title; an empty line is a break in the singing.
const QStringList ChineseVerses[] = {
    {"晚风把路灯一盏一盏吹亮", "我数着站牌走过旧街巷", "你寄来的信还压在窗台上", "邮戳里藏着去年的月光", "",
     "%1", "唱给还没睡的人听", "如果明天的雨下得比今天更长一些 就把没说完的话都折成纸船",
     "顺着河水漂到你身旁", "", "面馆的热气模糊了玻璃", "末班车载走最后一句再见", "%1", "我在这里等天慢慢亮"},
    {"清晨的码头还没有人", "海鸥替我把钟声叫醒", "口袋里剩下半张车票", "和一颗没化完的薄荷糖", "",
     "就这样走吧 %1", "把影子留给身后的墙", "山的那一边还是山 可是总有一扇窗 为晚归的人留着一点点光",
     "你不必回头望", "", "茶凉了可以再温一遍", "歌旧了可以再唱一场", "就这样走吧 %1", "路还很长"},
};
const QStringList EnglishVerses[] = {
    {"The kettle hums a quarter tone flat", "There's sand in the hem of your coat",
     "I wrote your street on the back of my hand", "And the rain took most of the note", "", "%1",
     "Say it slow so it lasts the night",
     "If the ferry is late and the harbour is dark I will stand on the wall with a bicycle light",
     "Till you wave from the other side", "", "The baker is up and the gulls are too",
     "The tide has returned what it owed", "%1", "Is all that I took for the road"},
};

// Takes milliseconds and cuts them to hundredths: 83450 becomes [01:23.45].
QString tag(int time) {
    return QString::asprintf("[%02d:%02d.%02d]", time / 60'000, time / 1000 % 60, time % 1000 / 10);
}

QByteArray lyricOf(const Song &song, bool trc) {
    // The first character of the title decides the language of the verses, so a title must not be
    // empty.
    const bool latin = song.title.front().script() == QChar::Script_Latin;
    // A word keeps the blanks after it, so the pieces joined again give the whole line. In
    // Chinese, each character counts as a word.
    const QRegularExpression word(latin ? "\\S+\\s*" : "\\S\\s*");
    QString text = "[ti:" + song.title + "]\n[ar:" + song.singer.name + "]\n[al:" + song.album + "]\n";
    int time = 600; // the stand-in's songs are short
    for (auto line : latin ? EnglishVerses[0] : ChineseVerses[song.id % 2]) {
        text += tag(time);
        // An empty line is a pause of 8 seconds; other lines add 300 ms to the time of their
        // words.
        time += line.isEmpty() ? 8000 : 300;
        for (auto words = word.globalMatch(line.replace("%1", song.title)); words.hasNext();) {
            const auto sung = words.next().captured();
            // next() has already moved on, so hasNext() tells whether this was the last word,
            // which is held for 600 ms. "The " lasts 180 + 20 * 4 = 260 ms. The first English line
            // takes 2300 ms in words, so the second starts at 600 + 300 + 2300 = 3200, or
            // [00:03.20].
            const int duration = words.hasNext() ? 180 + 20 * int(sung.size()) : 600;
            text += (trc ? u'<' + QString::number(duration) + u'>' : QString()) + sung;
            time += duration;
        }
        text += u'\n';
    }
    return text.toUtf8();
}

Answer search(Call &call) {
    const auto title = call.text("title");
    const auto typed = call.query.value("filename");
    call.integer("duration");
    call.expect("multi", "1");
    call.expect("trc", "1");
    call.expect("raw", "2");
    call.expectCommonParameters();
    QString xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<result>\n";
    for (const Song &song : songs()) {
        // A typed file name takes the place of the title: it need only contain a song's title,
        // whatever the case, while the title has to match exactly.
        if (typed.isEmpty() ? song.title != title : !typed.contains(song.title, Qt::CaseInsensitive))
            continue;
        // Song 1001 is offered as 10010 with word times and as 10011 without. Names are escaped
        // because a title like "Small Hours & Tea" would break the XML.
        for (const int plain : {0, 1})
            xml += QString("<lrc lrcID=\"%1\" trc=\"%2\" title=\"%3\" artist=\"%4\"/>\n")
                       .arg(song.id * 10 + plain)
                       .arg(1 - plain)
                       .arg(song.title.toHtmlEscaped(), song.singer.name.toHtmlEscaped());
    }
    return bytes((xml + "</result>").toUtf8(), "text/xml");
}

Answer download(Call &call) {
    const int id = call.integer("lrcid");
    // Dropping the last digit leads both lyrics to their song: 10011 / 10 = 1001. This comes
    // before the code is checked, as the code is made from the song's names.
    const Song *song = songWithId(id / 10);
    if (!song)
        return notFound();
    const QStringList parts{Key, song->title, song->singer.name, QString::number(id)};
    // The order of the parts and the line breaks between them belong to the code, and so does the
    // full lyric id, not the song's. Only the first 16 hex digits are compared.
    const auto digest = QCryptographicHash::hash(parts.join(u'\n').toUtf8(), QCryptographicHash::Sha256);
    call.expect("code", digest.toHex().left(16));
    call.expectCommonParameters();
    // The trc parameter, not the id's last digit, decides whether word times are written.
    return bytes(lyricOf(*song, call.integer("trc") == 1), "text/plain");
}

const bool AreLyricPathsAdded = StandInService::addPaths([](StandInService &service) {
    service.configure("lyrics.key", Key);
    service.serve("/search", search);
    service.serve("/down", download);
});

} // namespace
} // namespace stand_in
