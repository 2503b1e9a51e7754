#include "account/favourites/FavouritesMerge.h"

#include "account/favourites/RaUserFavourites.h"
#include "library/lists/ListManager.h"
#include "library/records/ConcreteMediaItem.h"
#include "platform/core/DispatchQueue.h"

#include <mutex>

namespace {

constexpr qsizetype MostIds = 8000;
constexpr qsizetype BatchSize = 100;

QSet<int> setOf(const QList<int> &ids) {
    return {ids.begin(), ids.end()};
}

} // namespace

// The merge's side in the background.
struct FavouritesMerge::Library {
    const ListPtr list;
    std::mutex lock; // guards what follows, and is held while the list is changed
    QSet<int> leftAlone;
    bool isStopped = false;
    bool hasChanged = false;

    explicit Library(const ListTypeNormal &favourites) : list(std::make_shared<ListTypeNormal>(favourites)) {}

    // Takes out what the service no longer has, and answers what is missing.
    QList<int> compare(const QList<int> &atService, const QSet<int> &pendingAdds,
                       const QSet<int> &pendingRemoves) {
        auto &lists = ListManager::sharedListManager();
        QSet<qint64> here = lists.persistentIDInList(*list);
        const QSet<int> staying = setOf(atService) + pendingAdds;
        QList<int> gone;
        for (const qint64 id : std::as_const(here))
            if (!staying.contains(static_cast<int>(id)))
                gone.append(static_cast<int>(id));
        {
            const std::lock_guard guard(lock);
            gone.removeIf([&](int id) { return leftAlone.contains(id); });
            if (!isStopped && lists.removeOnlineSongs(gone, list))
                hasChanged = true;
        }
        QList<int> missing;
        for (qsizetype i = std::min(atService.size(), MostIds) - 1; i >= 0; --i) {
            if (const int id = atService[i]; !here.contains(id) && !pendingRemoves.contains(id)) {
                missing.append(id);
                here.insert(id);
            }
        }
        return missing;
    }

    // Each song gets the time of its place among those asked for; one that the answer lacks is passed over.
    bool insert(const QList<int> &asked, const QList<OnlineMusicInfoModel> &songs, const QDateTime &first) {
        const std::lock_guard guard(lock);
        QList<MediaItemPtr> records;
        QList<QDateTime> times;
        for (const auto &song : songs) {
            if (const qsizetype place = asked.indexOf(song.song_id);
                place >= 0 && !leftAlone.contains(song.song_id)) {
                records.append(ConcreteMediaItem::concreteMediaItemWithOnlineMusicInfo(song));
                times.append(first.addSecs(place));
            }
        }
        if (isStopped || records.isEmpty())
            return true;
        const bool added = ListManager::sharedListManager().addMediaItem(records, list, times);
        hasChanged |= added;
        return added;
    }
};

FavouritesMerge::FavouritesMerge(const ListTypeNormal &list, RaUserFavourites &service)
    : library_(std::make_shared<Library>(list)), service_(service) {}

FavouritesMerge::~FavouritesMerge() {
    const std::lock_guard guard(library_->lock);
    library_->isStopped = true;
}

void FavouritesMerge::leaveAlone(int songId) {
    const std::lock_guard guard(library_->lock);
    library_->leftAlone.insert(songId);
}

void FavouritesMerge::start(const QList<int> &pendingAdds, const QList<int> &pendingRemoves) {
    DispatchQueue::global().async(
        [library = library_, atService = service_.favSongs(), pendingAdds, pendingRemoves] {
            return library->compare(atService, setOf(pendingAdds), setOf(pendingRemoves));
        },
        {lifetime_, [this](const QList<int> &newIds) { fetch(newIds); }});
}

void FavouritesMerge::fetch(const QList<int> &newIds) {
    newIds_ = newIds;
    newIds_.removeIf([&](int id) { // only this thread changes what is left alone
        return library_->leftAlone.contains(id) || unknownIds.contains(id);
    });
    // A second for each until now: what the user hearts from here on stands above them.
    first_ = RunLoop::date().addSecs(-newIds_.size());
    if (!newIds_.isEmpty())
        foundNewIds(newIds_);
    requestSongInfos();
}

void FavouritesMerge::requestSongInfos() {
    const QList<int> batch = newIds_.mid(fetched_, BatchSize);
    if (batch.isEmpty())
        return end(true);
    service_.fetchSongInfos(
        batch, {lifetime_, [this, batch](bool success, const QList<OnlineMusicInfoModel> &songs) {
                    if (success)
                        insert(batch, songs);
                    else
                        end(false);
                }});
}

void FavouritesMerge::insert(const QList<int> &asked, const QList<OnlineMusicInfoModel> &songs) {
    const QDateTime first = first_.addSecs(fetched_);
    fetched_ += asked.size();
    unknownIds += setOf(asked);
    for (const auto &song : songs)
        unknownIds.remove(song.song_id);
    DispatchQueue::global().async(
        [library = library_, asked, songs, first] { return library->insert(asked, songs, first); },
        {lifetime_, [this](bool inserted) {
             if (inserted)
                 requestSongInfos();
             else
                 end(false);
         }});
}

void FavouritesMerge::end(bool isComplete) {
    ended({isComplete, library_->hasChanged}); // nothing runs in the background any more
}
