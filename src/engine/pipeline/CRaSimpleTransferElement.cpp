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
    if (ended)
        return;
    if (!compressed)
        compressed = input.TakeBuffer();
    if (!compressed && !input.IsEndOfStream())
        return;
    if (!decoded)
        decoded = output.GetBuffer(nextSize);
    if (!decoded)
        return;

    const bool draining = !compressed;
    switch (draining ? decoder.Drain(*decoded) : decoder.Decode(*compressed, *decoded)) {
    case RaDecodeResult::OutputFull:
        deliver();
        break;
    case RaDecodeResult::Both:
        deliver();
        [[fallthrough]];
    case RaDecodeResult::InputUsed:
        compressed.reset();
        if (draining) {
            end(input.EndReason());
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
    decoded->Truncate(decoded->Position());
    decoded->SetPosition(0);
    output.Deliver(std::move(decoded));
    nextSize = std::min(2 * nextSize, largestBuffer);
}

void CRaSimpleTransferElement::end(RaResult reason) {
    ended = true;
    if (decoded && decoded->Position() > 0)
        deliver();
    output.SetEndOfStream(reason);
}
