#pragma once

#include "support/TestAudio.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <taglib/id3v2tag.h>
#include <taglib/mpegfile.h>

// What a test's own MP3 file says of itself.
struct TaggedSong {
    QString title;
    QString artist = {};
    QString album = {};
    QString sound = {}; // songs of one name sound the same; without one, as no other title does
    unsigned track = 0;
};

inline void writeFile(const QString &path, const QByteArray &contents) {
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    file.write(contents);
}

inline QByteArray testSound(const char *name = "mp3-32-mpeg25.mp3") {
    const auto bytes = readFile(testAudioPath(name));
    return QByteArray(reinterpret_cast<const char *>(bytes.data()), qsizetype(bytes.size()));
}

// 4 seconds of music. What tells songs apart stands before the first frame, where players pass over it.
inline void writeSong(const QString &path, const TaggedSong &song) {
    static const QByteArray sound = testSound();
    TagLib::ID3v2::Tag tag;
    tag.setTitle(song.title.toStdWString());
    tag.setArtist(song.artist.toStdWString());
    tag.setAlbum(song.album.toStdWString());
    tag.setTrack(song.track);
    const TagLib::ByteVector bytes = tag.render();
    const QString &name = song.sound.isEmpty() ? song.title : song.sound;
    writeFile(path, QByteArray(bytes.data(), qsizetype(bytes.size())) + name.toUtf8() + sound);
}
