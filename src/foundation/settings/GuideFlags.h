#pragma once

// The guides and tips that are shown only once.
// Those that have been seen are stored as the bits of one number.
enum class GuideFlag : unsigned {
    SwitchTabs = 0x20,
    ClosePage = 0x40,
    BackToList = 0x80,
    MusicCircle = 0x400,
    Headset = 0x800,
    SoundEffects = 0x1000,
    SideBar = 0x2000,
};

[[nodiscard]] bool hasSeenGuide(GuideFlag guide);
bool markGuideAsSeen(GuideFlag guide); // false when it had been seen before
