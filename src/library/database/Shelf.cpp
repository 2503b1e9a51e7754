#include "library/database/Shelf.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/files/Directories.h"
#include "foundation/text/Text.h"
#include "library/database/StoredPath.h"
#include "library/records/MediaItem.h"
#include "platform/core/Home.h"

#include <QFileInfo>
#include <algorithm>

namespace library {

namespace {

const QString Documents = QStringLiteral("/Documents");

// Of the songs that sound alike, as silence does, no more are looked at for one.
constexpr int MostAlike = 50;

std::vector<Statement> statements(const Database &database, std::initializer_list<const char *> texts) {
    std::vector<Statement> all;
    for (const char *text : texts)
        all.emplace_back(database, text);
    return all;
}

// The other rows with the sound of the song ?1, with what is left of them to compare.
QByteArray soundingLike(const QByteArray &condition) {
    return "SELECT other.id, songinfo.id IS NOT NULL, songinfo.type, songinfo.songvalid, folder, songinfo.url"
           " FROM (SELECT other.id FROM song_sound AS own JOIN song_sound AS other ON other.sound = own.sound"
           " AND other.begin = own.begin AND other.id <> own.id WHERE own.id = ?1 LIMIT " +
           QByteArray::number(MostAlike) +
           ") AS other"
           " LEFT JOIN songinfo ON songinfo.id = other.id LEFT JOIN folder ON folder.id = songinfo.folderid"
           " LEFT JOIN shelved_songinfo AS shelved ON shelved.id = other.id"
           " JOIN (SELECT url, spelling, persistent_id FROM songinfo WHERE id = ?1 UNION ALL"
           " SELECT url, spelling, persistent_id FROM shelved_songinfo WHERE id = ?1) AS own"
           " WHERE (" +
           condition +
           // Each online song stays itself.
           ") AND (own.persistent_id = 0 OR ifnull(songinfo.persistent_id, shelved.persistent_id)"
           " IN (0, own.persistent_id)) ORDER BY (ifnull(songinfo.url, shelved.url) = own.url)"
           " + (ifnull(songinfo.spelling, shelved.spelling) = own.spelling) DESC, other.id";
}

constexpr char Columns[] = " id, folderid, url, spelling, artist_id, album_id, duration, size, time_modified,"
                           " persistent_id, (SELECT sound FROM song_sound WHERE id = songs.id),"
                           " (SELECT begin FROM song_sound WHERE id = songs.id),"
                           " ifnull((SELECT min(id) FROM song_sound WHERE (sound, begin) ="
                           " (SELECT sound, begin FROM song_sound WHERE id = songs.id)), id) FROM ";

// The shelf keeps whole rows, also of tables that a later version has given more columns.
QByteArray statementsForNewColumns(const Database &database) {
    QByteArray steps;
    for (const QByteArray table : {"songinfo", "songinlist", "songpic"}) {
        Statement columns(database,
                          "SELECT name, ifnull(dflt_value, 'NULL') FROM pragma_table_info(?)"
                          " WHERE name NOT IN (SELECT name FROM pragma_table_info('shelved_' || ?1))");
        for (columns.bind(QString::fromLatin1(table)); columns.step();)
            steps += "ALTER TABLE shelved_" + table + " ADD COLUMN " + columns.utf8(0).toByteArray() +
                     " DEFAULT " + columns.utf8(1).toByteArray() + ';';
    }
    return steps;
}

} // namespace

bool areEquallyLong(qint64 seconds, qint64 otherSeconds) {
    return std::abs(seconds - otherSeconds) <= std::min<qint64>(2, seconds / 20);
}

void shelf::ensureTables(Database &database) {
    // Files are looked up by their place. Their names alone come again in each album.
    database.execute("CREATE INDEX IF NOT EXISTS idx_folder_folder ON folder(folder);"
                     "CREATE INDEX IF NOT EXISTS idx_songinfo_file ON songinfo(folderid, url)");
    const auto isThere = [&] {
        return database.exists("SELECT 1 FROM sqlite_master WHERE name = 'shelved_lately'");
    };
    if (isThere() && statementsForNewColumns(database).isEmpty())
        return;
    Transaction step(database);
    if (isThere()) // another connection may have made them while this one waited
        database.execute(statementsForNewColumns(database));
    else
        database.execute(
            "CREATE TABLE IF NOT EXISTS documents_target(path text NOT NULL);"
            "CREATE TABLE IF NOT EXISTS shelved_file(id integer PRIMARY KEY, directory text NOT NULL,"
            " folderid integer);"
            "CREATE TABLE IF NOT EXISTS shelved_songinfo AS SELECT * FROM songinfo WHERE 0;"
            "CREATE TABLE IF NOT EXISTS shelved_songinlist AS SELECT * FROM songinlist WHERE 0;"
            "CREATE TABLE IF NOT EXISTS shelved_songpic AS SELECT * FROM songpic WHERE 0;"
            "CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_id ON shelved_songinfo(id);"
            "CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_title"
            " ON shelved_songinfo(spelling, artist_id, duration);"
            "CREATE INDEX IF NOT EXISTS idx_shelved_songinlist_songid ON shelved_songinlist(songid);"
            "CREATE INDEX IF NOT EXISTS idx_shelved_songpic_id ON shelved_songpic(id);"
            "CREATE INDEX IF NOT EXISTS idx_songinlist_songid ON songinlist(songid);"
            // A cue sheet's track begins at a second of its file, a whole file at none: -1.
            "CREATE TABLE IF NOT EXISTS song_sound(id integer PRIMARY KEY, sound integer,"
            " begin integer NOT NULL, changed integer NOT NULL);"
            "CREATE INDEX IF NOT EXISTS idx_song_sound_sound ON song_sound(sound, begin);"
            "CREATE TABLE shelved_lately(id integer PRIMARY KEY, newestsong integer NOT NULL);"
            "INSERT INTO shelved_lately SELECT id, 0 FROM shelved_file");
    step.commit();
}

QString shelf::target(const Database &database) {
    return database.text("SELECT path FROM documents_target").value_or(QString());
}

struct Shelf::Song {
    explicit Song(const Statement &row, int newest = 0)
        : id(row.integer(0)),
          folder(row.int64(1)),
          name(row.text(2)),
          title(row.text(3)),
          artist(row.int64(4)),
          album(row.int64(5)),
          duration(row.int64(6)),
          size(row.int64(7)),
          modified(row.int64(8)),
          onlineId(row.int64(9)),
          hasSound(!row.isNull(10)),
          begin(row.isNull(11) ? std::nullopt : std::optional(row.int64(11))),
          first(row.integer(12)),
          newestSong(newest) {}

    [[nodiscard]] std::pair<qint64, qint64> state() const { return {size, modified}; }
    [[nodiscard]] bool lastsAsLongAs(const Song &other) const {
        return areEquallyLong(duration, other.duration);
    }
    [[nodiscard]] bool hasTagsOf(const Song &other) const {
        return title == other.title && artist == other.artist && album == other.album;
    }

    // A track is no whole file. Its sheet may have been corrected.
    [[nodiscard]] bool isPartLike(const Song &other) const {
        if (!begin || !other.begin)
            return lastsAsLongAs(other);
        return begin == other.begin || (*begin >= 0 && *other.begin >= 0 && title == other.title);
    }

    // How well a file stands for this song, though it doesn't sound the same, or nobody has listened to one
    // of them yet. 0: not at all.
    [[nodiscard]] int likenessOf(const Song &file) const {
        if ((onlineId != 0 && file.onlineId != 0 && onlineId != file.onlineId) || !isPartLike(file))
            return 0;
        const bool isInItsFolder = folder == file.folder;
        if (isInItsFolder && name == file.name) { // written anew: a better copy, unless its tags deny that
            const bool isOther =
                artist != 0 && file.artist != 0 && !(title == file.title && artist == file.artist);
            return isOther || file.id <= newestSong ? 0 : 4;
        }
        if (!hasSound || !file.hasSound) {
            if (size == file.size && (hasTagsOf(file) || (name == file.name && modified == file.modified)))
                return 3;
            if (artist != 0 && hasTagsOf(file) && lastsAsLongAs(file) && file.id > id)
                return 2;
        }
        const auto isEqual = [](const QString &one, const QString &other) {
            return one.compare(other, Qt::CaseInsensitive) == 0;
        };
        if (!lastsAsLongAs(file))
            return 0;
        const bool hasItsTags = artist != 0 && hasTagsOf(file);
        const bool isNamedAlike = isEqual(fileNameWithNoExtension(name), fileNameWithNoExtension(file.name));
        if (file.id > newestSong) // it has come as this one went, and may be a copy of another
            return (hasItsTags && file.first > newestSong) || (isNamedAlike && isInItsFolder) ? 1 : 0;
        const bool isConverted = file.id > id && !isEqual(pathExtension(name), pathExtension(file.name));
        return isConverted && isNamedAlike && (hasItsTags || isInItsFolder) ? 1 : 0;
    }

    int id;
    qint64 folder;
    QString name;
    QString title; // its sort key
    qint64 artist;
    qint64 album;
    qint64 duration;
    qint64 size;
    qint64 modified;
    qint64 onlineId;
    bool hasSound;
    std::optional<qint64> begin; // as in the table of sounds
    int first;                   // the oldest of all songs with its sound
    int newestSong;              // when it went
};

Shelf::Shelf(ListDbOperator &database)
    : database_(database),
      put_(statements(
          database,
          {"INSERT OR REPLACE INTO shelved_file(id, directory) SELECT songinfo.id, CASE"
           " WHEN appid = 1 AND (folder = '/Documents' OR folder LIKE '/Documents/%')"
           " THEN ifnull((SELECT path FROM documents_target), '/Documents') || substr(folder, 11)"
           " ELSE folder END FROM songinfo JOIN folder ON folder.id = folderid WHERE songinfo.id = ?",
           "INSERT INTO shelved_songinfo SELECT * FROM songinfo WHERE id = ?",
           "INSERT INTO shelved_songinlist SELECT * FROM songinlist WHERE songid = ?",
           "INSERT INTO shelved_songpic SELECT * FROM songpic WHERE id = ?",
           // Which songs came only after it. One that has left its file to another says when that was.
           "REPLACE INTO shelved_lately SELECT id,"
           " iif(songvalid > 0, (SELECT max(id) FROM songinfo), -songvalid) FROM songinfo WHERE id = ?",
           "DELETE FROM songinfo WHERE id = ?"})),
      renamePresent_(statements(database, {"UPDATE songinfo SET id = ? WHERE id = ?",
                                           "UPDATE songinlist SET songid = ? WHERE songid = ?",
                                           "UPDATE songpic SET id = ? WHERE id = ?",
                                           "UPDATE song_sound SET id = ? WHERE id = ?"})),
      renameFormer_(statements(database, {"UPDATE shelved_file SET id = ? WHERE id = ?",
                                          "UPDATE shelved_songinfo SET id = ? WHERE id = ?",
                                          "UPDATE shelved_songinlist SET songid = ? WHERE songid = ?",
                                          "UPDATE shelved_songpic SET id = ? WHERE id = ?",
                                          "UPDATE shelved_lately SET id = ? WHERE id = ?"})),
      restore_(statements(
          database, {"INSERT OR REPLACE INTO songinlist SELECT * FROM shelved_songinlist WHERE songid = ?"
                     " AND listid IN (SELECT id FROM listname)",
                     "INSERT OR REPLACE INTO songpic SELECT * FROM shelved_songpic WHERE id = ?",
                     "DELETE FROM shelved_songinlist WHERE songid = ?",
                     "DELETE FROM shelved_songpic WHERE id = ?", "DELETE FROM shelved_songinfo WHERE id = ?",
                     "DELETE FROM shelved_file WHERE id = ?", "DELETE FROM shelved_lately WHERE id = ?"})),
      addWhatTheFormerHad_(
          database, "UPDATE songinfo SET playcount = songinfo.playcount + former.playcount,"
                    " time_lastplay = max(songinfo.time_lastplay, former.time_lastplay),"
                    " time_added = ifnull(min(nullif(songinfo.time_added, 0), nullif(former.time_added, 0)),"
                    " max(songinfo.time_added, former.time_added)),"
                    " persistent_id = ifnull(nullif(songinfo.persistent_id, 0), former.persistent_id),"
                    " rating = max(songinfo.rating, former.rating), vip = max(songinfo.vip, former.vip),"
                    " realBitrate = max(songinfo.realBitrate, former.realBitrate),"
                    " downloadURLList = ifnull(songinfo.downloadURLList, former.downloadURLList),"
                    " MVURLList = ifnull(songinfo.MVURLList, former.MVURLList),"
                    " auditionURLList = ifnull(songinfo.auditionURLList, former.auditionURLList)"
                    " FROM shelved_songinfo AS former WHERE former.id = ?1 AND songinfo.id = ?1"),
      formerSongs_(database, soundingLike("songinfo.type IN (1, 2, 3) OR shelved.id IS NOT NULL")),
      presentSongs_(database, soundingLike("songinfo.type IN (1, 3) AND songinfo.songvalid = 1")),
      similarOnShelf_(
          database,
          "INSERT OR IGNORE INTO shelved_lately SELECT former.id, present.id - 1 FROM songinfo AS present"
          " JOIN shelved_songinfo AS former ON former.spelling = present.spelling"
          " AND former.artist_id = present.artist_id"
          " AND former.duration BETWEEN present.duration - 2 AND present.duration + 2"
          " WHERE present.id = ?"),
      names_(database, "SELECT title, artist, (SELECT album FROM album WHERE album.id = album_id), duration"
                       " FROM (SELECT 0 AS place, * FROM shelved_songinfo WHERE id = ?"
                       " UNION ALL SELECT 1, * FROM songinfo WHERE id = ?)"
                       " JOIN artist ON artist.id = artist_id ORDER BY place"),
      shelved_(database, QByteArray("SELECT") + Columns + "shelved_songinfo AS songs WHERE id = ?"),
      files_(database, QByteArray("SELECT") + Columns +
                           "songinfo AS songs WHERE type = 1 AND (spelling = ? OR"
                           " (folderid = ? AND url >= ? AND url < ?)) LIMIT 200") {}

void Shelf::changeTarget(const QString &folder) {
    Statement songs(database_, "SELECT songinfo.id, folder, url, size, time_modified FROM songinfo"
                               " JOIN folder ON folderid = folder.id WHERE type = 1 AND appid = 1"
                               " AND (folder = '/Documents' OR folder LIKE '/Documents/%')");
    QList<int> others;
    while (songs.step()) {
        const QFileInfo file(Home::path() + songs.text(1) + u'/' + songs.text(2));
        if (!file.exists() || file.size() != songs.int64(3) ||
            databaseTime(file.lastModified()) != songs.int64(4))
            others.append(songs.integer(0));
    }
    for (const int song : std::as_const(others))
        put(song);
    for (const int song : std::as_const(others))
        passOn(song);
    database_.execute("DELETE FROM documents_target");
    if (!folder.isEmpty())
        database_.run("INSERT INTO documents_target VALUES(?)", folder);
}

bool Shelf::take(const QByteArray &condition, const QVariantList &values) {
    const auto songsWhere = [&](const QByteArray &which) {
        QList<int> songs;
        Statement rows(database_,
                       "SELECT id FROM songinfo WHERE type <> 2 AND " + which + " AND " + condition);
        for (rows.bindList(values); rows.step();)
            songs.append(rows.integer(0));
        return songs;
    };
    // A copy on the disk is better than none.
    bool hasAny = false;
    for (const int song : songsWhere("persistent_id > 0"))
        if (copyOf(song)) {
            put(song);
            passOn(song);
            hasAny = true;
        }
    hasAny |= database_.streamSongsInLists(condition, values);
    const auto songs = songsWhere("1");
    for (const int song : songs)
        put(song);
    for (const int song : songs)
        passOn(song);
    return hasAny || !songs.isEmpty();
}

void Shelf::put(int song) {
    for (Statement &step : put_)
        step.bind(song).run();
}

std::optional<int> Shelf::copyOf(int song) {
    std::optional<int> copy;
    for (presentSongs_.bind(song); !copy && presentSongs_.step();)
        if (hasFile(presentSongs_.integer(0)))
            copy = presentSongs_.integer(0);
    presentSongs_.reset();
    return copy;
}

// A copy that is there keeps the lists of the one that is not.
void Shelf::passOn(int song) {
    if (const auto copy = copyOf(song))
        announce(song, *copy, unite(song, *copy));
}

void Shelf::announce(int former, int present, int kept) {
    newIds_.append({former == kept ? present : former, kept});
}

int Shelf::welcome(int song) {
    const auto hasLostItsFile = [this] {
        const auto type = static_cast<LocationType>(formerSongs_.integer(2));
        const bool isValid = formerSongs_.integer(3) > 0;
        const QString root = type == LocationType::HomeRelative ? Home::path() : QString();
        return type == LocationType::Online || !isValid ||
               isGone(root + formerSongs_.text(4) + u'/' + formerSongs_.text(5));
    };
    for (formerSongs_.bind(song); formerSongs_.step();) {
        const int former = formerSongs_.integer(0);
        const bool isOnShelf = !formerSongs_.integer(1);
        if (!isOnShelf && !hasLostItsFile())
            continue;
        formerSongs_.reset();
        if (!isOnShelf)
            put(former);
        return unite(former, song);
    }
    similarOnShelf_.bind(song).run();
    return song;
}

int Shelf::unite(int former, int present) {
    keepChoices(former, present);
    const auto rename = [this](std::vector<Statement> &steps, int id, int newId) {
        if (id == newId)
            return;
        for (Statement &step : steps)
            step.bind(newId, id).run();
        database_.run(
            "DELETE FROM song_eq WHERE song_id = ? AND EXISTS (SELECT 1 FROM song_eq WHERE song_id = ?)", id,
            newId);
        database_.run("UPDATE song_eq SET song_id = ? WHERE song_id = ?", newId, id);
    };
    const int kept = std::min(former, present);
    database_.run("DELETE FROM song_sound WHERE id = ?", former);
    rename(renamePresent_, present, kept);
    rename(renameFormer_, former, kept);
    addWhatTheFormerHad_.bind(kept).run();
    for (Statement &step : restore_)
        step.bind(kept).run();
    return kept;
}

// Lyrics and pictures are kept by the song's names, which may be others now.
void Shelf::keepChoices(int former, int present) {
    const auto read = [this](MediaItem &song) {
        if (!names_.step())
            return;
        song.setItemWithId(0, LocationType::HomeRelative, names_.text(0), names_.text(1), names_.text(2));
        song.setDuration(names_.integer(3));
    };
    MediaItem before, after;
    names_.bind(former, present);
    read(before);
    read(after);
    names_.reset();
    MediaItem::keepChoices(before, after);
}

bool Shelf::giveBack(const StoredFiles &files) {
    const QString target = shelf::target(database_);
    const QString root = (target.isEmpty() ? Documents : target) + u'/';
    QHash<int, QString> places;
    Statement songs(database_, "SELECT shelved_file.id, directory, url, size, time_modified FROM shelved_file"
                               " JOIN shelved_songinfo ON shelved_songinfo.id = shelved_file.id");
    while (songs.step()) {
        const QString place = songs.text(1) + u'/' + songs.text(2);
        if (!place.startsWith(root))
            continue;
        const QString path = Documents + place.mid(root.size() - 1);
        const auto file = files.constFind(path);
        if (file != files.cend() && file->size == songs.int64(3) && file->modified == songs.int64(4))
            places.insert(songs.integer(0), StoredPath(path).folder);
    }
    Statement comeBack(database_, "UPDATE shelved_songinfo SET folderid = ?, songvalid = 1 WHERE id = ?");
    Statement insert(database_, "INSERT INTO songinfo SELECT * FROM shelved_songinfo AS former WHERE id = ?"
                                " AND NOT EXISTS (SELECT 1 FROM songinfo WHERE folderid = former.folderid"
                                " AND url = former.url AND track = former.track)");
    QHash<QString, int> folders;
    bool hasAny = false;
    for (const auto &[song, folder] : places.asKeyValueRange()) {
        if (!folders.contains(folder))
            folders.insert(folder, database_.getFolderIdWithValue(folder, ListDbOperator::OwnFolders));
        comeBack.bind(folders[folder], song).run();
        insert.bind(song).run();
        if (database_.changedRows() == 0)
            continue;
        for (Statement &step : restore_)
            step.bind(song).run();
        hasAny = true;
    }
    return hasAny;
}

bool Shelf::reunite() {
    constexpr int Some = 500;
    std::vector<std::pair<int, int>> lately;
    Statement rows(database_, "SELECT id, newestsong FROM shelved_lately LIMIT ?");
    for (rows.bind(Some); rows.step();)
        lately.emplace_back(rows.integer(0), rows.integer(1));
    std::vector<std::pair<Song, Match>> songs;
    for (const auto &[id, newestSong] : lately) {
        database_.run("DELETE FROM shelved_lately WHERE id = ?", id);
        if (!shelved_.bind(id).step())
            continue;
        const Song song(shelved_, newestSong);
        shelved_.reset();
        songs.emplace_back(song, fileLike(song));
    }
    // A file that several look for belongs to the one that it is most like.
    std::stable_sort(songs.begin(), songs.end(), [](const auto &one, const auto &other) {
        return one.second.likeness > other.second.likeness;
    });
    QSet<int> taken;
    for (auto &[song, match] : songs) {
        if (taken.contains(match.file))
            match = fileLike(song);
        if (match.file == 0)
            continue;
        announce(song.id, match.file, unite(song.id, match.file));
        taken.insert(match.file);
    }
    return lately.size() == Some;
}

Shelf::Match Shelf::fileLike(const Song &former) {
    const QString name = fileNameWithNoExtension(former.name);
    Match best;
    for (files_.bind(former.title, former.folder, name + u'.', name + u'/'); files_.step();)
        if (const Song file(files_); former.likenessOf(file) > best.likeness && hasFile(file.id))
            best = {file.id, former.likenessOf(file)};
    if (best.file == 0 && !former.hasSound)
        best.file = fileOfState(former);
    return best;
}

// A song without tags has nothing else left when its file gets another name.
int Shelf::fileOfState(const Song &former) {
    if (!filesByState_) {
        filesByState_.emplace();
        Statement files(database_, "SELECT id, size, time_modified FROM songinfo WHERE type = 1");
        while (files.step())
            filesByState_->insert({files.int64(1), files.int64(2)}, files.integer(0));
    }
    const auto files = filesByState_->values(former.state());
    return files.size() == 1 && files.first() > former.id && hasFile(files.first()) ? files.first() : 0;
}

bool Shelf::hasFile(int song) const {
    Statement row(database_, "SELECT type, folder, url FROM songinfo JOIN folder ON folder.id = folderid"
                             " WHERE songinfo.id = ?");
    return row.bind(song).step() && QFileInfo::exists((row.integer(0) == 1 ? Home::path() : QString()) +
                                                      row.text(1) + u'/' + row.text(2));
}

} // namespace library
