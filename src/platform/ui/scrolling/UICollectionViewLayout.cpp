/*
 * Works out the frames of a flow layout once and answers questions from that list. prepare() goes
 * through the sections from top to bottom, passing the height reached from header to items to
 * footer, and asks the delegate for the sizes. It needs the view's item counts to be up to date.
 * Beside the frames it keeps the lowest bottom so far, which lets elementsIn() skip what lies
 * above by a binary search.
 */
#include "platform/ui/scrolling/UICollectionViewLayout.h"

#include "platform/ui/scrolling/UICollectionView.h"

#include <algorithm>
#include <cmath>

void UICollectionViewFlowLayout::prepare(UICollectionView &view) {
    elements_.clear();
    const double width = view.bounds().width();
    const auto delegate = view.delegate();
    double y = 0;
    const auto edge = [&](ElementKind kind, int section, QSizeF size) {
        // A size without width or height means no such element, and an unset QSizeF is one of
        // these. The width serves for this test alone, as the element spans the whole view.
        if (size.isEmpty())
            return;
        elements_.push_back({kind, {section, 0}, {0, y, width, size.height()}});
        y += size.height();
    };
    for (int section = 0; delegate && section < view.numberOfSections(); ++section) {
        edge(ElementKind::Header, section, delegate->sizeForHeader(view, section));
        // An empty section takes no room for its insets either.
        if (view.numberOfItems(section) > 0)
            y = placeItems(view, section, y, width);
        edge(ElementKind::Footer, section, delegate->sizeForFooter(view, section));
    }
    size_ = {width, y};

    bottoms_.clear();
    // Items of a line may end at different heights, but a binary search needs rising values:
    // bottoms of 60, 50, 70 become 60, 60, 70.
    double lowest = 0;
    for (const auto &element : elements_)
        bottoms_.push_back(lowest = std::max(lowest, element.frame.bottom()));
}

double UICollectionViewFlowLayout::placeItems(UICollectionView &view, int section, double top, double width) {
    const auto delegate = view.delegate();
    const auto inset = delegate->insetForSection(view, section);
    const double gap = delegate->itemSpacing(view, section);
    const double lineGap = delegate->lineSpacing(view, section);
    const double room = width - inset.left() - inset.right();
    const int count = view.numberOfItems(section);
    double y = top + inset.top();
    double spare = 0; // between the items of the lines so far

    for (int first = 0; first < count;) {
        std::vector<QSizeF> line;
        double used = 0;
        for (int item = first; item < count; ++item) {
            const auto size = delegate->sizeForItem(view, {section, item});
            // The first item is taken even if it is too wide; otherwise the outer loop would never
            // get on. The 0.01 forgives rounding in the sum.
            if (!line.empty() && used + gap + size.width() > room + 0.01)
                break;
            used += (line.empty() ? 0 : gap) + size.width();
            line.push_back(size);
        }
        const auto items = static_cast<double>(line.size());
        // Full means that more items follow. A later line that is the last keeps the spare width
        // of the line above, and so its columns.
        const bool full = first + std::ssize(line) < count;
        if (full || first == 0) {
            // A single line that isn't full stands as if its last item repeated.
            const double columns =
                full ? items : std::max(items, std::floor((room + gap) / (line.back().width() + gap)));
            const double taken = used + (columns - items) * (line.back().width() + gap);
            // In a room of 350 with a gap of 10, three items of 100 take 320, so the spare is 10 +
            // 30 / 2 = 25 and they stand at 0, 125 and 250. Two such items alone count as three
            // columns and get the same 25.
            spare = columns > 1 ? gap + (room - taken) / (columns - 1) : 0;
            // A mark for a single column, whose items are centred below.
            if (columns <= 1)
                spare = -1;
        }
        double x = inset.left() + (spare < 0 ? (room - line.front().width()) / 2 : 0);
        double height = 0;
        for (const auto &size : line)
            height = std::max(height, size.height());
        for (const auto &size : line) {
            // Lower items are centred in the height of their line, so tops needn't rise from one
            // element to the next.
            const QRectF frame(QPointF(std::round(x), y + (height - size.height()) / 2), size);
            elements_.push_back({ElementKind::Cell, {section, first++}, frame});
            x += size.width() + std::max(spare, 0.0);
        }
        y += height + (first < count ? lineGap : 0);
    }
    return y + inset.bottom();
}

std::vector<LayoutAttributes> UICollectionViewFlowLayout::elementsIn(const QRectF &rect) const {
    std::vector<LayoutAttributes> found;
    // All elements before this one end at or above the upper edge of the rectangle.
    const auto first = std::upper_bound(bottoms_.begin(), bottoms_.end(), rect.top()) - bottoms_.begin();
    for (auto element = elements_.begin() + first; element != elements_.end(); ++element) {
        // A lower item can begin below its taller neighbour that comes next in the list, so the
        // search goes on for one more height before it stops: for 0 to 600, until a top reaches
        // 1200.
        if (element->frame.top() >= rect.bottom() + rect.height())
            break;
        if (element->frame.intersects(rect))
            found.push_back(*element);
    }
    return found;
}

std::optional<LayoutAttributes> UICollectionViewFlowLayout::element(ElementKind kind, IndexPath path) const {
    const auto found = std::find_if(elements_.begin(), elements_.end(), [&](const LayoutAttributes &one) {
        return one.kind == kind && one.path == path;
    });
    return found == elements_.end() ? std::nullopt : std::optional(*found);
}
