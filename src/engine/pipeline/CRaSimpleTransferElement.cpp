#include "engine/pipeline/CRaSimpleTransferElement.h"

#include <algorithm>
#include <utility>

namespace {
// The first buffers are small, so that sound is there at once; then they grow, to change hands less often.
constexpr std::size_t smallestBuffer = 8192;
constexpr std::size_t largestBuffer = 81920;
} // namespace

CRaSimpleTransferElement::CRaSimpleTransferElement(CRaInputPort &next)
    : output(*this, next), nextSize(smallestBuffer) {
    CRaActiveScheduler::Add(*this);
}

RaResult CRaSimpleTransferElement::SetMediaType(const RaAudioInfo &source) {
    output.CreatePool(RaFormatId::Pcm16);
    format = source;
    return decoder.Create(format);
}

void CRaSimpleTransferElement::Stop() {
    Cancel();
    input.Clear();
    compressed.reset();
    decoded.reset();
    decoder.Reset();
    nextSize = smallestBuffer;
    ended = false;
}

void CRaSimpleTransferElement::Close() {
    Stop();
    decoder.Uninit();
}

void CRaSimpleTransferElement::Run() {
    if (ended) {
        return;
    }
    if (!compressed) {
        compressed = input.TakeBuffer();
    }
    if (!compressed && !input.IsEndOfStream()) {
        return;
    }
    if (!decoded) {
        decoded = output.GetBuffer(nextSize);
    }
    if (!decoded) {
        return;
    }

    const RaDecodeResult result =
        compressed ? decoder.Decode(*compressed, *decoded) : decoder.Drain(*decoded);
    const bool failed = result == RaDecodeResult::Failed;
    const bool inputUsed = result == RaDecodeResult::InputUsed || result == RaDecodeResult::Both;
    if (failed || (!compressed && inputUsed)) {
        if (decoded->Position() > 0 || result == RaDecodeResult::Both) {
            deliver();
        }
        ended = true;
        output.SetEndOfStream(failed ? RaKErrDecodingFailed : input.EndReason());
        return;
    }
    if (inputUsed) {
        compressed.reset();
    }
    if (result != RaDecodeResult::InputUsed) {
        deliver();
    }
    SetActive();
}

void CRaSimpleTransferElement::deliver() {
    // Decoders put the position of a full buffer back to its start; the last one may be partly filled.
    if (decoded->Position() > 0) {
        decoded->Truncate(decoded->Position());
        decoded->SetPosition(0);
    }
    output.Deliver(std::move(decoded));
    nextSize = std::min(2 * nextSize, largestBuffer);
}
