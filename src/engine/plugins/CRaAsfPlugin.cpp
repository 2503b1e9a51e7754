/*
 * Takes ASF packets apart and gives each decoded frame its time, while a derived class does the
 * decoding. takePacket fills payloads_, and decodeNext returns after each frame, keeping its place
 * in current_. The payloads are views, not copies, so the packet's bytes must stay in place until
 * the input is reported as used.
 */
#include "engine/plugins/CRaAsfPlugin.h"

#include "decoders/wma/AsfPacket.h"
#include "engine/core/EngineSettings.h"
#include "engine/parsers/DecoderConfigs.h"

#include <utility>

using namespace engine;

RaResult CRaAsfPlugin::open(const RaAudioInfo &format) {
    UninitDecoder();
    const auto config = std::dynamic_pointer_cast<const RaAsfConfig>(format.iDecoderConfig);
    if (!config)
        return RaKErrArgument;
    // Anew for each song: the user may have brought the file meanwhile.
    const auto tables = WmaTables::read(WmaTablesPath.get()).tables;
    if (!tables)
        return RaKErrNoCodeTables;
    if (!start(config->stream, tables))
        return RaKErrNotSupported;
    stream_ = config->stream;
    // Set only after a successful start; while it is null, decodeNext fails.
    tables_ = tables;
    return RaKErrNone;
}

void CRaAsfPlugin::UninitDecoder() {
    stop();
    // Before reset, which would otherwise start a new decoder.
    tables_ = nullptr;
    reset();
}

void CRaAsfPlugin::reset() {
    if (tables_)
        (void)start(stream_, tables_);
    payloads_.clear();
    isCounting_ = false;
}

void CRaAsfPlugin::takePacket(CRaMediaBuffer &input) {
    if (!std::exchange(isCounting_, true)) {
        const auto sample = timeToSamples(input.StartTime(), stream_.sampleRate);
        // Rounded to the nearest whole frame: with 2048 samples per frame, 4100 becomes 4096.
        nextSample_ = (sample + frameLength() / 2) / frameLength() * frameLength();
    }
    if (asfParseDataPacket(input.Remaining(), stream_, payloads_) != 0)
        payloads_.emplace_back();
    input.SetPosition(input.Size());
    current_ = 0;
    if (!payloads_.empty())
        beginPayload(payloads_.front());
}

CRaBasePlugin::Step CRaAsfPlugin::decodeNext(CRaMediaBuffer &input) {
    if (!tables_)
        return Step::Failed;
    if (!input.Remaining().empty())
        takePacket(input);
    while (current_ < payloads_.size()) {
        const Outcome outcome = decodeFrame();
        if (outcome == Outcome::Hopeless)
            return Step::Failed;
        if (outcome == Outcome::Frame) {
            put(frame_, stream_.channels, stream_.sampleRate, samplesToTime(nextSample_, stream_.sampleRate));
            nextSample_ += frameLength();
            return Step::Decoded;
        }
        // After a loss the count no longer fits, so the next packet's time begins it anew.
        if (outcome == Outcome::Damaged || payloads_[current_].empty())
            isCounting_ = false;
        if (++current_ < payloads_.size())
            beginPayload(payloads_[current_]);
    }
    return Step::InputUsed;
}
