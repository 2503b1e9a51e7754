#include "shell/settings/WifiUploadController.h"

#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "platform/net/LocalNetwork.h"
#include "platform/net/Reachability.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

namespace {
constexpr double PictureHeight = 98;
} // namespace

WifiUploadController::WifiUploadController(const QString &folder, quint16 port) : port_(port) {
    themeInsensitive = true;
    httpServer_.setUploadFileSavePath(folder);
    httpServer_.setDocumentRoot(Bundle::pathForResource("www"));
}

void WifiUploadController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    column_ = contentView()->add<UIView>({0, 0, 320, 310});
    const auto address = localWiFiIPAddress();
    const bool isStarted = !address.isEmpty() && httpServer_.start(port_);
    if (address.isEmpty())
        showNoWifi();
    else
        showAddress(isStarted ? QString("http://%1:%2").arg(address).arg(httpServer_.port()) : QString());
    setNeedSetContentInset();
    if (!address.isEmpty() && !isStarted)
        showAlert(Bundle::text("StartWifiFailed"), portIsTaken(), Bundle::text("确定"));
}

NavigationItemPtr WifiUploadController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("ImportViaWifi"));
}

QString WifiUploadController::localWiFiIPAddress() const {
    return Reachability::localAddress();
}

void WifiUploadController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (!column_)
        return;
    const auto area = freeArea();
    const bool hasRoomForPicture = area.height() >= column_->bounds().height();
    if (picture_)
        picture_->setHidden(!hasRoomForPicture);
    column_->setCenter((area.center() - QPointF(0, hasRoomForPicture ? 0 : PictureHeight / 2)).toPoint());
}

void WifiUploadController::showAddress(const QString &address) {
    picture_ = column_->add<UIImageView>({57, 0, 206, PictureHeight}, UIImage::named("WIFI.png"));
    if (address.isNull()) {
        addLine(118, 16, colors().warning, Bundle::text("StartWifiFailed"));
        return addLine(146, 13, colors().secondaryText, portIsTaken());
    }
    addLine(118, 16, colors().accent, Bundle::text("InputUrlOnPC"));
    column_->add<UIImageView>({35, 156, 250, 40}, UIImage::named("wifi_addr_bg.png"));
    addLine(161, 17, Qt::white, address);

    const auto network = wifiNetworkName();
    addLine(232, 16, colors().text,
            stringWithFormat(Bundle::text("SendSongsViaWifi"),
                             {network.isNull() ? Bundle::text("Local Network") : network}));
    const auto warning = Bundle::text("KeepPageOnWhileSending");
    addLine(262, 13, colors().secondaryText, warning);
    column_->add<UIImageView>({(320 - textSize(warning, systemFont(13)).width()) / 2 - 17, 271, 12, 12},
                              UIImage::named("WIFI-alert.png"));
}

QString WifiUploadController::portIsTaken() const {
    return stringWithFormat(Bundle::text("Upload Port Taken"), {QString::number(port_)});
}

void WifiUploadController::showNoWifi() {
    column_->add<UIImageView>({105, 40, 110, 110}, UIImage::named("No-WIFI.png"));
    addLine(170, 19, colors().text, Bundle::text("NoWifi"));
    addLine(204, 15, colors().secondaryText, Bundle::text("RetryAfterCheck"));
}

void WifiUploadController::addLine(double top, double fontSize, const QColor &color, const QString &text) {
    column_->add<UILabel>({10, top, 300, 30}, systemFont(fontSize), color, Alignment::Center, text);
}
