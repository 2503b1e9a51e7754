#pragma once

#include "library/upload/HttpServer.h"
#include "screen-framework/NBaseFrameController.h"

// Takes songs from a browser on the same network for as long as it lives,
// and shows the address to type there.
class WifiUploadController : public NBaseFrameController {
public:
    static constexpr quint16 UsualPort = 8888;

    explicit WifiUploadController(const QString &folder, quint16 port = UsualPort);

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

protected:
    virtual QString localWiFiIPAddress() const; // null without a network
    void setNeedSetContentInset() override;

private:
    void showAddress(const QString &address); // null: the server could not start
    QString portIsTaken() const;
    void showNoWifi();
    void addLine(double top, double fontSize, const QColor &color, const QString &text);

    const quint16 port_;
    HttpServer httpServer_;
    ViewPtr column_;
    ViewPtr picture_; // above the address, where there is room
};
