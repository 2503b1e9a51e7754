#pragma once

#include "effects/dsp/Frame.h"
#include "effects/dsp/Glide.h"

namespace effects {

// y = b0·x + b1·x' + b2·x'' - a1·y' - a2·y''
struct BiquadCoefficients {
    double b0 = 1;
    double b1 = 0;
    double b2 = 0;
    double a1 = 0;
    double a2 = 0;

    bool isFlat() const { return b0 == 1 && b1 == a1 && b2 == a2; }

    // The filter that undoes this one.
    BiquadCoefficients inverse() const { return {1 / b0, a1 / b0, a2 / b0, b1 / b0, b2 / b0}; }
};

} // namespace effects

// One biquad (second-order IIR) filter for both channels.
class EqBiquad {
public:
    // At once, with the filter's state cleared. The channels may differ.
    void set(const effects::BiquadCoefficients &left, const effects::BiquadCoefficients &right);
    void set(const effects::BiquadCoefficients &both) { set(both, both); }

    // Without a click, while the sound plays on.
    void moveTo(const effects::BiquadCoefficients &both, int frames);

    void Reset();
    void Process(std::span<effects::Frame> frames);

private:
    template <bool moving>
    void filter(std::span<effects::Frame> frames);

    using Glide = effects::Glide<effects::Frame>;
    Glide b0_{effects::Unity};
    Glide b1_;
    Glide b2_;
    Glide a1_;
    Glide a2_;

    // The last two frames that came in and went out.
    effects::Frame x1_{};
    effects::Frame x2_{};
    effects::Frame y1_{};
    effects::Frame y2_{};

    bool flat_ = true; // the filter changes nothing, or won't once it has settled
    bool idle_ = true; // it has settled, and the work can be left out
};
