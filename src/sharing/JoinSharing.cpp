/*
 * Connects sharing to the rest of the program through function slots in sharedScreens() and
 * accountServices(), so callers there needn't know the picker or RaShare. A Share becomes a
 * RaShareModel in modelOf(), and showPicker() presents it in the key window.
 */
#include "sharing/JoinSharing.h"

#include "account/AccountServices.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/text/Format.h"
#include "library/records/MediaItem.h"
#include "platform/core/Bundle.h"
#include "platform/ui/window/UIWindow.h"
#include "screen-framework/SharedScreens.h"
#include "sharing/RaShareViewController.h"

namespace {

RaShareModel modelOf(const Share &share) {
    QString subject = Bundle::information().value("CFBundleDisplayName").toString();
    QString content = share.content;
    if (const auto &song = share.song) {
        subject = song->artist().isEmpty() ? song->title() : song->artist() + " - " + song->title();
        // Only a null content gets the standard text; one that is empty but not null stays empty.
        if (content.isNull())
            content = stringWithFormat(Bundle::text("Share Song Text"), {subject});
    }
    if (share.topic.isEmpty())
        return {subject, content};
    // Topic "News" with content "Hi" gives "[News]Hi"; a content equal to the topic isn't doubled.
    return {share.topic, share.topic == content ? content : u'[' + share.topic + u']' + content};
}

bool showPicker(const Share &share) {
    auto *window = UIWindow::keyWindow();
    // False means that nothing was shown, and finished isn't handed on.
    if (!window)
        return false;
    const auto picker = std::make_shared<RaShareViewController_iPad>(modelOf(share));
    picker->finished = share.finished;
    picker->setSnapView(share.snapView);
    if (share.anchor && deviceFacts().isPad) {
        picker->showFromRectView(*share.anchor, *window, Arrow::Up | Arrow::Down);
    } else {
        picker->setSuperView(weak(window).lock());
        picker->show();
    }
    return true;
}

} // namespace

void joinSharing() {
    sharedScreens().share = showPicker;
    sharedScreens().shareCallback = [](const QUrl &url) { return RaShare::shared().openURL(url); };
    accountServices().canLogInThrough = [](LogInNetwork network) {
        // The cast relies on both enums giving a network the same value, so they must change
        // together.
        return RaShare::shared().canReach(static_cast<ShareTarget>(network));
    };
    accountServices().thirdLoginWithShareType = [](LogInNetwork network) {
        RaShare::shared().thirdLoginWithShareType(network);
    };
}
