#include "platform/ui/scrolling/Glide.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double Friction = 2;   // a second
constexpr double Stiffness = 14; // a second
constexpr double RestSpeed = 12; // points a second
constexpr double RestDistance = 0.3;

} // namespace

Glide::Spring::Spring(double end, double position, double velocity)
    : target(end), offset(position - end), push(velocity + Stiffness * (position - end)) {
    const auto reach = [&](double time) {
        return (std::abs(offset) + std::abs(push) * time) * std::exp(-Stiffness * time);
    };
    while (reach(length) > RestDistance)
        length += 0.01;
}

double Glide::Spring::at(double seconds) const {
    return target + (offset + push * seconds) * std::exp(-Stiffness * seconds);
}

Glide Glide::springTo(double target, double position, double velocity) {
    Glide glide;
    glide.spring_ = Spring(target, position, velocity);
    return glide;
}

Glide Glide::freely(double position, double velocity, double low, double high) {
    const double nearest = std::clamp(position, low, high);
    if (nearest != position)
        return springTo(nearest, position, velocity);

    Glide glide;
    glide.position_ = position;
    glide.velocity_ = velocity;
    const double speed = std::abs(velocity);
    if (speed <= RestSpeed) {
        glide.spring_ = Spring(position, position, 0);
        return glide;
    }
    glide.turn_ = std::log(speed / RestSpeed) / Friction;
    double end = glide.runningOut(glide.turn_);
    double rest = 0;
    if (const double limit = std::clamp(end, low, high); limit != end) {
        glide.turn_ = -std::log(1 - (limit - position) * Friction / velocity) / Friction;
        rest = velocity * std::exp(-Friction * glide.turn_);
        end = limit;
    }
    glide.spring_ = Spring(end, end, rest);
    return glide;
}

double Glide::runningOut(double seconds) const {
    return position_ + velocity_ / Friction * (1 - std::exp(-Friction * seconds));
}

double Glide::at(double seconds) const {
    if (seconds >= duration())
        return spring_.target;
    if (seconds < turn_)
        return runningOut(seconds);
    return spring_.at(seconds - turn_);
}

double Glide::velocityAt(double seconds) const {
    constexpr double Step = 0.001;
    return (at(seconds + Step) - at(seconds)) / Step;
}

double pulled(double distance, double length) {
    return length > 0 ? distance / (2 + 2 * distance / length) : 0;
}

double unpulled(double distance, double length) {
    const double most = 0.49 * length;
    return length > 0 ? 2 * std::min(distance, most) / (1 - 2 * std::min(distance, most) / length) : 0;
}
