#pragma once

#include <QUrl>
#include <QVariantMap>

// What stands in place of a picture's name or path for the song's own picture, and for none at all.
namespace PictureMarker {
inline const QString Embedded = QStringLiteral("EmbededPicture");
inline const QString None = QStringLiteral("NoPicture");
} // namespace PictureMarker

enum class PictureLocation { Remote = 0, Local = 1, Embedded = 2, None = 3 };

// One picture that a song could show.
struct PictureInfoCacheItem {
    QString pictureName; // the id that a search gave, a file's name without its extension, or a marker
    QString artist = {}; // names the folder; empty with a marker
    PictureLocation locationType = PictureLocation::Remote; // not stored: the disk tells
    QString ipAddress = {};                                 // the server that has it
    QString code = {};                                      // its name there

    [[nodiscard]] bool isMarker() const;
    [[nodiscard]] QString path() const; // of its file, or the marker
    [[nodiscard]] QUrl url() const;     // empty unless a web server has it
    void autoSetLocationTypeLocal();    // if its file is there

    [[nodiscard]] QString description() const; // for the user

    [[nodiscard]] QVariantMap archiveFields() const;
    [[nodiscard]] static PictureInfoCacheItem fromArchive(const QVariantMap &fields);

    bool operator==(const PictureInfoCacheItem &) const = default;
};
