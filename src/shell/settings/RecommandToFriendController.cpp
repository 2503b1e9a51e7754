/*
 * Builds three rows that pass a ready text and picture to the shared sharing screen. Whether a
 * network can be reached is asked while the rows are built, and the answer decides both how a row
 * looks and what its tap does.
 */
#include "shell/settings/RecommandToFriendController.h"

#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controllers/UIPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "sharing/RaShare.h"

void RecommandToFriendController::viewDidLoad() {
    BaseAboutController::viewDidLoad();
    showHeading(Bundle::text("need your support"), {}, UIImage::named("Smile.png"));
}

SettingsListController::Groups RecommandToFriendController::rows() {
    // Makes one row. The tap's function copies the target and canReach, since it runs long after
    // this call; a change in reach shows when the rows are next built.
    const auto row = [this](const char *titleKey, const char *icon, Share::Target target) {
        const bool canReach = RaShare::shared().canReach(static_cast<ShareTarget>(target));
        const auto recommend = [=, this] {
            // QZone's text lacks the words that announce a download link, but the address still
            // ends it.
            const QString text = Bundle::text("我在用Orvan音乐播放器，推荐给你。") +
                                 (target == Share::Target::QZone ? "" : Bundle::text("下载链接:")) +
                                 ServiceAddress::page(ServicePage::MakerHome).toString();
            // Closes the popover only when sharing can go ahead. Otherwise it stays, and the call
            // below still runs.
            if (const auto popover = canReach ? sharedPopoverController() : nullptr)
                popover->dismiss(true);
            sharedScreens().share({.origin = Share::Origin::Application,
                                   .content = text,
                                   .snapView = make<UIImageView>({}, UIImage::named("about-share-HD.jpg")),
                                   .target = target});
        };
        // A faded row keeps its function, because shouldSelect() would refuse the tap without one.
        return SettingsRow{.title = Bundle::text(titleKey),
                           .chosen = recommend,
                           .icon = UIImage::named(icon),
                           .isFaded = !canReach};
    };
    return {{row("recommend to qq space", "about-qqzone.png", Share::Target::QZone),
             row("recommend to sina weibo", "about-sinaweibo.png", Share::Target::SinaWeibo),
             row("recommend to tencent weibo", "about-tencentweibo.png", Share::Target::TencentWeibo)}};
}
