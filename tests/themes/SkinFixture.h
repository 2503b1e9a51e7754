#pragma once

#include "foundation/device/DeviceFacts.h"
#include "support/TemporaryHome.h"
#include "themes/ThemeUtil.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <gmock/gmock.h>

// A fresh home in which skins and backgrounds can be put.
class SkinFixture : public testing::Test {
protected:
    static constexpr QSize Pad{1536, 2048}, Phone{640, 960}, TallPhone{640, 1136};

    // Starts the program anew on that device.
    static void startOn(QSize pixels) {
        TemporaryHome::restart();
        deviceFacts().isPad = pixels == Pad;
        deviceFacts().screenPixels = pixels;
    }

    static void write(const QString &path, const QByteArray &bytes) {
        QFile file(path);
        ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()) && file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    static void writePicture(const QString &path, QSize size, const QColor &color = Qt::red) {
        QImage pixels(size, QImage::Format_RGB32);
        pixels.fill(color);
        ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()) && pixels.save(path));
    }

    // A few kilobytes of 50 million pixels: one of them may be read, two are too much for a skin.
    static QByteArray hugePicture() {
        QImage pixels(10'000, 5'000, QImage::Format_Mono);
        pixels.fill(1);
        QBuffer png;
        pixels.save(&png, "PNG");
        return png.data();
    }

    static QString install(const QString &name, const QByteArray &version = "4") {
        const auto path = ThemeUtil::skinPathWithFolderName(name, SkinType::Downloaded);
        write(path + "/play/skin.xml", "<Theme Ver='" + version + "'/>");
        write(path + "/list/skin-list.xml", "<Skin/>");
        writePicture(path + "/background.jpg", {30, 40});
        return path;
    }

    TemporaryHome home;
};
