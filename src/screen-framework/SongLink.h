#pragma once

#include <QUrl>
#include <optional>

// A web address that leads to a music file, and what it tells of the song.
struct SongLink {
    QString url;
    QString format; // the extension
    QString title;  // both may be empty
    QString artist;

    [[nodiscard]] static std::optional<SongLink> from(const QUrl &url);
    // By the name that the server gives the file, or the page that has made it.
    [[nodiscard]] static std::optional<SongLink> from(const QUrl &url, const QString &fileName);
};
