/*
 * Gives a test a window with a white page that fills it, a hand to touch it, and helpers that
 * make, serve and read plain colours. Tests add a widget to the page, act with the hand and look
 * at colorAt().
 */
#pragma once

#include "support/Hand.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"
#include "themes/ThemeManage.h"

#include <QBuffer>
#include <QPainter>
#include <gmock/gmock.h>

// An empty window with a hand, for trying one widget.
class WidgetBench : public testing::Test {
protected:
    explicit WidgetBench(QSizeF size = {320, 480}) : window(make<UIWindow>({{}, size})) {
        window->makeKeyAndVisible();
        page = window->add<UIView>(window->bounds());
        page->setBackground(Qt::white);
    }

    static UIImage plain(const QColor &color, QSizeF size = {20, 20}) {
        return UIImage::draw(
            size, [&](QPainter &painter) { painter.fillRect(QRectF({}, size), color); });
    }
    static QString serve(LocalServer &server, const QString &color) {
        QBuffer png;
        plain(QColor(color)).pixels().save(&png, "PNG");
        // The path is the colour's name, so "red" is served at /red.
        const auto path = '/' + color.toStdString();
        server.answer(path, {.body = png.data().toStdString()});
        return QString::fromStdString(server.url(path));
    }
    QColor colorAt(QPointF point) {
        const auto picture = hand.picture();
        // The picture may be larger than the window, so the point is scaled by the ratio of their
        // widths.
        return picture.pixelColor((point * picture.width() / window->bounds().width()).toPoint());
    }
    void wear(const QString &skin) {
        ThemeManage::shared().replaceThemeWithThemeName(skin, SkinType::BuiltIn);
        RunLoop::settle();
        page->setBackground(SkinColors::current().ground);
    }

    TemporaryHome home;
    std::shared_ptr<UIWindow> window;
    // Refers to the window and so has to be declared after it.
    Hand hand{*window};
    ViewPtr page;
    Lifetime alive;
};
