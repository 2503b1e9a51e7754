/*
 * Checks a button that turns the shared Wi-Fi-only mode over, and an image loader that must hold
 * back while that mode forbids the network. Both tests go through the process-wide
 * RaNetworkSwitcher and steer the loader with a pretended Reachability status, so no real network
 * state matters.
 */
#include "ui-kit/NetworkSwitch.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "support/Hand.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"

#include <QBuffer>
#include <QPainter>
#include <gmock/gmock.h>

namespace {

UIImage picture(const QColor &color) {
    return UIImage::draw({20, 20}, [&](QPainter &painter) { painter.fillRect(0, 0, 20, 20, color); });
}

class OnlyWifi : public testing::Test {
protected:
    ~OnlyWifi() override {
        // The pretended status and the switcher belong to the process, so without this a mode or
        // status set in one test would leak into the next.
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        RaNetworkSwitcher::releasesharedInstance();
    }

    TemporaryHome home;
    const UIImage on = picture(Qt::green);
    const UIImage off = picture(Qt::red);
};

TEST_F(OnlyWifi, TurnsTheModeOverAndShowsIt) {
    const auto window = make<UIWindow>(QRectF(0, 0, 200, 200));
    const auto button = make<NetworkSwitch>({});
    button->setImageOn(on, off);
    window->addSubview(button);
    window->makeKeyAndVisible();
    EXPECT_EQ(button->frame(), QRectF(0, 0, 55, 30));
    EXPECT_EQ(button->image(), off);
    Hand(*window).tap({20, 15});
    EXPECT_TRUE(RaNetworkSwitcher::shared().onlyWifiMode());
    EXPECT_EQ(button->image(), on);
    // The mode changes here without a tap, so the button has to follow the switcher rather than
    // count its own taps.
    RaNetworkSwitcher::shared().setOnlyWifiMode(false);
    EXPECT_EQ(button->image(), off);
}

TEST_F(OnlyWifi, PicturesWaitForANetworkThatMayBeUsed) {
    QBuffer png;
    picture(Qt::blue).pixels().save(&png, "PNG");
    LocalServer server;
    server.answer("/a.png", {.body = png.data().toStdString()});
    const QUrl url(QString::fromStdString(server.url("/a.png")));
    const auto view = make<UIImageView>({});
    GeneralParameter::sharedParameter();
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    for (const auto status : {NetworkStatus::NotReachable, NetworkStatus::ReachableViaWWAN}) {
        Reachability::pretend(status);
        wifiOnly_setImageWithURL(*view, url, off);
        EXPECT_EQ(view->image(), off);
    }
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    wifiOnly_setImageWithURL(*view, url, off);
    EXPECT_TRUE(RunLoop::runUntil([&] { return view->image() != off; }));
    EXPECT_EQ(view->image().pixels().pixelColor(5, 5), QColor(Qt::blue));
    // One request for three calls proves that the two refused statuses sent nothing; the
    // placeholder alone would not show that.
    EXPECT_EQ(server.requests().size(), 1);
}

} // namespace
