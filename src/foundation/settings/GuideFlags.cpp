/*
 * Keeps the seen guides in one setting, where marking adds a bit and leaves the others: 0x20 and
 * then 0x40 give 0x60.
 */
#include "foundation/settings/GuideFlags.h"

#include "foundation/storage/SettingsDictionary.h"

namespace {

constexpr char GuideFlagsKey[] = "GuideViewFlags";

unsigned seenGuides() {
    return sharedSettingsDictionary()->value(GuideFlagsKey).toUInt();
}

} // namespace

bool hasSeenGuide(GuideFlag guide) {
    return (seenGuides() & static_cast<unsigned>(guide)) != 0;
}

bool markGuideAsSeen(GuideFlag guide) {
    // Leaves before the setting is written again for nothing.
    if (hasSeenGuide(guide))
        return false;
    changeSetting(GuideFlagsKey, seenGuides() | static_cast<unsigned>(guide));
    return true;
}
