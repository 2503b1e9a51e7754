#pragma once

#include "sharing/RaShare.h"
#include "ui-kit/menus/BaseAccessoryOperation.h"
#include "ui-kit/menus/RaPopup.h"

// Asks where to share: a grid of the targets that can be reached, which rises from the foot of a view. It
// keeps itself alive while it is shown.
class RaShareViewController : public BaseAccessoryOperation {
public:
    explicit RaShareViewController(RaShareModel model)
        : BaseAccessoryOperation({}), model_(std::move(model)) {}

    Deferred<> finished; // it has gone, whatever came of it
    void setSuperView(const ViewPtr &view) { setCanvasView(view); }
    void setSnapView(ViewPtr view) { snapView_ = std::move(view); } // its picture goes with the share

    void show();

    void handleCommand(ContextMenu &menu, int command) override;

protected:
    [[nodiscard]] static std::vector<MenuItemDescription> targets();
    void shareTo(ShareTarget target);

private:
    RaShareModel model_;
    ViewPtr snapView_;
};

// The same grid in a popover.
class RaShareViewController_iPad : public RaShareViewController, public RaPopupDelegate {
public:
    using RaShareViewController::RaShareViewController;

    void showFromRectView(const UIView &anchor, UIView &in, Arrows direction);

    void didSelectAtIndex(RaPopup &popup, int, const RaPopupDescription &description) override;
    void popupShouldDismiss(RaPopup &) override { finished(); }
};
