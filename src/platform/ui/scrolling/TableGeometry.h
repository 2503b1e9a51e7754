/*
 * Plain measurements of a table from top to bottom: a section stores its top and its heights, the
 * edges in between are summed from these when asked, and the whole ends where its last section
 * does.
 */
#pragma once

#include "platform/ui/Types.h"

#include <QRectF>
#include <vector>

// Where the sections and rows of a table lie, from top to bottom.
class TableGeometry {
public:
    struct Section {
        double top = 0;
        double headerHeight = 0;
        double footerHeight = 0;
        // Running sums, not heights: rows of 44, 44 and 60 are kept as 44, 88, 148. With top 100
        // and a header of 20, rowsBottom() is then 100 + 20 + 148 = 268.
        std::vector<double> rowEnds; // measured from the end of the section's header

        [[nodiscard]] double rowsTop() const { return top + headerHeight; }
        [[nodiscard]] double rowsBottom() const { return rowsTop() + (rowEnds.empty() ? 0 : rowEnds.back()); }
        [[nodiscard]] double bottom() const { return rowsBottom() + footerHeight; }
    };
    struct Span {
        double top = 0;
        double height = 0;
    };

    void clear() { sections_.clear(); }
    void add(double headerHeight, std::vector<double> rowEnds, double footerHeight);

    [[nodiscard]] const std::vector<Section> &sections() const { return sections_; }
    [[nodiscard]] double bottom() const { return sections_.empty() ? 0 : sections_.back().bottom(); }
    [[nodiscard]] bool contains(IndexPath path) const;
    [[nodiscard]] Span row(IndexPath path) const;
    [[nodiscard]] std::vector<IndexPath> rowsBetween(double top, double bottom) const;

private:
    std::vector<Section> sections_;
};
