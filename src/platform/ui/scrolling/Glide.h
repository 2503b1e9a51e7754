#pragma once

// Momentum scrolling along one axis: the content decelerates, bounces at an end of its range, or springs to
// an offset. A plain function of time.
class Glide {
public:
    // Runs out by itself and springs back to the range where it is or gets outside.
    static Glide freely(double position, double velocity, double low, double high);
    static Glide springTo(double target, double position, double velocity);

    [[nodiscard]] double at(double seconds) const;
    [[nodiscard]] double velocityAt(double seconds) const;
    [[nodiscard]] double duration() const { return turn_ + spring_.length; }

private:
    struct Spring {
        double target = 0, offset = 0, push = 0, length = 0;
        Spring() = default;
        Spring(double end, double position, double velocity);
        [[nodiscard]] double at(double seconds) const;
    };

    [[nodiscard]] double runningOut(double seconds) const;

    double position_ = 0;
    double velocity_ = 0;
    double turn_ = 0; // until then friction rules, from then on the spring
    Spring spring_;
};

// Rubber-banding: how far content follows a finger that pulls it past its end, and the inverse.
double pulled(double distance, double length);
double unpulled(double distance, double length);
