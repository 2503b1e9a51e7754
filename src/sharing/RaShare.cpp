/*
 * Passes a share or a log-in to the client registered for its target, and turns the outcome of a
 * share into a toast, a count or a notice. Both paths go through use(), which remembers the
 * client, so that a URL opened afterwards reaches the one that asked for it.
 */
#include "sharing/RaShare.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/statistics/collectors/ShareStatCollector.h"
#include "platform/core/Bundle.h"
#include "sharing/MailProgram.h"
#include "ui-kit/alerts/RaToast.h"

RaShare::RaShare() {
    setClient(ShareTarget::Mail, std::make_shared<MailProgram>());
}

QString RaShare::nameOf(ShareTarget target) {
    // The enum's value is the index, so the keys must keep ShareTarget's order: Mail is 7 and
    // gives "Share Mail".
    constexpr const char *Keys[] = {"Share QQ Friends", "Share QZone",          "Share Tencent Weibo",
                                    "Share Sina Weibo", "Share WeChat Friends", "Share WeChat Timeline",
                                    "Share Message",    "Share Mail",           "Music Circle"};
    return Bundle::text(Keys[static_cast<int>(target)]);
}

ShareClient *RaShare::use(ShareTarget target) {
    // A miss clears inUse_, so openURL() then answers false.
    inUse_ = canReach(target) ? clients_[target] : nullptr;
    return inUse_.get();
}

void RaShare::share(const RaShareModel &model) {
    // Copies the target alone, since a client may answer after the model is gone.
    const auto finish = [to = model.shareTo](const QString &problem) {
        if (!problem.isEmpty())
            RaToast::showWithText(problem);
        else if (to == ShareTarget::Mail)
            ShareStatCollector::shareWithEmail();
        Notices::NotificationRaShareDidFinished.post(problem.isEmpty());
    };
    if (auto *client = use(model.shareTo))
        client->post(model, {Unowned, finish});
}

void RaShare::thirdLoginWithShareType(LogInNetwork network) {
    if (!GeneralParameter::sharedParameter().hasActiveNetwork()) {
        RaToast::showWithText(Bundle::text("目测网络不给力啊"));
        return;
    }
    // The cast needs both enums to number a network alike.
    auto *client = use(static_cast<ShareTarget>(network));
    if (!client || !client->authorize())
        Notices::thirdAuthSucceed.post({.app = AccountServices::appOf(network), .cancelled = false});
}

bool RaShare::openURL(const QUrl &url) {
    return inUse_ && inUse_->openURL(url);
}
