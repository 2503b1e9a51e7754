/*
 * Checks the built-in and the user's own equalizer presets through the shared manager and through
 * what it stores in the settings and the cache files. Each test has a temporary home, and
 * TemporaryHome::restart() plays the next start of the program, so a check after it sees only what
 * was stored. The user's own presets are spread over three lists, Names, Values and MusicStyle,
 * one file each. Several tests therefore damage, hold back or withhold one of the files and expect
 * whole presets again.
 */
#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/PropertyList.h"
#include "support/TemporaryHome.h"
#include "support/UnreadableFile.h"

#include <QDir>
#include <gtest/gtest.h>
#include <set>

namespace {

class Presets : public testing::Test {
protected:
    static TAEqualizerPresetsManager &presets() { return TAEqualizerPresetsManager::sharedInstance(); }
    static EqualizerLevels all(int level) { return EqualizerLevels(10, level); }
    // The same form serves the entries of the Values file and the unsaved curve in the settings.
    static QVariant stored(int level) { return storedLevels(all(level)); }
    static QString cache(const QString &list) { return Home::caches() + "/Equalizer" + list + "Cache.plist"; }

    // Name, style and first level of each own preset, as the next start finds them.
    static std::string afterRestart() {
        // The restart comes first, so that the lines show what was stored. The first level can
        // stand for the curve because these tests give all ten bands of a preset the same one.
        TemporaryHome::restart();
        QStringList found;
        for (const QString &name : presets().allCustomEqualizerNames())
            found << QString("%1 %2 %3")
                         .arg(name)
                         .arg(presets().musicStyleForEqualizer(name))
                         .arg(presets().equalizerValuesArrayByName(name).first());
        return found.join(", ").toStdString();
    }

    const TemporaryHome home;
};

TEST_F(Presets, EveryBuiltInOneHasACurveOfItsOwn) {
    // Equal curves fall together in a set, so its size at the end counts the different ones.
    std::set<EqualizerLevels> curves;
    for (const QString &name : presets().allPresetNames()) {
        const EqualizerLevels levels = presets().equalizerValuesArrayByName(name);
        curves.insert(levels);
        // Ten levels equal to the first mean a flat curve. NORMAL has to be flat and no other
        // preset may be.
        EXPECT_EQ(levels.count(levels.first()) == 10, name == "NORMAL") << qPrintable(name);
        for (const int level : levels)
            EXPECT_TRUE(level % 50 == 0 && level >= -500 && level <= 1500) << qPrintable(name);
    }
    EXPECT_EQ(curves.size(), 109U);
    EXPECT_EQ(presets().topPresetNames().join(' '), "NORMAL ROCK POP DANCE HIP_HOP CLASSIC BASS VOCAL");
    EXPECT_EQ(presets().equalizerNameForMusicStyle(109), "##CUSTOM##");
    // Case counts in a name: "rock" gets 1000, the style that an edited, unsaved curve has in the
    // tests below.
    EXPECT_EQ(presets().musicStyleForEqualizer("rock"), 1000U);
    // A name counts as taken in the form listed here. The keys "JAZZ" and "RB" do not, nor does an
    // empty name.
    for (const char *shown : {"爵士", "R&B", "##CUSTOM##"})
        EXPECT_TRUE(presets().doesCustomEqNameExist(shown)) << shown;
    for (const char *unseen : {"JAZZ", "RB", ""})
        EXPECT_FALSE(presets().doesCustomEqNameExist(unseen)) << unseen;
}

TEST_F(Presets, TheUsersChoiceOutlastsASongsOwnSetting) {
    presets().setCurrentEqualizerName("ROCK");
    presets().setEqualizerValue(300, 2);
    // The bands are 0 to 9, so this call must change nothing: after the restart band 2 is 300 and
    // the last one still 900.
    presets().setEqualizerValue(300, 10);
    // A song's own setting applies for now only. The restart must bring back style 1000 with the
    // edited curve, not 70 with 100 everywhere.
    presets().setCurrentEqualizerByMusicStyle(70, all(100));
    TemporaryHome::restart();
    const EqualizerLevels edited{1100, 900, 300, 400, 400, 200, 800, 800, 1100, 900};
    EXPECT_EQ(presets().currentMusicStyle(), 1000U);
    EXPECT_EQ(AudioEffectManager::createEqualizerAudioEffect()->lastSavedArray(), edited);

    presets().setCurrentMusicStyle(22);
    // Choosing a style gives up the edited curve, so its copy must leave the settings too.
    EXPECT_FALSE(sharedSettingsDictionary()->contains("UnsavedCustomEqValues"));
    // A list that is too short must still leave ten levels, or the change of band 9 would land
    // beyond its end.
    presets().setCurrentEqualizerByMusicStyle(5, {100});
    presets().setEqualizerValue(200, 9);
    EXPECT_EQ(presets().currentEqualizerValues().size(), 10);
    presets().reset();
    EXPECT_EQ(presets().currentEqualizerValues(), all(0));
}

TEST_F(Presets, OwnOnesAreKeptAndTheirStylesNeverReused) {
    EXPECT_TRUE(presets().addCustomEqWithName("Car", all(100)));
    EXPECT_TRUE(presets().addCustomEqWithName("Bath", all(200)));
    // A curve needs all ten levels; two are refused and nothing is added.
    EXPECT_FALSE(presets().addCustomEqWithName("Short", {1, 2}));
    // The new name comes first, then the old one. The preset keeps its style 1001 and its place.
    EXPECT_TRUE(presets().renameCustomEqWithNewName("Van", "Car"));
    EXPECT_EQ(afterRestart(), "Bath 1002 200, Van 1001 100");
    EXPECT_TRUE(presets().removeCustomEqForName("Bath"));
    EXPECT_FALSE(presets().removeCustomEqForName("ROCK"));
    EXPECT_EQ(afterRestart(), "Van 1001 100");
    // Bath had 1002 and is gone, yet Hall gets 1003. The last number given out must outlive both
    // the removal and the restart.
    presets().addCustomEqWithName("Hall", all(300));
    EXPECT_EQ(afterRestart(), "Hall 1003 300, Van 1001 100");
    EXPECT_EQ(PropertyList::read(cache("Names")).toStringList(), QStringList({"Hall", "Van"}));
    // Removing the last preset has to be stored as well, or the next start would find the old
    // ones.
    presets().removeCustomEqForName("Hall");
    presets().removeCustomEqForName("Van");
    EXPECT_EQ(afterRestart(), "");
}

TEST_F(Presets, OwnOnesSurviveACrashBetweenTheFilesAndTheLossOfOne) {
    for (const QString list : {"Names", "Values", "MusicStyle"}) {
        SCOPED_TRACE(list.toStdString());
        // Each round needs a home of its own, since the expected styles count from 1001 again.
        const TemporaryHome fresh;
        presets().addCustomEqWithName("Car", all(100));
        presets().addCustomEqWithName("Bath", all(200));

        // A folder in its place stops the writing at this file. The lists end up equally long again.
        ASSERT_TRUE(QFile::rename(cache(list), fresh.path("old")) && QDir().mkdir(cache(list)));
        presets().removeCustomEqForName("Car");
        presets().addCustomEqWithName("Hall", all(300));
        // The file put back holds Bath and Car, as many entries as Hall and Bath, so counting
        // cannot show that it is out of date.
        ASSERT_TRUE(QDir().rmdir(cache(list)) && QFile::rename(fresh.path("old"), cache(list)));
        EXPECT_EQ(afterRestart(), "Hall 1003 300, Bath 1002 200");

        // Twenty bytes are only the beginning of the list, so its contents have to come from
        // elsewhere.
        ASSERT_TRUE(QFile::resize(cache(list), 20));
        EXPECT_EQ(afterRestart(), "Hall 1003 300, Bath 1002 200");
    }
}

TEST_F(Presets, WithoutABackupTheMatchingEntriesAreRescued) {
    // New presets go to the front, so the lists are matched from their ends: Car gets 100, Bath
    // gets 200, and New, which has no values, is dropped. Style 1004 occurs twice; Bath keeps it
    // and Car gets the next one, 1005.
    ASSERT_TRUE(PropertyList::write(cache("Names"), QVariantList{"New", "Bath", "Car"}));
    ASSERT_TRUE(PropertyList::write(cache("Values"), QVariantList{stored(200), stored(100)}));
    ASSERT_TRUE(PropertyList::write(cache("MusicStyle"), QVariantList{1004, 1004}));
    // The second start must find the rescued lists in order and change nothing more.
    for (int start = 0; start < 2; ++start)
        EXPECT_EQ(afterRestart(), "Bath 1004 200, Car 1005 100");
}

TEST_F(Presets, OwnOnesAreAllThereAgainAfterAStartThatCouldntReadThem) {
    presets().addCustomEqWithName("Car", all(100));
    presets().addCustomEqWithName("Bath", all(200));
    const QDir folder(Home::caches());
    for (const QString &file : folder.entryList({"Equalizer*"}, QDir::Files)) {
        SCOPED_TRACE(file.toStdString());
        // The lists must be loaded anew while the file is unreadable, not be left over from the
        // round before.
        TemporaryHome::restart();
        {
            const UnreadableFile away(folder.filePath(file));
            away.wearOut();
            presets();
        }
        // Storing a new preset now would replace lists that were not fully read, so adding is
        // refused for the rest of this run.
        EXPECT_FALSE(presets().addCustomEqWithName("Hall", all(300)));
        EXPECT_EQ(afterRestart(), "Bath 1002 200, Car 1001 100");
    }
}

TEST_F(Presets, AnOlderVersionsChoiceIsTakenOver) {
    ASSERT_TRUE(PropertyList::write(cache("Names"), QVariantList{"Bath", "Car"}));
    ASSERT_TRUE(PropertyList::write(cache("Values"), QVariantList{stored(200), stored(100)}));
    // There is no MusicStyle file, so styles are given from the front: Bath 1001, Car 1002. The
    // name Car then leads to 1002 and its own curve, ##CUSTOM## to the unsaved curve of 400, and
    // ROCK to a flat one under style 1000.
    const std::tuple<QString, MusicStyle, int> cases[] = {
        {"Car", 1002, 100}, {"##CUSTOM##", 1000, 400}, {"ROCK", 1000, 0}};
    for (const auto &[name, style, level] : cases) {
        changeSetting("LastSelectedMusicStyle", 1000);
        changeSetting("LastSelectedCustomEqName", name);
        changeSetting("UnsavedCustomEqValues", stored(400));
        // The old name is removed at the first start, so the second proves that the choice was
        // stored in the new way.
        for (int start = 0; start < 2; ++start) {
            EXPECT_EQ(afterRestart(), "Bath 1001 200, Car 1002 100");
            EXPECT_EQ(presets().currentMusicStyle(), style);
            EXPECT_EQ(presets().currentEqualizerValues(), all(level));
            EXPECT_FALSE(sharedSettingsDictionary()->contains("LastSelectedCustomEqName"));
        }
    }
}

} // namespace
