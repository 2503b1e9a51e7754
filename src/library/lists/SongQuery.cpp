#include "library/lists/SongQuery.h"

#include "platform/core/Bundle.h"

namespace library {

namespace {

struct FilePath {
    QString folder;
    QString name;
};

FilePath split(const QString &path) {
    const qsizetype slash = path.lastIndexOf(u'/');
    return {path.left(std::max<qsizetype>(slash, 0)), path.mid(slash + 1)};
}

const QString &ownBundleIdentifier() {
    static const QString identifier =
        Bundle::information().value(QStringLiteral("CFBundleIdentifier")).toString();
    return identifier;
}

} // namespace

MediaItemPtr songOfRow(const Statement &row) {
    const auto song = std::make_shared<MediaItem>();
    song->setItemWithId(row.integer(0), LocationType(row.integer(1)), row.text(2), row.text(3), row.text(4));
    song->setPersistentID(row.int64(5));
    if (song->isLocalFile())
        song->setFilePath(row.text(6));
    else
        song->setUrl(QUrl(row.text(6)));
    song->setDuration(row.integer(7));
    song->setBeginPos(row.integer(8));
    song->setSize(row.int64(9));
    song->setEmbededPicExist(row.integer(10));
    song->setBitrate(row.integer(11));
    song->setRating(row.integer(12));
    song->setRealBitrate(row.integer(13));
    song->setTrack(row.integer(14));
    if (!row.isNull(15))
        song->setDownloadingURLLists(OnlineMusicUrlInfoModel::urlInfosWithJSONString(row.text(15)));
    if (!row.isNull(16)) {
        song->setMVURLLists(OnlineMusicUrlInfoModel::urlInfosWithJSONString(row.text(16)));
        song->setHasMV(true);
    }
    if (!row.isNull(17))
        song->setAuditionURLLists(OnlineMusicUrlInfoModel::urlInfosWithJSONString(row.text(17)));
    if (song->isUUIdFolderLocated())
        song->setBundleID(ownBundleIdentifier());
    return song;
}

QList<MediaItemPtr> songsOfFile(const Database &database, const QString &path) {
    const auto [folder, name] = split(path);
    return songsWhere(database,
                      "v_songinfo.id IN (SELECT songinfo.id FROM songinfo JOIN folder ON folderid = folder.id"
                      " WHERE songinfo.url = ? AND folder.folder = ? AND type <> 2)",
                      name, folder);
}

std::optional<int> findSong(Database &database, const MediaItem &song) {
    std::optional<qint64> id;
    if (song.locationType() == LocationType::MediaLibrary) {
        id = database.integer("SELECT id FROM songinfo WHERE persistent_id = ? AND type = 0",
                              song.persistentID().value_or(0));
    } else if (song.isMusicFromNetwork() && song.persistentID().value_or(0) > 0) {
        id = database.integer("SELECT id FROM songinfo WHERE persistent_id = ? AND type <> 0",
                              *song.persistentID());
    } else if (song.isLocalFile()) {
        const auto [folder, name] = split(song.contentOfURL());
        id = database.integer("SELECT songinfo.id FROM songinfo JOIN folder ON folderid = folder.id"
                              " WHERE songinfo.url = ? AND track = ? AND folder.folder = ? AND type = ?",
                              name, song.track(), folder, int(song.locationType()));
    }
    if (!id)
        id = database.integer("SELECT id FROM songinfo WHERE id = ?", song.songId());
    return id ? std::optional(int(*id)) : std::nullopt;
}

} // namespace library
