#include "platform/core/AtomicFile.h"
#include "platform/core/Bundle.h"
#include "platform/core/FileNames.h"
#include "platform/core/Keychain.h"
#include "platform/core/PropertyList.h"
#include "platform/core/RunLoop.h"
#include "platform/core/StoredDictionary.h"
#include "platform/core/UserDefaults.h"
#include "support/FullDisk.h"
#include "support/TemporaryHome.h"

#include <QDir>
#include <gmock/gmock.h>
#include <thread>

namespace {

QByteArray contents(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

class Storage : public testing::Test {
protected:
    TemporaryHome home;
};

TEST_F(Storage, TheHomeHasItsFolders) {
    for (const auto &folder : {Home::documents(), Home::library(), Home::caches()})
        EXPECT_TRUE(QFileInfo(folder).isDir()) << folder.toStdString();

    QDir().mkpath(home.path("Music"));
    EXPECT_FALSE(Home::linkDocuments(home.path("nothing")));
    EXPECT_TRUE(Home::linkDocuments(home.path("Music")));
    EXPECT_TRUE(Home::linkDocuments(home.path("Music")));
    EXPECT_TRUE(writeAtomically(Home::documents() + "/a", "song"));
    EXPECT_EQ(contents(home.path("Music/a")), "song");

    Home::setPath(home.path("other"));
    EXPECT_TRUE(writeAtomically(Home::documents() + "/a", "song"));
    EXPECT_FALSE(Home::linkDocuments(home.path("Music"))); // would hide the user's files
    EXPECT_EQ(contents(Home::documents() + "/a"), "song");
}

TEST_F(Storage, ADictionaryOutlivesWhateverHappensToItsFile) {
    const auto path = home.path("Settings.plist");
    StoredDictionary first(path, {{"Lyric", "On"}});
    EXPECT_FALSE(QFile::exists(path));
    first.setValue("RepeatMode", "2");
    first.setValue("Lyric", {});
    EXPECT_TRUE(first.save());
    EXPECT_EQ(StoredDictionary(path, {{"Lyric", "On"}}).all(), QVariantMap({{"RepeatMode", "2"}}));

    first.setValue("Sleep", QVariantMap{{"time", 5}, {"unit", "minutes"}});
    EXPECT_TRUE(first.save());
    ASSERT_TRUE(writeAtomically(path, contents(path).chopped(50)));
    StoredDictionary second(path, {{"Lyric", "On"}});
    EXPECT_EQ(second.all(), QVariantMap({{"Lyric", "On"}, {"RepeatMode", "2"}}));
    EXPECT_TRUE(second.save());
    EXPECT_TRUE(contents(path + ".damaged").contains("RepeatMode"));

    const auto shared = std::make_shared<StoredDictionary>(path);
    for (int i = 0; i < 100; ++i) {
        shared->setValue("n", i);
        shared->saveSoon();
    }
    EXPECT_TRUE(RunLoop::settle());
    EXPECT_EQ(StoredDictionary(path).value("n"), 99);

    const StoredDictionary nowhere(home.path("missing/Settings.plist"));
    EXPECT_FALSE(nowhere.save());
}

TEST_F(Storage, AFileKeepsItsContentsOnAFullDisk) {
    const QDir folder(home.path("files"));
    folder.mkpath(".");
    for (const int size : {3, 3 << 20}) {
        ASSERT_TRUE(writeAtomically(folder.filePath("old"), "old"));
        {
            const FullDisk disk;
            EXPECT_FALSE(writeAtomically(folder.filePath("old"), QByteArray(size, 'x')));
            EXPECT_FALSE(writeAtomically(folder.filePath("new"), QByteArray(size, 'x')));
        }
        EXPECT_EQ(contents(folder.filePath("old")), "old");
        EXPECT_EQ(folder.entryList(QDir::Files | QDir::Hidden), QStringList("old"));
    }
}

TEST_F(Storage, ADictionaryIsWrittenWholeFromManyThreads) {
    StoredDictionary shared(home.path("Settings.plist"));
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&, i] {
            for (int n = 0; n < 10; ++n) {
                shared.setValue(QString::number(i), n);
                EXPECT_TRUE(shared.save());
                EXPECT_EQ(PropertyList::readDictionary(shared.path())[QString::number(i)].toInt(), n);
            }
        });
    for (auto &thread : threads)
        thread.join();
}

TEST_F(Storage, UserDefaultsBelongToTheirHome) {
    UserDefaults::setValue("Wifi", QByteArray("on"));
    UserDefaults::setValue("gone", 1);
    UserDefaults::remove("gone");
    RunLoop::settle();
    const auto stored = PropertyList::readDictionary(Home::library() + "/Preferences/com.orvan.player.plist");
    EXPECT_EQ(stored, QVariantMap({{"Wifi", QByteArray("on")}}));

    Home::setPath(home.path("other"));
    EXPECT_FALSE(UserDefaults::value("Wifi").isValid());
}

TEST_F(Storage, TheKeychainIsForTheUserAlone) {
    const auto path = home.path("keychain.plist");
    Keychain::useFile(path);
    EXPECT_EQ(Keychain::read("s", "UUID").status, Keychain::Status::NotFound);
    EXPECT_TRUE(Keychain::write("s", "UUID", "1"));
    EXPECT_TRUE(Keychain::write("s", "password", "secret"));
    EXPECT_TRUE(Keychain::write("s", "UUID", "2"));
    EXPECT_EQ(Keychain::read("s", "UUID").text, "2");
    EXPECT_EQ(Keychain::read("t", "UUID").status, Keychain::Status::NotFound);
    EXPECT_EQ(QFile::permissions(path) &
                  (QFile::ReadGroup | QFile::ReadOther | QFile::WriteGroup | QFile::WriteOther),
              QFile::Permissions());
    EXPECT_TRUE(Keychain::remove("s", "UUID"));
    EXPECT_EQ(Keychain::read("s", "UUID").status, Keychain::Status::NotFound);

    ASSERT_TRUE(writeAtomically(path, "?"));
    EXPECT_EQ(Keychain::read("s", "password").status, Keychain::Status::Failed);
    Keychain::useFile({});
}

TEST(FileNames, FitIntoAFileSystem) {
    EXPECT_EQ(fileNameThatFits("12_Song - Singer", ".mp3"), "12_Song - Singer.mp3");
    const auto name = fileNameThatFits(QString(QStringLiteral("周e\u0301")).repeated(50), ".lrc");
    EXPECT_EQ(name.toUtf8().size(), 6 * 41 + 4);
    EXPECT_TRUE(name.endsWith(QStringLiteral("e\u0301.lrc")));
}

TEST(Texts, AreInTheInterfaceLanguage) {
    Bundle::setLanguage("zh-Hant");
    EXPECT_EQ(Bundle::text("##CUSTOM##"), QStringLiteral("自訂"));
    Bundle::setLanguage("zh-Hans");
    EXPECT_EQ(Bundle::text("##CUSTOM##"), QStringLiteral("自定义"));
    EXPECT_EQ(Bundle::text("No such text"), "No such text");
    EXPECT_EQ(Bundle::information()["CFBundleShortVersionString"], "1.2.7");
    EXPECT_TRUE(Bundle::pathForResource("nothing", "png").isNull());
    EXPECT_EQ(contents(Bundle::pathForResource("Info", "plist")).left(5), "<?xml");
}

} // namespace
