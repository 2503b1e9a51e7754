#pragma once

#include "engine/AudioOutput.h"
#include "engine/core/IRaInterface.h"

#include <cstdint>
#include <span>
#include <string>

enum class RaPlayStatus { Opening = 1, Playing = 2, Paused = 3, Closed = 4, Prepared = 5 };

enum class RaPlayerEventCode {
    PrepareFinished = 1,
    PlayStarted = 2,
    PlayCompleted = 3, // first: the length in milliseconds that the file itself states; 0 when it doesn't
    PlayPaused = 4,
    PlayClosed = 5, // first: the last position in milliseconds, second: the bytes downloaded
    // first: the RaResult; for network failures second: the detail, text: the server. What had arrived of the
    // song has been heard.
    PlayException = 6,
    DurationChanged = 7,
    SourceWarning = 8, // first and second: the RaResult
    PlayStopped = 9,
    BufferingStarted = 16, // first: the position in whole seconds
    BufferingDone = 17,
    DnsResolved = 18,
    ServerConnected = 19,
    HeaderReceived = 20,
    DownloadStarted = 21,
    StartDataCached = 22,
    CacheCompleted = 23, // text: the address whose data is complete
    // Nothing is heard, since the song's server can't be reached or is out of order. It is asked again, and
    // each failure brings this event.
    ServerMissed = 24,
};

struct RaPlayerEvent {
    RaPlayerEventCode code;
    std::int64_t first = 0;
    std::int64_t second = 0;
    std::string text = {};
    // The number of the source that it is about. Who handles events later than they come can tell by it that
    // another song is on already.
    std::uint32_t source = 0;
};

// Called on the player's own thread, or on that of a Pause or Resume. The player's commands may not be
// called from here: hand them to another thread.
class IRaMediaPlayerObserver {
public:
    virtual void PlayerNotifdEdaru(const RaPlayerEvent &event) = 0;

protected:
    ~IRaMediaPlayerObserver() = default;
};

// The engine as the rest of the player knows it. Any thread may call it; times are in milliseconds.
class IRaMediaPlayer : public IRaInterface {
public:
    // Opens a file or an address in the background: PrepareFinished or PlayException tells how it went. Each
    // source has a number of its own, which its events carry.
    virtual void SetDataSource(const std::string &address, std::uint32_t number) = 0;
    // Returns when it is open or has failed.
    virtual void SetDataSourceSync(const std::string &address, std::uint32_t number) = 0;
    [[nodiscard]] virtual std::string GetDataSource() const = 0;
    [[nodiscard]] virtual std::uint32_t SourceNumber() const = 0; // of the newest one

    virtual RaResult Play() = 0; // once prepared
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void Stop() = 0;
    virtual void SetPosition(std::int64_t position) = 0;
    // Plays this part alone: positions and the duration count from its start.
    virtual void SetPlayRange(std::int64_t start, std::int64_t end) = 0;

    [[nodiscard]] virtual RaPlayStatus GetPlayStatus() const = 0;
    [[nodiscard]] virtual std::int64_t GetPosition() const = 0;
    [[nodiscard]] virtual std::int64_t Duration() const = 0; // 0 while unknown
    [[nodiscard]] virtual std::int64_t Size() const = 0;     // bytes
    [[nodiscard]] virtual std::int64_t BufferedSize() const = 0;
    virtual RaResult BufferedPercent(int &percent) const = 0;

    virtual void SetVolume(float volume) = 0;          // until the next source
    virtual void SetBalanceChannel(float balance) = 0; // -1 left to 1 right

    // The frames that play now, always as two channels, and, unless it is empty, their spectrum of half as
    // many values. The count is a multiple of 16 between 256 and 1024.
    virtual RaResult GetCurFreqAndWave(std::span<std::int16_t> spectrum, std::span<std::int16_t> wave,
                                       int sampleCount) const = 0;

    virtual void SetCacheFilePath(const std::string &path) = 0; // where the next network source is kept
    virtual void SetActiveNetWorkType(int type) = 0;
};

[[nodiscard]] Ref<IRaMediaPlayer> CreateMediaPlayer(IRaMediaPlayerObserver &observer,
                                                    const AudioOutputFactory &createOutput);
