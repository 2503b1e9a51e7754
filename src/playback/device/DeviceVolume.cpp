#include "playback/device/DeviceVolume.h"

#include "foundation/base/PostNotification.h"
#include "platform/audio/AudioSession.h"

float DeviceVolume::getVolume() {
    return AudioSession::sharedInstance().outputVolume();
}

void DeviceVolume::setVolume(float volume) {
    AudioSession::sharedInstance().setOutputVolume(volume);
}

void DeviceVolume::addListener() {
    listening_ = AudioSession::sharedInstance().observeVolume([this](float volume) {
        PostNotification::postNotification({QStringLiteral("hardwareVolumeChangedByUser"),
                                            QVariant::fromValue(this),
                                            {{QStringLiteral("kCurrentVolume"), volume}}});
    });
}
