/*
 * Hands out stretches of one block of memory as counted buffers and joins them again when they
 * come back. Get() takes the first free chunk that is large enough and cuts from its front; the
 * last Release() leads to free(), which merges the stretch with its free neighbours and wakes a
 * waiting requester. The buffer objects themselves are kept and used again.
 */
#include "engine/pipeline/CRaMediaBuffer.h"

#include <algorithm>

namespace {
// Keeps every buffer aligned for the samples in it.
constexpr std::size_t roundUp(std::size_t size) {
    // 1 and 16 both give 16, and 17 gives 32.
    return (size + 15) / 16 * 16;
}
} // namespace

void CRaMediaBuffer::Truncate(std::size_t newSize) {
    size_ = std::min(size_, newSize);
    // Keeps the position inside the data, which Remaining() relies on.
    position_ = std::min(position_, size_);
}

void CRaMediaBuffer::SetTime(engine::MediaTime start, engine::MediaTime end) {
    startTime_ = start;
    endTime_ = end;
}

void CRaMediaBuffer::Release() noexcept {
    // fetch_sub returns the count before the subtraction, so 1 means that this was the last
    // reference.
    if (references_.fetch_sub(1, std::memory_order_acq_rel) == 1)
        pool_.free(*this);
}

CRaMediaBufferAlloc::CRaMediaBufferAlloc(std::size_t blockSize, bool mayGrow)
    : block_(roundUp(blockSize)), growable_(mayGrow) {
    freeChunks_.reserve(64);
    spareBuffers_.reserve(64);
    freeChunks_.push_back({0, block_.size()});
}

CRaMediaBufferAlloc::~CRaMediaBufferAlloc() = default;

Ref<CRaMediaBuffer> CRaMediaBufferAlloc::Get(std::size_t size, IAsyncMediaBufferRequester *requester) {
    // Even an empty request takes 16 bytes, so no two buffers in use share an offset.
    const std::size_t needed = roundUp(std::max<std::size_t>(size, 1));
    // Replacing the block while a buffer is in use would leave its data_ pointing to freed memory.
    const bool allFree = freeChunks_.size() == 1 && freeChunks_.front().size == block_.size();
    if (growable_ && needed > block_.size() && allFree) {
        block_ = std::vector<std::uint8_t>(needed);
        freeChunks_.front() = {0, needed};
    }
    const auto chunk = std::ranges::find_if(freeChunks_, [&](const Chunk &c) { return c.size >= needed; });
    if (chunk == freeChunks_.end()) {
        waiting_ = requester;
        return nullptr;
    }
    waiting_ = nullptr;

    if (spareBuffers_.empty()) {
        buffers_.emplace_back(new CRaMediaBuffer(*this));
        // Room for every buffer object is reserved here, so that free(), which runs inside the
        // noexcept Release(), needn't allocate when it puts one back.
        spareBuffers_.reserve(buffers_.size());
        spareBuffers_.push_back(buffers_.back().get());
    }
    CRaMediaBuffer &buffer = *spareBuffers_.back();
    spareBuffers_.pop_back();
    buffer.data_ = block_.data() + chunk->offset;
    buffer.size_ = size;
    buffer.taken_ = needed;
    buffer.position_ = 0;
    buffer.startTime_ = buffer.endTime_ = engine::MediaTime::zero();
    buffer.endOfStream_ = false;
    buffer.flags_ = 0;

    chunk->offset += needed;
    chunk->size -= needed;
    if (chunk->size == 0)
        freeChunks_.erase(chunk);
    return Ref<CRaMediaBuffer>(&buffer);
}

void CRaMediaBufferAlloc::free(CRaMediaBuffer &buffer) {
    const auto offset = static_cast<std::size_t>(buffer.data_ - block_.data());
    const std::size_t end = offset + buffer.taken_;
    const auto after = std::ranges::upper_bound(freeChunks_, offset, {}, &Chunk::offset);
    const bool touchesAfter = after != freeChunks_.end() && after->offset == end;
    const bool touchesBefore =
        after != freeChunks_.begin() && std::prev(after)->offset + std::prev(after)->size == offset;
    // If 0-16 and 32-64 are free and the 16 bytes at 16 come back, the first chunk grows by 16 +
    // 32 to 0-64 and the second goes.
    if (touchesBefore && touchesAfter) {
        std::prev(after)->size += buffer.taken_ + after->size;
        freeChunks_.erase(after);
    } else if (touchesBefore) {
        std::prev(after)->size += buffer.taken_;
    } else if (touchesAfter) {
        after->offset = offset;
        after->size += buffer.taken_;
    } else {
        freeChunks_.insert(after, {offset, buffer.taken_});
    }
    spareBuffers_.push_back(&buffer);
    // Told at each return until a Get() succeeds, even if the room is still too small.
    if (waiting_)
        waiting_->BufferReleased();
}
