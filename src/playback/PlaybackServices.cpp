#include "playback/PlaybackServices.h"

#include "platform/core/NotificationCenter.h"

PlaybackServices &playbackServices() {
    static PlaybackServices services;
    return services;
}

void PlaybackServices::answerNothing(int onlineSongId) {
    NotificationCenter::defaultCenter().post(
        {QStringLiteral("OMMessage_GetUrlListBySongId"),
         QVariantMap{{QStringLiteral("IdentifierOfMediaItem"), QString::number(onlineSongId)}}});
}
