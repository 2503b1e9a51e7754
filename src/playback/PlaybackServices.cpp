#include "playback/PlaybackServices.h"

PlaybackServices &playbackServices() {
    static PlaybackServices services;
    return services;
}
