/*
 * Turns a machine name into a type, a generation and a display name. The parser splits off the
 * letters and two numbers, then hands the numbers to the phone or pad rules; other devices take
 * the first number as their generation.
 */
#include "foundation/device/RaDeviceModel.h"

#include <QRegularExpression>

namespace {

void setiPhoneInfo(RaDeviceModel &model, int major, int minor) {
    model.deviceType = RaDeviceModel::Type::Phone;
    // iPhone1,2 gives generation 2 and iPhone3,1 gives 4, while iPhone6,1 gives 5.
    const bool isOneAhead = (major == 1 && minor == 2) || major == 2 || major == 3;
    model.deviceGeneration = major == 6 ? 5 : major + (isOneAhead ? 1 : 0);
    if (major == 4 || (major == 5 && minor > 2))
        model.deviceSmallGeneration = 2;
    else if (major == 6)
        model.deviceSmallGeneration = 3;
    model.deviceGenerationDes =
        model.deviceGeneration == 2 ? QStringLiteral("3G") : QString::number(model.deviceGeneration);
}

void setiPadInfo(RaDeviceModel &model, int major, int minor) {
    model.deviceType = RaDeviceModel::Type::Pad;
    // iPad3,4 gives generation 4 and iPad4,1 gives 5, but iPad2,5 stays at 2.
    const bool isOneAhead = (major == 3 && minor > 3) || (major > 3 && minor <= 3);
    const bool isSmall = (major == 2 || major == 4) && minor > 4;
    model.deviceGeneration = major + (isOneAhead ? 1 : 0);
    model.deviceSmallGeneration = isSmall ? 2 : 1;
    // Halving the major number makes iPad2,5 "Mini1" and iPad4,5 "Mini2".
    model.deviceGenerationDes =
        isSmall ? QStringLiteral("Mini") + QString::number(major / 2) : QString::number(major);
}

} // namespace

RaDeviceModel RaDeviceModel::parseDeviceModelString(const QString &machine) {
    // Text after the second number is ignored. Four digits at most keep toInt within range.
    static const QRegularExpression form(QStringLiteral("^(\\D+)(\\d{1,4})\\W(\\d{1,4})"));
    RaDeviceModel model;
    const auto parts = form.match(machine);
    if (!parts.hasMatch())
        return model;
    model.deviceTypeDes = parts.captured(1);
    const int major = parts.captured(2).toInt();
    const int minor = parts.captured(3).toInt();
    if (model.deviceTypeDes == u"iPhone") {
        setiPhoneInfo(model, major, minor);
    } else if (model.deviceTypeDes == u"iPad") {
        setiPadInfo(model, major, minor);
    } else {
        // deviceType stays Pod here, whatever the letters say.
        model.deviceGeneration = major;
        model.deviceGenerationDes = QString::number(major);
    }
    model.deviceOfficalName = model.deviceTypeDes + u' ' + model.deviceGenerationDes;
    return model;
}

bool RaDeviceModel::isSmallScreenAndLargethanFourGeneration() const {
    return deviceType != Type::Pad && deviceGeneration >= 4 && deviceSmallGeneration > 1;
}
