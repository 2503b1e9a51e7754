#pragma once

#include "platform/ui/Types.h"

// Of the small lyric on the player's main page.
enum class MainViewLyricMode { Mtv = 0, Single = 1 };

// How the user wants lyrics shown. All but the last are for the lyric page.
struct LyricSettings {
    Alignment alignment = Alignment::Center;
    bool kalaOK = false;
    bool fading = true;
    bool slowScroll = true;
    MainViewLyricMode mainViewMode = MainViewLyricMode::Mtv;

    [[nodiscard]] static LyricSettings stored();
    void store() const;

    bool operator==(const LyricSettings &) const = default;
};
