/*
 * Makes records out of rows of songinfo, and finds the row that a given record belongs to.
 * SongReader fixes the selected columns and their order, by which songOf and fingerprintOf read a
 * row, and looks up shared names through its three Names. These keep what they have read as long
 * as the reader lives, so later changes to a name don't show in it. findSong goes from the surest
 * mark of a song to the weakest.
 */
#include "library/lists/SongQuery.h"

#include "platform/core/Bundle.h"

#include <QStringBuilder>
#include <span>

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

// The first 50 ids are asked for one by one; the next new one reads the whole table. An id without
// a row leaves a null entry, which counts as known from then on. The reference may become invalid
// when a new id is looked up in the same Names.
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

// Numbers come first, then Texts, as number and text count them: "type" is 1, "title" 12 and "url"
// 13, so a query's own columns start at 14. The prefix keeps "id" unambiguous when other tables
// are joined.
const QByteArray &SongReader::selection() {
    static const QByteArray selected = [] {
        QByteArrayList names;
        for (const auto columns : {std::span<const std::string_view>(Numbers), {Texts}})
            for (const auto name : columns)
                names.append("songinfo." + QByteArray(name.data(), std::ssize(name)));
        return names.join(", ");
    }();
    return selected;
}

MediaItemPtr SongReader::songOf(const Statement &row) {
    const QString &artist = artists_[row.int64(number("artist_id"))];
    const QString &album = albums_[row.int64(number("album_id"))];
    const int folder = row.integer(number("folderid"));
    // Null means that the row is missing; an empty name is accepted. Folder 0 is looked up as
    // well, so it needs a row too.
    if (artist.isNull() || album.isNull() || folders_[folder].isNull())
        return nullptr;

    const auto song = std::make_shared<MediaItem>();
    song->setItemWithId(row.integer(number("id")), static_cast<LocationType>(row.integer(number("type"))),
                        row.text(text("title")), artist, album);
    song->setPersistentID(row.int64(number("persistent_id")));
    const auto url = row.text(text("url"));
    // With folder 0 the column holds a whole URL, otherwise a name below the folder's path.
    if (folder)
        song->setFilePath(folders_[folder] % u'/' % url);
    else
        song->setUrl(QUrl(url));
    song->setDuration(row.integer(number("duration")));
    song->setBeginPos(row.integer(number("beginpos")));
    song->setSize(row.int64(number("size")));
    song->setEmbededPicExist(row.integer(number("embedpic")));
    song->setBitrate(row.integer(number("bitrate")));
    song->setTrack(row.integer(number("track")));
    // An id that was never set would differ from 0 too, so setPersistentID has to come first.
    if (song->persistentID() != 0 || song->isMusicFromNetwork())
        addWhatIsOnline(*song);
    if (song->isUUIdFolderLocated())
        song->setBundleID(ownBundleIdentifier());
    return song;
}

// The names are hashed along with their ids: when an artist is renamed, the song's row stays the
// same but its record has to be made anew.
size_t SongReader::fingerprintOf(const Statement &row) {
    constexpr int NumberCount = std::size(Numbers);
    qint64 numbers[NumberCount];
    for (int column = 0; column < NumberCount; ++column)
        numbers[column] = row.int64(column);
    if (numbers[number("persistent_id")] != 0 ||
        static_cast<LocationType>(numbers[number("type")]) == LocationType::Online)
        return 0;
    size_t hash = qHashBits(numbers, sizeof numbers);
    for (int column = NumberCount; column < ColumnCount; ++column)
        hash = qHash(row.utf8(column), hash);
    return qHashMulti(hash, artists_[numbers[number("artist_id")]], albums_[numbers[number("album_id")]],
                      folders_[numbers[number("folderid")]]);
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
    // Depends on the column being NULL, not on how many addresses were read from it.
    song.setHasMV(!online_.isNull(3));
    song.setAuditionURLLists(urls(4));
    online_.reset();
}

QList<MediaItemPtr> songsOfFile(const Database &database, const QString &path) {
    const auto [folder, name] = StoredPath(path);
    // songsWhere selects from songinfo alone, so the join with folder sits in a subquery. One file
    // can give several songs, such as the tracks of a cue sheet.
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
        // Several rows can share an online id. The comparison is 1 for the song's own row, so DESC
        // puts it first: with rows 3 and 7 and song 7, 7 wins.
        id = database.integer("SELECT id FROM songinfo WHERE persistent_id = ? AND type <> 0"
                              " ORDER BY id = ? DESC",
                              *song.persistentID(), song.songId());
    } else if (song.isLocalFile()) {
        // Another file may stand at its place by now.
        id = database.integer("SELECT id FROM songinfo WHERE id = ? AND type <> 0", song.songId());
        const auto [folder, name] = StoredPath(song.contentOfURL());
        // The track is compared because songs cut from one file share its folder and name.
        if (!id)
            id = database.integer("SELECT songinfo.id FROM songinfo JOIN folder ON folderid = folder.id"
                                  " WHERE songinfo.url = ? AND track = ? AND folder.folder = ? AND type = ?",
                                  name, song.track(), folder, static_cast<int>(song.locationType()));
    }
    // The last resort for every kind of song is its own id, whatever the type of that row.
    if (!id)
        id = database.integer("SELECT id FROM songinfo WHERE id = ?", song.songId());
    return id ? std::optional(static_cast<int>(*id)) : std::nullopt;
}

} // namespace library
