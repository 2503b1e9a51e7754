#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/KeyObservable.h"

#include <random>

// What follows a song. The numbers stand in the settings.
enum class RepeatMode { List = 0, One = 1, Once = 2, Shuffle = 3 };

// The songs that the player walks through, and which of them is next. It only chooses; the player plays.
// Observers of its key "repeatMode" are told of each choice. Main thread.
class PlaybackCollection : public KeyObservable {
public:
    void setPlayItems(const QList<MediaItemPtr> &items); // the current song stays if it is among them
    void appendMediaItem(const MediaItemPtr &item) { items_.append(item); }
    void removeObjectWithSongId(int songId);
    void updateMediaItem(const MediaItemPtr &item); // the song's newer record in place of the older one

    [[nodiscard]] qsizetype itemCount() const { return items_.size(); }
    [[nodiscard]] MediaItemPtr mediaItemAtIndex(qsizetype index) const; // null beyond the songs
    [[nodiscard]] const QList<MediaItemPtr> &items() const { return items_; }

    [[nodiscard]] RepeatMode repeatMode() const { return repeatMode_; }
    void setRepeatMode(RepeatMode mode);
    [[nodiscard]] QVariant valueForKey(const QString &key) const override;

    // The song that plays or shall play next, and its place; null and -1 without one.
    [[nodiscard]] const MediaItemPtr &curMediaItem() const { return curMediaItem_; }
    [[nodiscard]] int playingIdx() const { return playingIdx_; }
    void setCurMediaItem(const MediaItemPtr &item);

    // Goes on to another song. Forced: the user wants one,
    // also at the end of the list and when one song repeats.
    enum class Direction { Next = 0, Previous = 1 };
    void setCurMediaItemByDir(Direction direction, bool force);

    // The song that the engine has open.
    [[nodiscard]] const MediaItemPtr &playingMediaItem() const { return playingMediaItem_; }
    void setPlayingMediaItem(const MediaItemPtr &item) { playingMediaItem_ = item; }

private:
    int chooseIndex(Direction direction, bool force);
    [[nodiscard]] int indexOf(const MediaItem &item) const;
    int takeShuffledIndex();
    void reloadShuffleIndexes();

    QList<MediaItemPtr> items_;
    MediaItemPtr curMediaItem_;
    MediaItemPtr playingMediaItem_;
    int playingIdx_ = -1;
    RepeatMode repeatMode_ = RepeatMode::List;

    QList<int> shuffledIndexs_; // still to come in this pass, the next one last
    QList<int> playbackHistoryIndexs_;
    std::mt19937 random_;
};
