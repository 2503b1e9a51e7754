/*
 * The callers' side of the engine: commands pass through commands_, while status, sizes, volume
 * and balance go straight to the play control through control_. That object lives on the play
 * thread's stack and is there from the end of the constructor until the thread is told to quit.
 * What callers share among themselves, the address and a seek under way, is kept here behind a
 * lock and atomics.
 */
#pragma once

#include "engine/control/CRaPlayControl.h"
#include "engine/core/EngineSettings.h"

#include <atomic>
#include <mutex>
#include <string>
#include <thread>

// The engine's entry point. Commands travel as messages to a thread of its own, where the play control lives;
// questions are answered at once.
class CRaMediaPlayer final : public IRaMediaPlayer {
public:
    CRaMediaPlayer(IRaMediaPlayerObserver &observer, const AudioOutputFactory &createOutput);

    void SetDataSource(const std::string &address, std::uint32_t number) override;
    void SetDataSourceSync(const std::string &address, std::uint32_t number) override;
    [[nodiscard]] std::string GetDataSource() const override;
    [[nodiscard]] std::uint32_t SourceNumber() const override { return control_->SourceNumber(); }

    RaResult Play() override;
    void Pause() override;
    void Resume() override;
    void Stop() override;
    void SetPosition(std::int64_t position) override;
    void SetPlayRange(std::int64_t start, std::int64_t end) override;

    [[nodiscard]] RaPlayStatus GetPlayStatus() const override { return control_->GetPlayStatus(); }
    [[nodiscard]] std::int64_t GetPosition() const override;
    [[nodiscard]] std::int64_t Duration() const override { return control_->Duration(); }
    [[nodiscard]] std::int64_t Size() const override { return control_->Source().Size(); }
    [[nodiscard]] std::int64_t BufferedSize() const override { return control_->Source().BufferedSize(); }
    RaResult BufferedPercent(int &percent) const override;

    // Set from the caller's thread without a message, so it doesn't wait behind a source that is
    // slow to open.
    void SetVolume(float volume) override { control_->Sink().SetVolume(volume); }
    void SetBalanceChannel(float balance) override { control_->Sink().SetBalanceChannel(balance); }
    RaResult GetCurFreqAndWave(std::span<std::int16_t> spectrum, std::span<std::int16_t> wave,
                               int sampleCount) const override;

    void SetCacheFilePath(const std::string &path) override { CacheFilePath.set(path); }
    void SetActiveNetWorkType(int type) override {
        // Types 2 and 4 become 7, type 3 becomes 6, and anything else, such as 0 or 1, becomes 5.
        ActiveNetworkType = type == 2 || type == 4 ? 7 : type == 3 ? 6 : 5;
    }

private:
    // Private, so that a player can't stand on the stack or be deleted directly. It joins the play
    // thread, so the last reference mustn't be dropped there, as in an observer's callback.
    ~CRaMediaPlayer() override;
    [[nodiscard]] RaMsg announce(const std::string &address, std::uint32_t number);

    RRaMsgQueue commands_;
    RRaMsgQueue sourceEvents_;          // apart, since a stop throws the waiting commands away
    CRaPlayControl *control_ = nullptr; // as long as the thread runs
    std::thread playThread_;

    mutable std::mutex sourceLock_; // guards the address
    std::string dataSource_;
    std::atomic<int> seeksUnderWay_ = 0;
    // Counts while seeksUnderWay_ is above 0, and is therefore written before that is raised.
    std::atomic<std::int64_t> requestedPosition_ = 0;
};
