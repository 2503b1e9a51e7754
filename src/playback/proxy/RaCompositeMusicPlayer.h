#pragma once

#include "foundation/base/RaMultiTaskQueue.h"
#include "playback/proxy/RaMediaPlayerProxy.h"

// The engine for the main thread: its commands are carried out one after another on a queue of their own, and
// nobody waits for them. Questions are answered at once, so they don't see a command that still waits.
class RaCompositeMusicPlayer {
public:
    explicit RaCompositeMusicPlayer(const EngineFactory &createEngine);
    ~RaCompositeMusicPlayer(); // after the last command

    // Opens a path or an address. Answers the number that its events carry.
    quint32 playWithUrl(const QString &address);
    void start(); // once it is open
    void pause();
    void resume();
    void stop();
    void setPosition(Milliseconds position);
    void setPlayRange(Milliseconds start, Milliseconds end);
    void setBalanceChannel(float balance);      // -1 left to 1 right
    void SetCacheFilePath(const QString &path); // for the next address from the network
    void SetActiveNetWorkType(int type);

    // Nothing unless the engine has this start open, or is opening it.
    [[nodiscard]] std::optional<Milliseconds> positionOf(quint32 source) const;
    // 0 while unknown.
    [[nodiscard]] Milliseconds duration() const { return Milliseconds(engine().Duration()); }
    [[nodiscard]] int BufferedPercent() const;
    [[nodiscard]] qint64 fileSize() const { return engine().Size(); }
    [[nodiscard]] qint64 bufferedFileSize() const { return engine().BufferedSize(); }
    // The playing samples and their spectrum, for the visualisers; see IRaMediaPlayer.
    [[nodiscard]] RaResult getCurFreqAndWave(std::span<qint16> spectrum, std::span<qint16> wave,
                                             int sampleCount) const {
        return engine().GetCurFreqAndWave(spectrum, wave, sampleCount);
    }

private:
    [[nodiscard]] IRaMediaPlayer &engine() const { return proxy_->engine(); }

    const RaMultiTaskQueue queue_;
    const std::unique_ptr<RaMediaPlayerProxy> proxy_;
    quint32 sources_ = 0;
};
