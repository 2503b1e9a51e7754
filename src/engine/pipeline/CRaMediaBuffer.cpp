#include "engine/pipeline/CRaMediaBuffer.h"

#include <algorithm>

namespace {
// Keeps every buffer aligned for the samples in it.
constexpr std::size_t roundUp(std::size_t size) {
    return (size + 15) / 16 * 16;
}
} // namespace

void CRaMediaBuffer::Truncate(std::size_t newSize) {
    size = std::min(size, newSize);
    position = std::min(position, size);
}

void CRaMediaBuffer::SetTime(engine::MediaTime start, engine::MediaTime end) {
    startTime = start;
    endTime = end;
}

void CRaMediaBuffer::Release() noexcept {
    if (references.fetch_sub(1, std::memory_order_acq_rel) == 1)
        pool.free(*this);
}

CRaMediaBufferAlloc::CRaMediaBufferAlloc(std::size_t blockSize, bool mayGrow)
    : block(roundUp(blockSize)), growable(mayGrow) {
    freeChunks.reserve(64);
    spareBuffers.reserve(64);
    freeChunks.push_back({0, block.size()});
}

CRaMediaBufferAlloc::~CRaMediaBufferAlloc() = default;

Ref<CRaMediaBuffer> CRaMediaBufferAlloc::Get(std::size_t size, IAsyncMediaBufferRequester *requester) {
    const std::size_t needed = roundUp(std::max<std::size_t>(size, 1));
    const bool allFree = freeChunks.size() == 1 && freeChunks.front().size == block.size();
    if (growable && needed > block.size() && allFree) {
        block = std::vector<std::uint8_t>(needed);
        freeChunks.front() = {0, needed};
    }
    const auto chunk = std::ranges::find_if(freeChunks, [&](const Chunk &c) { return c.size >= needed; });
    if (chunk == freeChunks.end()) {
        waiting = requester;
        return nullptr;
    }
    waiting = nullptr;

    if (spareBuffers.empty()) {
        buffers.emplace_back(new CRaMediaBuffer(*this));
        spareBuffers.reserve(buffers.size());
        spareBuffers.push_back(buffers.back().get());
    }
    CRaMediaBuffer &buffer = *spareBuffers.back();
    spareBuffers.pop_back();
    buffer.data = block.data() + chunk->offset;
    buffer.size = size;
    buffer.taken = needed;
    buffer.position = 0;
    buffer.startTime = buffer.endTime = engine::MediaTime::zero();
    buffer.endOfStream = false;
    buffer.flags = 0;

    chunk->offset += needed;
    chunk->size -= needed;
    if (chunk->size == 0)
        freeChunks.erase(chunk);
    return Ref<CRaMediaBuffer>(&buffer);
}

void CRaMediaBufferAlloc::free(CRaMediaBuffer &buffer) {
    const auto offset = static_cast<std::size_t>(buffer.data - block.data());
    const std::size_t end = offset + buffer.taken;
    const auto after = std::ranges::upper_bound(freeChunks, offset, {}, &Chunk::offset);
    const bool touchesAfter = after != freeChunks.end() && after->offset == end;
    const bool touchesBefore =
        after != freeChunks.begin() && std::prev(after)->offset + std::prev(after)->size == offset;
    if (touchesBefore && touchesAfter) {
        std::prev(after)->size += buffer.taken + after->size;
        freeChunks.erase(after);
    } else if (touchesBefore) {
        std::prev(after)->size += buffer.taken;
    } else if (touchesAfter) {
        after->offset = offset;
        after->size += buffer.taken;
    } else {
        freeChunks.insert(after, {offset, buffer.taken});
    }
    spareBuffers.push_back(&buffer);
    if (waiting)
        waiting->BufferReleased();
}
