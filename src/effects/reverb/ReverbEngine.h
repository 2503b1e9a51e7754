#pragma once

#include "effects/dsp/Frame.h"
#include "effects/dsp/Glide.h"

struct ReverbSettings {
    int level = 0;       // 0 to 100
    int lowPass = 23999; // Hz
    int decay = 1490;    // the time in which the sound falls by 60 dB, in ms
    int diffusion = 100; // 0 to 100
    int damping = 21;    // 0, where high tones die first, to 100
    int roomSize = 100;  // 0 to 100

    bool operator==(const ReverbSettings &) const = default;
};

// A feedback delay network of four lines of unequal length. In each, an all-pass diffuses the echoes and a
// low-pass damps the treble, as walls do.
class ReverbEngine {
public:
    void Configure(int sampleRate, const ReverbSettings &settings);

    // The wet signal alone.
    void Process(std::span<const effects::Frame> sound, std::span<effects::Frame> answer);
    void Reset();

private:
    using Lines = float __attribute__((vector_size(4 * sizeof(float)))); // a value of each delay line
    using Ages = std::array<std::size_t, 4>;

    Ages agesAfter(double milliseconds) const;
    Ages wantedExit() const;
    void resize();
    float filtered(effects::Frame frame);
    Lines read(const Ages &ages) const;

    int sampleRate_ = 0;
    ReverbSettings settings_;

    // One-pole filters.
    effects::Glide<double> lowPassPole_;
    double highPassPole_ = 0;
    double sound_ = 0;
    double highPassed_ = 0;
    double lowPassed_ = 0;
    effects::Glide<Lines> dampingPoles_;
    Lines undamped_{};
    Lines damped_{};

    effects::Glide<float> diffusion_;
    effects::Glide<Lines> feedback_;
    effects::Glide<double> loudness_;

    // What went into the lines, by its age in frames. The sound enters the all-pass at one age and leaves the
    // line at another; while the room changes its size, it moves from one exit to the other.
    static constexpr std::size_t Longest = 8192;
    std::array<Lines, Longest> lines_{};
    std::size_t now_ = 0;
    Ages entrance_{};
    Ages exit_{};
    Ages nextExit_{};
    effects::Glide<float> moved_;
};
