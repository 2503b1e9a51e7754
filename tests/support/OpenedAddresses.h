#pragma once

#include <QDesktopServices>
#include <QTextBrowser>

// While it lives, it gets the addresses that would open in the desktop's browser,
// mail program or file manager.
class OpenedAddresses : public QList<QUrl> {
public:
    OpenedAddresses() {
        // Any object with a signal that takes an address would do.
        QObject::connect(&desktop_, &QTextBrowser::anchorClicked, [this](const QUrl &url) { append(url); });
        for (const auto *scheme : Schemes)
            QDesktopServices::setUrlHandler(scheme, &desktop_, "anchorClicked");
    }
    ~OpenedAddresses() {
        for (const auto *scheme : Schemes)
            QDesktopServices::unsetUrlHandler(scheme);
    }

private:
    static constexpr const char *Schemes[] = {"http", "https", "mailto", "tel", "weixin", "file"};
    QTextBrowser desktop_;
};
