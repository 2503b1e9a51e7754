#pragma once

#include "platform/audio/AudioSession.h"
#include "platform/audio/PulseServer.h"

#include <string>

// Follows the output device that the sound server plays on: its volume, and its active port.
class PulseDevices {
public:
    // Knows the present state when it returns. Without a server nothing ever changes.
    explicit PulseDevices(AudioSession &session);

private:
    struct Place {
        std::string device;
        std::string port;
        bool operator==(const Place &) const = default;
    };

    // With the server locked:
    void follow();
    void lookUp();
    void deviceIs(const pa_sink_info &device);
    void leavePlace(const pa_sink_info *oldDevice); // null when it is gone
    [[nodiscard]] RouteChangeReason reasonToLeave(const pa_sink_info *oldDevice) const;
    void volumeIs(const pa_cvolume &volume, bool muted);
    void tell(std::function<void()> report);

    void setVolume(float volume);

    AudioSession &session_;
    const std::shared_ptr<PulseServer> server_ = PulseServer::reach();
    bool answered_ = false;
    Place place_;
    Place newPlace_;
    AudioRoute newRoute_;
    pa_cvolume volume_{};
    int settings_ = 0; // of the volume, on their way
};
