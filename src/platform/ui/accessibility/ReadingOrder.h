#pragma once

#include <QRectF>
#include <algorithm>
#include <vector>

// In which order one reads what is seen.
namespace ReadingOrder {

constexpr double Overlap = 2; // views that touch each other may do so by a little more

inline bool isAbove(const QRectF &one, const QRectF &other) {
    return one.bottom() <= other.top() + Overlap;
}

inline bool isLeftOf(const QRectF &one, const QRectF &other) {
    return one.right() <= other.left() + Overlap;
}

inline bool comesBefore(const QRectF &one, const QRectF &other) {
    if (isAbove(one, other) || isAbove(other, one))
        return isAbove(one, other);
    if (isLeftOf(one, other) || isLeftOf(other, one))
        return isLeftOf(one, other);
    return one.center().y() < other.center().y(); // such as a bar over the first rows of a list
}

// Line by line, of things with a frame.
template <class Thing>
std::vector<Thing> sorted(std::vector<Thing> things) {
    std::vector<Thing> ordered;
    while (!things.empty()) {
        const auto isNext = [&](const Thing &thing) {
            return std::ranges::none_of(things, [&](const Thing &other) {
                return &other != &thing && comesBefore(other.frame, thing.frame);
            });
        };
        auto next = std::ranges::find_if(things, isNext);
        if (next == things.end())
            next = things.begin();
        ordered.push_back(std::move(*next));
        things.erase(next);
    }
    return ordered;
}

} // namespace ReadingOrder
