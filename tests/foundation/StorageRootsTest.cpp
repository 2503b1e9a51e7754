/*
 * Checks that the data directories are made in a temporary home and that changed settings reach
 * Settings.plist there.
 */
#include "foundation/storage/StorageRoots.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/PropertyList.h"
#include "platform/core/RunLoop.h"
#include "support/TemporaryHome.h"

#include <QDir>
#include <gmock/gmock.h>

namespace {

class StorageRoots : public testing::Test {
protected:
    static QVariantMap stored() {
        // A changed setting is written later from the run loop, so the file is only worth reading
        // once that has settled.
        EXPECT_TRUE(RunLoop::settle());
        return PropertyList::readDictionary(dataFolderPath() + "/Settings.plist");
    }

    TemporaryHome home;
};

TEST_F(StorageRoots, AreMadeOnceAndNeverOverAFile) {
    setupStorageDirectories();
    EXPECT_TRUE(QFileInfo(dataFolderPath()).isDir());
    EXPECT_TRUE(ensureDirectoryExists(dataFolderPath()));
    EXPECT_TRUE(ensureDirectoryExists(home.path("a/b/c")));
    ASSERT_TRUE(writeAtomically(home.path("file"), "1"));
    EXPECT_FALSE(ensureDirectoryExists(home.path("file")));
    // A path that does not exist is no failure here.
    EXPECT_TRUE(excludeFromBackup(home.path("nothing")));
}

TEST_F(StorageRoots, SettingsAreWrittenBackAfterEachChange) {
    EXPECT_EQ(sharedSettingsDictionary()->all(), QVariantMap({{"SettingShowLockedScreenLyric", "On"}}));
    // A null value removes the key: the default disappears from the file as well, leaving
    // SleepTime alone in it.
    changeSetting("SettingShowLockedScreenLyric", {});
    EXPECT_EQ(settingOrDefault("SleepTime", "0"), "0");
    changeSetting("SleepTime", "5");
    EXPECT_EQ(settingOrDefault("SleepTime", "0"), "5");
    EXPECT_EQ(stored(), QVariantMap({{"SleepTime", "5"}}));
}

} // namespace
