#pragma once

#include <QString>
#include <memory>

namespace TagLib {
class File;
}

namespace library {

struct SoundProperties {
    qint64 length = 0; // milliseconds
    int bitrate = 0;   // kbit/s
    int sampleRate = 0;
    int channels = 0;
};

// What an audio file says of its song. Texts are empty and numbers 0 where it says nothing.
struct SongTags {
    QString title;
    QString artist;
    QString album;
    QString genre;
    int year = 0;
    int track = 0;
    bool hasPicture = false;
    SoundProperties sound;

    static SongTags read(const QString &path);
};

// The file as the tag library sees it, by its contents before its name; null for other kinds of file.
[[nodiscard]] std::unique_ptr<TagLib::File> openTaggedFile(const QString &path, bool measureSound);

} // namespace library
