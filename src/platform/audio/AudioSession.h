#pragma once

#include "platform/core/ObserverTable.h"

#include <functional>
#include <mutex>
#include <variant>

enum class RouteChangeReason { NewDeviceAvailable, OldDeviceUnavailable };

enum class OutputKind {
    LineOut = 0,
    Headphones = 1,
    BluetoothHandsFree = 2,
    BluetoothA2DP = 3,
    BuiltInReceiver = 4,
    BuiltInSpeaker = 5,
    UsbAudio = 6,
    Hdmi = 7,
    AirPlay = 8,
};

// The output route. The name has "Headphone" or "Headset" in it when it is one.
struct AudioRoute {
    QString name;
    OutputKind kind = OutputKind::BuiltInSpeaker;
    bool operator==(const AudioRoute &) const = default;
};

// An interruption, such as a call, has begun; or it has ended, and the player should go on by itself.
struct AudioInterruption {
    bool begins = false;
};

// Of a telephone that the machine has, if any.
enum class CallState { Connected, Disconnected };

// The machine's sound as all programs share it: its volume, route and interruptions. Any thread may
// ask; observers are told on the main thread.
class AudioSession {
public:
    // Follows the sound server if there is one.
    static AudioSession &sharedInstance();

    float outputVolume() const; // 0 to 1
    void setOutputVolume(float volume);
    AudioRoute currentRoute() const;

    // Not told of setOutputVolume.
    [[nodiscard]] Observation observeVolume(std::function<void(float)> changed);
    [[nodiscard]] Observation observeRoute(std::function<void(RouteChangeReason)> changed);
    [[nodiscard]] Observation observeInterruptions(std::function<void(AudioInterruption)> changed);
    [[nodiscard]] Observation observeCalls(std::function<void(CallState)> changed);
    // Sound runs on unheard, since the sound server doesn't answer.
    [[nodiscard]] Observation observeUnheardSound(std::function<void()> begins);

    // What happens is reported here, on the main thread: by the sound server's watcher, or by a test in its
    // place. They also give the function that sets the volume.
    void setVolumeControl(std::function<void(float)> control);
    void reportVolume(float volume);
    void reportRoute(const AudioRoute &route, RouteChangeReason reason);
    void reportInterruption(AudioInterruption interruption);
    void reportCall(CallState state);
    void reportUnheardSound();

private:
    mutable std::mutex lock_; // guards what follows, up to the observers
    float volume_ = 1;
    AudioRoute route_ = {QStringLiteral("Speaker"), OutputKind::BuiltInSpeaker};
    std::function<void(float)> volumeControl_;

    ObserverTable<float> volumeObservers_;
    ObserverTable<RouteChangeReason> routeObservers_;
    ObserverTable<AudioInterruption> interruptionObservers_;
    ObserverTable<CallState> callObservers_;
    ObserverTable<std::monostate> silenceObservers_;
};
