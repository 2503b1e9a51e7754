#pragma once

#include "library/database/ListDbOperator.h"
#include "library/database/StoredPath.h"

#include <optional>
#include <vector>

// No song is lost with its file. One whose file isn't at its place any more leaves the library for the shelf:
// extra tables that keep its row with its lists, plays and picture, however long it takes. When a file with
// the same song is in the library, the two become one, and the song goes on under its old id.
//
// A song is known by its sound, which neither its name nor its tags change: the table song_sound has that of
// each row, here and on the shelf. Only where no file has the sound do its tags, its name or its place speak
// for it, as when it has been encoded anew.
namespace library {

// Whether these may be the lengths of one song: encoders add some silence.
[[nodiscard]] bool areEquallyLong(qint64 seconds, qint64 otherSeconds);

namespace shelf {

// The tables are no part of the schema, so it keeps its version. They are made with the first connection.
inline constexpr const char *Tables[] = {"documents_target",   "shelved_file",    "shelved_songinfo",
                                         "shelved_songinlist", "shelved_songpic", "shelved_lately",
                                         "song_sound"};
void ensureTables(Database &database);

// Songs are stored by their path below Documents, which is a link to whichever folder the user named last:
// that folder, null for the home's own Documents.
[[nodiscard]] QString target(const Database &database);

} // namespace shelf

// All of it belongs inside a transaction.
class Shelf {
public:
    explicit Shelf(ListDbOperator &database);

    // Documents leads to another folder now. Only songs that have the very same file there stay.
    void changeTarget(const QString &folder);

    // The songs with files for which the condition on songinfo holds leave the library. One that the online
    // service has too stays while it is in a list, and is streamed from then on. Whether there were any.
    bool take(const QByteArray &condition, const QVariantList &values = {});

    // A file has brought this row into the library. Answers the row that the song goes on with: its former
    // one, when that has lost its file.
    int welcome(int song);

    // Songs whose very file stands at its place again come back without its being read. Whether any did.
    bool giveBack(const StoredFiles &files);

    // Songs that have come here lately, and whose sound no file has, look for a file that is taken for the
    // same song all the same: once all files have been read, and some at a time. False when none is left.
    bool reunite();

    // Songs that the library had twice and that go on as one: from which id to which, in their order.
    [[nodiscard]] const QList<std::pair<int, int>> &newIds() const noexcept { return newIds_; }

private:
    struct Song;
    struct Match { // 0: none
        int file = 0;
        int likeness = 0;
    };

    void put(int song);
    void passOn(int song);
    [[nodiscard]] std::optional<int> copyOf(int song); // one with a file
    int unite(int former, int present);                // answers the older id, under which both go on
    void announce(int former, int present, int kept);
    void keepChoices(int former, int present);
    [[nodiscard]] Match fileLike(const Song &former);
    [[nodiscard]] int fileOfState(const Song &former);
    [[nodiscard]] bool hasFile(int song) const;

    ListDbOperator &database_;
    QList<std::pair<int, int>> newIds_;
    std::optional<QMultiHash<std::pair<qint64, qint64>, int>> filesByState_;

    std::vector<Statement> put_;           // each with the song
    std::vector<Statement> renamePresent_; // each with the new id and the old one
    std::vector<Statement> renameFormer_;
    std::vector<Statement> restore_; // each with the song
    Statement addWhatTheFormerHad_;
    Statement formerSongs_;
    Statement presentSongs_;
    Statement similarOnShelf_;
    Statement names_;
    Statement shelved_;
    Statement files_;
};

} // namespace library
