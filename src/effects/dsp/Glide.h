#pragma once

namespace effects {

// A gain that moves to its target in a straight line, so that a change makes no click.
template <typename Value>
class Glide {
public:
    explicit Glide(Value value = Value{}) : m_value(value), m_target(value) {}

    void jumpTo(Value target) {
        m_value = m_target = target;
        m_stepsLeft = 0;
    }
    void moveTo(Value target, int steps) {
        m_target = target;
        m_stepsLeft = steps;
        m_step = (target - m_value) * (1 / static_cast<float>(steps));
    }

    Value next() {
        if (m_stepsLeft > 0)
            m_value = --m_stepsLeft == 0 ? m_target : m_value + m_step;
        return m_value;
    }

    Value value() const { return m_value; }
    Value target() const { return m_target; }
    bool moving() const { return m_stepsLeft > 0; }

private:
    Value m_value;
    Value m_target;
    Value m_step{};
    int m_stepsLeft = 0;
};

} // namespace effects
