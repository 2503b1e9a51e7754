/*
 * Answers for the screen and the program by way of the key window, which is looked up anew in each
 * call because there may be none. Sizes then fall back to a fixed pad or to Qt's own screen, the
 * program counts as inactive, and changes to the status bar are dropped. Links go to the desktop
 * once their scheme has been checked.
 */
#include "platform/ui/window/Application.h"

#include "platform/ui/window/StatusBar.h"
#include "platform/ui/window/UIWindow.h"

#include <QDesktopServices>
#include <QFile>
#include <QGuiApplication>
#include <QScreen>
#include <QStandardPaths>
#include <QWidget>
#include <algorithm>

namespace {
constexpr QRectF Pad(0, 0, 768, 1024);
constexpr double HideSeconds = 0.25;

// The desktop's lists of programs and what they open, as the installed programs and the user have set them.
bool isOpenedByAProgram(const QString &scheme) {
    QStringList lists;
    for (const auto &folder : QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation))
        lists << folder + "/mimeinfo.cache" << folder + "/mimeapps.list";
    for (const auto &folder : QStandardPaths::standardLocations(QStandardPaths::GenericConfigLocation))
        lists << folder + "/mimeapps.list";
    // The '=' ends the name, so that weixin doesn't match a longer scheme that begins the same
    // way.
    const auto key = "x-scheme-handler/" + scheme.toLatin1() + '=';
    return std::ranges::any_of(lists, [&](const QString &list) {
        QFile file(list);
        // Many of these lists don't exist, and one that can't be opened counts as empty.
        if (!file.open(QIODevice::ReadOnly))
            return false;
        bool isRemoved = false;
        while (!file.atEnd()) {
            const auto line = file.readLine().trimmed();
            // A header holds for the lines up to the next one; those under "[Removed" don't count.
            if (line.startsWith('['))
                isRemoved = line.startsWith("[Removed");
            else if (!isRemoved && line.startsWith(key) && line.size() > key.size())
                return true;
        }
        return false;
    });
}
} // namespace

QRectF Screen::bounds() {
    const auto *window = UIWindow::keyWindow();
    return window ? QRectF({}, window->bounds().size()) : Pad;
}

double Screen::scale() {
    const auto *window = UIWindow::keyWindow();
    return window ? window->scale() : qGuiApp->devicePixelRatio();
}

QSize Screen::pixels() {
    const auto size = (bounds().size() * scale()).toSize();
    // A window of 1024 by 768 points at scale 2 gives 1536 by 2048.
    return {std::min(size.width(), size.height()), std::max(size.width(), size.height())};
}

QSize Screen::displayPixels() {
    auto *window = UIWindow::keyWindow();
    const auto *display = window ? window->surface().screen() : qGuiApp->primaryScreen();
    // Qt's size is in device-independent pixels: 1920 by 1080 at a ratio of 2 gives 3840 by 2160,
    // not turned upright.
    return display ? (QSizeF(display->size()) * display->devicePixelRatio()).toSize() : pixels();
}

Orientation Application::orientation() {
    const auto size = Screen::bounds().size();
    // A square counts as Portrait.
    return size.width() > size.height() ? Orientation::LandscapeRight : Orientation::Portrait;
}

bool Application::isActive() {
    auto *window = UIWindow::keyWindow();
    // The window's surface turns its updates off while it is minimised or hidden, so this doesn't
    // depend on the focus.
    return window && window->surface().updatesEnabled();
}

bool Application::openUrl(const QUrl &url) {
    return canOpenUrl(url) && QDesktopServices::openUrl(url);
}

bool Application::canOpenUrl(const QUrl &url) {
    static const QStringList schemes = {"http", "https", "mailto", "tel"};
    const auto scheme = url.scheme();
    // QUrl gives the scheme in lower case, so a plain comparison will do. Only weixin needs a
    // program registered for it, and the lists are read again each time.
    return url.isValid() && (schemes.contains(scheme) || (scheme == u"weixin" && isOpenedByAProgram(scheme)));
}

void Application::setStatusBarStyle(StatusBarStyle style) {
    if (auto *window = UIWindow::keyWindow())
        window->statusBar().setLight(style == StatusBarStyle::Light);
}

void Application::setStatusBarHidden(bool hidden, bool animated) {
    auto *window = UIWindow::keyWindow();
    if (!window)
        return;
    const auto bar = std::static_pointer_cast<StatusBar>(window->statusBar().shared_from_this());
    const auto change = [&] { bar->setAlpha(hidden ? 0 : 1); };
    if (animated)
        UIView::animate(HideSeconds, change);
    else
        change();
}
