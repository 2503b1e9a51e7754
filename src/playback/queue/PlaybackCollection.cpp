/*
 * Decides which song of a list is current and which one follows, by the repeat mode. items_,
 * curMediaItem_, place_ and isInList_ have to change together, since each step starts from place_.
 * Shuffle gives each song that is heard a rising number and picks at random among those whose
 * number is low enough, while left_ records the way back. Songs are compared by keyOf(), so
 * another object for the same song counts as that song.
 */
#include "playback/queue/PlaybackCollection.h"

#include "platform/core/RunLoop.h"
#include "playback/player/PlayerNotices.h"

#include <algorithm>

void PlaybackCollection::setPlayItems(const QList<MediaItemPtr> &items) {
    items_ = items;
    Notices::QueueChanged.postSoon();
    // A song that isn't in the new list is dropped and place_ becomes -1, so the step forward
    // leads to index 0.
    place_ = curMediaItem_ ? indexOf(*curMediaItem_) : -1;
    isInList_ = place_ >= 0;
    if (!isInList_)
        curMediaItem_ = nullptr;
    beginShuffle();
}

void PlaybackCollection::updatePlayItems(const QList<MediaItemPtr> &items) {
    QHash<SongKey, int> places;
    // From the back, so that the first place wins: for a song at 2 and 5, the insert for 2
    // replaces the 5.
    for (int index = static_cast<int>(items.size()); index-- > 0;)
        places.insert(keyOf(*items[index]), index);
    const QList<MediaItemPtr> before = std::exchange(items_, items);
    Notices::QueueChanged.postSoon();
    isInList_ = curMediaItem_ && places.contains(keyOf(*curMediaItem_));
    if (isInList_) {
        place_ = places.value(keyOf(*curMediaItem_));
        return;
    }
    const auto isBack = [this](const MediaItemPtr &item) { return stoodFor_.contains(item->songId()); };
    // Only the place is taken over. The current item remains the object that stood for this song.
    if (const auto back = std::ranges::find_if(items_, isBack); back != items_.end()) {
        isInList_ = true;
        place_ = static_cast<int>(back - items_.begin());
        return;
    }
    // Looks for the nearest song before the current one that is still there. From A B C D with C
    // current to A D: place_ goes from 2 to 0, where A is, and the next song is D. If none is left
    // it ends at -1, and the list's first song is next.
    while (place_ >= 0 && !places.contains(keyOf(*before[place_])))
        --place_;
    if (place_ >= 0)
        place_ = places.value(keyOf(*before[place_]));
}

void PlaybackCollection::appendMediaItem(const MediaItemPtr &item) {
    items_.append(item);
    Notices::QueueChanged.postSoon();
}

MediaItemPtr PlaybackCollection::mediaItemAtIndex(qsizetype index) const {
    return items_.value(index);
}

QList<MediaItemPtr> PlaybackCollection::others() const {
    const bool isOnce = repeatMode_ == RepeatMode::Once;
    // Of five songs with the current one at 2 this gives 3, 4, 0, 1. If the current song has left
    // the list, the one at 2 is merely its neighbour and comes last. In Once nothing before the
    // current place follows.
    auto others = items_.mid(place_ + 1) + items_.first(isOnce ? 0 : isInList_ ? place_ : place_ + 1);
    // Stable, so both the unheard and the heard songs keep their order among themselves.
    const auto heard =
        std::ranges::stable_partition(others, [this](const MediaItemPtr &item) { return !isHeard(item); });
    if (isOnce)
        others.erase(heard.begin(), heard.end());
    return others;
}

void PlaybackCollection::hearEarly() {
    if (curMediaItem_) // else it has left the list
        heardEarly_.insert(keyOf(*curMediaItem_));
}

bool PlaybackCollection::isHeard(const MediaItemPtr &item) const {
    // A song that was never heard has the value 0, which is never above countBeforePass_.
    return heardEarly_.contains(keyOf(*item)) || heardAs_.value(keyOf(*item)) > countBeforePass_;
}

void PlaybackCollection::setRepeatMode(RepeatMode mode) {
    repeatMode_ = mode;
    beginShuffle();
}

void PlaybackCollection::setCurMediaItem(const MediaItemPtr &item) {
    if (item == curMediaItem_)
        return;
    stoodFor_.clear();
    const MediaItemPtr left = std::exchange(curMediaItem_, item);
    place_ = indexOf(*item);
    isInList_ = place_ >= 0;
    hear(*item);
    // Has to follow the exchange, because leave() compares the song with the new current one.
    leave(left);
}

void PlaybackCollection::setCurMediaItemByDir(Direction direction, bool force) {
    if (items_.isEmpty())
        return;
    if (repeatMode_ == RepeatMode::Shuffle) {
        // A step back isn't recorded in left_. Otherwise the next step back would return to the
        // song just left.
        if (direction == Direction::Previous)
            return choose(takeLeftIndex());
        // A copy, since choose() replaces curMediaItem_ and leave() needs the old song after that.
        const MediaItemPtr left = curMediaItem_;
        choose(takeShuffledIndex());
        return leave(left);
    }
    if (!force && repeatMode_ == RepeatMode::One)
        return;
    choose(neighbour(direction));
}

bool PlaybackCollection::isOver() const {
    return items_.isEmpty() || (repeatMode_ == RepeatMode::Once && nextPlace() == items_.size());
}

bool PlaybackCollection::isEndIn(Direction direction, bool force) const {
    const bool staysThere = !force && repeatMode_ == RepeatMode::One;
    return direction == Direction::Next && repeatMode_ != RepeatMode::Shuffle && !staysThere &&
           nextPlace() == items_.size();
}

void PlaybackCollection::choose(int index) {
    stoodFor_.clear();
    if (index <= place_) // the list begins anew, or is gone back in
        heardEarly_.clear();
    curMediaItem_ = items_[index];
    isInList_ = true;
    place_ = index;
    hear(*curMediaItem_);
}

int PlaybackCollection::neighbour(Direction direction) const {
    const int count = static_cast<int>(items_.size());
    // At the end nextPlace() equals the count, and the remainder leads to 0: 10 % 10.
    if (direction == Direction::Next)
        return nextPlace() % count;
    // When the current song isn't in the list, place_ already is the song before it, and one less
    // would skip that. From the first place the step leads to the last one.
    const int previous = isInList_ ? place_ - 1 : place_;
    return previous >= 0 ? previous : count - 1;
}

int PlaybackCollection::nextPlace() const {
    // Passes over songs that were heard early, also several in a row, and may thereby reach the
    // end of the list.
    int next = place_ + 1;
    while (next < items_.size() && heardEarly_.contains(keyOf(*items_[next])))
        ++next;
    return next;
}

int PlaybackCollection::indexOf(const MediaItem &item) const {
    const auto found = std::find_if(items_.begin(), items_.end(),
                                    [key = keyOf(item)](const auto &other) { return keyOf(*other) == key; });
    return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

PlaybackCollection::SongKey PlaybackCollection::keyOf(const MediaItem &item) {
    return {item.songId(), item.persistentID().value_or(0)};
}

void PlaybackCollection::beginShuffle() {
    heardEarly_.clear();
    heardAs_.clear();
    left_.clear();
    heardCount_ = countBeforePass_ = 0;
    random_.seed(static_cast<unsigned>(RunLoop::date().toSecsSinceEpoch()));
    // In shuffle the current song gets number 1 of the new count, so this pass doesn't bring it
    // again.
    if (curMediaItem_)
        hear(*curMediaItem_);
}

void PlaybackCollection::hear(const MediaItem &item) {
    // A song that is heard again gets a new, higher number and so moves to the end of the waiting.
    if (repeatMode_ == RepeatMode::Shuffle)
        heardAs_[keyOf(item)] = ++heardCount_;
}

void PlaybackCollection::leave(const MediaItemPtr &item) {
    if (item && keyOf(*item) != keyOf(*curMediaItem_))
        left_.append(item);
}

int PlaybackCollection::takeLeftIndex() {
    // Songs that have left the list meanwhile are taken off and forgotten. With nothing left to go
    // back to, a random song is chosen.
    while (!left_.isEmpty())
        if (const int index = indexOf(*left_.takeLast()); index >= 0)
            return index;
    return takeShuffledIndex();
}

int PlaybackCollection::takeShuffledIndex() {
    // The end of one pass shouldn't come again at the beginning of the next.
    int longAgo = std::max(heardCount_ - static_cast<int>(items_.size()) / 2, 0);
    // First those heard longest ago, then any not yet heard in this pass. With 10 songs and 10
    // heard in the first pass, longAgo is 5 but both bounds are 0, so nothing fits. The new pass
    // then sets countBeforePass_ to 10 and picks among numbers 1 to 5.
    for (const int count : {std::min(longAgo, countBeforePass_), countBeforePass_})
        if (const int index = anyIndexHeardUpTo(count); index >= 0)
            return index;
    countBeforePass_ = heardCount_;
    int index = anyIndexHeardUpTo(longAgo);
    // With 3 songs spread over 10 places, 3 heard give longAgo 0 and no match, so the bound rises
    // to 1 and finds the oldest. It ends at heardCount_ at the latest, as no number is higher, but
    // only if the list isn't empty. setCurMediaItemByDir() sees to that.
    while (index < 0) // songs that are in the list several times are fewer than its places
        index = anyIndexHeardUpTo(++longAgo);
    return index;
}

int PlaybackCollection::anyIndexHeardUpTo(int count) {
    QList<int> fitting;
    // Goes through places, not songs: one that is in the list twice is twice as likely. Songs
    // never heard count as 0 and fit any bound.
    for (int index = 0; index < items_.size(); ++index)
        if (heardAs_.value(keyOf(*items_[index])) <= count)
            fitting.append(index);
    return fitting.isEmpty() ? -1 : fitting[static_cast<qsizetype>(random_() % fitting.size())];
}
