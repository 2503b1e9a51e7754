#pragma once

#include "library/records/MediaItem.h"
#include "platform/net/HttpRequest.h"

// Asks where an online song can be heard. "AuditionUrlObtained" carries the "MediaItem", the "AudtionUrl" and
// the "Duration", "RequireAuditionUrlFailed" the song alone. Main thread.
class AuditionFetcher {
public:
    static AuditionFetcher &sharedAuditionFetcher();
    ~AuditionFetcher() { cancelRequest(); }

    void requestSourceUrlWithMediaItem(const MediaItemPtr &item); // in place of an earlier one
    void cancelRequest();

private:
    std::shared_ptr<HttpRequest> request_;
};
