/*
 * Follows the preferences from their setters to the settings file and back. RaSetting keeps the
 * current values and stores them under text keys; loading them again stands for the next start of
 * the program. The tests cover defaults, values out of range, a full disk, and the notices and key
 * observers that tell the rest of the program of a change.
 */
#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/settings/Setting.h"
#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/Bundle.h"
#include "platform/core/NotificationCenter.h"
#include "platform/core/PropertyList.h"
#include "platform/core/RunLoop.h"
#include "support/FullDisk.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class Preferences : public testing::Test {
protected:
    static QVariant stored(const char *key) { return sharedSettingsDictionary()->value(key); }

    // What the next start of the program finds.
    void startWith(const char *key, const QVariant &value) {
        changeSetting(key, value);
        settings.loadSettings();
    }

    TemporaryHome home;
    // Declared after the home, so that the shared settings are fetched when the temporary folder
    // is already in place.
    RaSetting &settings = RaSetting::currentSettings();
};

TEST_F(Preferences, TheFirstStartStoresTheDefaults) {
    settings.loadSettings();
    // The file is written later than the call, so the loop has to settle before it is read. The
    // whole dictionary is compared, so an extra key fails too.
    ASSERT_TRUE(RunLoop::settle());
    EXPECT_EQ(PropertyList::readDictionary(dataFolderPath() + "/Settings.plist"),
              QVariantMap({{"SettingShowLockedScreenLyric", "On"},
                           {"RepeatMode", "0"},
                           {"AuditionQuality", 0},
                           {"LyricLightAlwaysOn", "Off"},
                           {"RemeberRecentPlayedSong", "On"},
                           {"LandscapeEnabled", "On"},
                           {"ShakeSwitchEnabled", "Off"},
                           {"DownloadSong", "WiFi"},
                           {"ListenAndSave", "Off"}}));
    settings.setIsLandscapeEnabled(false);
    EXPECT_EQ(stored("LandscapeEnabled"), "Off");
}

TEST_F(Preferences, ThatAFullDiskRefusesAreToldOfAndStoredLater) {
    QStringList toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.append(text); };
    // Reads the file itself and not the settings in memory, which already hold the new value while
    // the disk is full.
    const auto onDisk = [] {
        EXPECT_TRUE(RunLoop::settle());
        return PropertyList::readDictionary(dataFolderPath() + "/Settings.plist").value("ListenAndSave");
    };
    EXPECT_EQ(onDisk(), "Off");
    {
        const FullDisk disk;
        settings.setIsListenAndSave(true);
        EXPECT_EQ(onDisk(), "Off");
    }
    EXPECT_THAT(toasts, ElementsAre(Bundle::text("Change Not Stored")));
    // A change of another setting writes the whole dictionary, and with it the "On" that was
    // refused before. No second toast appears.
    settings.setIsLandscapeEnabled(false);
    EXPECT_EQ(onDisk(), "On");
    EXPECT_EQ(toasts.size(), 1);
}

TEST_F(Preferences, OddValuesCountAsWhatTheyAreNearest) {
    for (const int mode : {7, -1}) {
        settings.setRepeatMode(mode);
        EXPECT_EQ(stored("RepeatMode"), "0");
    }
    // The same odd text is read differently by key: "yes" counts as on for ShakeSwitchEnabled and
    // as off for ListenAndSave.
    startWith("ShakeSwitchEnabled", "yes");
    startWith("ListenAndSave", "yes");
    EXPECT_TRUE(settings.isShakeSwitchEnabled());
    EXPECT_FALSE(settings.isListenAndSave());
    settings.setIsListenAndSave(true);
    EXPECT_EQ(stored("ListenAndSave"), "On");
}

TEST_F(Preferences, AQualityIsStoredAsItsRow) {
    settings.setAuditionQualityInCell(3);
    EXPECT_EQ(settings.auditionQualityInCell(), 3);
    // Quality 3 holds just until the next load: it is stored as row 0, which is read back as
    // quality 1.
    EXPECT_EQ(stored("AuditionQuality"), 0);
    settings.loadSettings();
    EXPECT_EQ(settings.auditionQualityInCell(), 1);

    // Rows and qualities are numbered differently: row 2 is quality 4. A quality out of range,
    // like 9, becomes 1.
    startWith("AuditionQuality", 2);
    EXPECT_EQ(settings.auditionQualityInCell(), 4);
    EXPECT_EQ(settings.rowOfAuditionQuality(), 2);
    settings.setAuditionQualityInCell(9);
    EXPECT_EQ(settings.auditionQualityInCell(), 1);
    for (int row = 0; row < 5; ++row) {
        settings.setAuditionQualityInCell(RaSetting::auditionQualityOfRow(row));
        EXPECT_EQ(settings.rowOfAuditionQuality(), row);
    }

    settings.setAuditionQualityInCell(2);
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    // The same choice gives another type on each network: quality 2 is type 2 on the mobile one
    // and type 4 on WiFi.
    EXPECT_EQ(RaSetting::getAuditionType(), 2);
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    EXPECT_EQ(RaSetting::getAuditionType(), 4);
}

TEST_F(Preferences, TheDownloadModeStartsAndStopsDownloads) {
    settings.loadSettings();
    std::vector<QString> posted;
    std::vector<Observation> watching;
    for (const char *name : {"SettingChangeToDownloadSongAlways", "SettingChangeToStopDownloadSong"})
        watching.push_back(NotificationCenter::defaultCenter().observe(
            name, [&](const Notification &notice) { posted.push_back(notice.name); }));

    GeneralParameter::sharedParameter();
    Reachability::pretend(NetworkStatus::NotReachable);
    // Without a network the mode is stored but no notice is posted, as there is nothing to start
    // or stop.
    settings.setDownLoadSong(DownloadMode::On);
    EXPECT_EQ(stored("DownloadSong"), "On");
    settings.setDownLoadSong(DownloadMode::WiFi);
    EXPECT_TRUE(posted.empty());

    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    settings.setDownLoadSong(DownloadMode::On);
    // Choosing the mode that is already set posts nothing, so three calls give two notices.
    settings.setDownLoadSong(DownloadMode::On);
    settings.setDownLoadSong(DownloadMode::WiFi);
    EXPECT_THAT(posted, ElementsAre("SettingChangeToDownloadSongAlways", "SettingChangeToStopDownloadSong"));
    // This fixture does not restore the network itself, so the test does.
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
}

TEST(ObservableSettings, TellOfEachKey) {
    auto &setting = Setting::shared();
    EXPECT_EQ(setting.getSettinfValueForKey("SkinName"), "");
    EXPECT_FALSE(setting.getSettinfValueForKey("Mine").isValid());
    std::vector<QVariant> told;
    const auto watching =
        setting.observeKey("Mine", [&](const KeyChange &change) { told.push_back(change.newValue); });
    setting.setSettingValue(1, "Mine");
    // An empty value takes the setting away without telling the observer, so it sees 1 twice and
    // nothing between.
    setting.setSettingValue({}, "Mine");
    setting.setSettingValue(1, "Mine");
    EXPECT_THAT(told, ElementsAre(1, 1));
    Setting::releasesharedInstance();
}

TEST_F(Preferences, TellOfEachChoiceOfTheRepeatMode) {
    std::vector<int> told;
    const auto watching = settings.observeKey(
        "repeatMode", [&](const KeyChange &change) { told.push_back(change.newValue.toInt()); },
        KeyObservable::FirstCall::AtOnce);
    // The first 0 comes from observing with AtOnce. Choosing 3 again is told again, and 4, being
    // out of range, is told as 0.
    for (const int mode : {3, 3, 4})
        settings.setRepeatMode(mode);
    EXPECT_EQ(told, (std::vector{0, 3, 3, 0}));
}

} // namespace
