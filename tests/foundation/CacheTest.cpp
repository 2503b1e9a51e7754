#include "foundation/storage/GeneralCache.h"
#include "foundation/storage/LocalStorageSynchronizer.h"
#include "foundation/storage/RaSerialization.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/RunLoop.h"
#include "support/TemporaryHome.h"

#include <QDateTime>
#include <QDir>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class Cache : public testing::Test {
protected:
    void writeFile(const QString &name, int age) {
        const auto path = cache.defaultCachePath() + u'/' + name;
        ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()) && writeAtomically(path, "1"));
        QFile file(path);
        ASSERT_TRUE(
            file.open(QIODevice::ReadWrite) &&
            file.setFileTime(QDateTime::currentDateTime().addSecs(-age), QFile::FileModificationTime));
    }

    TemporaryHome home;
    GeneralCache cache;
};

TEST_F(Cache, HasItsDataBeforeAndAfterItReachesTheDisk) {
    cache.storeData("song", "a");
    EXPECT_EQ(cache.dataWithKey("a"), "song");
    ASSERT_TRUE(RunLoop::settle());
    Notices::DidEnterBackground.post();
    EXPECT_EQ(cache.dataWithKey("a"), "song");
    EXPECT_TRUE(cache.dataWithKey("b").isNull());

    cache.storeData("note", "b", {});
    EXPECT_EQ(cache.dataWithKey("b", {}), "note");
    cache.removeDataWithKey("a");
    EXPECT_TRUE(cache.dataWithKey("a").isNull());
    ASSERT_TRUE(RunLoop::settle());
    EXPECT_EQ(GeneralCache::diskCacheCount(cache.defaultCachePath()), 0);
}

TEST_F(Cache, KeepsToItsFolder) {
    for (const char *key : {"../a", "..", "", "b/c"}) {
        cache.storeData("song", key);
        cache.removeDataWithKey(key);
    }
    ASSERT_TRUE(writeAtomically(Home::caches() + "/a", "mine"));
    EXPECT_TRUE(cache.dataWithKey("../a").isNull());
    cache.removeDataWithKey("../a");
    ASSERT_TRUE(RunLoop::settle());
    EXPECT_EQ(GeneralCache::diskCacheCount(Home::caches()), 1);
}

TEST_F(Cache, AnswersAQueryOnce) {
    writeFile("a", 0);
    const auto path = cache.defaultCachePath() + "/a";
    std::vector<std::pair<bool, bool>> answers; // found, on the main thread
    const auto ask = [&](const QString &file) {
        cache.queryDiskDataWithKey(
            file, 5, [&](bool found, const QString &key, const QByteArray &data, const QVariant &info) {
                EXPECT_TRUE(key == file && info == 5 && (data == "1") == found);
                answers.emplace_back(found, RunLoop::isMain());
            });
        ASSERT_TRUE(RunLoop::settle());
    };
    ask(path);
    ask(path);
    ask(path + "b");
    ask({});
    EXPECT_THAT(answers, ElementsAre(std::pair(true, false), std::pair(true, true), std::pair(false, false),
                                     std::pair(false, true)));
}

TEST_F(Cache, LosesOnlyWhatIsOld) {
    cache.setMaxCacheAge(1000);
    writeFile("old", 1000);
    writeFile("new", 900);
    writeFile("folder/new", 900);
    writeFile("folder/old", 1100);
    EXPECT_EQ(GeneralCache::diskCacheCount(cache.defaultCachePath()), 4);
    Notices::WillTerminate.post();
    EXPECT_EQ(GeneralCache::diskCacheCount(cache.defaultCachePath()), 2);
    cache.clearDisk();
    EXPECT_EQ(GeneralCache::diskCacheCount(cache.defaultCachePath()), 0);
    EXPECT_TRUE(QFile::exists(cache.defaultCachePath()));
}

TEST(WebStorage, ComesBackFromWhicheverCopyIsLeft) {
    const TemporaryHome home;
    LocalStorageSynchronizer::synchroniseLocalStorage(); // no home page
    ServiceConfiguration::setValue("web.home", "https://music.example/home");
    const auto active = LocalStorageSynchronizer::activeLocalStorageFileName();
    const auto backup = LocalStorageSynchronizer::backLocalStorageFileName();
    EXPECT_EQ(active, Home::caches() + "/https_music.example_0.localstorage");
    const auto contents = [](const QString &path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };

    LocalStorageSynchronizer::synchroniseLocalStorage();
    EXPECT_FALSE(QFile::exists(active) || QFile::exists(backup));
    const auto latest = active + "-wal"; // the engine hasn't closed it
    ASSERT_TRUE(writeAtomically(active, "1") && writeAtomically(latest, "more"));
    LocalStorageSynchronizer::synchroniseLocalStorage();
    EXPECT_FALSE(QFile::exists(backup));
    ASSERT_TRUE(QFile::remove(latest));
    LocalStorageSynchronizer::synchroniseLocalStorage();
    ASSERT_TRUE(writeAtomically(active, "2") && writeAtomically(latest, "more"));
    LocalStorageSynchronizer::synchroniseLocalStorage();
    EXPECT_EQ(contents(backup), "1");
    ASSERT_TRUE(QFile::remove(active));
    LocalStorageSynchronizer::synchroniseLocalStorage();
    EXPECT_EQ(contents(active), "1");
    EXPECT_FALSE(QFile::exists(latest)); // it was another file's

    LocalStorageSynchronizer::setExternalStorageData("ab", "key", false);
    LocalStorageSynchronizer::setExternalStorageData("cd", "key", true);
    EXPECT_EQ(LocalStorageSynchronizer::externalStorageDataForKey("key"), "abcd");
    EXPECT_TRUE(LocalStorageSynchronizer::externalStorageDataForKey("other").isNull());
    ServiceConfiguration::setValue("web.home", "");
}

TEST(Serialization, KeepsObjectsInTheUserDefaults) {
    const TemporaryHome home;
    const QVariantMap object{{"queue", QVariantList{1LL, QVariant(), "a"}}};
    RaSerialization::addObject(object, "key");
    RaSerialization::addObject({}, "key");
    RaSerialization::addObject(QVariant::fromValue(std::make_shared<int>()), "key"); // has no form in a file
    EXPECT_EQ(RaSerialization::objectForKey("key"), object);
    RaSerialization::removeObjectForKey("key");
    EXPECT_FALSE(RaSerialization::objectForKey("key").isValid());
}

} // namespace
