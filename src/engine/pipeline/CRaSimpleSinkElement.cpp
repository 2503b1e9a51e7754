#include "engine/pipeline/CRaSimpleSinkElement.h"

#include <algorithm>
#include <utility>

namespace {
AudioFormat outputFormat(const RaAudioInfo &info) {
    return {info.iOutputSampleRate != 0 ? info.iOutputSampleRate : info.iSampleRate, info.iChannels};
}
} // namespace

CRaSimpleSinkElement::CRaSimpleSinkElement(IRaElementObserver &elementObserver,
                                           std::unique_ptr<AudioOutput> output)
    : observer(elementObserver), sink(std::move(output), [this] { observer.EndOfStream(endReason); }) {
    CRaActiveScheduler::Add(*this);
}

RaResult CRaSimpleSinkElement::SetMediaType(RaAudioInfo &decodedFormat) {
    format = &decodedFormat;
    return sink.SetFormat(outputFormat(decodedFormat));
}

void CRaSimpleSinkElement::SetPosition(engine::MediaTime time) {
    Cancel();
    input.Clear();
    begin = time;
    ended = false;
    endReason = RaKErrNone;
    sink.SetPosition(time);
}

void CRaSimpleSinkElement::Stop() {
    sink.Stop();
    rangeEnd.reset();
    SetPosition(engine::MediaTime::zero());
}

void CRaSimpleSinkElement::Run() {
    // Beyond the end of the range the buffers stay where they are, so that no more are decoded.
    while (!ended) {
        Ref<CRaMediaBuffer> buffer = input.TakeBuffer();
        if (!buffer) {
            break;
        }
        if (std::exchange(format->iFormatChanged, false) &&
            sink.SetFormat(outputFormat(*format)) != RaKErrNone) {
            end(RaKErrNotSupported);
            break;
        }
        cutAndDeliver(std::move(buffer));
    }
    if (input.IsEndOfStream()) {
        end(input.EndReason());
    }
}

void CRaSimpleSinkElement::cutAndDeliver(Ref<CRaMediaBuffer> buffer) {
    const auto [sampleRate, channels] = sink.Format();
    const auto frameSize = static_cast<std::int64_t>(sizeof(std::int16_t)) * channels;
    const std::int64_t frames = static_cast<std::int64_t>(buffer->Size()) / frameSize;
    const std::int64_t start = engine::timeToSamples(buffer->StartTime(), sampleRate);
    const std::int64_t first = std::max<std::int64_t>(engine::timeToSamples(begin, sampleRate) - start, 0);
    const std::int64_t end =
        rangeEnd ? std::min(engine::timeToSamples(*rangeEnd, sampleRate) - start, frames) : frames;

    if (first < end) {
        buffer->Truncate(static_cast<std::size_t>(end * frameSize));
        buffer->SetPosition(static_cast<std::size_t>(first * frameSize));
        sink.Deliver(std::move(buffer));
    }
    if (end < frames) {
        this->end(RaKErrNone);
    }
}

void CRaSimpleSinkElement::end(RaResult reason) {
    if (!ended) {
        ended = true;
        endReason = reason;
        sink.SetEndOfStream();
    }
}
