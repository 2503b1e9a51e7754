/*
 * Keeps views for the elements near the visible part and asks the delegate for new ones as others
 * leave. Everything meets in layoutSubviews: it counts the items, prepares the layout, gives
 * leaving views to pool_ and puts the arriving ones into shown_. Scrolling and reloading merely
 * ask for another such pass. The delegate may reload from inside its answers, which sets counted_
 * to false; the code after such calls therefore looks at counted_ again. Top item and selection
 * are kept as paths, because views change their places.
 */
#include "platform/ui/scrolling/UICollectionView.h"

#include "platform/ui/accessibility/AccessibleElement.h"

#include <algorithm>
#include <set>

namespace {

constexpr double FadeSeconds = 0.3;

// The flow layout's own figures, where the screen has none.
template <class T>
T ofFlow(UICollectionView &view, T (UICollectionViewFlowLayout::*value)() const) {
    const auto *flow = dynamic_cast<const UICollectionViewFlowLayout *>(&view.layout());
    return flow ? (flow->*value)() : T();
}

// The kind goes in front, so that a cell and a header with the same id don't get each other's
// views: "photo" becomes "0photo" for a cell and "1photo" for a header.
QString poolKey(ElementKind kind, const QString &id) {
    return QString::number(static_cast<int>(kind)) + id;
}

} // namespace

QSizeF UICollectionViewDelegate::sizeForItem(UICollectionView &view, IndexPath) {
    return ofFlow(view, &UICollectionViewFlowLayout::itemSize);
}

QSizeF UICollectionViewDelegate::sizeForHeader(UICollectionView &view, int) {
    return ofFlow(view, &UICollectionViewFlowLayout::headerSize);
}

QSizeF UICollectionViewDelegate::sizeForFooter(UICollectionView &view, int) {
    return ofFlow(view, &UICollectionViewFlowLayout::footerSize);
}

QMarginsF UICollectionViewDelegate::insetForSection(UICollectionView &view, int) {
    return ofFlow(view, &UICollectionViewFlowLayout::sectionInset);
}

double UICollectionViewDelegate::itemSpacing(UICollectionView &view, int) {
    return ofFlow(view, &UICollectionViewFlowLayout::itemSpacing);
}

double UICollectionViewDelegate::lineSpacing(UICollectionView &view, int) {
    return ofFlow(view, &UICollectionViewFlowLayout::lineSpacing);
}

void UICollectionView::setDelegate(std::weak_ptr<UICollectionViewDelegate> delegate) {
    UIScrollView::setDelegate(delegate);
    delegate_ = std::move(delegate);
    reloadData();
}

void UICollectionView::registerView(ElementKind kind, const QString &id, std::function<ItemPtr()> maker) {
    makers_[poolKey(kind, id)] = std::move(maker);
}

// The path plays no part in the choice. An id that nobody registered gives a plain
// UICollectionReusableView.
ItemPtr UICollectionView::dequeue(ElementKind kind, const QString &id, IndexPath) {
    const auto key = poolKey(kind, id);
    const auto maker = makers_.find(key);
    return reuse(
        key, [&] { return maker == makers_.end() ? make<UICollectionReusableView>({}) : maker->second(); });
}

ItemPtr UICollectionView::reuse(const QString &key, const std::function<ItemPtr()> &maker) {
    auto item = pool_.take(key);
    if (!item) {
        item = maker();
        item->id_ = key;
    }
    // An earlier use may have left the view faded or transformed. What it shows is not reset here,
    // so whoever takes it has to fill it.
    item->setAlpha(1);
    item->setTransform({});
    return item;
}

void UICollectionView::reloadData() {
    selected_.reset();
    refresh();
}

void UICollectionView::refresh() {
    counted_ = false;
    // shown_ is empty before the first view goes to the pool, so from here on pathFor() knows none
    // of the old items. The old counts stay until count() runs.
    const auto items = std::exchange(shown_, {});
    for (auto item = items.rbegin(); item != items.rend(); ++item) // each place gets its own again
        pool_.put(item->second->id_, item->second);
    setNeedsLayout();
}

void UICollectionView::count() {
    // Set before the delegate is asked: a reload from within its answers makes it false again and
    // isn't lost.
    counted_ = true;
    itemCounts_.clear();
    if (const auto delegate = delegate_.lock())
        for (int section = 0, sections = delegate->numberOfSections(*this); section < sections; ++section)
            itemCounts_.push_back(std::max(0, delegate->numberOfItems(*this, section)));
}

void UICollectionView::layoutSubviews() {
    UIScrollView::layoutSubviews();
    // preparedWidth_ begins at -1, so the first pass prepares in any case. A new height alone
    // needs no new preparation.
    const bool isOfNewWidth = preparedWidth_ != bounds().width();
    if (!counted_ || isOfNewWidth) {
        if (!counted_)
            count();
        preparedWidth_ = bounds().width();
        layout_->prepare(*this);
    }
    // The size comes first, because it sets the range in which bringTopBack() can scroll. That in
    // turn has to run before noteTop(), while top_ still tells of the former width.
    setContentSize(layout_->contentSize());
    if (isOfNewWidth)
        bringTopBack();

    const auto delegate = delegate_.lock();
    // Without a delegate nothing is wanted: all views go to the pool, and the loop below has no
    // element for which it would need one.
    const auto wanted =
        delegate ? layout_->elementsIn(bounds() | shownBounds()) : std::vector<LayoutAttributes>();
    std::set<Place> places;
    for (const auto &element : wanted)
        places.emplace(element.kind, element.path);
    // Leaving views reach the pool before new ones are asked for, so the dequeue calls of this
    // very pass can take them.
    std::erase_if(shown_, [&](const auto &one) {
        const bool leaves = !places.contains(one.first);
        if (leaves)
            pool_.put(one.second->id_, one.second);
        return leaves;
    });
    for (const auto &[kind, path, frame] : wanted) {
        if (!counted_)
            break; // an item had the collection reloaded: the other paths may be gone
        if (const auto known = shown_.find({kind, path}); known != shown_.end()) {
            const auto item = known->second;
            if (item->frame() != frame)
                item->setFrame(frame);
            continue;
        }
        auto fresh = kind == ElementKind::Cell ? delegate->cellForItem(*this, path)
                                               : delegate->supplementary(*this, kind, path);
        if (!fresh)
            fresh = make<UICollectionReusableView>({});
        fresh->collection_ = weak(this);
        fresh->setFrame(frame);
        // The kind has to be compared too: a header has the path {section, 0}, the same as the
        // first cell of its section.
        fresh->setSelected(kind == ElementKind::Cell && selected_ == path);
        // A view that is still a subview from its last use stays where it is. A new one goes to
        // the bottom, beneath what else was added to the collection.
        if (fresh->superview() != this)
            insertSubview(fresh, 0);
        // If the delegate reloaded while it made this view, the path belongs to the old data, and
        // the view is pooled instead of shown.
        if (counted_)
            shown_[{kind, path}] = fresh;
        else
            pool_.put(fresh->id_, fresh);
    }
    if (!counted_)
        layOutLater();
    noteTop(wanted);
    pool_.clear([this](const UICollectionReusableView &item) {
        return std::any_of(shown_.begin(), shown_.end(),
                           [&](const auto &one) { return one.second.get() == &item; });
    });
}

// Notes the first cell that reaches below the upper edge, and the share of it above that edge.
// With the edge at 130 and a cell from 100 to 160 the share is 0.5; it is negative when the edge
// falls into a gap above the cell.
void UICollectionView::noteTop(const std::vector<LayoutAttributes> &elements) {
    // Nobody has scrolled since the last note, so it stays. Noting anew after each change of width
    // would let the place drift.
    if (top_ && top_->offset == contentOffset())
        return;
    const double edge = bounds().top() + contentInset().top();
    const auto item = std::ranges::find_if(elements, [edge](const LayoutAttributes &element) {
        return element.kind == ElementKind::Cell && element.frame.bottom() > edge;
    });
    top_.reset();
    if (edge > 0 && item != elements.end())
        top_ = Top{item->path, (edge - item->frame.top()) / item->frame.height(), contentOffset()};
}

void UICollectionView::bringTopBack() {
    const auto item = top_ ? layout_->element(ElementKind::Cell, top_->path) : std::nullopt;
    if (!item)
        return;
    // The share survives a change of height: with 0.5, a cell that now begins at 300 and is 80
    // high puts the edge at 340.
    const double edge = item->frame.top() + top_->share * item->frame.height();
    setContentOffset(nearestRest({contentOffset().x(), edge - contentInset().top()}));
    // The offset really reached, which may differ from the one wanted near an end; noteTop()
    // compares with it.
    top_->offset = contentOffset();
}

ItemPtr UICollectionView::cellAt(IndexPath path) const {
    const auto found = shown_.find({ElementKind::Cell, path});
    return found == shown_.end() ? nullptr : found->second;
}

// Finds cells only. A header, a footer or a pooled view gives nothing, and the items rely on this
// to tell whether they can be tapped.
std::optional<IndexPath> UICollectionView::pathFor(const UIView &cell) const {
    for (const auto &[place, item] : shown_)
        if (item.get() == &cell && place.first == ElementKind::Cell)
            return place.second;
    return std::nullopt;
}

std::vector<IndexPath> UICollectionView::visibleItems() const {
    std::vector<IndexPath> paths;
    // shown_ can hold more than the visible cells, since layoutSubviews also covers shownBounds().
    for (const auto &[place, item] : shown_)
        if (place.first == ElementKind::Cell && item->frame().intersects(bounds()))
            paths.push_back(place.second);
    return paths;
}

void UICollectionView::tapped(const UICollectionReusableView &item) {
    const auto path = pathFor(item);
    const auto delegate = delegate_.lock();
    if (!path || !delegate)
        return;
    if (selected_ && selected_ != path)
        deselectItem(*selected_, false);
    // Selection and look are settled before the delegate hears of it, so it may deselect or reload
    // from within didSelectItem.
    selected_ = path;
    cellAt(*path)->setSelected(true);
    delegate->didSelectItem(*this, *path);
}

void UICollectionView::deselectItem(IndexPath path, bool animated) {
    if (selected_ != path)
        return;
    // Holds for a cell without a view as well: it gets the right state when layoutSubviews brings
    // it back.
    selected_.reset();
    const auto cell = cellAt(path);
    if (!cell)
        return;
    if (animated)
        animate(FadeSeconds, [&] { cell->setSelected(false); });
    else
        cell->setSelected(false);
}

void UICollectionView::scrollToItem(IndexPath path, ScrollPosition position, bool animated) {
    // After a reload the layout still describes the old items until this pass has run.
    layoutIfNeeded();
    if (const auto element = layout_->element(ElementKind::Cell, path))
        scrollTo(element->frame.top(), element->frame.bottom(), position, animated);
}

// For screen readers

AccessibleElement UICollectionView::accessibleElement() {
    return {.role = QAccessible::List};
}

std::vector<AccessibleRows::Part> UICollectionView::accessibleParts() {
    layoutIfNeeded();
    std::vector<Part> parts;
    for (const auto &view : subviews())
        if (!std::dynamic_pointer_cast<UICollectionReusableView>(view))
            parts.push_back({view});
    const auto shown = [this](ElementKind kind, IndexPath path) {
        const auto found = shown_.find({kind, path});
        return found == shown_.end() ? nullptr : found->second;
    };
    // Rows count on through the sections, and those without a view are listed too, with a null
    // view. Headers and footers take the even and odd edge numbers: 2 and 3 for section 1.
    int row = 0;
    for (int section = 0; section < std::ssize(itemCounts_); ++section) {
        if (const auto header = shown(ElementKind::Header, {section, 0}))
            parts.push_back({.view = header, .edge = 2 * section});
        for (int item = 0; item < numberOfItems(section); ++item)
            parts.push_back({shown(ElementKind::Cell, {section, item}), row++});
        if (const auto footer = shown(ElementKind::Footer, {section, 0}))
            parts.push_back({.view = footer, .edge = 2 * section + 1});
    }
    return parts;
}

IndexPath UICollectionView::pathOfRow(int row) const {
    IndexPath path{0, row};
    // With sections of 3 and 5 items, row 4 becomes {1, 1}. Empty sections are passed over. A row
    // past the end stays in the last section, where the layout finds no element for it.
    while (path.section + 1 < numberOfSections() && path.row >= numberOfItems(path.section))
        path.row -= numberOfItems(path.section++);
    return path;
}

// Lets a row be read that has no view at the moment, by making one just for the length of the
// call.
void UICollectionView::readRow(int row, const std::function<void(UIView &)> &read) {
    layoutIfNeeded();
    const auto path = pathOfRow(row);
    const auto delegate = delegate_.lock();
    const auto place = counted_ ? layout_->element(ElementKind::Cell, path) : std::nullopt;
    if (!delegate || !place)
        return;
    if (const auto shown = cellAt(path))
        return read(*shown);
    const auto item = delegate->cellForItem(*this, path);
    if (!item)
        return;
    item->collection_ = weak(this);
    item->setFrame({{}, place->frame.size()});
    item->setSelected(selected_ == path);
    // Entered for the time of reading, because accessibleElement() describes a view as a list item
    // only if pathFor() finds it.
    shown_[{ElementKind::Cell, path}] = item;
    read(*item);
    shown_.erase({ElementKind::Cell, path});
    pool_.put(item->id_, item);
    setNeedsLayout();
}

void UICollectionView::bringRowIntoView(int row) {
    scrollToItem(pathOfRow(row), ScrollPosition::Middle, false);
}
