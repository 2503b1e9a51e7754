#pragma once

#include "library/database/ListDbOperator.h"

#include <vector>

namespace library {

// While a song on the shelf misses its file, another one that stands for it shows what it has: its lists, its
// plays, and its picture and effect where the other has none. Nothing is given away: the shelf keeps the
// missing song whole, and once the loan ends each has its own again, and what the user did meanwhile.
// What he took off is off for both, what he added belongs to the song that he saw.
//
// The song that stands for another may lose its own file, too. Then the one that stands for it shows the
// things of both, until it is back.
class Loans {
public:
    explicit Loans(ListDbOperator &database);

    void lend(int missing, int standIn);
    // The missing song is about to come back from the shelf.
    void end(int missing);

    // What a song shows of others. It has to be taken from it before it leaves the library, and given to it
    // after it came back.
    void hide(int song) { run(hide_, song); }
    void show(int song) { run(show_, song); }

    // The song in the library that shows what the missing one has; 0: none.
    [[nodiscard]] int standInFor(int missing);
    // The songs of the online service in lists that this one shows.
    [[nodiscard]] QList<int> onlineSongsOf(int standIn);
    // The user puts a song into a list where it may be on loan only: it stays there.
    static void keepInList(ListDbOperator &database, int song, int list);

private:
    void run(std::vector<Statement> &steps, int song);

    ListDbOperator &database_;
    Statement isLender_;
    std::vector<Statement> show_; // each with the song
    std::vector<Statement> hide_;
    Statement standIn_;
    Statement forget_;
};

} // namespace library
