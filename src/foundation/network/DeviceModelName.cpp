/*
 * Translates a machine name into the service's name by searching a fixed table from top to bottom.
 */
#include "foundation/network/DeviceModelName.h"

#include <algorithm>
#include <iterator>

namespace {

struct Model {
    const char *machine;
    const char *name;
};
// Several machines may share a name, as iPhone3,1 to iPhone3,3 do. The first row for a machine
// wins, so a second row for the same one would have no effect.
constexpr Model Models[] = {
    {"iPhone1,1", "iPhone"},
    {"iPhone1,2", "iPhone3G"},
    {"iPhone2,1", "iPhone3GS"},
    {"iPhone3,1", "iPhone4"},
    {"iPhone3,2", "iPhone4"},
    {"iPhone3,3", "iPhone4"},
    {"iPhone4,1", "iPhone4S"},
    {"iPhone5,1", "iPhone5"},
    {"iPhone5,2", "iPhone5"},
    {"iPhone5,3", "iPhone5C"},
    {"iPhone5,4", "iPhone5C"},
    {"iPhone6,1", "iPhone5S"},
    {"iPhone6,2", "iPhone5S"},
    {"iPod1,1", "iTouch"},
    {"iPod2,1", "iTouch2"},
    {"iPod3,1", "iTouch3"},
    {"iPod4,1", "iTouch4"},
    {"iPod5,1", "iTouch5"},
    {"iPad1,1", "iPad"},
    {"iPad2,1", "iPad2"},
    {"iPad2,5", "iPad Mini (WiFi)"},
    {"iPad2,6", "iPad Mini (GSM)"},
    {"iPad2,7", "iPad Mini (CDMA)"},
    {"iPad3,1", "iPad 3 (WiFi)"},
    {"iPad3,2", "iPad 3 (GSM)"},
    {"iPad3,3", "iPad 3 (CDMA)"},
    {"iPad3,4", "iPad 4 (WiFi)"},
    {"iPad3,5", "iPad 4 (GSM)"},
    {"iPad3,6", "iPad 4 (CDMA)"},
    {"iPad4,1", "iPad Air"},
    {"i386", "iPhone Simulator"},
    {"x86_64", "iPhone Simulator"},
};

} // namespace

QString deviceModelName(const QString &machine) {
    const auto *known = std::find_if(std::begin(Models), std::end(Models), [&](const Model &model) {
        // The whole name has to match, capitals included; "iPad2" alone doesn't find "iPad2,1".
        return machine == QLatin1String(model.machine);
    });
    // iPad4,2 has no row, so it comes back as "iPad4,2".
    return known == std::end(Models) ? machine : QString::fromLatin1(known->name);
}
