/*
 * Shows and toggles the only-Wi-Fi mode, which RaNetworkSwitcher keeps. A tap only tells the
 * switcher, and the picture follows through the observation, so a change made elsewhere shows here
 * too.
 */
#include "ui-kit/NetworkSwitch.h"

#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"

#include <QUrl>

void NetworkSwitch::init() {
    UIButton::init();
    if (frame().isEmpty())
        setFrame({0, 0, 55, 30});
    addTarget(
        weak(this), [](UIControl &) { RaNetworkSwitcher::shared().didTapSwitch(); });
    // The callback uses this object directly, so the observation is held as a member and goes with
    // the button.
    mode_ = RaNetworkSwitcher::shared().observeKey(QStringLiteral("onlyWifiMode"),
                                                   [this](const KeyChange &) { showMode(); });
}

void NetworkSwitch::setImageOn(const UIImage &on, const UIImage &off) {
    on_ = on;
    off_ = off;
    // The mode may not change for a long time, so new pictures are shown at once.
    showMode();
}

AccessibleElement NetworkSwitch::accessibleElement() {
    return {.role = QAccessible::CheckBox,
            .name = Bundle::text("only wifi mode"),
            .isPressable = true,
            .isOn = RaNetworkSwitcher::shared().onlyWifiMode()};
}

void NetworkSwitch::showMode() {
    setImage(RaNetworkSwitcher::shared().onlyWifiMode() ? on_ : off_);
}

void wifiOnly_setImageWithURL(UIImageView &view, const QUrl &url, const UIImage &placeholder) {
    // An empty address leaves nothing to load, so only the placeholder is handed on.
    view.setImageUrl(RaNetworkSwitcher::shared().warnning() ? QUrl() : url, placeholder);
}
