#include "playback/queue/PlaybackCollection.h"

#include "platform/core/RunLoop.h"

#include <algorithm>
#include <numeric>

void PlaybackCollection::setPlayItems(const QList<MediaItemPtr> &items) {
    items_ = items;
    playbackHistoryIndexs_.clear(); // it names places that others have now
    playingIdx_ = curMediaItem_ ? indexOf(*curMediaItem_) : -1;
    if (playingIdx_ < 0)
        curMediaItem_ = nullptr;
    if (repeatMode_ == RepeatMode::Shuffle)
        reloadShuffleIndexes();
}

void PlaybackCollection::removeObjectWithSongId(int songId) {
    if (curMediaItem_ && curMediaItem_->songId() == songId)
        setCurMediaItem(nullptr);
    const auto found = std::find_if(items_.crbegin(), items_.crend(),
                                    [=](const auto &item) { return item->songId() == songId; });
    if (found == items_.crend())
        return;
    QList<MediaItemPtr> left = items_;
    left.removeAt(items_.crend() - found - 1);
    setPlayItems(left);
}

void PlaybackCollection::updateMediaItem(const MediaItemPtr &item) {
    if (const int index = item ? indexOf(*item) : -1; index >= 0)
        items_[index] = item;
}

MediaItemPtr PlaybackCollection::mediaItemAtIndex(qsizetype index) const {
    return items_.value(index);
}

void PlaybackCollection::setRepeatMode(RepeatMode mode) {
    const QVariant oldValue = valueForKey(QStringLiteral("repeatMode"));
    repeatMode_ = mode;
    if (mode == RepeatMode::Shuffle) {
        playbackHistoryIndexs_.clear();
        reloadShuffleIndexes();
    }
    keyDidChange({QStringLiteral("repeatMode"), oldValue, static_cast<int>(mode)});
}

QVariant PlaybackCollection::valueForKey(const QString &key) const {
    return key == QLatin1String("repeatMode") ? QVariant(static_cast<int>(repeatMode_)) : QVariant();
}

void PlaybackCollection::setCurMediaItem(const MediaItemPtr &item) {
    if (item == curMediaItem_)
        return;
    curMediaItem_ = item;
    playingIdx_ = item ? indexOf(*item) : -1;
}

void PlaybackCollection::setCurMediaItemByDir(Direction direction, bool force) {
    const int index = items_.isEmpty() ? -1 : chooseIndex(direction, force);
    curMediaItem_ = mediaItemAtIndex(index);
    playingIdx_ = curMediaItem_ ? index : -1;
}

int PlaybackCollection::chooseIndex(Direction direction, bool force) {
    const int count = static_cast<int>(items_.size());
    const int following = (playingIdx_ + 1) % count;
    if (repeatMode_ == RepeatMode::Shuffle) {
        if (direction == Direction::Previous)
            return playbackHistoryIndexs_.isEmpty() ? takeShuffledIndex() : playbackHistoryIndexs_.takeLast();
        const int left = playingIdx_;
        const int next = takeShuffledIndex();
        constexpr int LongestHistory = 10;
        if (left >= 0)
            playbackHistoryIndexs_.append(left);
        if (playbackHistoryIndexs_.size() > LongestHistory)
            playbackHistoryIndexs_.removeFirst();
        return next;
    }
    if (!force && repeatMode_ == RepeatMode::One)
        return playingIdx_;
    if (!force && repeatMode_ == RepeatMode::Once)
        return playingIdx_ + 1 < count ? following : -1;
    if (direction == Direction::Next)
        return following;
    return playingIdx_ > 0 ? playingIdx_ - 1 : count - 1;
}

int PlaybackCollection::indexOf(const MediaItem &item) const {
    const auto found =
        std::find_if(items_.begin(), items_.end(), [&](const auto &other) { return other->isEqual(item); });
    return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

int PlaybackCollection::takeShuffledIndex() {
    if (shuffledIndexs_.isEmpty()) {
        playbackHistoryIndexs_.clear();
        reloadShuffleIndexes();
    }
    return shuffledIndexs_.takeLast();
}

void PlaybackCollection::reloadShuffleIndexes() {
    const auto count = static_cast<unsigned>(items_.size());
    shuffledIndexs_.resize(count);
    std::iota(shuffledIndexs_.begin(), shuffledIndexs_.end(), 0);
    if (count < 2)
        return;
    random_.seed(static_cast<unsigned>(RunLoop::date().toSecsSinceEpoch()));
    for (unsigned i = 0; i < count; ++i)
        std::swap(shuffledIndexs_[i], shuffledIndexs_[static_cast<qsizetype>(random_() % count)]);
    shuffledIndexs_.removeOne(playingIdx_); // not again in this pass
}
