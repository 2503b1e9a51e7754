#include "foundation/settings/RaSetting.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"

#include <algorithm>
#include <array>

namespace {

const QString on = QStringLiteral("On");
const QString off = QStringLiteral("Off");
const QString repeatModeKey = QStringLiteral("RepeatMode");
const QString auditionQualityKey = QStringLiteral("AuditionQuality");
const QString downloadSongKey = QStringLiteral("DownloadSong");
const std::array downloadModes = {off, on, QStringLiteral("WiFi")};

struct Switch {
    QString key;
    QString defaultText;
    bool isOnlyOnByName = false; // else any text but "Off" is on

    bool isOn() const {
        const auto text = settingOrDefault(key, defaultText).toString();
        return isOnlyOnByName ? text == on : text != off;
    }
    void set(bool value) const {
        if (value != isOn())
            changeSetting(key, value ? on : off);
    }
};

const Switch listenAndSave{QStringLiteral("ListenAndSave"), off, true};
const Switch lyricLight{QStringLiteral("LyricLightAlwaysOn"), off};
const Switch recentProgress{QStringLiteral("RemeberRecentPlayedSong"), on};
const Switch landscape{QStringLiteral("LandscapeEnabled"), on};
const Switch shake{QStringLiteral("ShakeSwitchEnabled"), off};

// By quality code.
constexpr std::array rows = {4, 0, 1, 0, 2, 3};

QString textOfRow(const char *key, int row) {
    return Bundle::text(QString::fromLatin1(key) + QString::number(row + 1));
}

} // namespace

void RaSetting::loadSettings() {
    setRepeatMode(repeatMode());
    setAuditionQualityInCell(
        auditionQualityOfRow(static_cast<int>(Values::integer(settingOrDefault(auditionQualityKey, 0)))));
    for (const auto *one : {&lyricLight, &recentProgress, &landscape, &shake, &listenAndSave})
        one->isOn();
    downLoadSong();
}

int RaSetting::repeatMode() const {
    const auto mode = Values::integer(settingOrDefault(repeatModeKey, QStringLiteral("0")));
    return mode >= 0 && mode <= 3 ? static_cast<int>(mode) : 0;
}

void RaSetting::setRepeatMode(int mode) {
    changeSetting(repeatModeKey, QString::number(mode >= 0 && mode <= 3 ? mode : 0));
}

void RaSetting::setAuditionQualityInCell(int quality) {
    auditionQuality_ = quality >= 0 && quality <= 5 ? quality : 1;
    changeSetting(auditionQualityKey, rowOfAuditionQuality());
}

int RaSetting::rowOfAuditionQuality() const {
    return rows.at(static_cast<std::size_t>(auditionQuality_.load()));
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

bool RaSetting::isListenAndSave() const {
    return listenAndSave.isOn();
}
void RaSetting::setIsListenAndSave(bool value) {
    listenAndSave.set(value);
}
bool RaSetting::isLyricLightAlwaysOn() const {
    return lyricLight.isOn();
}
void RaSetting::setIsLyricLightAlwaysOn(bool value) {
    lyricLight.set(value);
}
bool RaSetting::isRemberRecentPlayedProgress() const {
    return recentProgress.isOn();
}
void RaSetting::setIsRemberRecentPlayedProgress(bool value) {
    recentProgress.set(value);
}
bool RaSetting::isLandscapeEnabled() const {
    return landscape.isOn();
}
void RaSetting::setIsLandscapeEnabled(bool value) {
    landscape.set(value);
}
bool RaSetting::isShakeSwitchEnabled() const {
    return shake.isOn();
}
void RaSetting::setIsShakeSwitchEnabled(bool value) {
    shake.set(value);
}

DownloadMode RaSetting::downLoadSong() const {
    const auto text = settingOrDefault(downloadSongKey, downloadModes[2]).toString();
    return text == downloadModes[2] ? DownloadMode::WiFi : text == on ? DownloadMode::On : DownloadMode::Off;
}

void RaSetting::setDownLoadSong(DownloadMode mode) {
    const auto old = downLoadSong();
    if (mode == old)
        return;
    changeSetting(downloadSongKey, downloadModes.at(static_cast<std::size_t>(mode)));

    const auto &network = GeneralParameter::sharedParameter();
    if (old == DownloadMode::WiFi && mode == DownloadMode::On && network.hasActiveNetwork())
        Notices::SettingChangeToDownloadSongAlways.post();
    else if (mode == DownloadMode::WiFi && network.isCellular())
        Notices::SettingChangeToStopDownloadSong.post();
}
