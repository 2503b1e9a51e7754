#include "platform/ui/scrolling/TableGeometry.h"

#include <algorithm>

void TableGeometry::add(double headerHeight, std::vector<double> rowEnds, double footerHeight) {
    sections_.push_back({bottom(), headerHeight, footerHeight, std::move(rowEnds)});
}

bool TableGeometry::contains(IndexPath path) const {
    return path.section >= 0 && path.section < std::ssize(sections_) && path.row >= 0 &&
           path.row < std::ssize(sections_[static_cast<std::size_t>(path.section)].rowEnds);
}

TableGeometry::Span TableGeometry::row(IndexPath path) const {
    if (!contains(path))
        return {};
    const auto &section = sections_[static_cast<std::size_t>(path.section)];
    const auto row = static_cast<std::size_t>(path.row);
    const double start = row == 0 ? 0 : section.rowEnds[row - 1];
    return {section.rowsTop() + start, section.rowEnds[row] - start};
}

std::vector<IndexPath> TableGeometry::rowsBetween(double top, double bottom) const {
    std::vector<IndexPath> result;
    auto section = std::partition_point(sections_.begin(), sections_.end(),
                                        [&](const Section &one) { return one.rowsBottom() <= top; });
    for (; section != sections_.end() && section->rowsTop() < bottom; ++section) {
        const auto &ends = section->rowEnds;
        const double start = section->rowsTop();
        auto end = std::upper_bound(ends.begin(), ends.end(), top - start);
        for (; end != ends.end() && start + (end == ends.begin() ? 0 : *(end - 1)) < bottom; ++end)
            result.push_back(
                {static_cast<int>(section - sections_.begin()), static_cast<int>(end - ends.begin())});
    }
    return result;
}
