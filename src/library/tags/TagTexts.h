#pragma once

#include <QByteArray>
#include <QString>
#include <array>

namespace TagLib {
class ByteVector;
class File;
class Tag;
} // namespace TagLib

namespace library {

// A text as it stands in a tag. Many old ones don't tell in which character set.
struct TagText {
    QString text = {};
    QByteArray bytes = {}; // of an unknown set, while there is no text

    [[nodiscard]] bool isEmpty() const { return text.isEmpty() && bytes.isEmpty(); }
};

// What one tag, or several, say of a song.
struct TagTexts {
    enum Name { Title, Artist, Album, Genre, NameCount }; // TagTexts.cpp says how tags call each
    std::array<TagText, NameCount> names;
    int year = 0;
    int track = 0;

    TagTexts() = default;
    // Nothing for null. Other tags than those of MP3 and WAV files are read by way of their file.
    explicit TagTexts(const TagLib::Tag *tag, const TagLib::File *file = nullptr);
    // Of an APE tag without its footer, and of a Vorbis comment. The tag library loses what isn't UTF-8
    // there.
    [[nodiscard]] static TagTexts ofApeItems(QByteArrayView items);
    [[nodiscard]] static TagTexts ofVorbisComment(QByteArrayView comment);

    // Frames of MP3 files that are read as they are written, but for genres, which may be numbers.
    [[nodiscard]] static bool readsAsBytes(const TagLib::ByteVector &frame);

    // What is missing here stands there, perhaps.
    void add(const TagTexts &other);
    [[nodiscard]] bool tellsTitleArtistAndAlbum() const;
    // All texts, once everything is known that tells their set.
    [[nodiscard]] std::array<QString, NameCount> read() const;
};

} // namespace library
