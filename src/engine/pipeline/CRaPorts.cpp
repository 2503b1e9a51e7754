#include "engine/pipeline/CRaPorts.h"

#include <utility>

namespace {

struct PoolSize {
    std::size_t bytes;
    bool mayGrow;
};

// Decoded sound: about 3.7 seconds ahead at 44100 Hz. Compressed sound: some frames.
constexpr PoolSize poolSizeFor(RaFormatId format) {
    switch (format) {
    case RaFormatId::Pcm16:
        return {655360, false};
    case RaFormatId::Mp3:
    case RaFormatId::Aac:
        return {16384, true};
    case RaFormatId::Dts:
        return {262144, true};
    default:
        return {65536, true};
    }
}

} // namespace

void CRaInputPort::Deliver(Ref<CRaMediaBuffer> buffer) {
    buffers_.push_back(std::move(buffer));
    owner_.SetActive();
}

Ref<CRaMediaBuffer> CRaInputPort::TakeBuffer() {
    if (buffers_.empty())
        return nullptr;
    Ref<CRaMediaBuffer> first = std::move(buffers_.front());
    buffers_.pop_front();
    return first;
}

void CRaInputPort::SetEndOfStream(RaResult reason) {
    ended_ = true;
    endReason_ = reason;
    owner_.SetActive();
}

void CRaInputPort::Clear() {
    buffers_.clear();
    ended_ = false;
    endReason_ = RaKErrNone;
}

void CRaOutputPort::CreatePool(RaFormatId format) {
    const PoolSize wanted = poolSizeFor(format);
    // A block of about the right size stays: it may have grown for a song with large frames.
    if (!pool_ || pool_->BlockSize() < wanted.bytes || pool_->BlockSize() > 3 * wanted.bytes)
        pool_ = std::make_unique<CRaMediaBufferAlloc>(wanted.bytes, wanted.mayGrow);
}

Ref<CRaMediaBuffer> CRaOutputPort::GetBuffer(std::size_t size) {
    return pool_ ? pool_->Get(size, this) : nullptr;
}
