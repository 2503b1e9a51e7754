#pragma once

#include "platform/core/Observation.h"

#include <QSize>
#include <QString>
#include <functional>

// What the program runs on, as the window system and the command line have it. Set once, when the application
// starts; by default a pad.
struct DeviceFacts {
    QString systemVersion = QStringLiteral("8.1");
    QString model = QStringLiteral("iPad4,1"); // the machine's own name for itself
    bool isPad = true;
    QSize screenPixels = {1536, 2048}; // upright
    double screenScale = 2;
    QString advertisingIdentifier = QStringLiteral(""); // there is none here

    // The width of a text in the system font of so many points.
    std::function<double(const QString &text, double fontSize)> textWidth = [](const QString &, double) {
        return 0.0;
    };
    // Tells, on the main thread, when the screen goes dark or lights up, and when it is locked or unlocked.
    enum class ScreenEvent { Blanked, Locked };
    using ScreenHandler = std::function<void(ScreenEvent, bool isOn)>;
    std::function<Observation(ScreenHandler)> watchScreen = [](const ScreenHandler &) {
        return Observation();
    };
};

[[nodiscard]] DeviceFacts &deviceFacts();
