#pragma once

#include "engine/parsers/RaMediaInfo.h"
#include "engine/pipeline/CRaAudioSink.h"
#include "engine/pipeline/CRaPorts.h"
#include "engine/pipeline/IRaElementObserver.h"

#include <optional>

// Cuts the decoded sound to what shall be heard, exact to the sample, and hands it to the audio sink.
class CRaSimpleSinkElement final : public CRaActive {
public:
    CRaSimpleSinkElement(IRaElementObserver &elementObserver, std::unique_ptr<AudioOutput> output);

    [[nodiscard]] CRaInputPort &Input() { return input_; }
    [[nodiscard]] CRaAudioSink &Sink() { return sink_; }
    [[nodiscard]] const CRaAudioSink &Sink() const { return sink_; }
    // The record of the decoded sound, which the decoder may correct.
    [[nodiscard]] RaResult SetMediaType(RaAudioInfo &decodedFormat);

    // Forgets the old sound. What comes next is heard from this time on.
    void SetPosition(engine::MediaTime time);
    void SetRangeEnd(std::optional<engine::MediaTime> time) { rangeEnd_ = time; } // none: the end of the file
    void Stop();

private:
    void Run() override;
    [[nodiscard]] RaResult cutAndDeliver(Ref<CRaMediaBuffer> buffer);
    [[nodiscard]] RaResult end(RaResult reason);

    IRaElementObserver &observer_;
    CRaInputPort input_{*this};
    CRaAudioSink sink_;
    RaAudioInfo *format_ = nullptr;
    engine::MediaTime begin_{0};
    std::optional<engine::MediaTime> rangeEnd_;
    bool ended_ = false;
    RaResult endReason_ = RaKErrNone;
};
