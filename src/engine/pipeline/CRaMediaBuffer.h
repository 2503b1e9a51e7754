#pragma once

#include "engine/core/IRaInterface.h"
#include "engine/core/MediaTime.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class CRaMediaBufferAlloc;

// A stretch of compressed or decoded sound on its way through the pipeline. Whoever reads or fills it moves
// the position; with its last reference its bytes go back to the pool.
class CRaMediaBuffer {
public:
    [[nodiscard]] std::span<std::uint8_t> Data() const { return {data_, size_}; }
    [[nodiscard]] std::size_t Size() const { return size_; }
    [[nodiscard]] std::size_t Position() const { return position_; }
    void SetPosition(std::size_t newPosition) { position_ = newPosition; }
    void Advance(std::size_t bytes) { position_ += bytes; }
    // From the position on: what is left to read, or the room left to fill.
    [[nodiscard]] std::span<std::uint8_t> Remaining() const { return Data().subspan(position_); }
    void Truncate(std::size_t newSize); // the rest won't be read

    [[nodiscard]] engine::MediaTime StartTime() const { return startTime_; }
    [[nodiscard]] engine::MediaTime EndTime() const { return endTime_; }
    void SetTime(engine::MediaTime start, engine::MediaTime end);
    void SetEndTime(engine::MediaTime end) { endTime_ = end; }
    [[nodiscard]] bool IsEndOfStream() const { return endOfStream_; } // the last one of its stream
    void SetEndOfStream(bool last) { endOfStream_ = last; }
    [[nodiscard]] std::uint32_t Flags() const { return flags_; } // from the frame's RaFrameInfo
    void SetFlags(std::uint32_t frameFlags) { flags_ = frameFlags; }

    void AddRef() noexcept { references_.fetch_add(1, std::memory_order_relaxed); }
    void Release() noexcept;

private:
    friend class CRaMediaBufferAlloc;
    explicit CRaMediaBuffer(CRaMediaBufferAlloc &owner) : pool_(owner) {}

    CRaMediaBufferAlloc &pool_;
    std::atomic<int> references_{0};
    std::uint8_t *data_ = nullptr;
    std::size_t size_ = 0;
    std::size_t taken_ = 0; // bytes that the pool gave for it
    std::size_t position_ = 0;
    engine::MediaTime startTime_{0};
    engine::MediaTime endTime_{0};
    bool endOfStream_ = false;
    std::uint32_t flags_ = 0;
};

class IAsyncMediaBufferRequester {
public:
    virtual void BufferReleased() = 0;

protected:
    ~IAsyncMediaBufferRequester() = default;
};

// Cuts the buffers of one port out of one block of memory. When nothing fits, the requester is told as soon
// as a buffer comes back. Lives on the play thread, where every buffer is released too.
class CRaMediaBufferAlloc {
public:
    CRaMediaBufferAlloc(std::size_t blockSize, bool mayGrow);
    ~CRaMediaBufferAlloc();
    CRaMediaBufferAlloc(const CRaMediaBufferAlloc &) = delete;
    CRaMediaBufferAlloc &operator=(const CRaMediaBufferAlloc &) = delete;

    // A request larger than the block replaces it, if the pool may grow and nothing of it is in use.
    [[nodiscard]] Ref<CRaMediaBuffer> Get(std::size_t size, IAsyncMediaBufferRequester *requester = nullptr);
    [[nodiscard]] std::size_t BlockSize() const { return block_.size(); }

private:
    friend class CRaMediaBuffer;
    struct Chunk {
        std::size_t offset;
        std::size_t size;
    };
    void free(CRaMediaBuffer &buffer);

    std::vector<std::uint8_t> block_;
    std::vector<Chunk> freeChunks_; // by offset; neighbours never touch
    std::vector<std::unique_ptr<CRaMediaBuffer>> buffers_;
    std::vector<CRaMediaBuffer *> spareBuffers_;
    bool growable_;
    IAsyncMediaBufferRequester *waiting_ = nullptr;
};
