/*
 * Holds the machine's volume and route under one lock and passes events on to observers. Changes
 * made by the program go out through the installed control function, while changes from outside
 * come in through the report methods, which store the new state before telling anyone.
 * Interruptions, calls and unheard sound are passed on without being stored.
 */
#include "platform/audio/AudioSession.h"

#include "platform/audio/PulseDevices.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr float SmallestStep = 0.001F; // less is the server's rounding
}

AudioSession &AudioSession::sharedInstance() {
    // The session is declared first because the devices receive a reference to it when they are
    // constructed.
    struct Sound {
        AudioSession session;
        PulseDevices devices{session};
    };
    // Never destroyed: the sound server's thread may outlive the end of main.
    static auto &sound = *new Sound;
    return sound.session;
}

float AudioSession::outputVolume() const {
    const std::lock_guard guard(lock_);
    return volume_;
}

void AudioSession::setOutputVolume(float volume) {
    std::function<void(float)> control;
    {
        const std::lock_guard guard(lock_);
        volume_ = std::clamp(volume, 0.0F, 1.0F);
        // The function is copied under the lock and called after it is released, since a control
        // that came back into the session would otherwise block on the same mutex.
        control = volumeControl_;
    }
    if (control)
        control(std::clamp(volume, 0.0F, 1.0F));
}

AudioRoute AudioSession::currentRoute() const {
    const std::lock_guard guard(lock_);
    return route_;
}

Observation AudioSession::observeVolume(std::function<void(float)> changed) {
    return volumeObservers_.add({}, std::move(changed));
}

Observation AudioSession::observeRoute(std::function<void(RouteChangeReason)> changed) {
    return routeObservers_.add({}, std::move(changed));
}

Observation AudioSession::observeInterruptions(std::function<void(AudioInterruption)> changed) {
    return interruptionObservers_.add({}, std::move(changed));
}

Observation AudioSession::observeCalls(std::function<void(CallState)> changed) {
    return callObservers_.add({}, std::move(changed));
}

Observation AudioSession::observeUnheardSound(std::function<void()> begins) {
    return silenceObservers_.add(
        {}, [begins = std::move(begins)](auto) { begins(); });
}

void AudioSession::setVolumeControl(std::function<void(float)> control) {
    const std::lock_guard guard(lock_);
    volumeControl_ = std::move(control);
}

void AudioSession::reportVolume(float volume) {
    {
        const std::lock_guard guard(lock_);
        // After setOutputVolume(0.5), a report of 0.5004 differs by 0.0004 and is dropped. The
        // stored value then stays as it was, so small steps in one direction add up until they are
        // told.
        if (std::abs(volume - volume_) < SmallestStep)
            return;
        volume_ = volume;
    }
    volumeObservers_.tell({}, volume);
}

void AudioSession::reportRoute(const AudioRoute &route, RouteChangeReason reason) {
    {
        const std::lock_guard guard(lock_);
        route_ = route;
    }
    // Told outside the lock, so that an observer can call currentRoute and get the new route.
    routeObservers_.tell({}, reason);
}

void AudioSession::reportInterruption(AudioInterruption interruption) {
    interruptionObservers_.tell({}, interruption);
}

void AudioSession::reportCall(CallState state) {
    callObservers_.tell({}, state);
}

void AudioSession::reportUnheardSound() {
    silenceObservers_.tell({}, {});
}
