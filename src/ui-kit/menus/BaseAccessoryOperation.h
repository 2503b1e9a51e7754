#pragma once

#include "ui-kit/menus/ContextMenu.h"

// The base of a screen's menus: a subclass adds its rows, shows them in one of three shapes, and overrides
// handleCommand. The screen makes it with make and keeps it for as long as it lives.
class BaseAccessoryOperation : public ContextMenuDelegate,
                               public std::enable_shared_from_this<BaseAccessoryOperation> {
public:
    explicit BaseAccessoryOperation(std::weak_ptr<UIView> canvas) : canvas_(std::move(canvas)) {}

    ViewPtr canvasView() const { return canvas_.lock(); }
    void setCanvasView(std::weak_ptr<UIView> canvas) { canvas_ = std::move(canvas); }

    // One list serves all its menus; an answer empties it.
    std::vector<MenuItemDescription> &contextMenuItems() { return items_; }
    void addMenuItemDescWithTitle(const QString &title, int command, const UIImage &image = {},
                                  const UIImage &rightImage = {},
                                  MenuItemState state = MenuItemState::Normal);

    // Rising from the bottom of the canvas; an empty title is none.
    ContextMenuPtr popupRowContextMenu(const QString &title, int tag = 0);
    ContextMenuPtr popGridContextMenu(const QString &title, int tag, int columns);
    // At the right edge of the canvas, from the height of the point downwards.
    ContextMenuPtr dropDownListContextMenuAt(QPointF point);

    int numberOfMenuItems(ContextMenu &) override { return count(); }
    std::optional<MenuItemDescription> descriptionAtIndex(ContextMenu &, int index) override;
    void handleCommand(ContextMenu &, int) override { items_.clear(); } // overrides call this first

    // For opening further screens: the phone has the one, the pad the other.
    static ControllerPtr sharedNavigationController();
    static ControllerPtr sharedSplitViewController();

private:
    int count() const { return static_cast<int>(items_.size()); }
    ContextMenuPtr makeMenu(ContextMenu::Style style, double rowHeight);
    static void raise(ContextMenu &menu, double height);

    std::weak_ptr<UIView> canvas_;
    std::vector<MenuItemDescription> items_;
};
