/*
 * Tells the session about the default sink: its route, its volume and whether music must wait.
 * Each new connection runs follow(), which subscribes to changes and asks for the sink; the answer
 * comes to deviceIs() on the server's thread. There the new place is compared with the last one.
 * If the device differs, a second query about the old one gives goTo() the reason for the change.
 * The other way, setVolume() changes the sink and keeps volumeIs() quiet for a while, so that an
 * outdated answer doesn't undo it.
 */
#include "platform/audio/PulseDevices.h"

#include "platform/core/RunLoop.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <span>
#include <string_view>

using namespace std::chrono_literals;

namespace {

// Servers offer it while there is no device at all.
constexpr std::string_view NoDevice = "auto_null";
constexpr const char *PresentDevice = "@DEFAULT_SINK@";

constexpr auto LongestWait = 1s;  // for the first answer
constexpr auto TimeToHeed = 1s;   // a volume: some servers have taken it and still show the one before
constexpr auto TimeToSettle = 5s; // of a server that has just begun: its devices come one after another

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

// The order matters: a Bluetooth headset is told as Bluetooth, but a USB headset as headphones.
// The USB bus counts only when neither the ears nor the port have decided.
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

// An empty name stands for a device without an active port, which is there while it is listed.
// Unknown availability counts as there too.
bool hasPort(const pa_sink_info &device, const std::string &name) {
    const auto ports = std::span(device.ports, device.n_ports);
    return name.empty() || std::ranges::any_of(ports, [&](const pa_sink_port_info *port) {
               return port->name == name && port->available != PA_PORT_AVAILABLE_NO;
           });
}

} // namespace

PulseDevices::PulseDevices(AudioSession &session)
    : session_(session), calls_([this](bool isOn) {
          tell([this, isOn] { session_.reportCall(isOn ? CallState::Connected : CallState::Disconnected); });
      }) {
    if (!server_)
        return;
    bool isLate = false;
    settled_.emplace(*server_, [this] {
        mayComeBack_ = false;
        lookUp();
    });
    heeded_.emplace(*server_, [this] {
        isVolumeOurs_ = false;
        lookUp();
    });
    // Stands before the guard, since an alarm locks the server itself when it is made and
    // destroyed, and after isLate, which it writes to.
    PulseServer::Alarm limit(*server_, [&] {
        isLate = true;
        server_->signal();
    });
    const std::lock_guard guard(*server_);
    server_->whenConnected(this, [this] { follow(); });
    limit.set(LongestWait);
    while (!answered_ && !isLate && server_->context() != nullptr)
        server_->wait();
    isObserved_ = true;
    session_.setVolumeControl([this](float volume) { setVolume(volume); });
}

void PulseDevices::follow() {
    constexpr auto Changes = static_cast<pa_subscription_mask_t>(
        PA_SUBSCRIPTION_MASK_SERVER | PA_SUBSCRIPTION_MASK_SINK | PA_SUBSCRIPTION_MASK_SINK_INPUT);
    pa_context *const context = server_->context();
    pa_context_set_subscribe_callback(
        context,
        [](pa_context *server, pa_subscription_event_type_t change, std::uint32_t, void *self) {
            auto &devices = *static_cast<PulseDevices *>(self);
            if ((change & PA_SUBSCRIPTION_EVENT_FACILITY_MASK) == PA_SUBSCRIPTION_EVENT_SINK_INPUT)
                devices.calls_.lookUp(server);
            else
                devices.lookUp();
        },
        this);
    PulseServer::order(pa_context_subscribe(context, Changes, nullptr, nullptr));
    mayComeBack_ = !place_.device.empty();
    // The answer that would have ended this may have gone with the old connection.
    isVolumeOurs_ = false;
    settled_->set(TimeToSettle);
    lookUp();
    calls_.lookUp(context);
}

void PulseDevices::lookUp() {
    if (!server_->isConnected())
        return;
    PulseServer::order(pa_context_get_sink_info_by_name(
        server_->context(), PresentDevice,
        [](pa_context *, const pa_sink_info *device, int, void *self) {
            auto &devices = *static_cast<PulseDevices *>(self);
            if (device != nullptr)
                devices.deviceIs(*device);
            // Also reached with null, at the end or on an error, so that the constructor doesn't
            // wait in vain.
            devices.answered_ = true;
            devices.server_->signal();
        },
        this));
}

void PulseDevices::deviceIs(const pa_sink_info &device) {
    newPlace_ = device.name == NoDevice
                    ? Place()
                    : Place{device.name, device.active_port != nullptr ? device.active_port->name : ""};
    newRoute_ = routeOf(device);
    // After a restart the server may show hdmi first and usb, the old place, a second later: the
    // music waits and no route is reported until usb is back or settled_ rings.
    if (mayComeBack_ && newPlace_.device != place_.device)
        return holdMusic(true);
    mayComeBack_ = false;
    volumeIs(device.volume, device.mute != 0);
    if (newPlace_ == place_) {
        holdMusic(false);
    } else if (place_.device.empty()) {
        goTo(RouteChangeReason::NewDeviceAvailable);
    } else if (newPlace_.device == place_.device) {
        leavePlace(&device);
    } else {
        PulseServer::order(pa_context_get_sink_info_by_name(
            server_->context(), place_.device.c_str(),
            [](pa_context *, const pa_sink_info *oldDevice, int end, void *self) {
                // A device that is gone ends in an error, with end below zero. The closing call
                // after a found one has end above zero and is passed over, or the device would
                // count as gone.
                if (oldDevice != nullptr || end < 0)
                    static_cast<PulseDevices *>(self)->leavePlace(oldDevice);
            },
            this));
    }
}

void PulseDevices::leavePlace(const pa_sink_info *oldDevice) {
    const bool isThere = oldDevice != nullptr && hasPort(*oldDevice, place_.port);
    // The place may have changed during the query: back to the old one, or settled by another
    // answer.
    if (newPlace_ != place_)
        goTo(isThere ? RouteChangeReason::NewDeviceAvailable : RouteChangeReason::OldDeviceUnavailable);
}

void PulseDevices::goTo(RouteChangeReason reason) {
    // Outputs drop what they have sent ahead right now, while the report has yet to reach the main
    // loop.
    if (reason == RouteChangeReason::OldDeviceUnavailable)
        server_->pullOut();
    place_ = newPlace_;
    tell([this, reason, route = newRoute_] { session_.reportRoute(route, reason); });
    holdMusic(false); // only now: it stays silent when its device was pulled out
}

// It should neither run on unheard nor sound from another device.
void PulseDevices::holdMusic(bool hold) {
    if (std::exchange(isMusicHeld_, hold) != hold)
        tell([this, hold] { session_.reportInterruption({.begins = hold}); });
}

void PulseDevices::volumeIs(const pa_cvolume &volume, bool muted) {
    if (isVolumeOurs_)
        return;
    volume_ = volume;
    // The loudest channel counts: 32768 of the 65536 in PA_VOLUME_NORM gives 0.5. Servers allow
    // more than the norm, which is cut to 1.
    const float shown = muted ? 0 : static_cast<float>(pa_cvolume_max(&volume)) / PA_VOLUME_NORM;
    tell([this, shown] { session_.reportVolume(std::min(shown, 1.0F)); });
}

void PulseDevices::tell(std::function<void()> report) {
    if (isObserved_)
        RunLoop::onMain({Unowned, std::move(report)});
    else
        report();
}

void PulseDevices::setVolume(float volume) {
    const std::lock_guard guard(*server_);
    if (!server_->isConnected())
        return;
    // Brings the loudest channel to the new volume and the others along in proportion, so the
    // balance stays: 65536 and 32768 at 0.5 become 32768 and 16384.
    pa_cvolume_scale(&volume_, static_cast<pa_volume_t>(std::lrint(volume * PA_VOLUME_NORM)));
    pa_context *const context = server_->context();
    // A muted device is reported as 0, so turning it up has to unmute it as well.
    if (volume > 0)
        PulseServer::order(pa_context_set_sink_mute_by_name(context, PresentDevice, 0, nullptr, nullptr));
    isVolumeOurs_ = true;
    // The time runs from the server's answer, even a refusal, and starts over with each one: while
    // a slider is dragged, volume reports wait until a second after the last.
    PulseServer::order(pa_context_set_sink_volume_by_name(
        context, PresentDevice, &volume_,
        [](pa_context *, int, void *self) { static_cast<PulseDevices *>(self)->heeded_->set(TimeToHeed); },
        this));
}
