#pragma once

#include "platform/core/Notice.h"
#include "platform/ui/views/UIImageView.h"
#include "ui-kit/menus/MenuColors.h"
#include "ui-kit/menus/MenuItemDescription.h"

#include <QVariantMap>

namespace Notices {
// A menu has left the screen; carries its user info.
inline constexpr Notice<QVariantMap> NotificationConextMenuDismissed{u"NotificationConextMenuDismissed"};
} // namespace Notices

class ContextMenu;
class UITableView;

class ContextMenuDelegate {
public:
    virtual ~ContextMenuDelegate() = default;
    virtual int numberOfMenuItems(ContextMenu &) = 0;
    virtual std::optional<MenuItemDescription> descriptionAtIndex(ContextMenu &, int index) = 0;
    // A menu reports once, through one of these.
    virtual void handleCommand(ContextMenu &, int command) = 0;
    virtual void rightIconClicked(ContextMenu &menu, int command) { handleCommand(menu, command); }
};

// A list or a grid of commands over a canvas, which it covers from the moment it is made and dims with its
// background. It hides itself after a choice or a tap outside.
// Most screens get theirs from a BaseAccessoryOperation.
class ContextMenu : public UIView {
public:
    static constexpr int NoCommand = -1; // a tap outside
    enum class Style { List = 0, Grid = 1 };
    // Unrolls downwards; slides up from below; appears as a card in the middle.
    enum class AnimationStyle { Drop = 0, Push = 1, Fade };

    ContextMenu(std::weak_ptr<UIView> canvas, Style style) : canvas_(std::move(canvas)), style_(style) {}
    void init() override;

    // All of these before it is shown.
    void setDelegate(std::weak_ptr<ContextMenuDelegate> delegate) { delegate_ = std::move(delegate); }
    QRectF visbleFrame() const { return visbleFrame_; } // of the body, on the canvas
    void setVisbleFrame(const QRectF &frame) { visbleFrame_ = frame; }
    void setContentInset(const QMarginsF &inset) { contentInset_ = inset; }
    void setAnimationStyle(AnimationStyle style) { animationStyle_ = style; }
    void setRowHeight(double height);
    void setColumnWidth(double width);
    void setColumnsPerRow(int columns) { columnsPerRow_ = columns; }
    void setGridLineSpace(double space);
    void setGridCellIconInsets(const QMarginsF &insets) { gridCellIconInsets_ = insets; }
    void setGridCellTitleInsets(const QMarginsF &insets) { gridCellTitleInsets_ = insets; }
    void setMenuTitle(const QString &title, double height); // an empty one adds nothing
    void setBackgroundImage(const UIImage &image);

    const QVariantMap &userInfo() const { return userInfo_; }
    void setUserInfo(const QVariantMap &userInfo) { userInfo_ = userInfo; }
    Style style() const { return style_; }
    ViewPtr contentView() const { return contentView_; } // a UITableView or a GridView

    void show();
    void dismiss();

    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;
    bool escapePressed() override;
    // Nothing under it is touched.
    void touchesBegan(const UITouch &) override {}
    void touchesMoved(const UITouch &) override {}
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &) override {}

private:
    class Rows;
    class Cells;
    using Report = void (ContextMenuDelegate::*)(ContextMenu &, int);

    int numberOfItems();
    std::optional<MenuItemDescription> itemAt(int index);
    void choose(int command, Report report = &ContextMenuDelegate::handleCommand);
    void updateGridCellInsets();
    LayerAnimation movement(bool showing) const;
    void fadeShade(const QBrush &from, const QBrush &to);

    std::weak_ptr<UIView> canvas_;
    Style style_;
    std::weak_ptr<ContextMenuDelegate> delegate_;
    QVariantMap userInfo_;
    MenuColors colors_ = MenuColors::current();

    QRectF visbleFrame_;
    QMarginsF contentInset_;
    AnimationStyle animationStyle_ = AnimationStyle::Drop;
    double rowHeight_ = 0;
    double columnWidth_ = 0;
    int columnsPerRow_ = 1;
    QMarginsF gridCellIconInsets_;
    QMarginsF gridCellTitleInsets_;

    ViewPtr frameView_;
    std::shared_ptr<UIImageView> backgroundView_;
    ViewPtr contentView_;
    UITableView *table_ = nullptr; // the content view, or the grid's own
    std::shared_ptr<void> source_; // feeds the content view
    QSizeF shownSize_;             // none before it is shown
    bool hiding_ = false;
};

using ContextMenuPtr = std::shared_ptr<ContextMenu>;
