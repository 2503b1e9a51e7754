#include "sharing/RaShareViewController.h"

#include "foundation/device/DeviceFacts.h"
#include "library/records/MediaItem.h"
#include "look/Icons.h"
#include "platform/core/Bundle.h"
#include "platform/ui/window/UIWindow.h"
#include "screen-framework/SharedScreens.h"
#include "themes/SkinColors.h"

namespace {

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

RaShareModel modelOf(const Share &share) {
    QString subject = Bundle::information().value("CFBundleDisplayName").toString();
    QString content = share.content;
    if (const auto &song = share.song) {
        subject = song->artist().isEmpty() ? song->title() : song->artist() + " - " + song->title();
        if (content.isNull())
            content = Bundle::text("Share Song Text").replace("%@", subject);
    }
    if (share.topic.isEmpty())
        return {subject, content};
    return {share.topic, share.topic == content ? content : u'[' + share.topic + u']' + content};
}

bool showPicker(const Share &share) {
    auto *window = UIWindow::keyWindow();
    if (!window)
        return false;
    const auto picker = std::make_shared<RaShareViewController_iPad>(modelOf(share));
    picker->finished = share.finished;
    picker->setSnapView(share.snapView);
    if (share.target) {
        picker->shareTo(static_cast<ShareTarget>(*share.target));
        return false;
    }
    if (share.anchor && deviceFacts().isPad) {
        picker->showFromRectView(*share.anchor, *window, Arrow::Up | Arrow::Down);
    } else {
        picker->setSuperView(weak(window).lock());
        picker->show();
    }
    return true;
}

} // namespace

std::vector<MenuItemDescription> RaShareViewController::targets() {
    const auto colors = SkinColors::current();
    QColor faded = colors.secondaryText;
    faded.setAlphaF(0.4F);
    std::vector<MenuItemDescription> items;
    for (const bool isReached : {true, false})
        for (const auto &icon : TargetIcons)
            if (RaShare::shared().canReach(icon.target) == isReached)
                items.push_back({RaShare::nameOf(icon.target), static_cast<int>(icon.target),
                                 iconImage(icon.glyph, 34, isReached ? colors.accent : faded)});
    return items;
}

void RaShareViewController::show() {
    contextMenuItems() = targets();
    const int columns = deviceFacts().isPad ? static_cast<int>(std::size(TargetIcons)) : 3;
    popGridContextMenu(Bundle::text("Share To"), 0, columns)->attached<KeptPicker>() = shared_from_this();
}

void RaShareViewController::handleCommand(ContextMenu &menu, int command) {
    BaseAccessoryOperation::handleCommand(menu, command);
    if (command != ContextMenu::NoCommand)
        shareTo(static_cast<ShareTarget>(command));
    finished();
}

void RaShareViewController::shareTo(ShareTarget target) {
    model_.shareTo = target;
    if (snapView_ && RaShare::shared().canReach(target))
        model_.preview = snapView_->snapshot();
    RaShare::shared().share(model_);
}

void RaShareViewController_iPad::showFromRectView(const UIView &anchor, UIView &in, Arrows direction) {
    const auto popup = make<RaPopup>(RaPopup::Style::Grid);
    popup->setTitle(Bundle::text("Share To"));
    popup->addItems(targets());
    popup->setPopupDelegate(weak(this));
    popup->content()->view()->attached<KeptPicker>() = shared_from_this();
    popup->showFromRectWithView(anchor, in, direction);
}

void RaShareViewController_iPad::didSelectAtIndex(RaPopup &popup, int,
                                                  const RaPopupDescription &description) {
    shareTo(static_cast<ShareTarget>(description.command));
    popup.dismiss(true);
}

void joinSharing() {
    sharedScreens().share = showPicker;
    sharedScreens().shareCallback = [](const QUrl &url) { return RaShare::shared().openURL(url); };
    accountServices().thirdLoginWithShareType = [](LogInNetwork network) {
        RaShare::shared().thirdLoginWithShareType(network);
    };
}
