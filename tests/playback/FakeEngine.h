#pragma once

#include "engine/control/IRaMediaPlayer.h"

#include <mutex>
#include <string>
#include <vector>

// An engine without sound: it notes what it is told, and the test says how its songs go.
class FakeEngine final : public IRaMediaPlayer {
public:
    explicit FakeEngine(IRaMediaPlayerObserver &observer) : observer_(observer) {}

    // What becomes of the newest song, or of an earlier one whose news come late.
    void tell(RaPlayerEventCode code, std::int64_t first = 0, std::int64_t second = 0,
              std::uint32_t source = 0);
    void isPrepared(std::int64_t duration = 200'000);
    void ends(std::int64_t statedLength = 0); // by its file
    void fails(RaResult error, std::int64_t position = 0, int detail = 0);

    std::vector<std::string> takeCommands(); // since the last time

    std::atomic<std::int64_t> position = 0; // of the song that is open
    int buffered = 100;
    std::int64_t arrived = 0; // bytes from the network

    void SetDataSource(const std::string &address, std::uint32_t number) override;
    void SetDataSourceSync(const std::string &address, std::uint32_t number) override {
        SetDataSource(address, number);
    }
    std::string GetDataSource() const override { return {}; }
    std::uint32_t SourceNumber() const override { return source_; }
    RaResult Play() override;
    void Pause() override;
    void Resume() override;
    void Stop() override;
    void SetPosition(std::int64_t time) override {
        note("seek " + std::to_string(time));
        (status_ == RaPlayStatus::Opening ? begin_ : position) = time;
    }
    void SetPlayRange(std::int64_t start, std::int64_t end) override {
        note("range " + std::to_string(start) + "-" + std::to_string(end));
    }
    RaPlayStatus GetPlayStatus() const override { return status_; }
    std::int64_t GetPosition() const override {
        return status_ == RaPlayStatus::Closed ? 0 : position.load();
    }
    std::int64_t Duration() const override { return duration_; }
    std::int64_t Size() const override { return 0; }
    std::int64_t BufferedSize() const override { return arrived; }
    RaResult BufferedPercent(int &percent) const override {
        percent = buffered;
        return RaKErrNone;
    }
    void SetVolume(float) override {}
    void SetBalanceChannel(float) override {}
    RaResult GetCurFreqAndWave(std::span<std::int16_t>, std::span<std::int16_t>, int) const override {
        return RaKErrNotReady;
    }
    void SetCacheFilePath(const std::string &path) override {
        note("cache " + path.substr(path.rfind('/') + 1));
    }
    void SetActiveNetWorkType(int) override {}

private:
    void note(std::string command);

    IRaMediaPlayerObserver &observer_;
    std::atomic<RaPlayStatus> status_ = RaPlayStatus::Closed;
    std::atomic<std::uint32_t> source_ = 0;
    std::atomic<std::int64_t> duration_ = 0;
    std::atomic<std::int64_t> begin_ = 0; // of the song that is being opened
    std::atomic<bool> startPaused_ = false;
    std::mutex lock_; // guards the commands
    std::vector<std::string> commands_;
};
