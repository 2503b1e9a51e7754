/*
 * Keeps the one shared PlaybackServices, whose default answer about addresses carries nothing but
 * the id.
 */
#include "playback/PlaybackServices.h"

#include "platform/core/Singleton.h"

PlaybackServices &playbackServices() {
    return Singleton<PlaybackServices>::get();
}

void PlaybackServices::answerNothing(int onlineSongId) {
    Notices::OMMessage_GetUrlListBySongId.post({onlineSongId});
}
