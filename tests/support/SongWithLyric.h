#pragma once

#include "support/SongWithCover.h"

#include <QBuffer>

// Three minutes of MP3 in Documents, with a large cover and a line of its lyric every four seconds.
inline MediaItemPtr songWithLyric() {
    QImage pixels(1000, 1000, QImage::Format_RGB32);
    pixels.fill(Qt::darkCyan);
    QBuffer cover;
    pixels.save(&cover, "JPEG");
    const auto path = songWithCover({"Thaw"}, cover.data())->absoluteUrl().toLocalFile();
    auto tagged = contentsOf(path);
    tagged.truncate(tagged.indexOf(testSound().mid(200, 64)) - 200);
    writeFile(path, tagged + testSound("mp3-128-joint.mp3").repeated(30));

    QString lyric;
    for (int line = 0; line < 40; ++line) {
        lyric += QString::asprintf("\n[00:%d]", 4 * line);
        for (int word = 0; word < 12; ++word)
            lyric += QChar(0x4E00 + 7 * (12 * line + word));
    }
    writeFile(Home::documents() + "/Thaw.lrc", lyric.toUtf8());
    return ConcreteMediaItem::concreteMediaItemWithFilePath(path, {});
}
