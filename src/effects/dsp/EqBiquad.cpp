/*
 * Filters stereo frames with one biquad whose coefficients either jump or glide. set() and
 * moveTo() load them and note whether they leave the sound as it is. Process() filters until such
 * a flat filter has rung out, and from then on only keeps the last frames in memory.
 */
#include "effects/dsp/EqBiquad.h"

using effects::BiquadCoefficients;
using effects::Frame;

void EqBiquad::set(const BiquadCoefficients &left, const BiquadCoefficients &right) {
    b0_.jumpTo(Frame{left.b0, right.b0});
    b1_.jumpTo(Frame{left.b1, right.b1});
    b2_.jumpTo(Frame{left.b2, right.b2});
    a1_.jumpTo(Frame{left.a1, right.a1});
    a2_.jumpTo(Frame{left.a2, right.a2});
    flat_ = left.isFlat() && right.isFlat();
    Reset();
}

void EqBiquad::moveTo(const BiquadCoefficients &both, int frames) {
    b0_.moveTo(Frame{both.b0, both.b0}, frames);
    b1_.moveTo(Frame{both.b1, both.b1}, frames);
    b2_.moveTo(Frame{both.b2, both.b2}, frames);
    a1_.moveTo(Frame{both.a1, both.a1}, frames);
    a2_.moveTo(Frame{both.a2, both.a2}, frames);
    flat_ = both.isFlat();
    // Even a flat target has to be filtered for as long as the coefficients are on their way;
    // Process() finds out later when it may rest.
    idle_ = false;
}

void EqBiquad::Reset() {
    x1_ = x2_ = y1_ = y2_ = Frame{};
    // b0_ answers for all five glides, as they are started and stepped together.
    idle_ = flat_ && !b0_.moving();
}

template <bool moving>
void EqBiquad::filter(std::span<Frame> frames) {
    Frame b0 = b0_.value();
    Frame b1 = b1_.value();
    Frame b2 = b2_.value();
    Frame a1 = a1_.value();
    Frame a2 = a2_.value();
    Frame x1 = x1_;
    Frame x2 = x2_;
    Frame y1 = y1_;
    Frame y2 = y2_;
    for (auto &frame : frames) {
        if constexpr (moving) {
            b0 = b0_.next();
            b1 = b1_.next();
            b2 = b2_.next();
            a1 = a1_.next();
            a2 = a2_.next();
        }
        const Frame x = frame;
        const Frame y = (b0 * x + b1 * x1 + b2 * x2 - a2 * y2) - a1 * y1;
        x2 = x1;
        x1 = x;
        y2 = y1;
        y1 = y;
        frame = y;
    }
    x1_ = x1;
    x2_ = x2;
    y1_ = effects::withoutDust(y1);
    y2_ = effects::withoutDust(y2);
}

void EqBiquad::Process(std::span<Frame> frames) {
    if (frames.empty())
        return;
    if (idle_) {
        // A settled flat filter gives out what it gets, so both histories are the same frames, and
        // a later moveTo() carries on without a jump. After a single frame, the former x1_ is the
        // one before it, so it must be read before it is replaced.
        x2_ = y2_ = frames.size() > 1 ? frames[frames.size() - 2] : x1_;
        x1_ = y1_ = frames.back();
        return;
    }
    if (b0_.moving()) {
        filter<true>(frames);
        return;
    }
    filter<false>(frames);

    // The tail of a filter that has become flat soon decays below hearing.
    constexpr double Inaudible = 1e-3;
    // In a flat filter b1 equals a1 and b2 equals a2, so output less input is just what still
    // rings.
    const Frame ringing = effects::larger(effects::magnitude(y1_ - x1_), effects::magnitude(y2_ - x2_));
    idle_ = flat_ && ringing[0] < Inaudible && ringing[1] < Inaudible;
}
