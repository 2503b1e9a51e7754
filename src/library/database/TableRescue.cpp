/*
 * Moves the rows of one table from a damaged SQLite database into another, in two passes. The
 * first reads whole rows by their numbers; the second puts the others together from the table's
 * indexes, column by column, and fills the gaps with derived or default values. The constructor
 * settles which columns both databases have, and the SQL of both passes is built from these. The
 * numbers in rescued_ keep the second pass from gathering what the first has read.
 */
#include "library/database/TableRescue.h"

#include "foundation/text/SortKey.h"
#include "library/database/ListDbOperator.h"
#include "library/database/StoredPath.h"

#include <optional>

namespace library {

TableRescue::TableRescue(const Database &damaged, Database &database, const QByteArray &table)
    : damaged_(damaged), database_(database), table_(table) {
    // The second result is 1 only for a primary key of a single integer column, which in SQLite is
    // the row number under another name. With a key of two columns, max(pk) is 2 and id_ stays
    // empty.
    Statement names(damaged, "SELECT name, pk = 1 AND lower(type) = 'integer' AND"
                             " (SELECT max(pk) FROM pragma_table_info(?1)) = 1 FROM pragma_table_info(?1)");
    for (names.bind(QString::fromLatin1(table)); names.step();) {
        const QByteArray name = names.utf8(0).toByteArray();
        if (!database.exists("SELECT 1 FROM pragma_table_info(?) WHERE name = ?", QString::fromLatin1(table),
                             names.text(0)))
            continue;
        columns_.append(name);
        if (names.integer(1))
            id_ = name;
    }
    // The shelf's tables leave it to the library's own what a row must have.
    Statement least(database, "SELECT name, ifnull(dflt_value, iif(type LIKE '%int%', '0', ''))"
                              " FROM pragma_table_info(?) WHERE \"notnull\" AND NOT pk");
    // A shelved table takes the requirements of its counterpart: shelved_songinfo without its
    // first 8 characters is songinfo. A required column without a default gets 0 if its type
    // contains int, else an empty text.
    for (least.bind(QString::fromLatin1(table.startsWith("shelved_") ? table.mid(8) : table)); least.step();)
        least_.insert(least.utf8(0).toByteArray(), least.text(1));
}

int TableRescue::run() {
    if (columns_.isEmpty())
        return 0;
    // Has to come first, as collectPieces() passes over the numbers that this puts into rescued_.
    copyRows();
    // An index has its columns once more, in pages of its own. It may also know of rows of which the table's
    // page has missed the change that brought them.
    QByteArrayList indexes;
    Statement names(damaged_, "SELECT name FROM pragma_index_list(?)");
    for (names.bind(QString::fromLatin1(table_)); names.step();)
        indexes.append(names.utf8(0).toByteArray());
    for (const QByteArray &index : std::as_const(indexes))
        collectPieces(index);
    for (auto &[id, row] : pieces_) {
        // Indexes give the number as rowid only. It goes back into its column before complete(),
        // as typeOfSong() reads the id there.
        if (!id_.isEmpty())
            row.insert(id_, id);
        complete(row);
        // Each row may have other columns, depending on the indexes that held it, hence a
        // statement for each. A QMap gives keys and values in the same order, so they fit
        // together.
        insertion(row.keys()).bindList(row.values()).run();
        count_ += database_.changedRows();
    }
    return count_;
}

// Between both ends, every number may still lead to a row.
std::set<qint64> TableRescue::rows() {
    std::set<qint64> rows;
    QList<qint64> stops;
    for (const char *direction : {"ASC", "DESC"}) {
        std::optional<qint64> last;
        try {
            Statement row(damaged_, "SELECT rowid FROM " + table_ + " ORDER BY rowid " + direction);
            while (row.step())
                rows.insert(*(last = row.int64(0)));
            // One direction without an error has met every row, so the other isn't needed.
            return rows;
        } catch (const DatabaseError &) {
            if (last)
                stops.append(*last);
        }
    }
    constexpr qint64 MostTried = 1'000'000;
    // If reading stops at 40 from the start and at 61 from the end, 41 to 60 are added as well. A
    // direction that fails before its first row leaves no stop, and then there is no gap to fill.
    if (stops.size() == 2 && stops[1] - stops[0] < MostTried)
        for (qint64 id = stops[0] + 1; id < stops[1]; ++id)
            rows.insert(id);
    return rows;
}

void TableRescue::copyRows() {
    Statement row(damaged_, "SELECT " + columns_.join(", ") + " FROM " + table_ + " WHERE rowid = ?");
    Statement copy = insertion(columns_);
    for (const qint64 id : rows()) {
        try {
            if (!row.bind(id).step())
                continue;
        } catch (const DatabaseError &) {
            // The number stays out of rescued_, so the indexes may still supply parts of this row.
            continue;
        }
        copy.bindRow(row).run();
        count_ += database_.changedRows();
        rescued_.insert(id);
    }
}

void TableRescue::collectPieces(QByteArray index) {
    QByteArrayList columns;
    QByteArray order;
    Statement parts(damaged_, "SELECT name, coll FROM pragma_index_xinfo(?) WHERE key ORDER BY seqno");
    for (parts.bind(QString::fromLatin1(index)); parts.step();) {
        // Sorting by the index's first column, with the index's own collation, lets SQLite walk
        // along the index. If it had to sort by itself, an error on the way would come before the
        // first row.
        if (order.isEmpty())
            order = parts.utf8(0).toByteArray() + " COLLATE " + parts.utf8(1).toByteArray();
        if (const QByteArray column = parts.utf8(0).toByteArray(); columns_.contains(column))
            columns.append(column);
    }
    if (columns.isEmpty())
        return;
    index.replace('"', "\"\"");
    for (const char *direction : {" ASC", " DESC"}) { // from both ends up to the damage
        try {
            // The index holds the row number and all these columns itself, so the table's damaged
            // pages needn't be read.
            Statement piece(damaged_, "SELECT rowid, " + columns.join(", ") + " FROM " + table_ +
                                          " INDEXED BY \"" + index + "\" ORDER BY " + order + direction);
            while (piece.step())
                if (const qint64 id = piece.int64(0); !rescued_.contains(id))
                    for (int column = 0; column < columns.size(); ++column)
                        pieces_[id].insert(columns[column], piece.value(column + 1));
            return;
        } catch (const DatabaseError &) { // what has been read is good
        }
    }
}

// What follows from the pieces, and what no row may lack.
void TableRescue::complete(Row &row) const {
    const bool isSong = table_.endsWith("songinfo");
    if (table_ == "folder") {
        const QString path = row["folder"].toString();
        row["spelling"] = transformToPinchedPinyin(StoredPath(path).name);
        row["appid"] = path.startsWith(u"/Documents") || path.startsWith(u"/Library")
                           ? ListDbOperator::OwnFolders
                           : ListDbOperator::AbsoluteFolders;
    } else if (row.contains("spelling")) {
        row[isSong ? "title" : table_] = nameOfSortKey(row["spelling"].toString());
    }
    if (isSong)
        row["type"] = static_cast<int>(typeOfSong(row));
    // Comes last, so that a default fills only what is still missing. Earlier, a 0 for folderid
    // would make typeOfSong() take the song for an online one.
    for (const auto &[column, value] : least_.asKeyValueRange())
        if (!row.contains(column))
            row.insert(column, value);
}

LocationType TableRescue::typeOfSong(Row &row) const {
    constexpr int CacheFolder = 1999998;
    constexpr int Unknown = -1;
    const int folder = row.value("folderid", Unknown).toInt();
    if (folder == 0)
        return LocationType::Online;
    // Without the name of its file, its folder alone would pass for its place.
    if (folder == Unknown || !row.contains("url")) {
        // Song 57 gets folder -1 and url 57, which keeps such songs apart from each other.
        row["folderid"] = Unknown;
        row["url"] = row["id"];
        return LocationType::HomeRelative;
    }
    if (folder == CacheFolder)
        return LocationType::CachedRelative;
    // Asks the new database, so the folders have to be in it before the songs are completed.
    const auto owner = database_.integer("SELECT appid FROM folder WHERE id = ?", folder);
    return owner == ListDbOperator::AbsoluteFolders ? LocationType::AbsolutePath : LocationType::HomeRelative;
}

Statement TableRescue::insertion(const QByteArrayList &columns) const {
    // For three columns, the repetition gives ", ?, ?, ?", from which mid(2) cuts the leading
    // comma and space.
    return {database_, "INSERT OR IGNORE INTO " + table_ + '(' + columns.join(", ") + ") VALUES(" +
                           QByteArray(", ?").repeated(columns.size()).mid(2) + ')'};
}

} // namespace library
