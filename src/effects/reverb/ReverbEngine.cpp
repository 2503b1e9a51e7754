/*
 * Makes the wet sound with four delay lines that feed one another. Configure() turns the settings
 * into poles and gains, which ramp to their new values unless the sample rate is new. For each
 * frame, Process() reads the lines at their exits, diffuses and damps them, and writes the mix
 * with the filtered input back. The lines share one ring buffer, in which now_ counts frames and
 * an age tells how far back to look. Until the first Configure() the answer is silence.
 */
#include "effects/reverb/ReverbEngine.h"

#include "effects/reverb/ReverbLoudness.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using effects::Frame;
using effects::withoutDust;

namespace {

constexpr std::array RelativeLengths = {1.0, 0.75983, 0.57736, 0.43869};

// Size 1 gives 11 ms and size 100 gives 120 ms.
int roomMilliseconds(int roomSize) {
    return (roomSize * 11 + 5) / 10 + 10;
}

double pole(double cutOff, int sampleRate) {
    constexpr double Highest = 0.495; // of the sample rate; there the filter is as good as open
    // The tangent would run to infinity at half the sample rate; 23999 Hz at a rate of 44100 is
    // held at 0.495.
    const double corner = std::tan(std::numbers::pi * std::min(cutOff / sampleRate, Highest));
    return (1 - corner) / (1 + corner);
}

double feedbackGain(std::size_t line, const ReverbSettings &settings) {
    // No passes would fit into a decay of 0, and the division below would be by zero.
    if (settings.decay == 0)
        return 0;
    // How often the sound runs through the line while it falls by 60 dB. With 1490 ms in a room of
    // 120 ms, the longest line has 12.4 passes, each to 0.57, which makes a gain of 0.41.
    const double passes = settings.decay / (RelativeLengths[line] * roomMilliseconds(settings.roomSize));
    return std::pow(10, -3 / passes) / std::numbers::sqrt2; // each line is fed by two others
}

double loudness(const ReverbSettings &settings) {
    const double level = settings.level / 100.0;
    return 64 * level / ((1 + level) * (1 + level) * reverbLoudness(settings.roomSize, settings.decay));
}

} // namespace

void ReverbEngine::Configure(int sampleRate, const ReverbSettings &settings) {
    // Also keeps a repeated call from starting the ramps anew.
    if (sampleRate == sampleRate_ && settings == settings_)
        return;
    const bool newRate = sampleRate != sampleRate_;
    const auto move = [&](auto &glide, auto target) {
        if (newRate)
            glide.jumpTo(target);
        else
            glide.moveTo(target, sampleRate / 10);
    };

    Lines feedback{};
    Lines damping{};
    for (std::size_t line = 0; line < RelativeLengths.size(); ++line) {
        // Shorter lines are passed more often, so they damp less at each pass: a damping of 41
        // gives 5100 Hz in the longest line and about 11600 Hz in the shortest.
        const double cutOff = (settings.damping * 100 + 1000) / RelativeLengths[line];
        damping[line] = static_cast<float>(pole(cutOff, sampleRate));
        feedback[line] = static_cast<float>(feedbackGain(line, settings));
    }
    move(dampingPoles_, damping);
    move(feedback_, feedback);
    move(lowPassPole_, pole(settings.lowPass, sampleRate));
    move(diffusion_, 0.008F * static_cast<float>(settings.diffusion));
    move(loudness_, loudness(settings));

    // agesAfter() and wantedExit() read these two, so they must be stored before the ages are
    // worked out.
    sampleRate_ = sampleRate;
    settings_ = settings;
    if (newRate) {
        highPassPole_ = pole(50, sampleRate);
        entrance_ = agesAfter(40);
        exit_ = nextExit_ = wantedExit();
        moved_.jumpTo(0);
        Reset();
    }
}

ReverbEngine::Ages ReverbEngine::agesAfter(double milliseconds) const {
    Ages ages;
    // Ages must stay below Longest: at 48000 Hz the largest room has its exit at 120 ms, or 5760
    // frames.
    for (std::size_t line = 0; line < ages.size(); ++line)
        ages[line] = static_cast<std::size_t>(RelativeLengths[line] * milliseconds * sampleRate_ / 1000);
    return ages;
}

ReverbEngine::Ages ReverbEngine::wantedExit() const {
    return agesAfter(40 + roomMilliseconds(settings_.roomSize) / 1.5);
}

void ReverbEngine::resize() {
    // A move under way isn't redirected; a size set meanwhile is taken up once it has ended.
    if (moved_.moving())
        return;
    exit_ = nextExit_;
    nextExit_ = wantedExit();
    moved_.jumpTo(0);
    if (nextExit_ != exit_)
        moved_.moveTo(1, sampleRate_);
}

ReverbEngine::Lines ReverbEngine::read(const Ages &ages) const {
    // now_ may be smaller than the age. The unsigned difference then wraps, which does no harm
    // because Longest is a power of two.
    const auto at = [&](std::size_t line) { return lines_[(now_ - ages[line]) % Longest][line]; };
    return Lines{at(0), at(1), at(2), at(3)};
}

float ReverbEngine::filtered(Frame frame) {
    const double sound = (frame[0] + frame[1]) / 2;
    const double highPassed =
        withoutDust((1 + highPassPole_) / 2 * (sound - sound_) + highPassPole_ * highPassed_);
    const double lowPassPole = lowPassPole_.next();
    const double lowPassed =
        withoutDust((1 - lowPassPole) / 2 * (highPassed + highPassed_) + lowPassPole * lowPassed_);
    sound_ = sound;
    highPassed_ = highPassed;
    lowPassed_ = lowPassed;
    return static_cast<float>(lowPassed);
}

void ReverbEngine::Process(std::span<const Frame> sound, std::span<Frame> answer) {
    resize();
    for (std::size_t i = 0; i < sound.size(); ++i) {
        Lines exit = read(exit_);
        if (moved_.moving())
            exit += (read(nextExit_) - exit) * moved_.next();

        const float diffusion = diffusion_.next();
        const Lines entering = withoutDust(read(entrance_) - exit * diffusion);
        // The all-pass works inside the line: its result replaces the value at the entrance and is
        // read again when it reaches the age of the exit.
        for (std::size_t line = 0; line < RelativeLengths.size(); ++line)
            lines_[(now_ - entrance_[line]) % Longest][line] = entering[line];
        const Lines undamped = (exit + entering * diffusion) * feedback_.next();

        const Lines pole = dampingPoles_.next();
        const Lines out = withoutDust((1 - pole) * 0.5F * (undamped + undamped_) + pole * damped_);
        undamped_ = undamped;
        damped_ = out;

        const float in = filtered(sound[i]);
        // Each line takes the input and two other lines, in differing signs, which is why
        // feedbackGain() divides by the root of two.
        lines_[now_ % Longest] =
            Lines{in - out[1] + out[2], in - out[0] + out[3], in - out[0] - out[3], in - out[1] - out[2]};
        ++now_;
        // The input was mixed to mono; the channels differ because each hears two lines of its
        // own.
        answer[i] = Frame{out[0] + out[3], out[1] + out[2]} * loudness_.next();
    }
}

void ReverbEngine::Reset() {
    sound_ = highPassed_ = lowPassed_ = 0;
    undamped_ = damped_ = Lines{};
    // now_ can stay where it is, as an empty ring looks the same from every place.
    lines_ = {};
}
