#pragma once

#include "engine/core/IRaInterface.h"
#include "engine/core/RaResult.h"

#include <cstdint>
#include <span>
#include <string>

class RRaMsgQueue;

enum class RaReaderId { None = 0, File = 1, Http = 2, MediaLibrary = 3, SystemAudioFile = 4 };

class IRaDataReaderObserver {
public:
    // result: as Read answers.
    virtual void ReadComplete(std::int64_t result, std::span<std::uint8_t> destination) = 0;

protected:
    ~IRaDataReaderObserver() = default;
};

// Told how far a network source has come. Called on the play thread.
class IRaHttpConnectionObserver {
public:
    virtual void OnDnsResolved() = 0;
    virtual void OnConnected() = 0;
    virtual void OnResponseReceived() = 0;
    virtual void OnBufferingStart() = 0; // whenever the song that plays isn't there yet
    virtual void OnServerMissed() = 0;   // each time that its server has failed while it is waited for

protected:
    ~IRaHttpConnectionObserver() = default;
};

// Why a network source could not be opened, or gives nothing at present.
struct RaNetworkError {
    RaResult result = RaKErrNone;
    int detail = 0;          // the answer's HTTP status, or what else went wrong
    std::string server = {}; // its IP address
    bool isFinal = false;    // nothing more will come
};

// The bytes of one source, at any offset. Lives on the play thread, but for Abort.
class IRaDataReader : public IRaInterface {
public:
    virtual void SetObserver(IRaDataReaderObserver *observer) = 0;
    virtual void SetHttpConnectionObserver(IRaHttpConnectionObserver *) {} // before Open
    [[nodiscard]] virtual RaResult Open(const std::string &source) = 0;
    virtual void Close() = 0;
    virtual void Abort() {} // any thread: what waits for data gives up, now and until Close

    // The number of bytes read, fewer than asked for at the end of the source;
    // a negative RaResult on failure.
    [[nodiscard]] virtual std::int64_t Read(std::span<std::uint8_t> destination, std::int64_t offset) = 0;
    // The same for the frames being played: never waits for the network.
    [[nodiscard]] virtual std::int64_t ReadFrameData(std::span<std::uint8_t> destination,
                                                     std::int64_t offset) {
        return Read(destination, offset);
    }
    // Reads in a later turn of the thread and tells the observer,
    // so that long scans leave room for the sound.
    virtual void ReadAsync(std::span<std::uint8_t> destination, std::int64_t offset) = 0;
    virtual void Cancel() = 0;
    [[nodiscard]] virtual bool IsBusy() const = 0;

    [[nodiscard]] virtual std::int64_t Size() const = 0;
    // Whether a source that is still being written has become longer since Open, or may do so soon.
    enum class Growth { None, Likely, Seen };
    [[nodiscard]] virtual Growth GrowthSinceOpen() const { return Growth::None; }
    [[nodiscard]] virtual std::int64_t BufferedSize() const { return 0; }    // downloaded so far; any thread
    [[nodiscard]] virtual RaNetworkError NetworkError() const { return {}; } // until Close
    [[nodiscard]] virtual RaReaderId ReaderId() const = 0;
    virtual void ParseDoneHook() {} // from now on a network reader doesn't wait for data

    // A number at an offset; 0 when it isn't wholly there. L: little-endian, B: big-endian.
    [[nodiscard]] std::uint16_t ReadUint16L(std::int64_t offset);
    [[nodiscard]] std::uint16_t ReadUint16B(std::int64_t offset);
    [[nodiscard]] std::uint32_t ReadUint32L(std::int64_t offset);
    [[nodiscard]] std::uint32_t ReadUint32B(std::int64_t offset);
    [[nodiscard]] std::uint64_t ReadUint64L(std::int64_t offset);
    [[nodiscard]] std::uint64_t ReadUint64B(std::int64_t offset);
};

// What opens this address: a file's path, http(s), or an item of the media library. None when nothing does.
[[nodiscard]] RaReaderId ReaderFor(const std::string &source, bool withSystemReader = false);

// A reader of this kind, closed; null for None. Network readers report their progress to the queue.
[[nodiscard]] Ref<IRaDataReader> CreateDataReader(RaReaderId kind, RRaMsgQueue &playerEvents);
