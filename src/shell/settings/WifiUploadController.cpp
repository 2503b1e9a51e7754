/*
 * Runs a small web server for uploads and shows the address to type into a browser. When the
 * screen appears it builds a column of views that owns the server, so the server's life follows
 * the column's place in the window, not the screen's visibility. Without a local address no server
 * is started; with one, a failed start is told both on the page and in an alert.
 */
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

// Has the server, which runs on under other screens, but not once the window shows another part.
class WifiUploadController::Column : public UIView {
public:
    // Leaving the window drops this column's share of the server. The column itself may stay, and
    // viewWillAppear() replaces it as it finds no server in it.
    void didMoveToWindow() override {
        if (!window())
            server.reset();
    }
    std::shared_ptr<HttpServer> server;
};

WifiUploadController::WifiUploadController(QString folder, quint16 port)
    : folder_(std::move(folder)), port_(port) {
    themeInsensitive = true;
}

void WifiUploadController::viewWillAppear(bool animated) {
    NBaseFrameController::viewWillAppear(animated);
    // A server still held means the page is still right. Otherwise everything is rebuilt, so a
    // network that has come up since is noticed.
    if (column_ && column_->server)
        return;
    if (column_)
        column_->removeFromSuperview();
    column_ = contentView()->add<Column>({0, 0, 320, 310});
    const auto address = localWiFiIPAddress();
    if (!address.isEmpty())
        column_->server = startedServer();
    const auto &server = column_->server;
    // The address shows the server's own port, since a shared server may have been started by
    // another screen. A null string tells showAddress() that the start failed.
    if (address.isEmpty())
        showNoWifi();
    else
        showAddress(server ? QString("http://%1:%2").arg(address).arg(server->port()) : QString());
    // Comes after the column is filled, because it also decides whether the new picture fits.
    setNeedSetContentInset();
    if (!address.isEmpty() && !server)
        showAlert(Bundle::text("StartWifiFailed"), portIsTaken(), Bundle::text("确定"));
}

std::shared_ptr<HttpServer> WifiUploadController::startedServer() const {
    // A weak pointer, so that the columns alone keep the server alive. One that already runs is
    // handed out as it is, with the folder and port it was started with.
    static std::weak_ptr<HttpServer> running; // for another of these screens: the menu lies over the page
    if (auto server = running.lock())
        return server;
    const auto server = std::make_shared<HttpServer>();
    // Folder and root are set before the start, as requests may arrive from then on.
    server->setUploadFileSavePath(folder_);
    server->setDocumentRoot(Bundle::pathForResource("www"));
    if (!server->start(port_))
        return nullptr;
    running = server;
    return server;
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
    // The column is 310 high. With only 280 free the picture is hidden and the column moves up by
    // 49, half the picture's height: it then spans -64 to 246, and what remains below the picture,
    // 34 to 246, is centred.
    const bool hasRoomForPicture = area.height() >= column_->bounds().height();
    if (picture_)
        picture_->setHidden(!hasRoomForPicture);
    column_->setCenter((area.center() - QPointF(0, hasRoomForPicture ? 0 : PictureHeight / 2)).toPoint());
}

void WifiUploadController::showAddress(const QString &address) {
    picture_ = column_->add<UIImageView>({57, 0, 206, PictureHeight}, UIImage::named("WIFI.png"));
    // Null means a failed start; the page then names the port and shows no address.
    if (address.isNull()) {
        addLine(118, 16, colors().warning, Bundle::text("StartWifiFailed"));
        return addLine(146, 13, colors().secondaryText, portIsTaken());
    }
    addLine(118, 16, colors().accent, Bundle::text("InputUrlOnPC"));
    column_->add<UIImageView>({35, 156, 250, 40}, UIImage::named("wifi_addr_bg.png"));
    addLine(161, 17, Qt::white, address);

    const auto network = wifiNetworkName();
    // Falls back to a general word when the network's name is unknown.
    addLine(232, 16, colors().text,
            stringWithFormat(Bundle::text("SendSongsViaWifi"),
                             {network.isNull() ? Bundle::text("Local Network") : network}));
    const auto warning = Bundle::text("KeepPageOnWhileSending");
    addLine(262, 13, colors().secondaryText, warning);
    // Sets the sign just before the centred warning: a text 200 wide starts at 60, so the sign
    // stands from 43 to 55. The font must be that of the line above, or the measured width is
    // wrong.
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

// Lines span 300 of the column's 320, so centring the text centres it on the page as well.
void WifiUploadController::addLine(double top, double fontSize, const QColor &color, const QString &text) {
    column_->add<UILabel>({10, top, 300, 30}, systemFont(fontSize), color, Alignment::Center, text);
}
