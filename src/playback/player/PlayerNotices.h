#pragma once

#include "engine/core/RaResult.h"
#include "library/records/MediaItem.h"
#include "platform/core/Notice.h"

enum class PlaybackStatus {
    Idle = 0,     // nothing plays, or will by itself
    Prepared = 1, // play() starts it
    Playing = 2,
    Paused = 3,
    Opening = 4,
    Failed = 5, // play() tries again
    Completed = 6,
};

struct PlayStatus {
    PlaybackStatus status;
    MediaItemPtr mediaItem; // null when there is none
};

struct PlayFailure {
    MediaItemPtr mediaItem;
    RaResult error;
    int statusCode; // of a network failure: an HttpErrorDetail
};

// What AuMusicPlayer posts, on the main thread, at the end of the pass in which it happened.
namespace Notices {
// A song begins, or begins again. The second one follows only when it is another song than before, and comes
// without a song when the last one has gone.
inline constexpr Notice<MediaItemPtr> PlayItemChanged{u"PlayItemChanged"};
inline constexpr Notice<MediaItemPtr> OtherItemPlays{u"OtherItemPlays"};
inline constexpr Notice<PlayStatus> PlayStatusChanged{u"PlayStatusChanged"};
// Other songs are in the queue, or the same in another order.
inline constexpr Notice<> QueueChanged{u"QueueChanged"};
// It is heard, from its beginning or after a pause. Of the statuses only the last of a pass is told, so a
// short song may never be seen playing; here every song comes.
inline constexpr Notice<MediaItemPtr> PlayItemStarted{u"PlayItemStarted"};
inline constexpr Notice<PlayFailure> PlayItemFailed{u"PlayItemFailed"};
inline constexpr Notice<bool> NewCallingNotification{u"NewCallingNotification"}; // whether a call is going on
inline constexpr Notice<> PlayPositionJumped{u"PlayPositionJumped"};             // after a seek
inline constexpr Notice<MediaItemPtr> DurationUpdated{
    u"DurationUpdated"}; // it has another length than was thought
// Around the time that a song waits for the network.
inline constexpr Notice<> AuditionIsBuffering{u"AuditionIsBuffering"};
inline constexpr Notice<> AuditionBufferCompleted{u"AuditionBufferCompleted"};
} // namespace Notices
