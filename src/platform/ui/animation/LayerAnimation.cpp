/*
 * Works out what an animation shows at a given second from its fields alone, keeping nothing
 * between calls, so moments can be asked for out of order.
 */
#include "platform/ui/animation/LayerAnimation.h"

#include "platform/ui/animation/Animation.h"

#include <algorithm>
#include <cmath>

bool LayerAnimation::endedAt(double seconds) const {
    return repeat > 0 && seconds >= delay + duration * repeat;
}

bool LayerAnimation::valueAt(double seconds, double &value) const {
    if (values.empty() || seconds < delay || (endedAt(seconds) && !holdEnd))
        return false;
    if (endedAt(seconds) || duration <= 0 || values.size() == 1) {
        value = values.back();
        return true;
    }
    // Values 0, 10, 30 over 2 seconds, linear and without key times: second 1.5 gives 0.75, which
    // is past the middle stop at 0.5, so half way from 10 to 30.
    const double time = eased(curve, std::fmod(seconds - delay, duration) / duration);
    const auto stops = values.size() - 1;
    const auto at = [&](std::size_t stop) {
        return keyTimes.size() == values.size() ? keyTimes[stop]
                                                : static_cast<double>(stop) / static_cast<double>(stops);
    };
    std::size_t stop = 0;
    while (stop + 1 < stops && time >= at(stop + 1))
        ++stop;
    const double span = at(stop + 1) - at(stop);
    value = between(values[stop], values[stop + 1],
                    span > 0 ? std::clamp((time - at(stop)) / span, 0.0, 1.0) : 1);
    return true;
}
