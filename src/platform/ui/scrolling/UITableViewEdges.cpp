// What stands above, below and beside the rows of a table:
// headers and footers of its sections, and the index.
#include "platform/ui/scrolling/TableIndexBar.h"
#include "platform/ui/scrolling/UITableView.h"

#include <algorithm>
#include <set>

namespace {

// Used for the height and for the bar itself, which have to agree.
constexpr double TitleHeight = 28;
constexpr double GroupGap = 18;
constexpr QColor TitleBackground(247, 247, 247);

} // namespace

double UITableViewDelegate::heightForHeader(UITableView &table, int section) {
    // Only a null title means no header. An empty string that is not null still gets 28 points and
    // a bar, and viewForHeader() makes the same test.
    if (!titleForHeader(table, section).isNull())
        return TitleHeight;
    return table.style() == UITableView::Grouped ? GroupGap : 0;
}

double UITableViewDelegate::heightForFooter(UITableView &table, int) {
    return table.style() == UITableView::Grouped ? GroupGap : 0;
}

ViewPtr UITableViewDelegate::viewForHeader(UITableView &table, int section) {
    const auto title = titleForHeader(table, section);
    if (title.isNull())
        return nullptr;
    // The width is provisional, as showEdges() stretches the bar to the table. What counts is the
    // 15 points on either side of the label: in a bar of 320 it becomes 290 wide.
    auto bar = make<UIView>({0, 0, 100, TitleHeight});
    if (table.style() == UITableView::Plain)
        bar->setBackground(TitleBackground);
    const auto label = make<UILabel>({15, 0, 70, TitleHeight});
    label->setAutoresizing(Flexible::Width);
    label->setFont(systemFont(14, true));
    label->setText(title);
    bar->addSubview(label);
    return bar;
}

// Places the headers and footers that are in sight, makes their views when they first come into
// it, and drops the others. The rectangles are in scrolled coordinates, where area.top() is the
// upper edge of what is visible.
void UITableView::showEdges() {
    const auto delegate = delegate_.lock();
    if (!delegate)
        return;
    const auto area = bounds();
    const double sticky = area.top() + contentInset().top();
    std::set<std::pair<int, Edge>> shown;
    const auto show = [&](int section, Edge edge, double top, double height) {
        // A height of 0 means there is none, and one that merely touches the edge of the screen is
        // not in sight.
        if (height <= 0 || top >= area.bottom() || top + height <= area.top())
            return;
        const std::pair place(section, edge);
        shown.insert(place);
        auto &view = edges_[place];
        if (!view) {
            view = edge == Edge::Header ? delegate->viewForHeader(*this, section)
                                        : delegate->viewForFooter(*this, section);
            // An empty view takes the place of null, so the delegate is not asked again in every
            // layout while this edge stays in sight.
            if (!view)
                view = make<UIView>({});
            addSubview(view);
            // The new view was added on top and would cover the index.
            if (index_)
                bringSubviewToFront(*index_);
        }
        view->setFrame({0, top, area.width(), height});
    };
    const auto &sections = geometry_.sections();
    for (int number = 0; number < std::ssize(sections); ++number) {
        const auto &section = sections[static_cast<std::size_t>(number)];
        const double top = rowsTop() + section.top;
        // A plain header sticks to the covered top but never leaves its section. With rowsTop() 0,
        // a section from 100 to 500 and a header of 28, lowest is 472: a sticky line at 50 gives
        // 100, one at 300 gives 300, one at 490 gives 472. The max keeps the bounds of the clamp
        // in order.
        const double lowest = rowsTop() + section.rowsBottom() - section.headerHeight;
        show(number, Edge::Header, style_ == Plain ? std::clamp(sticky, top, std::max(top, lowest)) : top,
             section.headerHeight);
        show(number, Edge::Footer, rowsTop() + section.rowsBottom(), section.footerHeight);
    }
    std::erase_if(edges_, [&](const auto &edge) {
        if (shown.contains(edge.first))
            return false;
        edge.second->removeFromSuperview();
        return true;
    });
}

void UITableView::showIndex(const QStringList &titles) {
    if (titles.isEmpty()) {
        if (index_)
            std::exchange(index_, nullptr)->removeFromSuperview();
        return;
    }
    if (!index_) {
        index_ = make<TableIndexBar>({});
        index_->setColors(indexColors_[0], indexColors_[1], indexColors_[2]);
        index_->onTitle([this](int title) {
            const auto delegate = delegate_.lock();
            // The delegate may map titles to sections as it likes; a result outside the table, or
            // a delegate that is gone, leaves the offset alone.
            const int section = delegate ? delegate->sectionForIndexTitle(*this, title) : -1;
            if (section < 0 || section >= std::ssize(geometry_.sections()))
                return;
            const double top = rowsTop() + geometry_.sections()[static_cast<std::size_t>(section)].top;
            // The section comes to rest below the inset: a top of 600 with an inset of 64 asks for
            // offset 536.
            setContentOffset(nearestRest({contentOffset().x(), top - contentInset().top()}));
        });
        addSubview(index_);
    }
    index_->setTitles(titles);
}

double UITableView::indexWidth() const {
    return index_ ? TableIndexBar::Width : 0;
}

void UITableView::setIndexColors(const QColor &text, const QColor &background, const QColor &tracking) {
    // Kept even without an index, for the one that showIndex() may make later.
    indexColors_ = {text, background, tracking};
    if (index_)
        index_->setColors(text, background, tracking);
}
