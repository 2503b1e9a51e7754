#include "ui-kit/helpers/DynamicBehaviors.h"

#include <cmath>

namespace {

constexpr int Samples = 120;
constexpr int Bounces = 4;
constexpr double SnapSeconds = 1;
constexpr double SnapFrequency = 20; // radians a second, undamped

void follow(UIView &view, LayerAnimation::Kind kind, double seconds,
            const std::function<double(double)> &offsetAt) {
    LayerAnimation path{.kind = kind, .values = {}, .duration = seconds};
    for (int sample = 0; sample <= Samples; ++sample)
        path.values.push_back(offsetAt(seconds * sample / Samples));
    view.addAnimation(QStringLiteral("dynamics%1").arg(kind), std::move(path));
}

} // namespace

void TVPushHintBehavior::push(UIView &item) const {
    const double firstFlight = 2 * speed / gravity;
    const double seconds = firstFlight * (1 - std::pow(elasticity, Bounces)) / (1 - elasticity);
    follow(item, LayerAnimation::MoveY, seconds, [&](double time) {
        double flight = firstFlight;
        for (int bounce = 1; bounce < Bounces && time > flight; ++bounce)
            time -= std::exchange(flight, flight * elasticity);
        return -gravity / 2 * time * (flight - time);
    });
}

void TVSnapBehavior::snap(UIView &item, QPointF point) const {
    const auto way = item.center() - point;
    item.setCenter(point);
    const auto left = [this](double time) {
        const double phase = SnapFrequency * time;
        return std::exp(-damping * phase) * std::cos(std::sqrt(1 - damping * damping) * phase);
    };
    follow(
        item, LayerAnimation::MoveX, SnapSeconds, [&](double time) { return way.x() * left(time); });
    follow(item, LayerAnimation::MoveY, SnapSeconds, [&](double time) { return way.y() * left(time); });
}
