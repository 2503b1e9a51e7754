#pragma once

#include "platform/ui/accessibility/AccessibleRows.h"
#include "platform/ui/scrolling/CellPool.h"
#include "platform/ui/scrolling/TableGeometry.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/scrolling/UITableViewCell.h"

#include <array>
#include <map>
#include <optional>

class TableIndexBar;
class UITableView;

// What a table shows, and what becomes of it.
class UITableViewDelegate : public virtual UIScrollViewDelegate {
public:
    virtual int numberOfSections(UITableView &) { return 1; }
    virtual int numberOfRows(UITableView &, int section) = 0;
    virtual CellPtr cellForRow(UITableView &, IndexPath path) = 0;
    virtual double heightForRow(UITableView &table, IndexPath path);
    virtual double heightForHeader(UITableView &table, int section);
    virtual double heightForFooter(UITableView &table, int section);
    virtual ViewPtr viewForHeader(UITableView &table, int section); // by default a bar with the title
    virtual ViewPtr viewForFooter(UITableView &, int) { return nullptr; }
    virtual QString titleForHeader(UITableView &, int) { return {}; }
    virtual QStringList indexTitles(UITableView &) { return {}; }
    virtual int sectionForIndexTitle(UITableView &, int index) { return index; }
    virtual void willDisplay(UITableView &, UITableViewCell &, IndexPath) {}
    virtual bool shouldSelect(UITableView &, IndexPath) { return true; } // no: neither lit nor selected
    virtual void didSelect(UITableView &, IndexPath) {}
};

// Rows from top to bottom. Only those on the screen have a cell; cells that leave it serve the next rows.
class UITableView : public UIScrollView, public AccessibleRows {
public:
    enum Style { Plain = 0, Grouped = 1 };
    enum RowAnimation { None, Fade, FromLeft };

    explicit UITableView(Style style = Plain) : style_(style) {}
    ~UITableView() override;
    void init() override;
    Style style() const { return style_; }
    void setDelegate(std::weak_ptr<UITableViewDelegate> delegate);
    CellPtr dequeue(const QString &id); // null when no cell is free
    // A free cell of this class, else a new one, made with these arguments.
    template <class Cell, class... Arguments>
    std::shared_ptr<Cell> dequeue(Arguments &&...arguments) {
        const auto id = QString::fromLatin1(typeid(Cell).name());
        if (const auto free = dequeue(id))
            return std::static_pointer_cast<Cell>(free);
        const auto cell = make<Cell>({}, std::forward<Arguments>(arguments)...);
        static_cast<UITableViewCell &>(*cell).id_ = id;
        return cell;
    }

    // Sections and rows are counted in the first layout and at these calls, and hold until the next one.
    void reloadData(); // keeps the offset, drops the selection
    // After it, where rows have come, gone or moved: one of before is the same as one that is there now, both
    // counted from 0. A screen reader stays with its own, and what one sees below the covered top stays in
    // its place, whatever scrolls. Only at the very top one sees what comes, unless a reader is there.
    void followRows(const std::function<bool(int former, int now)> &isSame, double covered);
    void reloadRows(const std::vector<IndexPath> &paths, RowAnimation animation = None);
    void insertRows(const std::vector<IndexPath> &paths, RowAnimation animation = None);

    CellPtr cellAt(IndexPath path); // null for a row that is not on the screen
    QRectF rectForRow(IndexPath path);
    std::vector<IndexPath> visibleRows();

    void selectRow(IndexPath path, bool animated, ScrollPosition position = ScrollPosition::None);
    void deselectRow(IndexPath path, bool animated);
    std::optional<IndexPath> selectedRow() const { return selected_; }
    void scrollToRow(IndexPath path, ScrollPosition position, bool animated);

    double rowHeight() const { return rowHeight_; }
    void setRowHeight(double height);
    ViewPtr headerView() const { return header_; }
    void setHeaderView(ViewPtr view);
    ViewPtr footerView() const { return footer_; }
    void setFooterView(ViewPtr view);
    bool editing() const { return editing_; }
    void setEditing(bool editing);

    void setShowsSeparators(bool shows);
    QColor separatorColor() const { return separatorColor_; }
    void setSeparatorColor(const QColor &color);
    void setSeparatorInset(const QMarginsF &inset);
    void setIndexColors(const QColor &text, const QColor &background, const QColor &tracking);

    void layoutSubviews() override;

    AccessibleElement accessibleElement() override;
    std::vector<Part> accessibleParts() override;
    void readRow(int row, const std::function<void(UIView &)> &read) override;
    void bringRowIntoView(int row) override;

protected:
    void offsetChanged() override { setNeedsLayout(); }

private:
    friend class UITableViewCell;
    enum class Edge { Header, Footer };

    double indexWidth() const;
    bool maySelect(const UITableViewCell &cell);
    void tapped(const UITableViewCell &cell);
    std::optional<IndexPath> pathOf(const UITableViewCell &cell) const;

    IndexPath pathOfRow(int row) const; // counted from the top of the table
    int rowOf(IndexPath path) const;

    void count();
    void measure();
    double rowsTop() const;
    void showRows();
    void showEdges();
    void showIndex(const QStringList &titles);
    void fetch(IndexPath path, const QRectF &frame);
    void dropUnused();
    void update(const std::vector<IndexPath> &paths, RowAnimation animation);
    void replace(ViewPtr &slot, ViewPtr view);
    void separatorsChanged();

    Style style_;
    std::weak_ptr<UITableViewDelegate> delegate_;
    std::vector<int> rowCounts_; // of each section
    TableGeometry geometry_;     // without the header view
    bool counted_ = false;
    bool counting_ = false;
    double measuredWidth_ = -1;

    std::map<IndexPath, CellPtr> cells_;
    CellPool<UITableViewCell> pool_;
    std::map<std::pair<int, Edge>, ViewPtr> edges_;
    std::optional<IndexPath> selected_;
    std::shared_ptr<TableIndexBar> index_;
    std::array<QColor, 3> indexColors_{QColor(0, 122, 255), Qt::transparent, Qt::transparent};

    double rowHeight_ = 44;
    ViewPtr header_;
    ViewPtr footer_;
    bool editing_ = false;
    bool showsSeparators_ = true;
    QColor separatorColor_{200, 199, 204};
    QMarginsF separatorInset_{15, 0, 0, 0};
};
