#include "engine/plugins/CRaWAVPlugin.h"

#include "decoders/Arithmetic.h"
#include "engine/plugins/PcmWidth.h"

#include <cstring>

namespace {

template <class Float>
std::int16_t fromFloat(const std::uint8_t *bytes) {
    Float value;
    std::memcpy(&value, bytes, sizeof value);
    return decoders::saturate<std::int16_t>(value * 32768);
}

} // namespace

RaResult CRaWAVPlugin::open(const RaAudioInfo &format) {
    config_ = std::dynamic_pointer_cast<const RaWavConfig>(format.iDecoderConfig);
    return config_ ? RaKErrNone : RaKErrArgument;
}

CRaBasePlugin::Step CRaWAVPlugin::decodeNext(CRaMediaBuffer &input) {
    const auto width = static_cast<std::size_t>(config_->bytesPerSample);
    const auto frameBytes = width * static_cast<std::size_t>(config_->channels);
    const auto bytes = input.Remaining();
    const auto whole = bytes.first(bytes.size() / frameBytes * frameBytes);
    if (whole.empty())
        return Step::InputUsed;
    if (!config_->isFloat) {
        engine::toSixteenBits(whole, width, samples_);
    } else {
        samples_.resize(whole.size() / width);
        const auto *at = whole.data();
        for (auto &sample : samples_) {
            sample = width == sizeof(float) ? fromFloat<float>(at) : fromFloat<double>(at);
            at += width;
        }
    }
    input.SetPosition(input.Size());
    put(samples_, config_->channels, config_->sampleRate, input.StartTime());
    return Step::Decoded;
}
