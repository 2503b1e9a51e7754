/*
 * Turns a list with its grouping and order into SQL, remembers the songs it yields and filters
 * them in memory. contentsOf gets the statement from queryOf and the songs from current, then
 * applies the search text and the wish for local songs, neither of which is in the SQL: typing
 * another letter needs no new query. Remembered songs serve while the statement, its bound values
 * and the version stay the same. Otherwise read goes through the rows again, taking over the
 * records whose fingerprint is known.
 */
#include "library/lists/SongLists.h"

#include "library/lists/SongQuery.h"
#include "platform/core/RunLoop.h"

#include <QDateTime>
#include <algorithm>

namespace library {

namespace {

// queryOf looks for "artist." and "album." in the order to see which tables to join, so these
// prefixes have to stay.
constexpr auto Title = "songinfo.spelling COLLATE NOCASE";
constexpr auto Artist = "artist.spelling COLLATE NOCASE";
constexpr auto Album = "album.spelling COLLATE NOCASE";
constexpr auto FileName = "urlspell COLLATE NOCASE";

QByteArray columnOf(GroupBy group) {
    switch (group) {
    case GroupBy::Title:
        return Title;
    case GroupBy::Artist:
        return Artist;
    case GroupBy::Album:
        return Album;
    case GroupBy::FileName:
        return FileName;
    case GroupBy::TimeAdded:
        return "time_added";
    case GroupBy::TimeInserted:
        // DESC is valid in an order but not among selected columns. That holds because lists
        // joined to songinlist take listid as their section, and queryOf refuses this order for
        // the others.
        return "insertedTime DESC";
    case GroupBy::None:
        break;
    }
    return {};
}

QByteArray columnOf(OrderBy order) {
    switch (order) {
    case OrderBy::Title:
        return Title;
    case OrderBy::Artist:
        return Artist;
    case OrderBy::Album:
        return Album;
    case OrderBy::Track:
        return "track";
    case OrderBy::FileName:
        return FileName;
    case OrderBy::TimeAdded:
        return "time_added";
    case OrderBy::TimeInserted:
        return "insertedTime DESC";
    case OrderBy::None:
        break;
    }
    return {};
}

// The group's column leads, so that the songs of a section come together. Artist with Track gives
// "artist.spelling COLLATE NOCASE, track"; None with None gives nothing, and queryOf then leaves
// ORDER BY out.
QByteArray orderedBy(GroupBy group, OrderBy order) {
    const QByteArray first = columnOf(group);
    const QByteArray second = columnOf(order);
    if (first == second || second.isEmpty()) // the same one twice would cost a sort of its own
        return first;
    return first.isEmpty() ? second : first + ", " + second;
}

// Which songs are in a list, what puts each into its section, and their order.
struct Selection {
    QByteArray condition;
    QVariantList values;
    QByteArray section;
    QByteArray order;
};

std::optional<Selection> selectionOf(const ListTypeNormal &list, GroupBy group, OrderBy order) {
    // 30 * 86400 seconds. The current time is among the bound values of the two recent kinds, so a
    // later call makes a different Query and reads them anew.
    constexpr qint64 Days30 = 2592000;
    const qint64 now = databaseTime(RunLoop::date());
    const QByteArray section = columnOf(group);
    const auto sorted = orderedBy(group, order);
    switch (list.kind) {
    case ListKind::Normal:
    case ListKind::UserCollected:
    case ListKind::Favorite:
        // queryOf joins songinlist when the condition starts with "listid": keep that word in
        // front.
        return Selection{"listid = ?", {list.listid}, "listid", sorted};
    case ListKind::AllSong:
        return Selection{"1", {}, section, sorted};
    case ListKind::Artist:
        return Selection{"songinfo.artist_id = ?", {list.listid}, section, sorted};
    case ListKind::Genre:
        return Selection{"genre_id = ?", {list.listid}, section, sorted};
    case ListKind::Album:
        return Selection{"album_id = ?", {list.listid}, "track", "track"};
    case ListKind::Folder:
    case ListKind::DocumentsFolder:
        return Selection{"folderid = ?", {list.listid}, FileName, FileName};
    case ListKind::WebMusic: // all in one section
        return Selection{
            "folderid = ? AND songinfo.persistent_id <> 0", {list.listid}, "'kkk'", "time_added DESC"};
    case ListKind::RecentAdd:
        return Selection{"time_added BETWEEN ? AND ?",
                         {now - Days30, now},
                         "time_added",
                         "time_added DESC, songinfo.id DESC"};
    case ListKind::RecentPlay:
        return Selection{
            "time_lastplay BETWEEN ? AND ?", {now - Days30, now}, "time_added", "time_lastplay DESC"};
    default:
        return std::nullopt;
    }
}

} // namespace

// All songs grouped by Artist and ordered by Title become "FROM songinfo JOIN artist ON
// songinfo.artist_id = artist.id WHERE 1 ORDER BY artist.spelling COLLATE NOCASE,
// songinfo.spelling COLLATE NOCASE".
std::optional<SongLists::Query> SongLists::queryOf(const ListTypeNormal &list, GroupBy group, OrderBy order) {
    auto selection = selectionOf(list, group, order);
    if (!selection)
        return std::nullopt;

    QByteArray source = " FROM songinfo";
    if (selection->condition.startsWith("listid"))
        source += " JOIN songinlist ON songid = songinfo.id";
    else if (selection->order.contains("insertedTime")) // which only a list's own songs have
        return std::nullopt;
    // Looking at the order is enough for the section too: where the section is the group's column,
    // the order begins with the same one.
    for (const QByteArray table : {"artist", "album"})
        if (selection->order.contains(table + '.'))
            source += " JOIN " + table + " ON songinfo." + table + "_id = " + table + ".id";
    // read expects the title's key and the section right behind the reader's own columns, in this
    // order. The 0 for a missing section is a number, which read turns into a null character.
    return Query{"SELECT " + SongReader::selection() + ", songinfo.spelling, " +
                     (selection->section.isEmpty() ? "0" : selection->section) + source + " WHERE " +
                     selection->condition + (selection->order.isEmpty() ? "" : " ORDER BY ") +
                     selection->order,
                 selection->values};
}

// Gives back an offset in place of a pointer, since the text may move as it grows. Only A to Z are
// changed, so the bytes of other UTF-8 letters stay whole.
SongLists::Key SongLists::Songs::addKey(QByteArrayView key) {
    const Key place = {keys.size(), key.size()};
    keys.append(key);
    std::transform(keys.begin() + place.start, keys.end(), keys.begin() + place.start,
                   [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; });
    return place;
}

// In "zhou jie lun", "jiel" isn't found as it stands, but matches from the start of "jie" once the
// blank is skipped. "iel" doesn't match, as no syllable starts with it.
bool SongLists::Songs::contains(Key key, const Search &search) const {
    const auto words = QByteArrayView(keys).sliced(key.start, key.size);
    if (words.contains(search.text))
        return true;
    // Syllables are typed in one go: from the beginning of one on, the blanks don't count.
    const auto isTypedFrom = [&](qsizetype place) {
        for (const char letter : search.withoutBlanks) {
            while (place < words.size() && words[place] == ' ')
                ++place;
            // The end is tested first, so that no letter is read behind the key.
            if (place == words.size() || words[place++] != letter)
                return false;
        }
        return true;
    };
    // -1 stands for a blank before the first syllable. The loop ends at the last blank; starts
    // with fewer bytes left than were typed are passed over.
    for (qsizetype blank = -1; search.withoutBlanks.size() > 1;) {
        if (words.size() - blank > search.withoutBlanks.size() && isTypedFrom(blank + 1))
            return true;
        if (blank = words.indexOf(' ', blank + 1); blank < 0)
            break;
    }
    return false;
}

// The lock is held from the comparison to the replacement, which also keeps former alive while
// read borrows from it. Callers that still hold the old songs keep them.
std::shared_ptr<const SongLists::Songs> SongLists::current(const Query &query, Remembered &remembered) {
    const std::lock_guard guard(remembered.lock);
    return connections_.use([&](ListDbOperator &database) -> std::shared_ptr<const Songs> {
        // Fetched before the rows are read: if the version moves on meanwhile, the songs carry the
        // older number and the next call reads again.
        const quint64 version =
            &remembered == &allSongs_ ? connections_.songsVersion() : connections_.version();
        const Songs *former = remembered.songs.get();
        if (!former || former->version != version || former->query != query) {
            const auto songs = std::make_shared<Songs>(Songs{query, version});
            read(database, *songs, former);
            remembered.songs = songs;
        }
        return remembered.songs;
    });
}

void SongLists::read(const Database &database, Songs &songs, const Songs *former) {
    constexpr int TitleKey = SongReader::ColumnCount;
    constexpr int Section = TitleKey + 1;
    QHash<size_t, const Row *> known;
    if (former) {
        known.reserve(std::ssize(former->rows));
        for (const auto &row : former->rows)
            known.insert(row.fingerprint, &row);
        songs.rows.reserve(former->rows.size());
        songs.keys.reserve(former->keys.size());
    }
    SongReader reader(database);
    Statement artistKey(database, "SELECT spelling FROM artist WHERE id = ?");
    QHash<qint64, Key> artists;
    Statement row(database, songs.query.sql);
    for (row.bindList(songs.query.values); row.step();) {
        const size_t fingerprint = reader.fingerprintOf(row);
        // Just the record is reused. The keys and the section are taken from the row each time,
        // because the fingerprint doesn't cover them. A fingerprint of 0 is never looked up.
        const Row *same = fingerprint ? known.value(fingerprint) : nullptr;
        MediaItemPtr song = same ? same->song : reader.songOf(row);
        if (!song)
            continue;
        const qint64 artistId = row.int64(SongReader::number("artist_id"));
        auto artist = artists.constFind(artistId);
        // An artist's key is stored once and shared by the rows of all the artist's songs.
        if (artist == artists.cend()) {
            artistKey.bind(artistId).step();
            artist = artists.insert(artistId, songs.addKey(artistKey.utf8(0)));
        }
        // The first byte of a text is the section's character; numbers such as times give a null
        // one.
        const auto text = row.isText(Section) ? row.utf8(Section) : QByteArrayView();
        songs.rows.push_back({std::move(song),
                              fingerprint,
                              {songs.addKey(row.utf8(TitleKey)), *artist},
                              text.isEmpty() ? QChar() : QChar::fromLatin1(text.front())});
    }
}

ListDataPtr SongLists::contentsOf(const ListTypeNormal &list, GroupBy group, OrderBy order) {
    const auto query = queryOf(list, group, order);
    // All songs have a place of their own, so that opening another list doesn't push them out.
    const auto songs =
        query ? current(*query, list.kind == ListKind::AllSong ? allSongs_ : lastList_) : nullptr;
    if (!songs)
        return nullptr;
    const bool isFolder = list.kind == ListKind::Folder || list.kind == ListKind::DocumentsFolder ||
                          list.kind == ListKind::WebMusic;
    // Folder lists show online songs even when the list asks for local ones.
    const bool onlyLocal = list.hasOnlyLocal && !isFolder;
    // The keys of titles and artists hold their initials, their Latin reading and themselves.
    const auto text = list.searchText.toUtf8().toLower();
    const Search search{text, QByteArray(text).replace(" ", "")};
    const auto data = std::make_shared<ListData>();
    const auto isTyped = [&](Key words) { return songs->contains(words, search); };
    // When nothing matches, the result is an empty list and not null.
    for (const auto &row : songs->rows)
        if ((text.isEmpty() || std::ranges::any_of(row.words, isTyped)) &&
            !(onlyLocal && row.song->isMusicFromNetwork()))
            data->addObject({row.song, nullptr}, QStringView(&row.section, 1));
    return data;
}

} // namespace library
