#pragma once

#include <QString>

// The device's kind and generation, read from the machine's name for itself ("iPad2,5").
struct RaDeviceModel {
    enum class Type { Pod = 0, Phone = 1, Pad = 2 };

    QString deviceTypeDes; // null when the name has another form
    Type deviceType = Type::Pod;
    int deviceGeneration = 0;
    int deviceSmallGeneration = 1;
    QString deviceGenerationDes;
    QString deviceOfficalName; // as people call it: "iPad Mini1"

    static RaDeviceModel parseDeviceModelString(const QString &machine);
    bool isSmallScreenAndLargethanFourGeneration() const;
};
