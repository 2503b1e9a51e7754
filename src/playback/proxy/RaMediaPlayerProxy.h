#pragma once

#include "foundation/base/RaMultiTaskQueue.h"
#include "platform/audio/AudioSession.h"
#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"
#include "playback/proxy/RaMsgObject.h"

#include <atomic>

using EngineFactory = std::function<Ref<IRaMediaPlayer>(IRaMediaPlayerObserver &)>;

namespace Notices {
inline constexpr Notice<bool> NewCallingNotification{u"NewCallingNotification"}; // whether a call is going on
} // namespace Notices

// Owns the engine's player: hands its events to the main thread, where each is posted as "PlayerNotifdEdaru",
// and pauses during an audio interruption.
// Commands come from the queue, questions from any thread.
class RaMediaPlayerProxy final : private IRaMediaPlayerObserver {
public:
    RaMediaPlayerProxy(const EngineFactory &createEngine, const RaMultiTaskQueue &commands);

    void playWithUrl(const QString &address); // opens it
    void start();                             // once it is open
    void pause() { engine_->Pause(); }
    void resume(); // not during a call
    void stop() { engine_->Stop(); }
    void setPosition(Milliseconds position) { engine_->SetPosition(position.count()); }
    void setPlayRange(Milliseconds start, Milliseconds end); // an empty one changes nothing

    [[nodiscard]] IRaMediaPlayer &engine() const { return *engine_; }

private:
    void PlayerNotifdEdaru(const RaPlayerEvent &event) override;
    void notifyProcess(RaMsgObject event);

    void interruptionChanged(AudioInterruption interruption);
    void callChanged(CallState state);
    void routeChanged(RouteChangeReason reason);
    void playWhenInterruptionFinished();

    Lifetime lifetime_;
    const RaMultiTaskQueue commands_;
    const Ref<IRaMediaPlayer> engine_;

    std::atomic<bool> longPaused_ = false; // the source is opened anew before it goes on
    std::atomic<bool> inCall_ = false;
    RaPlayStatus statusBeforeCall_ = RaPlayStatus::Paused;
    bool interruptedWhilePlaying_ = false;
    Timer powerDownCountDown_;
    Timer overrideSettles_;
    Observation interruptions_;
    Observation calls_;
    Observation routes_;
};
