#pragma once

#include "library/database/Editions.h"
#include "library/database/Loans.h"
#include "library/database/ShelfTables.h"
#include "library/database/SongTrace.h"
#include "library/database/StoredPath.h"
#include "library/records/MediaItem.h"

#include <optional>
#include <span>
#include <vector>

// No song is lost with its file. One whose file isn't at its place any more leaves the library for the shelf:
// extra tables that keep its row with its lists, plays and picture, however long it takes.
//
// It has moved when a new file has its very sound, which neither its name nor its tags change: the song goes
// on under its id. Until then, another file may stand for it (Loans.h):
// - one that was written over its own, and has its length or its title, unless that is a "Track 1",
// - or else such a one of another kind beside it, or any with the same sound,
// - or else one with its title, singer and album, as far as they are known, that is as long.
// Where others are called so, too, as the parts of a book are, that one needs the song's number as well, on
// an album that is as long at its other numbers (Editions.h). Who has stood for it does so again, unless
// another has come that stands further up in this list. In all other cases the song waits: that is better
// than a heart on one that the user never chose. Who changes this counts `Rules` on (ShelfTables.cpp).
//
// What the user deletes waits here, too: its file may come back from the trash, or still be there in another
// music folder. But nothing stands for it where it was deleted.
namespace library {

// All of it belongs inside a transaction.
class Shelf {
public:
    explicit Shelf(ListDbOperator &database);

    // Documents leads to another folder now. The songs that lack the very same file there have to leave
    // before it is noted.
    [[nodiscard]] static std::vector<int> songsNotIn(const QString &folder, const Database &database,
                                                     DiskAnswers &disk);
    void take(std::span<const int> songs); // some of them, in that order
    void changeTarget(const QString &folder);

    // The songs with files for which the condition on songinfo holds leave the library. One that the online
    // service has too stays while it is in a list, and is streamed from then on. Whether there were any.
    bool take(const QByteArray &condition, const QVariantList &values = {});
    // The same when the user deletes them.
    void remove(const QByteArray &condition, const QVariantList &values = {});

    // A song that waits here, as the user may still see it in the player, or an online one that nobody in the
    // library is; 0: none. It may join lists and leave them. An online one is streamed then, unless a copy of
    // its file shows it there.
    [[nodiscard]] static int waiting(const Database &database, const MediaItem &song);
    void addToList(int song, int list, qint64 time);
    void removeFromList(int song, int list);
    // Wherever it is. Those that only stand for it keep their own place in the list.
    void removeOnlineSong(qint64 onlineId, int list);
    // A streamed song that has left its last list leaves the library. One that never had a file is gone.
    [[nodiscard]] static bool isUnlisted(const Database &database, int song);
    void removeIfUnlisted(int song);

    // A file has brought this row into the library. Answers the row that the song goes on with: its former
    // one, when the file has moved.
    int welcome(int song);
    // This one's file has been read: with the names that it has now, it may stand for a missing song.
    void lookAgain(int song);

    // An older version gave a file a second row, by its whole path, when its song was put into a list while
    // it waited. Each becomes one with the song's own.
    struct SecondRow {
        int song;
        int own;
    };
    [[nodiscard]] static std::vector<SecondRow> secondRows(const Database &database);
    void join(std::span<const SecondRow> rows);

    // A cue sheet's tracks have been read from their file. Those that the user has deleted here stay away
    // while others of the file are there. An older version didn't note them: they are those that an update
    // has added to a file and its sheet that are still the same.
    void forgoDeletedTracks(const QString &path, const QList<int> &added);

    // Songs whose very file stands at its place again, each with its folder below Documents: they come back
    // without its being read.
    struct Place {
        int song;
        QString folder;
    };
    [[nodiscard]] static std::vector<Place> placesOfPresent(const Database &database,
                                                            const StoredFiles &files);
    void giveBack(std::span<const Place> songs);

    // Songs that have come here lately get another that stands for them, if there is one: once all files have
    // been read, and some at a time.
    void findStandIns();

private:
    // Before songs leave, those that stand for others give back what they show of them. An online song on the
    // shelf whose stand-in has left as well is streamed, unless there is one more copy.
    [[nodiscard]] QList<int> recall(const QByteArray &condition, const QVariantList &values);
    void streamUnlessCopied(const QList<int> &onlineSongs);

    [[nodiscard]] QList<int> songsWhere(const QByteArray &condition, const QVariantList &values) const;
    void stream(int onlineSong);
    void put(int song);
    void discard(int song);             // the same when the user deletes it
    void putBack(int song);             // its row is in the library again
    void goOn(int former, int present); // the former one, whose file has brought the present one
    void keepChoices(int former, int present, bool isLent = false);
    [[nodiscard]] int formerOf(int present); // 0: it is new
    // One that may stand for it; 0: none.
    [[nodiscard]] std::pair<int, SongTrace::Evidence> fileFor(const SongTrace &missing);

    [[nodiscard]] QString fileOf(int song);
    [[nodiscard]] bool hasFile(int song);
    [[nodiscard]] bool hasLostItsFile(int song);
    [[nodiscard]] bool hasCopy(const SongTrace &song);
    enum class Deletion { None, InAnotherFolder, Here };
    [[nodiscard]] Deletion deletionOf(int missing);
    [[nodiscard]] bool hasLeftItsFileBehind(const SongTrace &missing, const SongTrace &present);

    ListDbOperator &database_;
    Loans loans_;
    Editions editions_;

    std::vector<Statement> put_; // each with the song
    Statement markDeleted_;
    std::vector<Statement> rename_;  // each with the new id and the old one
    std::vector<Statement> putBack_; // each with the song
    Statement addWhatTheFormerHad_;
    Statement anyOnShelf_;
    Statement lookAgain_; // for what is like a song
    Statement deletion_;  // as the number of a Deletion
    Statement names_;
    Statement place_;
    Statement inLibrary_;
    Statement onShelf_;
    Statement othersSound_; // like a song
    Statement soundOfFile_; // with its name
    Statement soundsInLibrary_;
    Statement soundsOnShelf_;
    Statement likeInLibrary_;
    Statement namesakes_; // in the library and on the shelf
};

} // namespace library
