#pragma once

#include "platform/ui/scrolling/UITableViewCell.h"
#include "ui-kit/cells/GridViewCell.h"
#include "ui-kit/menus/MenuColors.h"
#include "ui-kit/menus/MenuItemDescription.h"

class TVAutoScrollLabel;

// A row of a list menu: an icon, a title that scrolls when it is too long, and perhaps a button at the right.
class ContextMenuCell : public UITableViewCell {
public:
    ContextMenuCell(const MenuColors &colors, double imageMarginLeft, double imageTextSpace)
        : colors_(colors), imageMarginLeft_(imageMarginLeft), imageTextSpace_(imageTextSpace) {}
    void init() override;

    const MenuItemDescription &item() const { return item_; }
    void setItem(const MenuItemDescription &item, const Deferred<> &rightIconClicked);
    TVAutoScrollLabel &scrollTextLabel() { return *label_; }

    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;

private:
    MenuColors colors_;
    double imageMarginLeft_;
    double imageTextSpace_;
    MenuItemDescription item_;
    std::shared_ptr<TVAutoScrollLabel> label_;
};

// A cell of a grid menu: an icon over a title, each placed by its insets.
class GridContextMenuCell : public GridViewCell {
public:
    GridContextMenuCell(const QMarginsF &iconInsets, const QMarginsF &titleInsets)
        : iconInsets_(iconInsets), titleInsets_(titleInsets) {}
    void setItem(const MenuItemDescription &item, const MenuColors &colors);

protected:
    QMarginsF imageEdgeInsets() const override { return iconInsets_; }
    QMarginsF titleEdgeInsets() const override { return titleInsets_; }

private:
    QMarginsF iconInsets_;
    QMarginsF titleInsets_;
};
