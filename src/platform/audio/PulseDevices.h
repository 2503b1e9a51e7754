#pragma once

#include "platform/audio/AudioSession.h"
#include "platform/audio/PulseCalls.h"
#include "platform/audio/PulseServer.h"

#include <optional>
#include <string>

// Follows the output device that the sound server plays on: its volume, and its active port. And the calls
// that go over it.
class PulseDevices {
public:
    // Knows the present state when it returns, unless the server takes too long or isn't there; then it is
    // reported like any change.
    explicit PulseDevices(AudioSession &session);

private:
    struct Place {
        std::string device; // empty while there is none
        std::string port;
        bool operator==(const Place &) const = default;
    };

    // With the server locked:
    void follow();
    void lookUp();
    void deviceIs(const pa_sink_info &device);
    void leavePlace(const pa_sink_info *oldDevice); // null when it is gone
    void goTo(RouteChangeReason reason);
    void holdMusic(bool hold);
    void volumeIs(const pa_cvolume &volume, bool muted);
    void tell(std::function<void()> report);

    void setVolume(float volume);

    AudioSession &session_;
    const std::shared_ptr<PulseServer> server_ = PulseServer::reach();
    bool answered_ = false;
    bool isObserved_ = false; // by the session's users
    Place place_;
    bool mayComeBack_ = false; // that place, since the server has only just begun
    bool isMusicHeld_ = false; // until then
    Place newPlace_;
    AudioRoute newRoute_;
    pa_cvolume volume_{};
    bool isVolumeOurs_ = false; // the server may not have heeded it yet
    std::optional<PulseServer::Alarm> settled_;
    std::optional<PulseServer::Alarm> heeded_;
    PulseCalls calls_;
};
