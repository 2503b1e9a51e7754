#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "library/records/MediaItem.h"
#include "platform/core/KeyObservable.h"

#include <QList>

// The counts on the home screen. Each is asked of the library when it is needed.
class MediaLibrary : public RaBaseSingleton<MediaLibrary> {
public:
    static MediaLibrary &sharedMediaLibrary() { return shared(); }

    [[nodiscard]] int localItemCount() const;
    [[nodiscard]] int localFavoriteItemCount() const;
    [[nodiscard]] int downloadedCount() const;
    [[nodiscard]] int favoriteSongList() const; // the online song lists that the user has collected

private:
    friend RaBaseSingleton;
    MediaLibrary() = default;
};

// The favourite songs as their screen last loaded them, for other lists of songs to show. Its key
// "localFavoriteItems" tells when they are replaced. Main thread only.
class MediaItemsUICache : public KeyObservable {
public:
    [[nodiscard]] const QList<MediaItemPtr> &localFavoriteItems() const noexcept { return items_; }
    void setLocalFavoriteItems(const QList<MediaItemPtr> &items);

    [[nodiscard]] QVariant valueForKey(const QString &key) const override;

private:
    QList<MediaItemPtr> items_;
};
