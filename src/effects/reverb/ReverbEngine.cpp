#include "effects/reverb/ReverbEngine.h"

#include "effects/reverb/ReverbLoudness.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using effects::Frame;
using effects::withoutDust;

namespace {

constexpr std::array relativeLengths = {1.0, 0.75983, 0.57736, 0.43869};

int roomMilliseconds(int roomSize) {
    return (roomSize * 11 + 5) / 10 + 10;
}

double pole(double cutOff, int sampleRate) {
    constexpr double highest = 0.495; // of the sample rate; there the filter is as good as open
    const double corner = std::tan(std::numbers::pi * std::min(cutOff / sampleRate, highest));
    return (1 - corner) / (1 + corner);
}

double feedbackGain(std::size_t line, const ReverbSettings &settings) {
    if (settings.decay == 0)
        return 0;
    const double passes = settings.decay / (relativeLengths[line] * roomMilliseconds(settings.roomSize));
    return std::pow(10, -3 / passes) / std::numbers::sqrt2; // each line hears two others
}

double loudness(const ReverbSettings &settings) {
    const double level = settings.level / 100.0;
    return 64 * level / ((1 + level) * (1 + level) * reverbLoudness(settings.roomSize, settings.decay));
}

} // namespace

void ReverbEngine::Configure(int sampleRate, const ReverbSettings &settings) {
    if (sampleRate == m_sampleRate && settings == m_settings)
        return;
    const bool newRate = sampleRate != m_sampleRate;
    const auto move = [&](auto &glide, auto target) {
        if (newRate)
            glide.jumpTo(target);
        else
            glide.moveTo(target, sampleRate / 10);
    };

    Lines feedback{};
    Lines damping{};
    for (std::size_t line = 0; line < relativeLengths.size(); ++line) {
        const double cutOff = (settings.damping * 100 + 1000) / relativeLengths[line];
        damping[line] = static_cast<float>(pole(cutOff, sampleRate));
        feedback[line] = static_cast<float>(feedbackGain(line, settings));
    }
    move(m_dampingPoles, damping);
    move(m_feedback, feedback);
    move(m_lowPassPole, pole(settings.lowPass, sampleRate));
    move(m_diffusion, 0.008F * static_cast<float>(settings.diffusion));
    move(m_loudness, loudness(settings));

    m_sampleRate = sampleRate;
    m_settings = settings;
    if (newRate) {
        m_highPassPole = pole(50, sampleRate);
        m_entrance = agesAfter(40);
        m_exit = m_nextExit = wantedExit();
        m_moved.jumpTo(0);
        Reset();
    }
}

ReverbEngine::Ages ReverbEngine::agesAfter(double milliseconds) const {
    Ages ages;
    for (std::size_t line = 0; line < ages.size(); ++line)
        ages[line] = static_cast<std::size_t>(relativeLengths[line] * milliseconds * m_sampleRate / 1000);
    return ages;
}

ReverbEngine::Ages ReverbEngine::wantedExit() const {
    return agesAfter(40 + roomMilliseconds(m_settings.roomSize) / 1.5);
}

void ReverbEngine::resize() {
    if (m_moved.moving())
        return;
    m_exit = m_nextExit;
    m_nextExit = wantedExit();
    m_moved.jumpTo(0);
    if (m_nextExit != m_exit)
        m_moved.moveTo(1, m_sampleRate);
}

ReverbEngine::Lines ReverbEngine::read(const Ages &ages) const {
    const auto at = [&](std::size_t line) { return m_lines[(m_now - ages[line]) % longest][line]; };
    return Lines{at(0), at(1), at(2), at(3)};
}

float ReverbEngine::filtered(Frame frame) {
    const double sound = (frame[0] + frame[1]) / 2;
    const double highPassed =
        withoutDust((1 + m_highPassPole) / 2 * (sound - m_sound) + m_highPassPole * m_highPassed);
    const double lowPassPole = m_lowPassPole.next();
    const double lowPassed =
        withoutDust((1 - lowPassPole) / 2 * (highPassed + m_highPassed) + lowPassPole * m_lowPassed);
    m_sound = sound;
    m_highPassed = highPassed;
    m_lowPassed = lowPassed;
    return static_cast<float>(lowPassed);
}

void ReverbEngine::Process(std::span<const Frame> sound, std::span<Frame> answer) {
    resize();
    for (std::size_t i = 0; i < sound.size(); ++i) {
        Lines exit = read(m_exit);
        if (m_moved.moving())
            exit += (read(m_nextExit) - exit) * m_moved.next();

        const float diffusion = m_diffusion.next();
        const Lines entering = withoutDust(read(m_entrance) - exit * diffusion);
        for (std::size_t line = 0; line < relativeLengths.size(); ++line)
            m_lines[(m_now - m_entrance[line]) % longest][line] = entering[line];
        const Lines undamped = (exit + entering * diffusion) * m_feedback.next();

        const Lines pole = m_dampingPoles.next();
        const Lines out = withoutDust((1 - pole) * 0.5F * (undamped + m_undamped) + pole * m_damped);
        m_undamped = undamped;
        m_damped = out;

        const float in = filtered(sound[i]);
        m_lines[m_now % longest] =
            Lines{in - out[1] + out[2], in - out[0] + out[3], in - out[0] - out[3], in - out[1] - out[2]};
        ++m_now;
        answer[i] = Frame{out[0] + out[3], out[1] + out[2]} * m_loudness.next();
    }
}

void ReverbEngine::Reset() {
    m_sound = m_highPassed = m_lowPassed = 0;
    m_undamped = m_damped = Lines{};
    m_lines = {};
}
