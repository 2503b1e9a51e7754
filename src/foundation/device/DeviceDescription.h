#pragma once

#include "foundation/base/RaBaseSingleton.h"

#include <QString>
#include <array>
#include <atomic>

// What the caches take up, as last measured by the settings screens.
struct AppCacheUsage {
    qint64 lyricUsageBytes = 0;
    qint64 pictureUsageBytes = 0;
    qint64 auditionUsageBytes = 0;
    qint64 onlineSongsUsageBytes = 0;
    qint64 musicCircleUsageBytes = 0;
    qint64 autoDownloadUsageBytes = 0;
};

// Text widths for laying out numbers: of one to eight digits, and of two blanks.
struct CharacterSize {
    std::array<float, 8> digitsWidth{};
    float doubleBlankWidth = 0;
};

// The device that the program runs on, for screens and services.
class DeviceDescription : public RaBaseSingleton<DeviceDescription> {
public:
    static DeviceDescription &sharedDeviceDescription() { return shared(); }
    DeviceDescription();

    int mainSystemVersion() const { return mainSystemVersion_; }
    bool isPad() const { return isPad_; }
    bool isIPhone5Screen() const { return isIPhone5Screen_; }
    bool isRetainScreen() const { return isRetainScreen_; }
    const CharacterSize &characterSizeForFont16() const { return characterSizeForFont16_; }
    const CharacterSize &characterSizeForFont14() const { return characterSizeForFont14_; }

    // The program's own name for this device; it outlives a new installation.
    static QString UUID();

    static qint64 freeDiskSpaceInBytes(); // where the songs lie; -1 when it can't be told

    AppCacheUsage appCacheUsage; // main thread

private:
    int mainSystemVersion_;
    bool isPad_;
    bool isIPhone5Screen_;
    bool isRetainScreen_;
    CharacterSize characterSizeForFont16_;
    CharacterSize characterSizeForFont14_;
};
