/*
 * Runs the built player as a separate process and judges it from outside, by its exit code, its
 * two output streams and the files it leaves behind. The fixture points the program's environment
 * into a temporary folder, so each test begins with an empty home, while several runs within one
 * test share what earlier ones stored there. A test sets variables first, then calls start(), and
 * mostly reads the output after exitCode() has waited for the end.
 */
#include "library/database/Database.h"
#include "platform/core/PropertyList.h"
#include "support/TestAudio.h"
#include "support/wma/AsfFile.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <csignal>
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

// The program as its user starts it, in a home of its own.
class CommandLine : public testing::Test {
protected:
    // The system's environment is copied in first, because variables given to a QProcess replace
    // the inherited ones: set() alone would leave the program with nothing but the few named here.
    CommandLine() {
        orvan.setProcessEnvironment(QProcessEnvironment::systemEnvironment());
        set("HOME", folder.path());
        set("XDG_CONFIG_HOME", folder.path());
        set("ORVAN_HOME", folder.filePath("home"));
        set("ORVAN_AUDIO", "wav:" + folder.filePath("sound.wav"));
        set("QT_QPA_PLATFORM", "offscreen"); // no screen
        set("LC_ALL", "C.UTF-8");
    }

    // processEnvironment() returns a copy, so the change has to be handed back. It counts from the
    // next start() on; a program already running doesn't see it.
    void set(const QString &variable, const QString &value) {
        auto environment = orvan.processEnvironment();
        environment.insert(variable, value);
        orvan.setProcessEnvironment(environment);
    }

    static QString song(const char *name) { return QString::fromStdString(testAudioPath(name)); }
    // Gives the full path of a new file that has a song's name but only text in it. The text is on
    // disk by the time the caller has the path, since the QFile closes as it goes out of scope.
    QString damaged(const QString &name) const {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write("This is no music.");
        return file.fileName();
    }
    void start(const QStringList &arguments) {
        orvan.start(ORVAN, arguments);
        ASSERT_TRUE(orvan.waitForStarted());
    }
    // Waits up to a minute. A program killed by a signal has no meaningful exit code, hence the
    // separate check for a normal exit. Afterwards the same QProcess can be started again.
    int exitCode() {
        EXPECT_TRUE(orvan.waitForFinished(60000));
        EXPECT_EQ(orvan.exitStatus(), QProcess::NormalExit);
        return orvan.exitCode();
    }

    // Declared before the process so that it is destroyed after it: the QProcess ends a program
    // that still runs before its folder is removed.
    const QTemporaryDir folder;
    QProcess orvan;
};

TEST_F(CommandLine, PlaysSongsAndNamesWhatItCannotPlay) {
    // More failures in a row than the player puts up with by itself.
    QStringList songs{song("mp3-128-joint.mp3")};
    for (const char *name : {"1.mp3", "2.flac", "3.m4a", "4.wav", "5.ape"})
        songs.append(damaged(name));
    songs << folder.filePath("missing.mp3") << song("music-44100-stereo.wav");
    start(songs);
    EXPECT_EQ(exitCode(), 0);
    // One line for each of the two sound songs, the first and the last of the eight, so the
    // failures between them didn't stop the list.
    EXPECT_EQ(orvan.readAllStandardOutput().count('\n'), 2);
    const auto errors = orvan.readAllStandardError().toStdString();
    // Entries 1 to 6: the five damaged files and the missing one.
    for (const QString &name : songs.mid(1, 6))
        EXPECT_THAT(errors, HasSubstr(name.toStdString() + ": "));
    EXPECT_THAT(errors, HasSubstr("missing.mp3: there is no such file"));
    for (const char *file : {"ratb", "Settings.plist"}) // a running player's
        EXPECT_FALSE(QFile::exists(folder.filePath("home/Library/ORVAN/") + file)) << file;
}

TEST_F(CommandLine, PlaysTheTracksOfACueSheet) {
    ASSERT_TRUE(QFile::copy(song("music-44100-stereo.wav"), folder.filePath("image.wav")));
    QFile sheet(folder.filePath("Album.cue"));
    ASSERT_TRUE(sheet.open(QIODevice::WriteOnly));
    // The second track starts at one second, as an index counts minutes, seconds and frames. The
    // performer stands above the tracks and so holds for both.
    sheet.write("PERFORMER Anna\nFILE image.wav WAVE\nTRACK 1 AUDIO\nTITLE One\nINDEX 1 0:0:0\n"
                "TRACK 2 AUDIO\nTITLE Two\nINDEX 1 0:1:0\n");
    sheet.close();
    start({sheet.fileName()});
    EXPECT_EQ(exitCode(), 0);
    EXPECT_EQ(orvan.readAllStandardOutput(), "One - Anna\nTwo - Anna\n");
    EXPECT_EQ(orvan.readAllStandardError(), "");
    const qint64 heard = QFileInfo(folder.filePath("sound.wav")).size();
    const qint64 whole = QFileInfo(folder.filePath("image.wav")).size();
    // The tracks together must last about as long as the image. Playing all of it once per track
    // would come to nearly double.
    EXPECT_NEAR(heard, whole, whole / 10.0);
}

TEST_F(CommandLine, PlaysWmaOnlyWithTheTablesInItsHome) {
    const auto play = [&] {
        start({QString::fromStdString(wmatest::samplePath("wma-2.wma"))});
        const int code = exitCode();
        return std::pair(code, orvan.readAllStandardError());
    };
    QFile tables(folder.filePath("home/wma-tables.txt"));
    const auto [code, errors] = play();
    EXPECT_EQ(code, 1);
    EXPECT_EQ(errors.count('\n'), 1);
    EXPECT_THAT(errors.toStdString(),
                HasSubstr("code tables of WMA are missing (" + tables.fileName().toStdString()));

    // Unbuffered, since the file stays open while the program reads it: each write has to be on
    // disk before the next play(). The test doesn't make the home folder itself, so opening the
    // file relies on the first run having done so.
    ASSERT_TRUE(tables.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    tables.write("# none yet\n");
    EXPECT_THAT(play().second.toStdString(), HasSubstr("wma-tables.txt: [envelope] is missing"));
    // Goes on behind the comment line, which the full tables must tolerate.
    tables.write(wmatest::Tables::get().text().c_str());
    EXPECT_EQ(play(), std::pair(0, QByteArray()));
    EXPECT_GE(QFileInfo(folder.filePath("sound.wav")).size(), 4 * 16384);
}

TEST_F(CommandLine, FailsWhenNothingCanBePlayed) {
    start({damaged("1.mp3"), damaged("2.mp3")});
    EXPECT_EQ(exitCode(), 1);
    EXPECT_EQ(orvan.readAllStandardError().count('\n'), 2) << "each is named once";
    QDir(folder.path()).mkdir("empty");
    start({folder.filePath("empty")});
    EXPECT_EQ(exitCode(), 1);
    EXPECT_THAT(orvan.readAllStandardError().toStdString(), HasSubstr("no songs"));
    QDir(folder.path()).rmdir("empty");
    // Without arguments the program turns to what it remembers from the run before: the message
    // names the folder that was removed in between.
    start({});
    EXPECT_EQ(exitCode(), 1);
    EXPECT_THAT(orvan.readAllStandardError().toStdString(), HasSubstr("empty isn't there"));
}

TEST_F(CommandLine, MissesNoSongsInALibraryThatCannotBeOpened) {
    QDir(folder.path()).mkdir("music");
    QDir(folder.path()).mkpath("home/Library/ORVAN");
    // The link's target is its own name, so it resolves to itself, and no database can be opened
    // or created there.
    ASSERT_TRUE(QFile::link("ratb", folder.filePath("home/Library/ORVAN/ratb"))); // which leads nowhere
    start({folder.filePath("music")});
    EXPECT_EQ(exitCode(), 1);
    const auto errors = orvan.readAllStandardError().toStdString();
    EXPECT_THAT(errors, HasSubstr("library in " + folder.filePath("home").toStdString()));
    // The music folder is empty, but the library is the real trouble, and a complaint about songs
    // would hide it.
    EXPECT_THAT(errors, Not(HasSubstr("no songs")));
}

TEST_F(CommandLine, MissesNoSongsWhileItsLibraryIsMended) {
    const auto playFirstSong = [this](const QStringList &arguments) {
        start(arguments);
        QByteArray said;
        // waitForReadyRead() also returns false when its time runs out, so the loop gives up only
        // once the program has ended.
        while (!said.contains("Blue"))
            if (!orvan.waitForReadyRead() && orvan.state() == QProcess::NotRunning)
                break;
            else
                said += orvan.readAllStandardOutput();
        ::kill(static_cast<pid_t>(orvan.processId()), SIGINT);
        EXPECT_EQ(exitCode(), 0);
        return said.toStdString();
    };
    set("ORVAN_AUDIO", "silent");
    QDir(folder.path()).mkdir("music");
    ASSERT_TRUE(QFile::copy(song("flac-5.flac"), folder.filePath("music/Blue.flac")));
    // The first run also fills the library that the rest of the test damages and plays from.
    EXPECT_THAT(playFirstSong({folder.filePath("music")}), Not(HasSubstr("library")));

    const QString path = folder.filePath("home/Library/ORVAN/ratb");
    // SQLite's dbstat table tells where in the file a page of the artist table begins. The
    // Database is a temporary, gone at the end of this statement, so it no longer holds the file
    // when the bytes are overwritten.
    const auto names = library::Database(path).integer("SELECT pgoffset FROM dbstat WHERE name = 'artist'");
    ASSERT_TRUE(names);
    QFile file(path);
    // ReadWrite keeps the rest of the file, where WriteOnly would cut it to nothing.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(*names) && file.write(QByteArray(4096, 'x')));
    file.close();
    // No arguments, so the song has to come from the damaged library: it must still be played,
    // with a word about the library before it.
    EXPECT_THAT(playFirstSong({}), HasSubstr("library"));
}

TEST_F(CommandLine, PlaysSongsWithoutAPlaceForTheLibrary) {
    set("ORVAN_HOME", "/dev/null/home");
    // Nothing can be created below /dev/null, as it is no folder. Without a library and without
    // arguments there is nothing to play, but a song named outright needs no library.
    start({});
    EXPECT_EQ(exitCode(), 2);
    EXPECT_THAT(orvan.readAllStandardError().toStdString(), HasSubstr("can't be written"));
    start({song("mp3-128-joint.mp3")});
    EXPECT_EQ(exitCode(), 0);
}

TEST_F(CommandLine, EndsAtOnceWithThePlaceRemembered) {
    set("ORVAN_AUDIO", "silent");
    QDir(folder.path()).mkdir("music");
    ASSERT_TRUE(QFile::copy(song("flac-5.flac"), folder.filePath("music/Blue.flac")));
    start({folder.filePath("music")});
    // A full line of output shows that a song has begun, so there is a place to remember when the
    // signal comes.
    while (!orvan.canReadLine())
        ASSERT_TRUE(orvan.waitForReadyRead());
    ::kill(static_cast<pid_t>(orvan.processId()), SIGINT);
    EXPECT_EQ(exitCode(), 0);
    // Read only after the program has ended, when the settings have been written.
    const QVariantMap settings =
        PropertyList::readDictionary(folder.filePath("home/Library/ORVAN/Settings.plist"));
    EXPECT_EQ(settings["ListCategoryForLastPlayback"], "ListTypeAllSong");
    EXPECT_GT(settings["SongIdForLastPlayback"].toInt(), 0);
    EXPECT_TRUE(settings.contains("ProgressForLastPlayback"));
}

} // namespace
