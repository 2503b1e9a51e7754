#pragma once

#include "library/upload/HttpServer.h"
#include "screen-framework/NBaseFrameController.h"

// Takes songs from a browser on the same network until it is left, and shows the address to type there.
class WifiUploadController : public NBaseFrameController {
public:
    static constexpr quint16 UsualPort = 8888;

    explicit WifiUploadController(QString folder, quint16 port = UsualPort);

    void viewWillAppear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;

protected:
    virtual QString localWiFiIPAddress() const; // null without a network
    void setNeedSetContentInset() override;

private:
    class Column;

    std::shared_ptr<HttpServer> startedServer() const; // null when another program has the port
    void showAddress(const QString &address);          // null: the server could not start
    QString portIsTaken() const;
    void showNoWifi();
    void addLine(double top, double fontSize, const QColor &color, const QString &text);

    const QString folder_;
    const quint16 port_;
    std::shared_ptr<Column> column_;
    ViewPtr picture_; // above the address, where there is room
};
