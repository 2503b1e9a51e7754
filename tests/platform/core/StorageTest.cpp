/*
 * Tests what the program keeps on disk, using real files in a temporary home: atomic writes,
 * stored dictionaries, user defaults, the keychain, the link from Documents to a music folder, and
 * the names and texts around them. Faults are staged in two ways. A replaced read() fails a set
 * number of times within a file, and the objects FullDisk and UnreadableFile cause trouble for as
 * long as they are in scope. DesktopUser extends the Storage fixture with a user folder and its
 * environment variables, which it puts back at the end.
 */
#include "platform/core/AtomicFile.h"
#include "platform/core/Bundle.h"
#include "platform/core/FileNames.h"
#include "platform/core/Keychain.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/PropertyList.h"
#include "platform/core/RunLoop.h"
#include "platform/core/StoredDictionary.h"
#include "platform/core/UserDefaults.h"
#include "support/FullDisk.h"
#include "support/TemporaryHome.h"
#include "support/UnreadableFile.h"

#include <QDir>
#include <gmock/gmock.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

// All that the program reads comes through here. The disk can go away within a file, after its first page.
static std::atomic<int> refusals = 0;
// The label gives this function the symbol name read, so it stands in for the C library's. That is
// why it has to ask the kernel through syscall: a call to read() would end up here again.
ssize_t readFromDisk(int file, void *to, size_t size) __asm__("read");
ssize_t readFromDisk(int file, void *to, size_t size) {
    constexpr off_t Page = 4096;
    // Moving by 0 only asks for the position. Pipes and sockets answer -1, which is below Page, so
    // they are not refused.
    const auto place = refusals > 0 ? lseek(file, 0, SEEK_CUR) : 0;
    if (place >= Page) {
        --refusals;
        errno = EIO;
        return -1;
    }
    // While refusals are left, a read stops at the end of the first page: from position 1000 it
    // gets at most 3096 bytes. The next one then starts at 4096 and fails.
    return syscall(SYS_read, file, to, refusals > 0 ? std::min<size_t>(size, Page - place) : size);
}

namespace {

// A file that can't be opened looks the same as an empty one.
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
    // Linking to the folder that is already linked succeeds, so the call may be repeated.
    EXPECT_TRUE(Home::linkDocuments(home.path("Music")));
    EXPECT_TRUE(writeAtomically(Home::documents() + "/a", "song"));
    EXPECT_EQ(contents(home.path("Music/a")), "song");

    // The new home has a real Documents folder again, which holds a file by the time a link is
    // asked for.
    Home::setPath(home.path("other"));
    EXPECT_TRUE(writeAtomically(Home::documents() + "/a", "song"));
    EXPECT_FALSE(Home::linkDocuments(home.path("Music"))); // would hide the user's files
    EXPECT_EQ(contents(Home::documents() + "/a"), "song");
}

TEST_F(Storage, OnlyAFolderWithoutAnythingOfTheUsersGivesWayToALink) {
    QDir().mkpath(home.path("Music"));
    const QString own = Home::documents();
    QDir().mkpath(own + "/a/b");
    EXPECT_FALSE(Home::linkDocuments(own + "/a")) << "it would go with its folder";
    // A link counts as the user's own, even two empty folders down. Once it is removed, just a/b
    // is left, and empty folders do give way.
    ASSERT_TRUE(QFile::link(home.path("Music"), own + "/a/b/disk"));
    EXPECT_TRUE(Home::documentsHaveOwnFiles());
    EXPECT_FALSE(Home::linkDocuments(home.path("Music")));
    EXPECT_TRUE(QFile::remove(own + "/a/b/disk"));
    EXPECT_TRUE(Home::linkDocuments(home.path("Music")));
    EXPECT_EQ(Home::musicFolder(), home.path("Music"));
}

// A user of the desktop with a first start of the program.
class DesktopUser : public Storage {
protected:
    static constexpr std::array Variables = {"HOME", "XDG_CONFIG_HOME"};

    DesktopUser() {
        // Saved before they are overwritten, and in the order of Variables, on which the
        // destructor relies.
        for (const char *name : Variables)
            before.append(qgetenv(name));
        qputenv("HOME", user.toUtf8());
        qputenv("XDG_CONFIG_HOME", (user + "/.config").toUtf8());
        QDir().mkpath(user + "/.config");
        Home::setPath(user + "/.local/share/orvan");
    }
    ~DesktopUser() override {
        // takeFirst gives the values back in the order they were saved. qgetenv returns an empty
        // array for an unset variable, so an empty value means unsetting it.
        for (const char *name : Variables)
            if (const QByteArray value = before.takeFirst(); value.isEmpty())
                qunsetenv(name);
            else
                qputenv(name, value);
    }
    // As the desktop names it: below "$HOME".
    void nameMusicFolder(const QByteArray &path) const {
        EXPECT_TRUE(writeAtomically(user + "/.config/user-dirs.dirs",
                                    "XDG_MUSIC_DIR=\"$HOME/" + path + "\"\nXDG_VIDEOS_DIR=\"$HOME/v\"\n"));
    }
    QString musicAfterStart() const {
        // Does what a start of the program does about the link, then gives the folder relative to
        // the user's, so that the expectations don't depend on the temporary path.
        Home::linkDocumentsToDesktopMusic();
        return QDir(user).relativeFilePath(Home::musicFolder());
    }

    // Uses home, which is ready because the base class is built first.
    const QString user = home.path("anna");
    const QString own = ".local/share/orvan/Documents";
    QList<QByteArray> before;
};

TEST_F(DesktopUser, FindsTheSongsOfTheDesktopsMusicFolder) {
    // An empty name makes the entry "$HOME/", the user's folder itself, which must not be taken
    // for a music folder.
    nameMusicFolder("");
    EXPECT_EQ(musicAfterStart(), own) << "this desktop has none";
    nameMusicFolder("音乐");
    EXPECT_EQ(musicAfterStart(), own) << "it isn't there";
    QDir().mkpath(user + "/disk/songs");
    // The named folder is itself a link, and the expected answer is the place it leads to.
    ASSERT_TRUE(QFile::link(user + "/disk/songs", user + "/音乐"));
    EXPECT_EQ(musicAfterStart(), "disk/songs");

    // From here on the desktop names another folder that does exist, but a link once made is kept.
    QDir().mkpath(user + "/Music");
    nameMusicFolder("Music");
    EXPECT_EQ(musicAfterStart(), "disk/songs") << "it stays";
    // Documents now leads nowhere. It must neither be replaced by a plain folder nor turned
    // towards Music.
    ASSERT_TRUE(QDir().rename(user + "/disk", user + "/away"));
    EXPECT_EQ(musicAfterStart(), "disk/songs") << "its disk will come back";
}

TEST_F(DesktopUser, KeepsWhatIsInDocuments) {
    QDir().mkpath(user + "/Music");
    // Even an empty folder holds off the automatic link, whereas linkDocuments, asked for
    // explicitly, lets empty folders go.
    QDir().mkpath(Home::documents() + "/Rock"); // made with the program, for songs to come
    EXPECT_EQ(musicAfterStart(), own);
    ASSERT_TRUE(QDir().rmdir(Home::documents() + "/Rock"));
    // The target doesn't exist, so a check that follows links, such as QFile::exists, would miss
    // this entry.
    ASSERT_TRUE(QFile::link("/nowhere", Home::documents() + "/disk"));
    EXPECT_EQ(musicAfterStart(), own);
    ASSERT_TRUE(QFile::remove(Home::documents() + "/disk"));
    EXPECT_EQ(Home::shownPath(Home::documents() + "/Jazz"), "~/" + own + "/Jazz");
    EXPECT_EQ(musicAfterStart(), "Music");
    // The same argument as before the link was made, now shown by the folder it leads to, although
    // Jazz itself doesn't exist.
    EXPECT_EQ(Home::shownPath(Home::documents() + "/Jazz"), "~/Music/Jazz");
}

TEST_F(Storage, ADictionaryOutlivesWhateverHappensToItsFile) {
    const auto path = home.path("Settings.plist");
    StoredDictionary first(path, {{"Lyric", "On"}});
    // Defaults alone create no file; that takes a save.
    EXPECT_FALSE(QFile::exists(path));
    first.setValue("RepeatMode", "2");
    // An empty value removes the key. The reload uses other defaults, so the missing Lyric shows
    // that neither the key nor its old default was stored.
    first.setValue("Lyric", {});
    EXPECT_TRUE(first.save());
    EXPECT_EQ(StoredDictionary(path, {{"Skin", "Day"}}).all(),
              QVariantMap({{"RepeatMode", "2"}, {"Skin", "Day"}}));

    first.setValue("Sleep", QVariantMap{{"time", 5}, {"unit", "minutes"}});
    EXPECT_TRUE(first.save());
    // Cutting off 50 bytes costs Sleep, the last key in sorted order. The complete entry before it
    // is rescued, and Lyric comes from the defaults again.
    ASSERT_TRUE(writeAtomically(path, contents(path).chopped(50)));
    StoredDictionary second(path, {{"Lyric", "On"}});
    EXPECT_EQ(second.all(), QVariantMap({{"Lyric", "On"}, {"RepeatMode", "2"}}));
    EXPECT_TRUE(second.save());
    // After the save, the damaged contents are still found beside the new file.
    EXPECT_TRUE(contents(path + ".damaged").contains("RepeatMode"));

    const auto shared = std::make_shared<StoredDictionary>(path);
    for (int i = 0; i < 100; ++i) {
        shared->setValue("n", i);
        shared->saveSoon();
    }
    // However the hundred requests are bundled, the file has to end with the last number, 99.
    EXPECT_TRUE(RunLoop::settle());
    EXPECT_EQ(StoredDictionary(path).value("n"), 99);

    const StoredDictionary nowhere(home.path("missing/Settings.plist"));
    EXPECT_FALSE(nowhere.save());
}

TEST_F(Storage, AFileIsWaitedForWhileItsDiskHesitates) {
    const auto path = home.path("stat");
    const ManualClock clock;
    // Declared outside the block, because the destructor of a future from std::async waits for its
    // task, and the task can't end before the file is back.
    std::future<QVariant> reading;
    ASSERT_TRUE(KeyedArchive::write(path, 7));
    {
        const UnreadableFile away(path);
        reading = std::async(std::launch::async, [&] { return KeyedArchive::read(path); });
        // The timeout shows that the read is still waiting and has not settled for an empty value.
        // It gets through when away goes out of scope.
        EXPECT_EQ(reading.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
    }
    EXPECT_EQ(reading.get(), 7);
    EXPECT_TRUE(KeyedArchive::write(path, 8));
}

TEST_F(Storage, HalfAFileIsNeverTakenForTheWhole) {
    // Long enough to reach well past the first page, where the refusals begin.
    const QVariantMap before = {{"Lists", QString(20000, 'x')}};
    const auto path = home.path("Settings.plist");
    ASSERT_TRUE(PropertyList::write(path, before));
    // Four reads beyond the first page fail. The count has to be back at 0 afterwards, which shows
    // that the reader tried again each time, and it leaves later reads undisturbed.
    refusals = 4;
    EXPECT_EQ(StoredDictionary(path).all(), before);
    EXPECT_EQ(refusals, 0);
    EXPECT_FALSE(QFile::exists(path + ".damaged"));
}

TEST_F(Storage, AFileThatNobodyCouldReadIsLeftAloneUntilTheNextStart) {
    const auto path = home.path("Settings.plist");
    const QVariantMap before = {{"Skin", "Night"}};
    ASSERT_TRUE(PropertyList::write(path, before));
    // An optional, so that it can be made while the file is unreadable and used after that.
    std::optional<StoredDictionary> settings;
    {
        const UnreadableFile away(path);
        // After this the constructor gives up instead of waiting, and is left with the defaults.
        away.wearOut();
        settings.emplace(path, QVariantMap{{"Skin", "Day"}});
        EXPECT_EQ(settings->value("Skin"), "Day");
    }
    // The file is readable again, but settings holds Day and never saw Night, so saving would
    // overwrite what the user had.
    EXPECT_FALSE(settings->save());
    // The refusal goes with the path, not with one dictionary: another writer is turned away too,
    // even one that might remove the file.
    EXPECT_FALSE(KeyedArchive::writeOrRemove(path, {}));
    EXPECT_EQ(PropertyList::read(path), before);
    // The successful read just before this doesn't lift the refusal; only the restart below does.
    EXPECT_FALSE(settings->save()) << "it still has nothing of what the file holds";
    EXPECT_FALSE(QFile::exists(path + ".damaged"));

    TemporaryHome::restart();
    EXPECT_EQ(StoredDictionary(path).all(), before);
    EXPECT_TRUE(StoredDictionary(path).save());
}

TEST_F(Storage, AFileKeepsItsContentsOnAFullDisk) {
    const QDir folder(home.path("files"));
    folder.mkpath(".");
    // Three bytes can sit in a buffer until it is flushed, while 3 MiB meet the full disk in the
    // midst of writing. The error has to be noticed in both cases.
    for (const int size : {3, 3 << 20}) {
        ASSERT_TRUE(writeAtomically(folder.filePath("old"), "old"));
        {
            const FullDisk disk;
            EXPECT_FALSE(writeAtomically(folder.filePath("old"), QByteArray(size, 'x')));
            EXPECT_FALSE(writeAtomically(folder.filePath("new"), QByteArray(size, 'x')));
        }
        EXPECT_EQ(contents(folder.filePath("old")), "old");
        // Hidden files are listed too, so a temporary file left behind by a failed write would be
        // found.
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
                // Another thread may have replaced the file since this save. It must hold n all
                // the same, because key i is changed by this thread alone.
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
    // Nothing is saved explicitly, so the pending write has to be finished before the file is read
    // directly.
    RunLoop::settle();
    const auto stored = PropertyList::readDictionary(Home::library() + "/Preferences/com.orvan.player.plist");
    EXPECT_EQ(stored, QVariantMap({{"Wifi", QByteArray("on")}}));

    // With the home the file changes as well, so values held from the old one must no longer be
    // given out.
    Home::setPath(home.path("other"));
    EXPECT_FALSE(UserDefaults::value("Wifi").isValid());
}

TEST_F(Storage, TheKeychainIsForTheUserAlone) {
    const auto path = home.path("keychain.plist");
    Keychain::useFile(path);
    EXPECT_EQ(Keychain::read("s", "UUID").status, Keychain::Status::NotFound);
    EXPECT_TRUE(Keychain::write("s", "UUID", "1"));
    EXPECT_TRUE(Keychain::write("s", "password", "secret"));
    // The same pair of names replaces the first text and leaves the password alone.
    EXPECT_TRUE(Keychain::write("s", "UUID", "2"));
    EXPECT_EQ(Keychain::read("s", "UUID").text, "2");
    EXPECT_EQ(Keychain::read("t", "UUID").status, Keychain::Status::NotFound);
    // Masks out the owner's bits: what remains for the group and for others has to be nothing.
    EXPECT_EQ(QFile::permissions(path) &
                  (QFile::ReadGroup | QFile::ReadOther | QFile::WriteGroup | QFile::WriteOther),
              QFile::Permissions());
    EXPECT_TRUE(Keychain::remove("s", "UUID"));
    EXPECT_EQ(Keychain::read("s", "UUID").status, Keychain::Status::NotFound);

    {
        const UnreadableFile away(path);
        away.wearOut();
        // Failed is kept apart from NotFound, so that a caller doesn't take an unreadable keychain
        // for an empty one and make a new entry.
        EXPECT_EQ(Keychain::read("s", "password").status, Keychain::Status::Failed);
        EXPECT_FALSE(Keychain::remove("s", "password"));
    }
    // The choice of file is static and would outlast this test and its temporary home.
    Keychain::useFile({});
}

TEST(AtomicFile, CountsAsWrittenOnADiskThatCannotTell) {
    QFile device("/dev/null");
    ASSERT_TRUE(device.open(QFile::WriteOnly));
    ASSERT_EQ(fsync(device.handle()), -1);
    EXPECT_TRUE(reachesTheDisk(device));
}

TEST(FileNames, FitIntoAFileSystem) {
    EXPECT_EQ(fileNameThatFits("12_Song - Singer", ".mp3"), "12_Song - Singer.mp3");
    const auto name = fileNameThatFits(QString(QStringLiteral("周e\u0301")).repeated(50), ".lrc");
    // Sizes count in UTF-8 bytes: 3 for the first character, 1 for e and 2 for its accent make 6.
    // Fifty repeats with the suffix would take 304 bytes, more than the 255 that common file
    // systems allow. 41 repeats and the 4 bytes of ".lrc" make 250, and the accent stays with its
    // letter.
    EXPECT_EQ(name.toUtf8().size(), 6 * 41 + 4);
    EXPECT_TRUE(name.endsWith(QStringLiteral("e\u0301.lrc")));
}

TEST(Texts, AreInTheInterfaceLanguage) {
    Bundle::setLanguage("zh-Hant");
    EXPECT_EQ(Bundle::text("##CUSTOM##"), QStringLiteral("自訂"));
    // A change of language applies to the next lookup, without a restart.
    Bundle::setLanguage("zh-Hans");
    EXPECT_EQ(Bundle::text("##CUSTOM##"), QStringLiteral("自定义"));
    // A key without an entry is returned as it is, so there is always something to show.
    EXPECT_EQ(Bundle::text("No such text"), "No such text");
    EXPECT_EQ(Bundle::information()["CFBundleShortVersionString"], "1.2.7");
    EXPECT_TRUE(Bundle::pathForResource("nothing", "png").isNull());
    EXPECT_EQ(contents(Bundle::pathForResource("Info", "plist")).left(5), "<?xml");
}

} // namespace
