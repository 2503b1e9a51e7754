#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/PropertyList.h"
#include "support/TemporaryHome.h"

#include <csignal>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr char HomeVariable[] = "ORVAN_TEST_HOME";

// Another process, which is killed while it goes on changing its settings.
void changeSettingsUntilKilled(int changes) {
    Home::setPath(qEnvironmentVariable(HomeVariable));
    std::atomic<int> saved = -1;
    const std::thread killer([&] {
        saved.wait(-1);
        while (saved < changes)
            std::this_thread::yield();
        kill(getpid(), SIGKILL);
    });
    for (int i = 0; true; ++i) {
        changeSetting("text", QString(1000 * (i % 50), 'x'));
        changeSetting("count", i);
        sharedSettingsDictionary()->save();
        saved = i;
        saved.notify_one();
    }
}

TEST(Restart, FindsWholeSettingsWheneverTheProgramWasKilled) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a process of its own, not a copy of this one
    std::optional<TemporaryHome> home;
    if (!qEnvironmentVariableIsSet(HomeVariable)) { // else this is the other process on its way
        home.emplace();
        qputenv(HomeVariable, Home::path().toUtf8());
    }
    for (int changes = 0; changes < 10; ++changes) {
        EXPECT_EXIT(changeSettingsUntilKilled(changes), testing::KilledBySignal(SIGKILL), "");
        const auto path = dataFolderPath() + "/Settings.plist";
        EXPECT_GE(PropertyList::readDictionary(path).value("count", -1).toInt(), changes);
        EXPECT_FALSE(QFile::exists(path + ".damaged"));
    }
    qunsetenv(HomeVariable);
}

} // namespace
