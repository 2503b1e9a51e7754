#pragma once

#include "library/records/MediaItem.h"

#include <QHash>
#include <QSet>
#include <random>

// What follows a song. The numbers stand in the settings.
enum class RepeatMode { List = 0, One = 1, Once = 2, Shuffle = 3 };

// The songs that the player walks through, and which of them is next. It only chooses; the player plays.
// Main thread.
class PlaybackCollection {
public:
    // Another list: the current song stays if it is among them, and shuffle begins anew.
    void setPlayItems(const QList<MediaItemPtr> &items);
    // The same list after a change. The current song stays also when it has left the list: what stood behind
    // it is next.
    void updatePlayItems(const QList<MediaItemPtr> &items);
    // The current song has only stood for that one of the library: once the list has it back, it is in its
    // place.
    void stoodFor(int songId) { stoodFor_.insert(songId); }
    void appendMediaItem(const MediaItemPtr &item);

    [[nodiscard]] qsizetype itemCount() const { return items_.size(); }
    [[nodiscard]] MediaItemPtr mediaItemAtIndex(qsizetype index) const; // null beyond the songs
    [[nodiscard]] const QList<MediaItemPtr> &items() const { return items_; }
    // That may follow the current song, the next one first. What has been heard already comes last.
    [[nodiscard]] QList<MediaItemPtr> others() const;
    // The current song was heard before its turn, and is passed over when that comes.
    void hearEarly();
    void hearAllAgain() { heardEarly_.clear(); }
    [[nodiscard]] bool contains(const MediaItem &item) const { return indexOf(item) >= 0; }

    [[nodiscard]] RepeatMode repeatMode() const { return repeatMode_; }
    void setRepeatMode(RepeatMode mode);

    // The song that plays, shall play next or was the last one of all; null without one.
    [[nodiscard]] const MediaItemPtr &curMediaItem() const { return curMediaItem_; }
    void setCurMediaItem(const MediaItemPtr &item); // not null

    // Goes on to another song. Forced: the user wants one,
    // also at the end of the list and when one song repeats.
    enum class Direction { Next = 0, Previous = 1 };
    void setCurMediaItemByDir(Direction direction, bool force);
    [[nodiscard]] bool isEndIn(Direction direction, bool force) const; // that step leads beyond the last song
    [[nodiscard]] bool isOver() const; // after the current song nothing follows by itself

private:
    [[nodiscard]] int indexOf(const MediaItem &item) const;
    [[nodiscard]] int neighbour(Direction direction) const;
    [[nodiscard]] int nextPlace() const; // may be the list's end
    [[nodiscard]] bool isHeard(const MediaItemPtr &item) const;
    void choose(int index);

    // Shuffle
    void beginShuffle();
    void hear(const MediaItem &item);
    void leave(const MediaItemPtr &item);
    int takeLeftIndex();
    int takeShuffledIndex();
    int anyIndexHeardUpTo(int count);

    QList<MediaItemPtr> items_;
    MediaItemPtr curMediaItem_;
    // The current song's place or, when it isn't in the list, that of the song before it.
    int place_ = -1;
    bool isInList_ = false;
    QSet<int> stoodFor_;
    RepeatMode repeatMode_ = RepeatMode::List;

    // What is remembered are songs, whatever becomes of their places.
    using SongKey = std::pair<int, qint64>;
    [[nodiscard]] static SongKey keyOf(const MediaItem &item);
    QSet<SongKey> heardEarly_;    // before their turn
    QHash<SongKey, int> heardAs_; // when each was heard last: as the first, the second...
    int heardCount_ = 0;
    int countBeforePass_ = 0;  // what was heard later doesn't come again until all have been heard
    QList<MediaItemPtr> left_; // for the way back, the last one last
    std::mt19937 random_;
};
