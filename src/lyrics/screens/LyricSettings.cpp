/*
 * Translates the lyric settings to and from the strings of the shared settings dictionary.
 * stored() starts from the defaults and replaces what the dictionary has; store() reads that state
 * again and writes just the differences, so a default that was never changed gets no entry.
 */
#include "lyrics/screens/LyricSettings.h"

#include "foundation/storage/SettingsDictionary.h"

namespace {

constexpr auto AlignmentKey = "LyricViewLyricAlignment";
constexpr auto ModeKey = "MainViewLyricDisplayMode";

// store() picks the name by the number of the alignment, so the order here must be that of the
// enum.
constexpr std::pair<Alignment, const char *> AlignmentNames[] = {
    {Alignment::Left, "Left"}, {Alignment::Center, "Center"}, {Alignment::Right, "Right"}};

constexpr std::pair<bool LyricSettings::*, const char *> Switches[] = {
    {&LyricSettings::kalaOK, "LyricViewLyricKalaOk"},
    {&LyricSettings::fading, "LyricViewLyricFading"},
    {&LyricSettings::slowScroll, "LyricViewLyricSlowScroll"}};

} // namespace

LyricSettings LyricSettings::stored() {
    const auto dictionary = sharedSettingsDictionary();
    LyricSettings settings;
    for (const auto &[alignment, name] : AlignmentNames)
        if (dictionary->value(AlignmentKey) == name)
            settings.alignment = alignment;
    for (const auto &[on, key] : Switches)
        if (const auto value = dictionary->value(key); value.isValid())
            settings.*on = value != "Off";
    // Any mode stored under another name counts as Single.
    if (const auto mode = dictionary->value(ModeKey); mode.isValid() && mode != "MTVMode")
        settings.mainViewMode = MainViewLyricMode::Single;
    return settings;
}

void LyricSettings::store() const {
    const auto old = stored();
    if (alignment != old.alignment)
        changeSetting(AlignmentKey, AlignmentNames[static_cast<int>(alignment)].second);
    for (const auto &[on, key] : Switches)
        if (this->*on != old.*on)
            changeSetting(key, this->*on ? "On" : "Off");
    if (mainViewMode != old.mainViewMode)
        changeSetting(ModeKey, mainViewMode == MainViewLyricMode::Mtv ? "MTVMode" : "SingleMode");
}
