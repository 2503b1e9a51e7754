/*
 * Reads and sets the volume of the shared audio session, and passes its changes on to the main
 * thread until removeListener is called.
 */
#include "playback/device/DeviceVolume.h"

#include "platform/audio/AudioSession.h"

float DeviceVolume::getVolume() {
    return AudioSession::sharedInstance().outputVolume();
}

void DeviceVolume::setVolume(float volume) {
    AudioSession::sharedInstance().setOutputVolume(volume);
}

void DeviceVolume::addListener() {
    listening_ = AudioSession::sharedInstance().observeVolume(
        [](float volume) { Notices::hardwareVolumeChangedByUser.postOnMain(volume); });
}
