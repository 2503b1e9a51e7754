#include "library/database/Connections.h"
#include "library/database/Loans.h"
#include "library/lists/ListManager.h"

using library::Statement;
using library::WithKin;

namespace {

// One choice for each song: all are stored or none.
bool choosePictures(library::Connections &connections, const QList<MediaItemPtr> &songs, bool display,
                    bool embedded, const QList<ListManager::PictureChoice> &pictures = {}) {
    return connections.change([&](ListDbOperator &database) {
        Statement choice(database, "REPLACE INTO songpic(id, display, displayembed, artist, picid)"
                                   " VALUES(?, ?, ?, ?, ?)");
        for (qsizetype i = 0; i < songs.size(); ++i) {
            const auto picture = pictures.isEmpty() ? std::nullopt : std::optional(pictures[i]);
            choice
                .bind(songs[i]->songId(), display, embedded,
                      picture ? std::optional(picture->artist) : std::nullopt,
                      picture ? std::optional(picture->picid) : std::nullopt)
                .run();
        }
        return true;
    });
}

// Of the song's own effect, or the one that it shows of another.
const QByteArray OfShownEffect =
    " FROM kin JOIN song_eq ON song_id = kin.id ORDER BY distance, kin.id DESC LIMIT 1";

QString json(const ListManager::UrlInfos &urls) {
    return OnlineMusicUrlInfoModel::JSONStringWithUrlInfos(urls);
}

} // namespace

bool ListManager::addArtist(const QString &artist, const QString &alias) {
    return database_->change([&](ListDbOperator &database) {
        auto name = database.integer("SELECT id FROM artist_name WHERE artistname = ?", artist);
        if (!name) {
            database.run("INSERT INTO artist_name(artistname) VALUES(?)", artist);
            name = database.lastInsertedId();
        }
        if (!database.exists("SELECT 1 FROM artist_alias WHERE nameid = ? AND artistalias = ?", *name, alias))
            database.run("INSERT INTO artist_alias(nameid, artistalias) VALUES(?, ?)", *name, alias);
        return true;
    });
}

bool ListManager::standsFor(int songId, const QString &identifier) const {
    return database_->use([&](ListDbOperator &database) {
        return database.exists(WithKin +
                                   "SELECT 1 FROM kin JOIN shelved_songinfo USING(id) WHERE identifier = ?2",
                               songId, identifier);
    });
}

QVariantMap ListManager::pictureInfoWithMediaItem(const MediaItem &song) const {
    return database_->use([&](ListDbOperator &database) {
        Statement row(database, WithKin +
                                    "SELECT display, displayembed, artist, picid, distance, id"
                                    " FROM kin JOIN songpic USING(id)"
                                    " UNION ALL SELECT display, displayembed, artist, picid, distance, id"
                                    " FROM kin JOIN shelved_songpic USING(id)"
                                    " ORDER BY distance, id DESC LIMIT 1");
        QVariantMap info;
        if (!row.bind(song.songId()).step())
            return info;
        info = {{QStringLiteral("display"), row.integer(0)},
                {QStringLiteral("displayEmbed"), row.integer(1)}};
        if (!row.isNull(2))
            info[QStringLiteral("artist")] = row.text(2);
        if (!row.isNull(3))
            info[QStringLiteral("picid")] = row.text(3);
        return info;
    });
}

bool ListManager::noDisplayPictureWithMediaItems(const QList<MediaItemPtr> &songs) {
    return choosePictures(*database_, songs, false, false);
}

bool ListManager::displayEmbedPictureWithMediaItems(const QList<MediaItemPtr> &songs) {
    return choosePictures(*database_, songs, true, true);
}

bool ListManager::setPictureInfo(const QList<PictureChoice> &pictures, const QList<MediaItemPtr> &songs) {
    return pictures.size() == songs.size() && choosePictures(*database_, songs, true, false, pictures);
}

bool ListManager::bindSong(int bindingId, const QString &effect) {
    return database_->change([&](ListDbOperator &database) {
        database.run("DELETE FROM song_eq WHERE song_id = ?", bindingId);
        database.run("INSERT INTO song_eq(song_id, eq_value) VALUES(?, ?)", bindingId, effect);
        return true;
    });
}

bool ListManager::unbindSongEffect(int bindingId) {
    return database_->change([=](ListDbOperator &database) {
        database.run(WithKin + "DELETE FROM song_eq WHERE eq_value <> '' AND song_id = (SELECT kin.id" +
                         OfShownEffect + ')',
                     bindingId);
        // An empty one stands before those of others: the user has never seen them on this song.
        database.run(WithKin + "INSERT INTO song_eq(song_id, eq_value) SELECT ?1, ''"
                               " WHERE ?1 NOT IN (SELECT song_id FROM song_eq)"
                               " AND EXISTS (SELECT 1 FROM kin JOIN song_eq ON song_id = kin.id)",
                     bindingId);
        return true;
    });
}

QString ListManager::effectDataForSong(int bindingId) const {
    return database_->use([=](ListDbOperator &database) {
        return database.text(WithKin + "SELECT nullif(eq_value, '')" + OfShownEffect, bindingId)
            .value_or(QString());
    });
}

QList<ListManager::BoundEffect> ListManager::allBindedData() const {
    return database_->use([](ListDbOperator &database) {
        // The other way round: who shows each effect, and which of them is the nearest.
        Statement rows(
            database,
            "WITH RECURSIVE place(owner, song, distance) AS (SELECT song_id, song_id, 0 FROM song_eq"
            " UNION ALL SELECT owner, loan.song, " +
                library::NextDistance +
                " FROM loan JOIN place ON loan.id = place.song),"
                " shown AS (SELECT song, owner, row_number() OVER"
                " (PARTITION BY song ORDER BY distance, owner DESC) AS number FROM place)"
                " SELECT song, eq_value, title, artist FROM shown JOIN song_eq ON song_id = owner"
                " LEFT JOIN v_songinfo ON -song = persistent_id OR song = v_songinfo.id"
                " WHERE number = 1 AND eq_value <> '' ORDER BY song_eq.rowid");
        const auto text = [&](int column) {
            return rows.isNull(column) ? std::nullopt : std::optional(rows.text(column));
        };
        QList<BoundEffect> effects;
        while (rows.step())
            effects.prepend({rows.integer(0), rows.text(1), text(2), text(3)});
        return effects;
    });
}

bool ListManager::updateAuditionURL(const QString &url, qint64 persistentId) {
    return !url.isEmpty() && persistentId > 0 && database_->change([&](ListDbOperator &database) {
        // A song with a file has the file's name there.
        database.run("UPDATE songinfo SET url = ? WHERE persistent_id = ? AND type = 2", url, persistentId);
        return true;
    });
}

bool ListManager::updateAuditionURLs(const UrlInfos &urls, qint64 persistentId) {
    return updateUrls("UPDATE songinfo SET auditionURLList = ? WHERE persistent_id = ? AND type <> 0", urls,
                      persistentId);
}

bool ListManager::updateDownloadURLs(const UrlInfos &urls, qint64 persistentId) {
    return updateUrls("UPDATE songinfo SET downloadURLList = ? WHERE persistent_id = ? AND type <> 0", urls,
                      persistentId);
}

bool ListManager::updateMVURLs(const UrlInfos &urls, qint64 persistentId) {
    return updateUrls("UPDATE songinfo SET MVURLList = ? WHERE persistent_id = ? AND type <> 0", urls,
                      persistentId);
}

bool ListManager::updateUrls(const char *update, const UrlInfos &urls, qint64 persistentId) {
    return !urls.isEmpty() && persistentId > 0 && database_->change([&](ListDbOperator &database) {
        database.run(update, json(urls), persistentId);
        return true;
    });
}

bool ListManager::updateAuditionURL(const QString &url, const UrlInfos &audition, const UrlInfos &download,
                                    const UrlInfos &mv, int realBitrate, int pickCount, qint64 persistentId) {
    const bool isEmpty = url.isEmpty() && audition.isEmpty() && download.isEmpty() && mv.isEmpty();
    return !isEmpty && persistentId > 0 && database_->change([&](ListDbOperator &database) {
        database.run("UPDATE songinfo SET url = CASE type WHEN 2 THEN ? ELSE url END, auditionURLList = ?,"
                     " downloadURLList = ?, MVURLList = ?, realBitrate = ?, rating = ?"
                     " WHERE persistent_id = ? AND type <> 0",
                     url, json(audition), json(download), json(mv), realBitrate, pickCount, persistentId);
        return true;
    });
}
