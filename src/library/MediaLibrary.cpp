/*
 * Answers the counts straight from the list manager and the library services, storing none of
 * them, and keeps the favourite songs with a notice when they are replaced.
 */
#include "library/MediaLibrary.h"

#include "library/LibraryServices.h"
#include "library/lists/ListManager.h"

namespace {

const QString LocalFavoriteItemsKey = QStringLiteral("localFavoriteItems");

int itemCount(PermanentList type) {
    const auto list = ListManager::sharedListManager().permanentListByPermanentListType(type);
    // A list that doesn't exist counts as empty.
    return list ? list->itemCount : 0;
}

} // namespace

int MediaLibrary::localItemCount() const {
    return ListManager::sharedListManager().localSongsCount();
}

int MediaLibrary::localFavoriteItemCount() const {
    return itemCount(PermanentList::Favorite);
}

int MediaLibrary::downloadedCount() const {
    return itemCount(PermanentList::WebMusic);
}

int MediaLibrary::favoriteSongList() const {
    return libraryServices().collectedListCount();
}

void MediaItemsUICache::setLocalFavoriteItems(const QList<MediaItemPtr> &items) {
    // Taken before the assignment, because the notice carries both the old and the new songs.
    const auto before = QVariant::fromValue(items_);
    items_ = items;
    keyDidChange({LocalFavoriteItemsKey, before, QVariant::fromValue(items_)});
}

QVariant MediaItemsUICache::valueForKey(const QString &key) const {
    // Other keys are left to the base class.
    return key == LocalFavoriteItemsKey ? QVariant::fromValue(items_) : KeyObservable::valueForKey(key);
}
