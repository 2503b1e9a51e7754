#include "effects/bundle/BundleCore.h"

#include "effects/bundle/ShelfFilters.h"
#include "effects/dsp/Pcm.h"
#include "effects/dsp/SampleRate.h"

using effects::Frame;

namespace {

Frame balanceGains(int balance) {
    constexpr int silence = 96;
    const double quieter = std::abs(balance) >= silence ? 0 : effects::amplitude(-std::abs(balance));
    return balance < 0 ? Frame{1, quieter} : Frame{quieter, 1};
}

} // namespace

void BundleCore::configure(const BundleSettings &settings) {
    const int rate = settings.sampleRate;
    const int fade = effects::settlingFrames(rate);
    const int slowFade = rate / 10;

    if (settings.widening)
        m_virtualizer.stage.Configure(rate, *settings.widening, settings.limiting);
    m_virtualizer.switchTo(settings.widening.has_value(), slowFade);

    if (settings.equalizer)
        m_equalizer.stage.Configure(rate, *settings.equalizer, settings.limiting);
    m_equalizer.switchTo(settings.equalizer.has_value(), fade);

    if (settings.bass > 0)
        m_bass.stage.Configure(rate, settings.bass, settings.limiting);
    m_bass.switchTo(settings.bass > 0, fade);

    if (settings.treble > 0)
        m_treble.stage.Configure(rate, settings.treble, settings.limiting);
    m_treble.switchTo(settings.treble > 0, fade);

    const bool any = settings.widening || settings.equalizer || settings.bass > 0 || settings.treble > 0;
    m_offset.switchTo(any, slowFade);
    const Frame balance = balanceGains(any ? settings.balance : 0);
    if (balance[0] != m_balance.target()[0] || balance[1] != m_balance.target()[1])
        m_balance.moveTo(balance, slowFade);

    if (settings.resets != m_resets)
        reset();
    m_resets = settings.resets;
}

void BundleCore::reset() {
    m_virtualizer.stage.Reset();
    m_equalizer.stage.Reset();
    m_bass.stage.Reset();
    m_treble.stage.Reset();
}

bool BundleCore::idle() const {
    return m_offset.idle() && m_virtualizer.idle() && m_equalizer.idle() && m_bass.idle() &&
           m_treble.idle() && !m_balance.moving();
}

void BundleCore::Process(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept {
    if (const auto *settings = m_mailbox.take())
        configure(*settings);
    if (idle()) {
        effects::copyPcm(input, output, frames);
        return;
    }
    effects::processPcm(input, output, frames, [this](std::span<Frame> block) {
        m_offset.Process(block);
        m_virtualizer.Process(block);
        m_equalizer.Process(block);
        m_bass.Process(block);
        m_treble.Process(block);
        for (auto &frame : block)
            frame *= m_balance.next();
    });
}
