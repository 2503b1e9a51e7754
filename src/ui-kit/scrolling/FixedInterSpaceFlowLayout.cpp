/*
 * Works out every frame of section 0 in prepare and keeps them in attributes_ and size_; the query
 * methods just read those. Changed answers from the delegate therefore show after another prepare.
 * The header comes first, the items follow in columns, and the footer starts where the longest
 * column ends.
 */
#include "ui-kit/scrolling/FixedInterSpaceFlowLayout.h"

#include "foundation/device/DeviceDescription.h"
#include "platform/ui/scrolling/UICollectionView.h"

#include <algorithm>
#include <cmath>

int FixedInterSpaceFlowLayout::numberOfColumns() const {
    return DeviceDescription::sharedDeviceDescription().isPad() ? 2 : 1;
}

void FixedInterSpaceFlowLayout::prepare(UICollectionView &view) {
    attributes_.clear();
    size_ = {view.bounds().width(), 0};
    const auto delegate = view.delegate();
    if (!delegate || view.numberOfSections() == 0)
        return;
    const auto header = delegate->sizeForHeader(view, 0);
    const auto footer = delegate->sizeForFooter(view, 0);
    if (!header.isEmpty())
        attributes_.push_back({ElementKind::Header, {}, {{}, header}});
    const double bottom = placeItems(view, header.isEmpty() ? 0 : header.height());
    if (!footer.isEmpty())
        attributes_.push_back({ElementKind::Footer, {}, {{0, bottom}, footer}});
    // An invalid QSizeF has a height of -1, which would shorten the content.
    size_.setHeight(bottom + std::max(0.0, footer.height()));
}

// Answers where the longest column ends.
double FixedInterSpaceFlowLayout::placeItems(UICollectionView &view, double top) {
    const int count = view.numberOfItems(0);
    if (count == 0)
        return top;
    const auto delegate = view.delegate();
    const auto columns = static_cast<std::size_t>(std::max(1, numberOfColumns()));
    const auto gaps = delegate->insetForSection(view, 0);
    // The first item's width stands for all; heights are asked item by item. A single column is
    // centred and ignores the left inset.
    const double width = delegate->sizeForItem(view, {}).width();
    const double left = columns == 1 ? (view.bounds().width() - width) / 2 : gaps.left();

    std::vector<double> bottoms;
    for (int item = 0; item < count; ++item) {
        // The first items open one column each; later ones go under the shortest.
        auto column = bottoms.size();
        if (column < columns) {
            bottoms.push_back(top);
        } else { // of two that are equally short to the point, the later one
            column = 0;
            // Rounding down makes near ties equal: with bottoms at 100 and 100.6 the second column
            // is taken, with 100 and 101 the first.
            for (std::size_t other = 1; other < columns; ++other)
                if (std::floor(bottoms[other]) <= bottoms[column])
                    column = other;
        }
        // With left 10 and width 150.5, the second column starts at 10 + trunc(160.5) = 170.
        const QRectF frame(left + std::trunc(static_cast<double>(column) * (left + width)),
                           bottoms[column] + gaps.top(), width,
                           delegate->sizeForItem(view, {0, item}).height());
        attributes_.push_back({ElementKind::Cell, {0, item}, frame});
        bottoms[column] = frame.bottom();
    }
    return std::ranges::max(bottoms);
}

std::vector<LayoutAttributes> FixedInterSpaceFlowLayout::elementsIn(const QRectF &rect) const {
    std::vector<LayoutAttributes> found;
    std::ranges::copy_if(attributes_, std::back_inserter(found),
                         [&](const LayoutAttributes &one) { return one.frame.intersects(rect); });
    return found;
}

std::optional<LayoutAttributes> FixedInterSpaceFlowLayout::element(ElementKind kind, IndexPath path) const {
    // Header and footer have a default path, so the path alone wouldn't tell them from a cell.
    const auto found = std::ranges::find_if(
        attributes_, [&](const LayoutAttributes &one) { return one.kind == kind && one.path == path; });
    return found == attributes_.end() ? std::nullopt : std::optional(*found);
}
