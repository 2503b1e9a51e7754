#pragma once

#include "platform/audio/AudioSession.h"
#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"
#include "platform/core/Timer.h"
#include "playback/proxy/RaMsgObject.h"

#include <atomic>

using EngineFactory = std::function<Ref<IRaMediaPlayer>(IRaMediaPlayerObserver &)>;

// Owns the engine's player and hands its events to the main thread, where each is posted as
// "PlayerNotifdEdaru". Commands come from the queue, questions from any thread.
class RaMediaPlayerProxy final : private IRaMediaPlayerObserver {
public:
    explicit RaMediaPlayerProxy(const EngineFactory &createEngine);

    void playWithUrl(const QString &address, quint32 source); // opens it
    void start();                                             // once it is open
    void pause() { engine_->Pause(); }
    void resume();
    void stop() { engine_->Stop(); }
    void setPosition(Milliseconds position) { engine_->SetPosition(position.count()); }
    void setPlayRange(Milliseconds start, Milliseconds end); // an empty one changes nothing

    [[nodiscard]] IRaMediaPlayer &engine() const { return *engine_; }

private:
    void PlayerNotifdEdaru(const RaPlayerEvent &event) override;
    void notifyProcess(RaMsgObject event);

    Lifetime lifetime_;
    const Ref<IRaMediaPlayer> engine_;

    std::atomic<bool> longPaused_ = false; // the source is opened anew before it goes on
    Timer powerDownCountDown_;
    Observation routes_;
};
