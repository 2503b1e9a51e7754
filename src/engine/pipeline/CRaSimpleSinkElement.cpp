/*
 * Passes decoded buffers from the input port to the sink, cut to the stretch between begin_ and
 * rangeEnd_. The end of that range or of the input is marked once by end(); the observer hears of
 * it when the sink has played everything, or at once if the sink fails. SetMediaType() has to come
 * before the first buffer, because Run() reads the format through format_.
 */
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
    : observer_(elementObserver), sink_(std::move(output), [this] { observer_.EndOfStream(endReason_); }) {
    CRaActiveScheduler::Add(*this);
}

RaResult CRaSimpleSinkElement::SetMediaType(RaAudioInfo &decodedFormat) {
    // Only the address is kept: later changes are seen through it, so the object must outlive its
    // use here.
    format_ = &decodedFormat;
    sink_.SetVolume(1);
    return sink_.SetFormat(outputFormat(decodedFormat));
}

void CRaSimpleSinkElement::SetPosition(engine::MediaTime time) {
    Cancel();
    input_.Clear();
    begin_ = time;
    ended_ = false;
    endReason_ = RaKErrNone;
    sink_.SetPosition(time);
}

void CRaSimpleSinkElement::Stop() {
    sink_.Stop();
    rangeEnd_.reset();
    SetPosition(engine::MediaTime::zero());
}

void CRaSimpleSinkElement::Run() {
    RaResult result = RaKErrNone;
    // Beyond the end of the range the buffers stay where they are, so that no more are decoded.
    while (!ended_ && result == RaKErrNone) {
        Ref<CRaMediaBuffer> buffer = input_.TakeBuffer();
        if (!buffer)
            break;
        // Clears the flag as it reads it, so that each change sets the sink's format once, before
        // the first buffer taken after it.
        if (std::exchange(format_->iFormatChanged, false))
            result = sink_.SetFormat(outputFormat(*format_));
        if (result == RaKErrNone)
            result = cutAndDeliver(std::move(buffer));
    }
    if (result == RaKErrNone && input_.IsEndOfStream())
        result = end(input_.EndReason());
    if (result != RaKErrNone)
        observer_.EndOfStream(result); // there is no output on which the end could be heard
}

RaResult CRaSimpleSinkElement::cutAndDeliver(Ref<CRaMediaBuffer> buffer) {
    const auto [sampleRate, channels] = sink_.Format();
    const auto frameSize = static_cast<std::int64_t>(sizeof(std::int16_t)) * channels;
    const std::int64_t frames = std::ssize(buffer->Data()) / frameSize;
    const std::int64_t start = engine::timeToSamples(buffer->StartTime(), sampleRate);
    // In stereo at 44100 Hz, a buffer that starts at 1 s with begin_ at 1.01 s gives 44541 - 44100
    // = 441 frames to pass over, or 1764 bytes.
    const std::int64_t first = std::max<std::int64_t>(engine::timeToSamples(begin_, sampleRate) - start, 0);
    const std::int64_t last =
        rangeEnd_ ? std::min(engine::timeToSamples(*rangeEnd_, sampleRate) - start, frames) : frames;

    RaResult result = RaKErrNone;
    // A buffer wholly outside the range isn't delivered, but one that reaches beyond its end still
    // ends the sound below.
    if (first < last) {
        buffer->Truncate(static_cast<std::size_t>(last * frameSize));
        buffer->SetPosition(static_cast<std::size_t>(first * frameSize));
        result = sink_.Deliver(std::move(buffer));
    }
    return result == RaKErrNone && last < frames ? end(RaKErrNone) : result;
}

RaResult CRaSimpleSinkElement::end(RaResult reason) {
    // After the end of the range the input's own end may follow; it changes neither the reason nor
    // the sink.
    if (std::exchange(ended_, true))
        return RaKErrNone;
    endReason_ = reason;
    return sink_.SetEndOfStream();
}
