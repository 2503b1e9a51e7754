#pragma once

#include "library/database/SongTrace.h"

#include <QStringList>
#include <map>
#include <vector>

namespace library {

// The parts of a book, the movements of a set and the versions of a song are called alike. What tells them is
// their album: how long its songs are at their numbers.
class Editions {
public:
    explicit Editions(const Database &database);

    // How much speaks for the file's having the missing song's place on the same album; 0: nothing.
    [[nodiscard]] int likeness(const SongTrace &missing, const SongTrace &file);
    void forget(); // what has been found so far: songs may have come or gone

private:
    struct Songs {
        std::vector<SongTrace> present;
        std::vector<SongTrace> missing;
    };
    [[nodiscard]] const Songs &songsOf(const SongTrace &song);
    [[nodiscard]] int compare(const SongTrace &missing, const SongTrace &file);

    std::map<QString, Songs> albums_;
    std::map<QStringList, int> known_; // by folders and albums
    Statement inLibrary_;              // on the album of a song
    Statement onShelf_;
};

} // namespace library
