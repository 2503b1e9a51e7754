#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "foundation/settings/TypedSettings.h"
#include "platform/core/Notice.h"

#include <QString>
#include <atomic>

namespace Notices {
// Downloads have to start or to stop, because the download mode was changed.
inline constexpr Notice<> SettingChangeToDownloadSongAlways{u"SettingChangeToDownloadSongAlways"};
inline constexpr Notice<> SettingChangeToStopDownloadSong{u"SettingChangeToStopDownloadSong"};
} // namespace Notices

// The user's main preferences, typed. They live in the settings dictionary, whose keys others change too.
// Changes are made on the main thread.
class RaSetting : public RaBaseSingleton<RaSetting> {
public:
    static RaSetting &currentSettings() { return shared(); }

    // Stores the default of every preference that is missing.
    void loadSettings();

    int repeatMode() const; // of the play queue, 0 to 3; can be watched as the key "repeatMode"
    void setRepeatMode(int mode);
    QVariant valueForKey(const QString &key) const override;

    // The quality of online songs when listening, by its code at the service, 0 to 5. The settings screen
    // offers rows for some of them; the row is what is stored.
    int auditionQualityInCell() const { return auditionQuality_; }
    void setAuditionQualityInCell(int quality);
    int rowOfAuditionQuality() const;
    static int auditionQualityOfRow(int row);
    static QString auditionQualityTitleOfRow(int row);
    static QString auditionQualitydetailTitleOfRow(int row);
    // The one to ask the service for: on Wi-Fi a good one, whatever was chosen.
    static int getAuditionType();

    bool isListenAndSave() const;
    void setIsListenAndSave(bool on);
    bool isLyricLightAlwaysOn() const;
    void setIsLyricLightAlwaysOn(bool on);
    bool isRemberRecentPlayedProgress() const;
    void setIsRemberRecentPlayedProgress(bool on);
    bool isLandscapeEnabled() const;
    void setIsLandscapeEnabled(bool on);
    bool isShakeSwitchEnabled() const;
    void setIsShakeSwitchEnabled(bool on);

    DownloadMode downLoadSong() const; // of the songs that the user asks for
    void setDownLoadSong(DownloadMode mode);

    // For the sleep timer's screens, until the program ends.
    int sleepTimePresetIndex = 0;
    double customSleepDuration = 0; // seconds

private:
    friend RaBaseSingleton;
    RaSetting() { loadSettings(); }

    std::atomic<int> auditionQuality_ = 1;
};
