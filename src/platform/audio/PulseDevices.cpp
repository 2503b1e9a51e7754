#include "platform/audio/PulseDevices.h"

#include "platform/core/RunLoop.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <span>
#include <string_view>

namespace {

// Servers offer it while there is no device at all.
constexpr std::string_view NoDevice = "auto_null";

std::string_view property(const pa_sink_info &device, const char *name) {
    const char *const value = pa_proplist_gets(device.proplist, name);
    return value != nullptr ? value : "";
}

bool leadsToTheEars(const pa_sink_info &device) {
    const int port = device.active_port != nullptr ? device.active_port->type : 0;
    const auto shape = property(device, PA_PROP_DEVICE_FORM_FACTOR);
    return port == PA_DEVICE_PORT_TYPE_HEADPHONES || port == PA_DEVICE_PORT_TYPE_HEADSET ||
           port == PA_DEVICE_PORT_TYPE_HANDSFREE || shape == "headphone" || shape == "headset";
}

OutputKind kindOf(const pa_sink_info &device) {
    const auto bus = property(device, PA_PROP_DEVICE_BUS);
    if (bus == "bluetooth")
        return OutputKind::BluetoothA2DP;
    if (leadsToTheEars(device))
        return OutputKind::Headphones;
    switch (device.active_port != nullptr ? device.active_port->type : 0) {
    case PA_DEVICE_PORT_TYPE_LINE:
    case PA_DEVICE_PORT_TYPE_AUX:
        return OutputKind::LineOut;
    case PA_DEVICE_PORT_TYPE_HANDSET:
    case PA_DEVICE_PORT_TYPE_EARPIECE:
        return OutputKind::BuiltInReceiver;
    case PA_DEVICE_PORT_TYPE_HDMI:
    case PA_DEVICE_PORT_TYPE_TV:
        return OutputKind::Hdmi;
    case PA_DEVICE_PORT_TYPE_NETWORK:
        return OutputKind::AirPlay;
    default:
        return bus == "usb" ? OutputKind::UsbAudio : OutputKind::BuiltInSpeaker;
    }
}

AudioRoute routeOf(const pa_sink_info &device) {
    return {leadsToTheEars(device) ? QStringLiteral("Headphones") : QString::fromUtf8(device.description),
            kindOf(device)};
}

bool hasPort(const pa_sink_info &device, const std::string &name) {
    const auto ports = std::span(device.ports, device.n_ports);
    return name.empty() || std::ranges::any_of(ports, [&](const pa_sink_port_info *port) {
               return port->name == name && port->available != PA_PORT_AVAILABLE_NO;
           });
}

} // namespace

PulseDevices::PulseDevices(AudioSession &session) : session_(session) {
    if (!server_)
        return;
    std::unique_lock guard(*server_);
    server_->whenReconnected(this, [this] { follow(); });
    follow();
    while (!answered_ && server_->isConnected())
        server_->wait();
    session_.setVolumeControl([this](float volume) { setVolume(volume); });
}

void PulseDevices::follow() {
    constexpr auto Changes =
        static_cast<pa_subscription_mask_t>(PA_SUBSCRIPTION_MASK_SERVER | PA_SUBSCRIPTION_MASK_SINK);
    pa_context *const context = server_->context();
    pa_context_set_subscribe_callback(
        context,
        [](pa_context *, pa_subscription_event_type_t, std::uint32_t, void *self) {
            static_cast<PulseDevices *>(self)->lookUp();
        },
        this);
    PulseServer::order(pa_context_subscribe(context, Changes, nullptr, nullptr));
    lookUp();
}

void PulseDevices::lookUp() {
    PulseServer::order(pa_context_get_sink_info_by_name(
        server_->context(), "@DEFAULT_SINK@",
        [](pa_context *, const pa_sink_info *device, int, void *self) {
            auto &devices = *static_cast<PulseDevices *>(self);
            if (device != nullptr)
                devices.deviceIs(*device);
            devices.answered_ = true;
            devices.server_->signal();
        },
        this));
}

void PulseDevices::deviceIs(const pa_sink_info &device) {
    volumeIs(device.volume, device.mute != 0);
    newPlace_ = {device.name, device.active_port != nullptr ? device.active_port->name : ""};
    newRoute_ = routeOf(device);
    if (place_.device.empty()) {
        place_ = newPlace_;
        tell([this, route = newRoute_] { session_.reportRoute(route, RouteChangeReason::CategoryChange); });
    } else if (newPlace_ == place_) {
        return;
    } else if (newPlace_.device == place_.device) {
        leavePlace(&device);
    } else {
        PulseServer::order(pa_context_get_sink_info_by_name(
            server_->context(), place_.device.c_str(),
            [](pa_context *, const pa_sink_info *oldDevice, int end, void *self) {
                if (oldDevice != nullptr || end < 0)
                    static_cast<PulseDevices *>(self)->leavePlace(oldDevice);
            },
            this));
    }
}

void PulseDevices::leavePlace(const pa_sink_info *oldDevice) {
    if (newPlace_ == place_)
        return;
    const auto reason = reasonToLeave(oldDevice);
    place_ = newPlace_;
    tell([this, reason, route = newRoute_] { session_.reportRoute(route, reason); });
}

RouteChangeReason PulseDevices::reasonToLeave(const pa_sink_info *oldDevice) const {
    if (place_.device == NoDevice)
        return RouteChangeReason::NewDeviceAvailable;
    if (oldDevice == nullptr || !hasPort(*oldDevice, place_.port))
        return RouteChangeReason::OldDeviceUnavailable;
    return newRoute_.kind == OutputKind::BuiltInSpeaker ? RouteChangeReason::Override
                                                        : RouteChangeReason::NewDeviceAvailable;
}

void PulseDevices::volumeIs(const pa_cvolume &volume, bool muted) {
    if (settings_ > 0)
        return; // it is from before they arrived
    volume_ = volume;
    const float shown = muted ? 0 : static_cast<float>(pa_cvolume_max(&volume)) / PA_VOLUME_NORM;
    tell([this, shown] { session_.reportVolume(std::min(shown, 1.0F)); });
}

void PulseDevices::tell(std::function<void()> report) {
    if (answered_)
        RunLoop::onMain({Unowned, std::move(report)});
    else
        report(); // the session is just being made: nobody observes it yet
}

void PulseDevices::setVolume(float volume) {
    const std::lock_guard guard(*server_);
    if (!server_->isConnected())
        return;
    pa_cvolume_scale(&volume_, static_cast<pa_volume_t>(std::lrint(volume * PA_VOLUME_NORM)));
    const char *const device = place_.device.c_str();
    if (volume > 0)
        PulseServer::order(pa_context_set_sink_mute_by_name(server_->context(), device, 0, nullptr, nullptr));
    ++settings_;
    PulseServer::order(pa_context_set_sink_volume_by_name(
        server_->context(), device, &volume_,
        [](pa_context *, int, void *self) {
            auto &devices = *static_cast<PulseDevices *>(self);
            --devices.settings_;
            devices.lookUp();
        },
        this));
}
