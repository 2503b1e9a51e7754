#pragma once

#include "library/records/MediaItem.h"
#include "pictures/PictureInfoOfSong.h"
#include "platform/core/Notice.h"

struct PictureLoading {
    MediaItemPtr mediaItem;
    QString pictureFilePath = {}; // a file, a PictureMarker, or empty: none is known
    std::optional<bool> downloadSucceeded =
        {}; // only after a download; a failed one leaves the picture as it is
};

struct PictureSearching {
    MediaItemPtr mediaItem;
    bool searchDownloaded = false; // the service answered, if only with nothing
    PictureInfoOfSong pictureInfoOfSong = {};
    QString searchDefaultText = {}; // what the user searched for; empty when nobody asked
};

// What PictureManager posts, on the main thread.
namespace Notices {
inline constexpr Notice<PictureLoading> PictureLoadingFinished{u"PictureLoadingFinished"};
inline constexpr Notice<PictureSearching> PictureSearchingFinished{u"PictureSearchingFinished"};
inline constexpr Notice<MediaItemPtr> SuperArtworkSize{u"SuperArtworkSize"}; // its own can't be shown
inline constexpr Notice<> ThumbnailUpdated{u"ThumbnailUpdated"};
inline constexpr Notice<> ApplyAllEmbededPictures{u"ApplyAllEmbededPictures"};
} // namespace Notices
