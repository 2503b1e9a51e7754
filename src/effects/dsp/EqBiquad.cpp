#include "effects/dsp/EqBiquad.h"

using effects::BiquadCoefficients;
using effects::Frame;

void EqBiquad::set(const BiquadCoefficients &left, const BiquadCoefficients &right) {
    m_b0.jumpTo(Frame{left.b0, right.b0});
    m_b1.jumpTo(Frame{left.b1, right.b1});
    m_b2.jumpTo(Frame{left.b2, right.b2});
    m_a1.jumpTo(Frame{left.a1, right.a1});
    m_a2.jumpTo(Frame{left.a2, right.a2});
    m_flat = left.isFlat() && right.isFlat();
    Reset();
}

void EqBiquad::moveTo(const BiquadCoefficients &both, int frames) {
    m_b0.moveTo(Frame{both.b0, both.b0}, frames);
    m_b1.moveTo(Frame{both.b1, both.b1}, frames);
    m_b2.moveTo(Frame{both.b2, both.b2}, frames);
    m_a1.moveTo(Frame{both.a1, both.a1}, frames);
    m_a2.moveTo(Frame{both.a2, both.a2}, frames);
    m_flat = both.isFlat();
    m_idle = false;
}

void EqBiquad::Reset() {
    m_x1 = m_x2 = m_y1 = m_y2 = Frame{};
    m_idle = m_flat && !m_b0.moving();
}

template <bool moving>
void EqBiquad::filter(std::span<Frame> frames) {
    Frame b0 = m_b0.value();
    Frame b1 = m_b1.value();
    Frame b2 = m_b2.value();
    Frame a1 = m_a1.value();
    Frame a2 = m_a2.value();
    Frame x1 = m_x1;
    Frame x2 = m_x2;
    Frame y1 = m_y1;
    Frame y2 = m_y2;
    for (auto &frame : frames) {
        if constexpr (moving) {
            b0 = m_b0.next();
            b1 = m_b1.next();
            b2 = m_b2.next();
            a1 = m_a1.next();
            a2 = m_a2.next();
        }
        const Frame x = frame;
        const Frame y = (b0 * x + b1 * x1 + b2 * x2 - a2 * y2) - a1 * y1;
        x2 = x1;
        x1 = x;
        y2 = y1;
        y1 = y;
        frame = y;
    }
    m_x1 = x1;
    m_x2 = x2;
    m_y1 = effects::withoutDust(y1);
    m_y2 = effects::withoutDust(y2);
}

void EqBiquad::Process(std::span<Frame> frames) {
    if (frames.empty())
        return;
    if (m_idle) {
        m_x2 = m_y2 = frames.size() > 1 ? frames[frames.size() - 2] : m_x1;
        m_x1 = m_y1 = frames.back();
        return;
    }
    if (m_b0.moving()) {
        filter<true>(frames);
        return;
    }
    filter<false>(frames);

    // What a flat filter still rings is soon too small to be missed.
    constexpr double inaudible = 1e-3;
    const Frame ringing = effects::larger(effects::magnitude(m_y1 - m_x1), effects::magnitude(m_y2 - m_x2));
    m_idle = m_flat && ringing[0] < inaudible && ringing[1] < inaudible;
}
