/*
 * Translates switches and download modes to and from the texts in the settings dictionary. Most
 * reads go through settingOrDefault, which also stores a missing value, while isStoredAsOn looks
 * without storing. Nothing is cached here.
 */
#include "foundation/settings/TypedSettings.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/SettingsDictionary.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr char Off[] = "Off";
constexpr char On[] = "On";
// In the order of the DownloadMode numbers, which serve as the index both ways: "WiFi" at 2 is
// mode 2.
constexpr const char *ModeNames[] = {Off, On, "WiFi"};

const char *nameOf(DownloadMode mode) {
    return ModeNames[static_cast<int>(mode)];
}

} // namespace

bool SwitchSetting::isOn() const {
    return settingOrDefault(key, isOnAtFirst ? On : Off) != Off;
}

bool SwitchSetting::isStoredAsOn() const {
    return sharedSettingsDictionary()->value(key) == On;
}

void SwitchSetting::set(bool on) const {
    changeSetting(key, on ? On : Off);
}

std::optional<DownloadMode> DownloadModeSetting::mode() const {
    const auto *name = std::ranges::find(ModeNames, settingOrDefault(key, nameOf(atFirst)).toString());
    if (name == std::end(ModeNames))
        return std::nullopt;
    return static_cast<DownloadMode>(name - ModeNames);
}

bool DownloadModeSetting::allowsDownload() const {
    // An unknown text gives no value, which differs from both WiFi and Off and so allows the
    // download.
    const auto wanted = mode();
    return wanted == DownloadMode::WiFi ? GeneralParameter::sharedParameter().isWiFi()
                                        : wanted != DownloadMode::Off;
}

void DownloadModeSetting::set(DownloadMode mode) const {
    changeSetting(key, nameOf(mode));
}
