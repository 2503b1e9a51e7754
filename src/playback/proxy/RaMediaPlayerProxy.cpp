#include "playback/proxy/RaMediaPlayerProxy.h"

#include "engine/core/EngineSettings.h"
#include "engine/readers/PcmSource.h"
#include "library/LibraryServices.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"

using Event = RaPlayerEventCode;
using namespace std::chrono_literals;

RaMediaPlayerProxy::RaMediaPlayerProxy(const EngineFactory &createEngine, const RaMultiTaskQueue &commands)
    : commands_(commands), engine_(createEngine(*this)) {
    constexpr int PreferredSampleRate = 48000;
    HighestOutputSampleRate = PreferredSampleRate;
    WmaTablesPath.set(Home::path().toStdString() + "/wma-tables.txt");
    engine::MediaLibrarySources.set([](const std::string &address) {
        return libraryServices().deviceMediaLibrary->openSound(QUrl(QString::fromStdString(address)));
    });
    auto &session = AudioSession::sharedInstance();
    interruptions_ =
        session.observeInterruptions([this](auto interruption) { interruptionChanged(interruption); });
    calls_ = session.observeCalls([this](auto state) { callChanged(state); });
    routes_ = session.observeRoute([this](auto reason) { routeChanged(reason); });
}

void RaMediaPlayerProxy::playWithUrl(const QString &address) {
    longPaused_ = false;
    engine_->SetDataSource(address.toStdString());
}

void RaMediaPlayerProxy::start() {
    OutputRouteLost = false;
    engine_->Play();
}

void RaMediaPlayerProxy::resume() {
    if (inCall_)
        return;
    if (longPaused_.exchange(false))
        engine_->SetPosition(engine_->GetPosition());
    OutputRouteLost = false;
    engine_->Resume();
}

void RaMediaPlayerProxy::setPlayRange(Milliseconds start, Milliseconds end) {
    if (start < end)
        engine_->SetPlayRange(start.count(), end.count());
}

void RaMediaPlayerProxy::PlayerNotifdEdaru(const RaPlayerEvent &event) {
    const RaMsgObject message{event.code, event.first, event.second, QString::fromStdString(event.text),
                              event.source};
    RunLoop::onMain({lifetime_, [this, message] { notifyProcess(message); }});
}

void RaMediaPlayerProxy::notifyProcess(RaMsgObject event) {
    if (event.iMsg == Event::SourceWarning) {
        if (event.iError == static_cast<int>(RaKErrSourceInterrupted)) {
            longPaused_ = true;
            playWhenInterruptionFinished();
        } else {
            event = {Event::PlayException, 0, static_cast<int>(RaKErrNotSupported), {}, event.source};
        }
    }
    if (event.iMsg == Event::PlayPaused)
        powerDownCountDown_ =
            RunLoop::after(100s, [this] { longPaused_ = engine_->GetPlayStatus() == RaPlayStatus::Paused; });
    else
        powerDownCountDown_.cancel();
    Notices::PlayerNotifdEdaru.post(event);
}

void RaMediaPlayerProxy::interruptionChanged(AudioInterruption interruption) {
    if (interruption.begins) {
        interruptedWhilePlaying_ = !inCall_ && engine_->GetPlayStatus() == RaPlayStatus::Playing;
        if (interruptedWhilePlaying_)
            pause();
        return;
    }
    const bool wasPlaying = std::exchange(interruptedWhilePlaying_, false);
    if (wasPlaying && interruption.shouldResume) {
        playWhenInterruptionFinished();
    } else if (wasPlaying || statusBeforeCall_ == RaPlayStatus::Playing) {
        statusBeforeCall_ = RaPlayStatus::Paused;
        inCall_ = false;
        playWhenInterruptionFinished();
    }
}

void RaMediaPlayerProxy::callChanged(CallState state) {
    if (state == CallState::Disconnected) {
        inCall_ = false;
        if (std::exchange(statusBeforeCall_, RaPlayStatus::Paused) == RaPlayStatus::Playing)
            playWhenInterruptionFinished();
    } else if (state != CallState::Connected) {
        statusBeforeCall_ = engine_->GetPlayStatus();
        pause();
        inCall_ = true;
    }
    Notices::NewCallingNotification.postSoon(inCall_);
}

void RaMediaPlayerProxy::routeChanged(RouteChangeReason reason) {
    switch (reason) {
    case RouteChangeReason::NewDeviceAvailable:
        OutputRouteLost = false;
        break;
    case RouteChangeReason::OldDeviceUnavailable:
        // Nothing may sound by itself now, not even when an interruption ends.
        OutputRouteLost = true;
        statusBeforeCall_ = RaPlayStatus::Paused;
        interruptedWhilePlaying_ = false;
        // Behind the commands that wait: a song that is to begin begins paused.
        commands_.addAsynOperationBlock([this] { pause(); });
        break;
    case RouteChangeReason::Override:
        overrideSettles_ = RunLoop::after(1s, [this] {
            if (interruptedWhilePlaying_)
                playWhenInterruptionFinished();
        });
        break;
    case RouteChangeReason::CategoryChange:
        break;
    }
}

void RaMediaPlayerProxy::playWhenInterruptionFinished() {
    commands_.addAsynOperationBlock([this] {
        // Not a song that was only opened meanwhile.
        if (engine_->GetPlayStatus() == RaPlayStatus::Paused)
            resume();
    });
}
