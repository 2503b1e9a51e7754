#pragma once

#include "foundation/storage/SettingsDictionary.h"

// What the frames read of the settings dictionary.

// The guides that have been seen, as bits of one number.
enum class GuideFlag : unsigned { SwitchTabs = 32, ClosePage = 64, BackToList = 128, SideBar = 0x2000 };

[[nodiscard]] inline unsigned guideFlags() {
    return sharedSettingsDictionary()->value(QStringLiteral("GuideViewFlags")).toUInt();
}

[[nodiscard]] inline bool hasSeenGuide(GuideFlag guide) {
    return guideFlags() & static_cast<unsigned>(guide);
}

inline void markGuideAsSeen(GuideFlag guide) {
    changeSetting(QStringLiteral("GuideViewFlags"), guideFlags() | static_cast<unsigned>(guide));
}

// The now-playing screen is to stay lying.
[[nodiscard]] inline bool isLandscapeLocked() {
    return !sharedSettingsDictionary()->value(QStringLiteral("LandscapeLocked")).toString().isEmpty();
}
