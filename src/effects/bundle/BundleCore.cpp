#include "effects/bundle/BundleCore.h"

#include "effects/bundle/ShelfFilters.h"
#include "effects/dsp/Pcm.h"
#include "effects/dsp/SampleRate.h"

using effects::Frame;

namespace {

Frame balanceGains(int balance) {
    constexpr int Silence = 96;
    const double quieter = std::abs(balance) >= Silence ? 0 : effects::amplitude(-std::abs(balance));
    return balance < 0 ? Frame{1, quieter} : Frame{quieter, 1};
}

} // namespace

void BundleCore::configure(const BundleSettings &settings) {
    const int rate = settings.sampleRate;
    const int fade = effects::settlingFrames(rate);
    const int slowFade = rate / 10;

    if (settings.widening)
        virtualizer_.stage.Configure(rate, *settings.widening, settings.limiting);
    virtualizer_.switchTo(settings.widening.has_value(), slowFade);

    if (settings.equalizer)
        equalizer_.stage.Configure(rate, *settings.equalizer, settings.limiting);
    equalizer_.switchTo(settings.equalizer.has_value(), fade);

    if (settings.bass > 0)
        bass_.stage.Configure(rate, settings.bass, settings.limiting);
    bass_.switchTo(settings.bass > 0, fade);

    if (settings.treble > 0)
        treble_.stage.Configure(rate, settings.treble, settings.limiting);
    treble_.switchTo(settings.treble > 0, fade);

    const bool any = settings.widening || settings.equalizer || settings.bass > 0 || settings.treble > 0;
    offset_.switchTo(any, slowFade);
    const Frame balance = balanceGains(any ? settings.balance : 0);
    if (balance[0] != balance_.target()[0] || balance[1] != balance_.target()[1])
        balance_.moveTo(balance, slowFade);
}

void BundleCore::forget() noexcept {
    offset_.stage.Reset();
    virtualizer_.stage.Reset();
    equalizer_.stage.Reset();
    bass_.stage.Reset();
    treble_.stage.Reset();
    start_.begin();
}

bool BundleCore::idle() const {
    return offset_.idle() && virtualizer_.idle() && equalizer_.idle() && bass_.idle() && treble_.idle() &&
           !balance_.moving();
}

void BundleCore::Process(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept {
    if (const auto *settings = mailbox_.take())
        configure(*settings);
    if (idle()) {
        start_ = {};
        effects::copyPcm(input, output, frames);
        return;
    }
    effects::processPcm(input, output, frames, [this](std::span<Frame> block) {
        start_.Process(block);
        offset_.Process(block);
        virtualizer_.Process(block);
        equalizer_.Process(block);
        bass_.Process(block);
        treble_.Process(block);
        for (auto &frame : block)
            frame *= balance_.next();
    });
}
