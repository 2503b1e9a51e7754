#pragma once

#include <QVariantMap>
#include <optional>

// A lyric that the service has.
struct LyricCloudItem {
    QString title;
    QString artist;
    std::optional<qint64> lyricID; // without one it can't be downloaded
    bool trc = false;              // it has word times

    // The results of a search reply in their order; none when it isn't well-formed XML.
    [[nodiscard]] static QList<LyricCloudItem> parse(const QByteArray &reply);

    [[nodiscard]] QString teaCode() const; // what its download must carry: 16 hexadecimal digits
    [[nodiscard]] QString description() const { return title + " - " + artist; }

    [[nodiscard]] QVariantMap archiveFields() const;
    [[nodiscard]] static LyricCloudItem fromArchive(const QVariantMap &fields);

    bool operator==(const LyricCloudItem &other) const {
        return title == other.title && artist == other.artist && lyricID == other.lyricID;
    }
};
