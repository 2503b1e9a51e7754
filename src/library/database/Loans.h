#pragma once

#include "library/database/ListDbOperator.h"

#include <vector>

namespace library {

// Whether a missing song's stand-in is a copy of it.
inline const QByteArray IsCopy = "ifnull((SELECT sound, begin FROM song_sound WHERE id = loan.id)"
                                 " = (SELECT sound, begin FROM song_sound WHERE id = loan.song), 0)";
// How far a song is from the one for whom it stands and that one's kin: its copies are the nearest.
inline const QByteArray NextDistance = "distance + iif(" + IsCopy + ", 1, 100)";

// The song ?1 and all for whom it stands, with how far they are from it: the beginning of a query. Pictures
// and effects are never lent as copies. Who has none of his own shows that of the nearest one.
// Effects know an online song by its id below 0. Who stands for it has borrowed that id, too.
inline const QByteArray WithKin =
    "WITH RECURSIVE kin(id, distance) AS (VALUES(?1, 0)"
    " UNION ALL SELECT own.id, 1 FROM stand_in AS own JOIN songinfo ON songinfo.id = own.id"
    " WHERE songinfo.persistent_id = -?1 AND own.persistent_id <> -?1"
    " UNION ALL SELECT loan.id, " +
    NextDistance + " FROM loan JOIN kin ON loan.song = kin.id) ";

// While a song on the shelf misses its file, another one that stands for it shows what it has: its lists, its
// plays, and its picture and effect where the other has none. Nothing is given away: the shelf keeps the
// missing song whole, and once the loan ends each has its own again, and what the user did meanwhile.
// What he took off is off for both, what he added belongs to the song that he saw.
//
// A song keeps the one that stands for it, also while it is back itself, until another file takes its place.
// And it stands for that one in turn, however little their names and sounds have in common by now.
// When both are missing, whoever stands for that one shows the things of both. So whenever the same files are
// there, they show the same things.
class Loans {
public:
    explicit Loans(ListDbOperator &database);

    // For good. Who has stood for it so far does so while the new one is missing.
    void lend(int missing, int standIn);
    // While those that stand for it are missing, too. If there is none, it is for good.
    void lendMeanwhile(int missing, int standIn);
    void resume(int missing); // when it went once more, or the one that it keeps is back
    // Whether the one that it keeps shows what it has, and nobody meanwhile.
    [[nodiscard]] bool isLent(int missing);
    // The missing song is about to come back from the shelf.
    void end(int missing);

    // The lists and plays that a song shows of others. They have to be taken from it before it leaves the
    // library, and given to it after it came back.
    void hide(int song);
    void show(int song);

    // The song in the library that shows what the missing one has; 0: none.
    [[nodiscard]] int standInFor(int missing);
    // The songs of the online service in lists that this one shows.
    [[nodiscard]] QList<int> onlineSongsOf(int standIn);
    // The user puts a song into a list where it may be on loan only: it stays there.
    static void keepInList(ListDbOperator &database, int song, int list);

private:
    int release(int missing); // from the stand-in that it answers, if there is one
    void move(int missing, int standIn);
    [[nodiscard]] int lastMissingFor(int missing); // of those that stand for it, or itself

    ListDbOperator &database_;
    Statement shows_;
    Statement hasToShow_;
    std::vector<Statement> show_; // each with the song
    std::vector<Statement> hide_;
    Statement standIn_;
    Statement isLent_;
    Statement lastMissing_;
    Statement former_;
    Statement returned_;
    Statement forget_;
};

} // namespace library
