#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "library/records/MediaItem.h"
#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"

struct AuditionUrl {
    MediaItemPtr mediaItem;
    QString audtionUrl; // null when the answer has none
    int duration = 0;
};

namespace Notices {
inline constexpr Notice<AuditionUrl> AuditionUrlObtained{u"AuditionUrlObtained"};
inline constexpr Notice<MediaItemPtr> RequireAuditionUrlFailed{u"RequireAuditionUrlFailed"};
} // namespace Notices

// Asks where an online song can be heard. Main thread.
class AuditionFetcher : public RaBaseSingleton<AuditionFetcher> {
public:
    static AuditionFetcher &sharedAuditionFetcher() { return shared(); }

    void requestSourceUrlWithMediaItem(const MediaItemPtr &item); // in place of an earlier one
    void cancelRequest() { asking_ = {}; }

private:
    Lifetime asking_;
};
