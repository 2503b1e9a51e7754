#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/PropertyList.h"
#include "support/TemporaryHome.h"

#include <QCoreApplication>
#include <csignal>
#include <cstdio>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

constexpr int longText = 5'000'000;

// These two are programs of their own, which the tests below run.
TEST(OtherProcess, DISABLED_ChangesSettingsForEver) {
    for (int i = 0; true; ++i) {
        changeSetting("text", QString(1000 * (i % 50), 'x'));
        changeSetting("count", i);
        sharedSettingsDictionary()->save();
        std::printf("%d saved %d\n", getpid(), i);
        std::fflush(stdout);
    }
}
TEST(OtherProcess, DISABLED_ChangesASettingAndEnds) {
    changeSetting("last", QString(longText, 'x')); // still on its way to the disk when the program ends
}

class Restart : public testing::Test {
protected:
    // What the program says can be read from there.
    static std::FILE *start(const char *test) {
        const auto command = QStringLiteral("exec env ORVAN_HOME='%1' '%2' --gtest_also_run_disabled_tests "
                                            "--gtest_filter=OtherProcess.DISABLED_%3")
                                 .arg(Home::path(), QCoreApplication::applicationFilePath(), test);
        return popen(qUtf8Printable(command), "r");
    }
    static QVariantMap stored() { return PropertyList::readDictionary(dataFolderPath() + "/Settings.plist"); }

    TemporaryHome home;
};

TEST_F(Restart, FindsWholeSettingsWheneverTheProgramWasKilled) {
    for (int kills = 0; kills < 10; ++kills) {
        auto *program = start("ChangesSettingsForEver");
        ASSERT_TRUE(program);
        pid_t process = 0;
        int saved = -1;
        char line[200];
        while (saved < kills && std::fgets(line, sizeof line, program))
            std::sscanf(line, "%d saved %d", &process, &saved);
        ASSERT_EQ(saved, kills);
        EXPECT_EQ(kill(process, SIGKILL), 0);
        pclose(program);
        EXPECT_GE(stored()["count"].toInt(), saved);
        EXPECT_FALSE(QFile::exists(dataFolderPath() + "/Settings.plist.damaged"));
    }
}

TEST_F(Restart, FindsTheLastChangeBeforeTheEnd) {
    auto *program = start("ChangesASettingAndEnds");
    ASSERT_TRUE(program);
    while (std::fgetc(program) != EOF) {
    }
    EXPECT_EQ(pclose(program), 0);
    EXPECT_EQ(stored()["last"].toString().size(), longText);
}

} // namespace
