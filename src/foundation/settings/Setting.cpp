/*
 * Keeps setting values in a map in memory, which starts with an empty text for each key of a fixed
 * list. A mutex guards the map, and a change of a single value is told to the key's observers once
 * the mutex is released. Replacing the whole map tells nobody.
 */
#include "foundation/settings/Setting.h"

#include "platform/core/Values.h"

namespace {

constexpr const char *FirstKeys[] = {
    "SplashAudioMute",
    "AuditionQuality",
    "ListenAndSave",
    "AutoDownloadLyric",
    "AutoDownloadPicture",
    "DownloadSong",
    "DownloadBitrate",
    "NetChangeHint",
    "SettingShowScreenLyricWhenAppInBackground",
    "SettingShowChangeAudioTipWhenAppInBackground",
    "KSettingHeadsetSwitchSongTip",
    "LyricViewLyricAlignment",
    "LyricViewLyricKalaOk",
    "LyricViewLyricFading",
    "LyricViewLyricSlowScroll",
    "MainViewLyricDisplayMode",
    "RemeberRecentPlayedSong",
    "LyricLightAlwaysOn",
    "ShakeSwitchEnabled",
    "LandscapeEnabled",
    "SkinName",
    "SkinType",
    "MediaLibraryLastModificationDate",
    "UserMediaLibraryIdentifier",
    "DeveloperFlag",
    "LastCustomSleepTime",
    "CurrentVersion",
    "GuideViewFlags",
    "SwitchSongPrompt",
    "GeminUrlOfPlayer",
    "PlazaUpdateDate",
    "NewMarkers",
    "ReadNewMarker",
    "SortIdOfListAllSongs",
    "SortAscDesc",
    "BackgroundFilePath",
    "BackgroundType",
    "ThememID",
};

} // namespace

Setting::Setting() {
    for (const auto *key : FirstKeys)
        settingDictionary_.insert(QString::fromLatin1(key), QStringLiteral(""));
}

void Setting::setSettingValue(const QVariant &value, const QString &key) {
    if (key.isNull() || Values::isAbsent(value))
        return;
    QVariant old;
    {
        const std::lock_guard guard(lock_);
        // For a key not seen before, the subscript first inserts an invalid value, which is then
        // the old one.
        old = std::exchange(settingDictionary_[key], value);
    }
    // Outside the lock, because the mutex isn't recursive: an observer that reads a setting on
    // this thread would otherwise block forever.
    keyDidChange({key, old, value});
}

QVariant Setting::getSettinfValueForKey(const QString &key) const {
    const std::lock_guard guard(lock_);
    return settingDictionary_.value(key);
}

QVariantMap Setting::settingDictionary() const {
    const std::lock_guard guard(lock_);
    return settingDictionary_;
}

// Keys that the new map lacks are gone, those from the constructor included.
void Setting::setSettingDictionary(const QVariantMap &dictionary) {
    const std::lock_guard guard(lock_);
    settingDictionary_ = dictionary;
}
