/*
 * Copies the device facts into members when the instance is made, so they must be set before its
 * first use; later changes don't show here. The identifier and the free space are asked for at
 * each call instead.
 */
#include "foundation/device/DeviceDescription.h"

#include "foundation/device/DeviceFacts.h"
#include "foundation/device/DeviceIdentifier.h"
#include "platform/core/Home.h"

#include <filesystem>

namespace {

CharacterSize characterSize(double fontSize) {
    const auto width = [&](const QString &text) {
        return static_cast<float>(deviceFacts().textWidth(text, fontSize));
    };
    CharacterSize size;
    int number = 1;
    for (auto &digits : size.digitsWidth) {
        // The sample numbers are 5, 14, 104, 1004 and so on, one digit longer each time.
        digits = width(QString::number(number + 4));
        number *= 10;
    }
    size.doubleBlankWidth = width(QStringLiteral("  "));
    return size;
}

} // namespace

// Only what precedes the first dot counts as the main version: "8.1" gives 8.
DeviceDescription::DeviceDescription()
    : mainSystemVersion_(deviceFacts().systemVersion.section(u'.', 0, 0).toInt()),
      isPad_(deviceFacts().isPad),
      isIPhone5Screen_(deviceFacts().screenPixels == QSize(640, 1136)),
      isRetainScreen_(deviceFacts().screenScale == 2),
      characterSizeForFont16_(characterSize(16)),
      characterSizeForFont14_(characterSize(14)) {}

QString DeviceDescription::UUID() {
    return keptIdentifier(QStringLiteral("$ORVAN_SERVICE$"), QStringLiteral("$ORVAN_UUID$"), newUuidText);
}

qint64 DeviceDescription::freeDiskSpaceInBytes() {
    std::error_code unknown;
    // With an error code passed, space reports failure by the largest unsigned value instead of
    // throwing, and the cast turns that into -1.
    return static_cast<qint64>(std::filesystem::space(Home::documents().toStdString(), unknown).available);
}
