#include "library/lists/SongQuery.h"

#include "platform/core/Bundle.h"

#include <QStringBuilder>

namespace library {

namespace {

const QString &ownBundleIdentifier() {
    static const QString identifier =
        Bundle::information().value(QStringLiteral("CFBundleIdentifier")).toString();
    return identifier;
}

} // namespace

Names::Names(const Database &database, const QByteArray &table, const QByteArray &column)
    : one_(database, "SELECT " + column + " FROM " + table + " WHERE id = ?"),
      all_(database, "SELECT id, " + column + " FROM " + table) {}

const QString &Names::operator[](qint64 id) {
    if (const auto known = known_.constFind(id); known != known_.cend())
        return *known;
    if (known_.size() == FewNames)
        while (all_.step())
            known_.insert(all_.int64(0), all_.text(1));
    QString &name = known_[id];
    if (name.isNull() && one_.bind(id).step())
        name = one_.text(0);
    one_.reset();
    return name;
}

SongReader::SongReader(const Database &database)
    : artists_(database, "artist", "artist"),
      albums_(database, "album", "album"),
      folders_(database, "folder", "folder"),
      online_(database, "SELECT rating, realBitrate, downloadURLList, MVURLList, auditionURLList"
                        " FROM songinfo WHERE id = ?") {}

MediaItemPtr SongReader::songOf(const Statement &row) {
    const QString &artist = artists_[row.int64(3)];
    const QString &album = albums_[row.int64(4)];
    const int folder = row.integer(7);
    if (artist.isNull() || album.isNull() || folders_[folder].isNull())
        return nullptr;

    const auto song = std::make_shared<MediaItem>();
    song->setItemWithId(row.integer(0), static_cast<LocationType>(row.integer(1)), row.text(2), artist,
                        album);
    song->setPersistentID(row.int64(5));
    const auto url = row.text(6);
    if (folder)
        song->setFilePath(folders_[folder] % u'/' % url);
    else
        song->setUrl(QUrl(url));
    song->setDuration(row.integer(8));
    song->setBeginPos(row.integer(9));
    song->setSize(row.int64(10));
    song->setEmbededPicExist(row.integer(11));
    song->setBitrate(row.integer(12));
    song->setTrack(row.integer(13));
    if (song->persistentID() != 0 || song->isMusicFromNetwork())
        addWhatIsOnline(*song);
    if (song->isUUIdFolderLocated())
        song->setBundleID(ownBundleIdentifier());
    return song;
}

size_t SongReader::fingerprintOf(const Statement &row) {
    const qint64 type = row.int64(1);
    if (row.int64(5) != 0 || static_cast<LocationType>(type) == LocationType::Online)
        return 0;
    const qint64 numbers[] = {row.int64(0),  type,          row.int64(8),  row.int64(9),
                              row.int64(10), row.int64(11), row.int64(12), row.int64(13)};
    return qHashMulti(qHashBits(numbers, sizeof numbers), row.utf8(2), row.utf8(6), artists_[row.int64(3)],
                      albums_[row.int64(4)], folders_[row.int64(7)]);
}

// Most songs are files that the online service doesn't know: they are spared these columns.
void SongReader::addWhatIsOnline(MediaItem &song) {
    if (!online_.bind(song.songId()).step())
        return;
    const auto urls = [&](int column) {
        return OnlineMusicUrlInfoModel::urlInfosWithJSONString(online_.text(column));
    };
    song.setRating(online_.integer(0));
    song.setRealBitrate(online_.integer(1));
    song.setDownloadingURLLists(urls(2));
    song.setMVURLLists(urls(3));
    song.setHasMV(!online_.isNull(3));
    song.setAuditionURLLists(urls(4));
    online_.reset();
}

QList<MediaItemPtr> songsOfFile(const Database &database, const QString &path) {
    const auto [folder, name] = StoredPath(path);
    return songsWhere(database,
                      "id IN (SELECT songinfo.id FROM songinfo JOIN folder ON folderid = folder.id"
                      " WHERE songinfo.url = ? AND folder.folder = ? AND type <> 2)",
                      name, folder);
}

std::optional<int> findSong(Database &database, const MediaItem &song) {
    std::optional<qint64> id;
    if (song.locationType() == LocationType::MediaLibrary) {
        id = database.integer("SELECT id FROM songinfo WHERE persistent_id = ? AND type = 0",
                              song.persistentID().value_or(0));
    } else if (song.isMusicFromNetwork() && song.persistentID().value_or(0) > 0) {
        id = database.integer("SELECT id FROM songinfo WHERE persistent_id = ? AND type <> 0"
                              " ORDER BY id = ? DESC",
                              *song.persistentID(), song.songId());
    } else if (song.isLocalFile()) {
        const auto [folder, name] = StoredPath(song.contentOfURL());
        id = database.integer("SELECT songinfo.id FROM songinfo JOIN folder ON folderid = folder.id"
                              " WHERE songinfo.url = ? AND track = ? AND folder.folder = ? AND type = ?",
                              name, song.track(), folder, static_cast<int>(song.locationType()));
    }
    if (!id)
        id = database.integer("SELECT id FROM songinfo WHERE id = ?", song.songId());
    return id ? std::optional(static_cast<int>(*id)) : std::nullopt;
}

} // namespace library
