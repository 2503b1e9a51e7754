/*
 * Builds one list of reachable targets and offers it either as a grid menu or as a popover. Either
 * way the choice comes back as a command number and ends in shareTo(), which completes the model
 * and hands it to RaShare. The view on show holds the controller, so a caller needn't keep it.
 */
#include "sharing/RaShareViewController.h"

#include "look/Icons.h"
#include "platform/core/Bundle.h"
#include "themes/SkinColors.h"

namespace {

// The order here is the order in the grid, whatever the numbers in ShareTarget.
constexpr struct TargetIcon {
    ShareTarget target;
    const char *glyph;
} TargetIcons[] = {
    {ShareTarget::Mail, "mail"},
    {ShareTarget::Message, "sms"},
    {ShareTarget::MusicCircle, "supervised_user_circle"},
    {ShareTarget::WeChatFriends, "chat"},
    {ShareTarget::WeChatTimeline, "groups"},
    {ShareTarget::QQFriends, "forum"},
    {ShareTarget::QZone, "public"},
    {ShareTarget::SinaWeibo, "campaign"},
    {ShareTarget::TencentWeibo, "rss_feed"},
};

// Tied to the view that shows it, which only knows it weakly.
using KeptPicker = std::shared_ptr<BaseAccessoryOperation>;

} // namespace

std::vector<MenuItemDescription> RaShareViewController::targets() {
    std::vector<MenuItemDescription> items;
    // The command is the enum's value, which is cast back when an item is chosen: Mail travels as
    // 7.
    for (const auto &icon : TargetIcons)
        if (RaShare::shared().canReach(icon.target))
            items.push_back({RaShare::nameOf(icon.target), static_cast<int>(icon.target),
                             iconImage(icon.glyph, 34, SkinColors::current().accent)});
    return items;
}

void RaShareViewController::show() {
    contextMenuItems() = targets();
    popGridContextMenu(Bundle::text("Share To"), 0, 3)->attached<KeptPicker>() = shared_from_this();
}

void RaShareViewController::handleCommand(ContextMenu &menu, int command) {
    BaseAccessoryOperation::handleCommand(menu, command);
    // NoCommand means that nothing was chosen; finished still has to run then.
    if (command != ContextMenu::NoCommand)
        shareTo(static_cast<ShareTarget>(command));
    finished();
}

void RaShareViewController::shareTo(ShareTarget target) {
    model_.shareTo = target;
    // The picture is taken at the moment of the choice and replaces a preview that came with the
    // model.
    if (snapView_)
        model_.preview = snapView_->snapshot();
    RaShare::shared().share(model_);
}

void RaShareViewController_iPad::showFromRectView(const UIView &anchor, UIView &in, Arrows direction) {
    const auto popup = make<RaPopup>(RaPopup::Style::Grid);
    popup->setTitle(Bundle::text("Share To"));
    popup->addItems(targets());
    popup->setPopupDelegate(weak(this));
    popup->setSupportScreenMode(1); // its anchor moves when the window turns
    popup->content()->view()->attached<KeptPicker>() = shared_from_this();
    popup->showFromRectWithView(anchor, in, direction);
}

void RaShareViewController_iPad::didSelectAtIndex(RaPopup &popup, int,
                                                  const RaPopupDescription &description) {
    // Shares first, because dismissing the popup can release the last hold on this controller.
    shareTo(static_cast<ShareTarget>(description.command));
    popup.dismiss(true);
}
