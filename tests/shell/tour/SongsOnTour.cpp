/*
 * Writes the music collection into the documents folder: tagged songs with covers, one long song
 * with timed lyrics, and two recordings without tags of their own. The long song must already have
 * been written with its album, because its tag is taken from that file.
 */
#include "shell/tour/SongsOnTour.h"

#include "stand-in/Pictures.h"
#include "support/SongWithCover.h"

namespace {

struct AlbumOnTour {
    const char *title;
    const char *artist;
    QStringList songs;
};

const QList<AlbumOnTour> &albums() {
    static const QList<AlbumOnTour> all = {
        {"慢船", "林晚", {"清晨的海", "旧车站", "写给十七岁的信", "南方来信", "风停在屋顶"}},
        {"Paper Boats", "Anna Field", {"Morning Ferry", "Harbour Lights", "The Long Way Round"}},
        {"山那边的灯火还没有熄灭", "河岸剧团", {"灯火", "一个很长很长的夏天和我们没有说完的故事", "渡口"}},
        {"Nachtzug", "Ben & the Sleepers", {"Platform Nine", "Snow on the Line"}},
        {"街角", "周小满", {"豆浆和油条", "雨天便利店", "晚安，小城"}},
    };
    return all;
}

QByteArray lyric() {
    constexpr int SecondsALine = 5;
    const QStringList lines = {
        "清晨的海 还没有醒来",     "渔船的灯 一盏一盏熄灭",       "我把昨天 折成一只纸船",
        "放进潮水 看它慢慢走远",   "如果风 记得我们的名字",       "就让它 吹过每一扇窗",
        "你说远方 是没有地址的信", "我说等待 是另一种出发的方向", "潮水来了 又轻轻退去",
        "沙滩上 只剩下两行脚印",   "太阳升起来 从你的背后",       "把整片海 都染成了金黄"};
    QString text = "[ti:清晨的海]\n[ar:林晚]\n";
    for (int line = 0; line < 36; ++line)
        text += QString::asprintf("[%02d:%02d.00]", line * SecondsALine / 60, line * SecondsALine % 60) +
                lines[line % lines.size()] + u'\n';
    return text.toUtf8();
}

} // namespace

void writeSongsOnTour() {
    int seed = 1;
    for (const AlbumOnTour &album : albums()) {
        // The seed grows with each album, so its songs share one cover and the next album gets
        // another.
        const QByteArray cover = stand_in::encoded(stand_in::cover(seed++));
        for (const QString &song : album.songs)
            songWithCover({song, album.artist, album.title}, cover);
    }
    const QString longSong = Home::documents() + "/清晨的海.mp3";
    QByteArray tagged = contentsOf(longSong);
    // Cuts the sound off the end and keeps the tag in front of it, then puts a longer sound behind
    // that tag.
    tagged.truncate(tagged.size() - testSound().size());
    writeFile(longSong, tagged + testSound("mp3-128-joint.mp3").repeated(30));
    writeFile(Home::documents() + "/清晨的海.lrc", lyric());
    writeFile(Home::documents() + "/录音/2026-03-08 排练.mp3", testSound());
    writeFile(Home::documents() + "/录音/阳台上的鸟.mp3", testSound());
}
