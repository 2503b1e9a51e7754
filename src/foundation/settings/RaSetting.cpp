/*
 * Gives typed access to the user's main preferences, which live as values in the settings
 * dictionary. The online quality is also kept in an atomic member, because the dictionary holds
 * only its screen row. Loading runs in the constructor and sets that member from the row; its
 * other reads matter because they store missing defaults. A change of the repeat mode is told to
 * those who watch its key, and one of the download mode may post a notice.
 */
#include "foundation/settings/RaSetting.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"

#include <algorithm>
#include <array>

namespace {

const QString RepeatModeKey = QStringLiteral("RepeatMode");
const QString ObservedRepeatMode = QStringLiteral("repeatMode");
const QString AuditionQualityKey = QStringLiteral("AuditionQuality");

constexpr SwitchSetting ListenAndSave{"ListenAndSave"};
constexpr SwitchSetting LyricLight{"LyricLightAlwaysOn"};
constexpr SwitchSetting RecentProgress{"RemeberRecentPlayedSong", true};
constexpr SwitchSetting Landscape{"LandscapeEnabled", true};
constexpr SwitchSetting Shake{"ShakeSwitchEnabled"};
constexpr DownloadModeSetting DownloadSong{"DownloadSong", DownloadMode::WiFi};

// By quality code.
constexpr std::array Rows = {4, 0, 1, 0, 2, 3};

// Rows count from 0 but the text keys from 1: row 0 looks up "Online Music Quality 1".
QString textOfRow(const char *key, int row) {
    return Bundle::text(QString::fromLatin1(key) + QString::number(row + 1));
}

} // namespace

void RaSetting::loadSettings() {
    // Writing back what was read also replaces a stored mode outside 0 to 3 by 0.
    setRepeatMode(repeatMode());
    setAuditionQualityInCell(
        auditionQualityOfRow(static_cast<int>(Values::integer(settingOrDefault(AuditionQualityKey, 0)))));
    // Called only to store missing defaults; the results are dropped.
    for (const auto *one : {&LyricLight, &RecentProgress, &Landscape, &Shake, &ListenAndSave})
        one->isOn();
    downLoadSong();
}

int RaSetting::repeatMode() const {
    const auto mode = Values::integer(settingOrDefault(RepeatModeKey, QStringLiteral("0")));
    return mode >= 0 && mode <= 3 ? static_cast<int>(mode) : 0;
}

void RaSetting::setRepeatMode(int mode) {
    const int old = repeatMode();
    changeSetting(RepeatModeKey, QString::number(mode >= 0 && mode <= 3 ? mode : 0));
    keyDidChange({ObservedRepeatMode, old, repeatMode()});
}

QVariant RaSetting::valueForKey(const QString &key) const {
    return key == ObservedRepeatMode ? QVariant(repeatMode()) : QVariant();
}

// A code outside 0 to 5 becomes 1. Code 3 shares row 0 with code 1, so it comes back as 1 at the
// next load, though the getter gives 3 until then.
void RaSetting::setAuditionQualityInCell(int quality) {
    auditionQuality_ = quality >= 0 && quality <= 5 ? quality : 1;
    changeSetting(AuditionQualityKey, rowOfAuditionQuality());
}

int RaSetting::rowOfAuditionQuality() const {
    return Rows.at(static_cast<std::size_t>(auditionQuality_.load()));
}

int RaSetting::auditionQualityOfRow(int row) {
    switch (row) {
    case 1:
        return 2;
    case 2:
        return 4;
    case 3:
        return 5;
    case 4:
        return 0;
    default:
        return 1;
    }
}

QString RaSetting::auditionQualityTitleOfRow(int row) {
    return textOfRow("Online Music Quality ", row);
}

QString RaSetting::auditionQualitydetailTitleOfRow(int row) {
    return textOfRow("Online Music Quality Deatail ", row);
}

int RaSetting::getAuditionType() {
    return GeneralParameter::sharedParameter().isWiFi() ? 4 : currentSettings().auditionQualityInCell();
}

// Any text but "On" counts as off here, whereas the other switches take any text but "Off" as on.
bool RaSetting::isListenAndSave() const {
    return ListenAndSave.isStoredAsOn();
}
void RaSetting::setIsListenAndSave(bool value) {
    ListenAndSave.set(value);
}
bool RaSetting::isLyricLightAlwaysOn() const {
    return LyricLight.isOn();
}
void RaSetting::setIsLyricLightAlwaysOn(bool value) {
    LyricLight.set(value);
}
bool RaSetting::isRemberRecentPlayedProgress() const {
    return RecentProgress.isOn();
}
void RaSetting::setIsRemberRecentPlayedProgress(bool value) {
    RecentProgress.set(value);
}
bool RaSetting::isLandscapeEnabled() const {
    return Landscape.isOn();
}
void RaSetting::setIsLandscapeEnabled(bool value) {
    Landscape.set(value);
}
bool RaSetting::isShakeSwitchEnabled() const {
    return Shake.isOn();
}
void RaSetting::setIsShakeSwitchEnabled(bool value) {
    Shake.set(value);
}

DownloadMode RaSetting::downLoadSong() const {
    return DownloadSong.mode().value_or(DownloadMode::Off);
}

void RaSetting::setDownLoadSong(DownloadMode mode) {
    const auto old = downLoadSong();
    if (mode == old)
        return;
    // Stored before the notices, so that whoever gets one already reads the new mode.
    DownloadSong.set(mode);

    const auto &network = GeneralParameter::sharedParameter();
    // Going from WiFi to On posts only if there is a network, and going from Off to On posts
    // nothing. Choosing WiFi stops downloads only while the network is cellular.
    if (old == DownloadMode::WiFi && mode == DownloadMode::On && network.hasActiveNetwork())
        Notices::SettingChangeToDownloadSongAlways.post();
    else if (mode == DownloadMode::Off || (mode == DownloadMode::WiFi && network.isCellular()))
        Notices::SettingChangeToStopDownloadSong.post();
}
