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
    sink.SetVolume(1);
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
    RaResult result = RaKErrNone;
    // Beyond the end of the range the buffers stay where they are, so that no more are decoded.
    while (!ended && result == RaKErrNone) {
        Ref<CRaMediaBuffer> buffer = input.TakeBuffer();
        if (!buffer)
            break;
        if (std::exchange(format->iFormatChanged, false))
            result = sink.SetFormat(outputFormat(*format));
        if (result == RaKErrNone)
            result = cutAndDeliver(std::move(buffer));
    }
    if (result == RaKErrNone && input.IsEndOfStream())
        result = end(input.EndReason());
    if (result != RaKErrNone)
        observer.EndOfStream(result); // there is no output on which the end could be heard
}

RaResult CRaSimpleSinkElement::cutAndDeliver(Ref<CRaMediaBuffer> buffer) {
    const auto [sampleRate, channels] = sink.Format();
    const auto frameSize = static_cast<std::int64_t>(sizeof(std::int16_t)) * channels;
    const std::int64_t frames = std::ssize(buffer->Data()) / frameSize;
    const std::int64_t start = engine::timeToSamples(buffer->StartTime(), sampleRate);
    const std::int64_t first = std::max<std::int64_t>(engine::timeToSamples(begin, sampleRate) - start, 0);
    const std::int64_t last =
        rangeEnd ? std::min(engine::timeToSamples(*rangeEnd, sampleRate) - start, frames) : frames;

    RaResult result = RaKErrNone;
    if (first < last) {
        buffer->Truncate(static_cast<std::size_t>(last * frameSize));
        buffer->SetPosition(static_cast<std::size_t>(first * frameSize));
        result = sink.Deliver(std::move(buffer));
    }
    return result == RaKErrNone && last < frames ? end(RaKErrNone) : result;
}

RaResult CRaSimpleSinkElement::end(RaResult reason) {
    if (std::exchange(ended, true))
        return RaKErrNone;
    endReason = reason;
    return sink.SetEndOfStream();
}
