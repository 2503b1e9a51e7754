/*
 * Feeds compressed buffers through the decoder and passes the decoded ones on, one decoder call
 * per run. Both buffers stay in members between runs, so Run can return when either is missing and
 * go on later. SetMediaType must come first, as it makes the pool and the decoder.
 */
#include "engine/pipeline/CRaSimpleTransferElement.h"

#include <algorithm>
#include <utility>

namespace {
// The first buffers are small, so that sound is there at once; then they grow, to change hands less often.
constexpr std::size_t SmallestBuffer = 8192;
constexpr std::size_t LargestBuffer = 81920;
} // namespace

CRaSimpleTransferElement::CRaSimpleTransferElement(CRaInputPort &next)
    : output_(*this, next), nextSize_(SmallestBuffer) {
    CRaActiveScheduler::Add(*this);
}

RaResult CRaSimpleTransferElement::SetMediaType(const RaAudioInfo &source) {
    output_.CreatePool(RaFormatId::Pcm16);
    format_ = source;
    return decoder_.Create(format_);
}

void CRaSimpleTransferElement::Stop() {
    Cancel();
    input_.Clear();
    compressed_.reset();
    decoded_.reset();
    decoder_.Reset();
    nextSize_ = SmallestBuffer;
    ended_ = false;
}

void CRaSimpleTransferElement::Close() {
    Stop();
    decoder_.Uninit();
}

void CRaSimpleTransferElement::Run() {
    if (ended_)
        return;
    if (!compressed_)
        compressed_ = input_.TakeBuffer();
    if (!compressed_ && !input_.IsEndOfStream())
        return;
    if (!decoded_)
        decoded_ = output_.GetBuffer(nextSize_);
    if (!decoded_)
        return;

    // Without compressed data the input is at its end, so the decoder gives out what it still
    // holds; InputUsed then means that nothing is left.
    const bool draining = !compressed_;
    switch (draining ? decoder_.Drain(*decoded_) : decoder_.Decode(*compressed_, *decoded_)) {
    case RaDecodeResult::OutputFull:
        deliver();
        break;
    case RaDecodeResult::Both:
        deliver();
        [[fallthrough]];
    case RaDecodeResult::InputUsed:
        compressed_.reset();
        if (draining) {
            end(input_.EndReason());
            return;
        }
        break;
    case RaDecodeResult::Failed:
        end(RaKErrDecodingFailed);
        return;
    }
    SetActive();
}

void CRaSimpleTransferElement::deliver() {
    // The position tells how much was filled: it becomes the size, and the reader starts at 0.
    decoded_->Truncate(decoded_->Position());
    decoded_->SetPosition(0);
    output_.Deliver(std::move(decoded_));
    // 8192, 16384, 32768, 65536, then 81920 from there on.
    nextSize_ = std::min(2 * nextSize_, LargestBuffer);
}

void CRaSimpleTransferElement::end(RaResult reason) {
    ended_ = true;
    if (decoded_ && decoded_->Position() > 0)
        deliver();
    output_.SetEndOfStream(reason);
}
