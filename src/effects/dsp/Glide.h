#pragma once

namespace effects {

// A gain that ramps linearly to its target, so that a change makes no click.
template <typename Value>
class Glide {
public:
    explicit Glide(Value value = Value{}) : value_(value), target_(value) {}

    void jumpTo(Value target) {
        value_ = target_ = target;
        stepsLeft_ = 0;
    }
    void moveTo(Value target, int steps) {
        target_ = target;
        stepsLeft_ = steps;
        step_ = (target - value_) * (1 / static_cast<float>(steps));
    }

    Value next() {
        if (stepsLeft_ > 0)
            value_ = --stepsLeft_ == 0 ? target_ : value_ + step_;
        return value_;
    }

    Value value() const { return value_; }
    Value target() const { return target_; }
    bool moving() const { return stepsLeft_ > 0; }

private:
    Value value_;
    Value target_;
    Value step_{};
    int stepsLeft_ = 0;
};

} // namespace effects
