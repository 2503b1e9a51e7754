#pragma once

#include "library/database/ListDbOperator.h"
#include "library/database/ShelfTables.h"
#include "library/database/SongTrace.h"

#include <QSet>
#include <vector>

namespace library {

// How far a song is from the one for whom it stands and that one's kin: the nearest are those that were at
// its very place, then its copies.
inline const QByteArray NextDistance =
    "distance + CASE WHEN likeness = " + QByteArray::number(shelf::Judged + SongTrace::Place) +
    " THEN 1 WHEN (SELECT sound FROM song_sound WHERE id = loan.id) ="
    " (SELECT sound FROM song_sound WHERE id = loan.song) THEN 100 ELSE 10000 END";

// The song ?1 and all for whom it stands, with how far they are from it: the beginning of a query. Pictures
// and effects are never lent as copies. Who has none of his own shows that of the nearest one.
// Effects know an online song by its id below 0. Who stands for it has borrowed that id, too.
inline const QByteArray WithKin =
    "WITH RECURSIVE kin(id, distance) AS (VALUES(?1, 0)"
    " UNION ALL SELECT own.id, 1 FROM stand_in AS own JOIN songinfo ON songinfo.id = own.id"
    " WHERE songinfo.persistent_id = -?1 AND own.persistent_id <> -?1"
    " UNION ALL SELECT loan.id, " +
    NextDistance + " FROM loan JOIN kin ON loan.song = kin.id) ";

// Whoever has stood for another, be it by way of others, is of one family with it: each may stand for each.
inline QByteArray familyOf(const QByteArray &song) { // in queries
    return "(WITH RECURSIVE family(id) AS (VALUES(" + song +
           ") UNION SELECT heir.id FROM heir JOIN family ON song = family.id"
           " UNION SELECT song FROM heir JOIN family ON heir.id = family.id) SELECT id FROM family)";
}

// While a song's file is missing, another may stand for it (Shelf.h) and shows what it has: its lists, its
// plays, and its picture and effect where the other has none. If that one is missing, too, whoever stands for
// it shows the things of both. The loan ends when the song's own file is back: the shelf has kept it whole,
// but for what the user took off meanwhile. What he added belongs to the song that he saw.
class Loans {
public:
    explicit Loans(ListDbOperator &database);

    [[nodiscard]] int standInFor(int missing);                  // the one in the library; 0: none
    [[nodiscard]] SongTrace::Evidence evidenceFor(int missing); // by which that one was found
    // For good: again whenever it is missing.
    void lend(int missing, int standIn, SongTrace::Evidence evidence);
    void doubt(int missing); // what an older version has guessed of it counts no more
    void forget(int song);   // who stands for it, or would do so
    [[nodiscard]] QSet<int> family(int song);

    // Before a song leaves the library, comes back or changes its lists on the shelf, what is on loan around
    // it is taken back: anything else would pass for taken off. Afterwards all is shown again as it is then.
    void hide(int song);
    void show();
    void end(int missing); // the same, and whoever knows its stand-in hears of it

    // The songs of the online service in lists that this one shows.
    [[nodiscard]] QList<int> onlineSongsOf(int standIn);
    // The same as standInFor(), for a single question.
    [[nodiscard]] static int shownAs(const Database &database, int missing);
    // The user puts a song into a list where it may be on loan only: it stays there.
    static void keepInList(ListDbOperator &database, int song, int list);

private:
    ListDbOperator &database_;
    QSet<int> hidden_;
    Statement shows_;
    Statement hasToShow_;
    std::vector<Statement> show_; // each with the song
    std::vector<Statement> hide_;
    Statement standIn_;
    Statement nextStandIn_;
    Statement missingStandIns_; // one after the other
    Statement evidence_;
    Statement isGuessed_; // by an older version
    Statement family_;
};

} // namespace library
