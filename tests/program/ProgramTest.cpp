#include "SessionManager.h"
#include "library/database/Database.h"
#include "platform/core/PropertyList.h"
#include "platform/net/Reachability.h"
#include "support/LocalServer.h"
#include "support/PrivateBus.h"
#include "support/TaggedSong.h"
#include "support/VirtualScreen.h"
#include "support/WholeApplication.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusVariant>
#include <QDBusVirtualObject>
#include <QMimeDatabase>
#include <QTimer>
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// Their edges may be smoothed in other ways.
bool hasSameLetters(const QImage &seen, const QImage &wanted) {
    // The letters are the dark pixels of the wanted picture. With 400 of them, up to 199 pixels
    // may differ by more than 96 shades. A blank white picture fails, as each dark pixel then
    // differs by at least 128, and a wanted picture without ink matches nothing, since 0 < 0 is
    // false.
    int ink = 0, different = 0;
    for (int y = 0; y < wanted.height(); ++y)
        for (int x = 0; x < wanted.width(); ++x) {
            const int gray = qGray(wanted.pixel(x, y));
            ink += gray < 128;
            different += std::abs(gray - qGray(seen.pixel(x, y))) > 96;
        }
    return different < ink / 2;
}

// The real program in a real window, started by a user of the desktop with two songs in the music folder.
class Program : public testing::Test {
protected:
    // The songs lie in a folder whose name isn't ASCII, and the program can learn of it only from
    // this file of the desktop's when a test passes no folder.
    Program() {
        writeSongs(music);
        writeFile(folder.filePath(".config/user-dirs.dirs"), "XDG_MUSIC_DIR=\"$HOME/音乐\"\n");
    }
    ~Program() override {
        // Runs before the members go, so the process is gone before its screen and its folder are.
        // It does no harm to one that has already ended.
        orvan.kill();
        orvan.waitForFinished();
    }

    static void writeSongs(const QString &into) {
        writeSong(into + "/1.mp3", {"Amber", "Anna"});
        writeFile(into + "/Blue.flac", testSound("flac-5.flac"));
    }
    // Whatever a test passes for HOME, XDG_CONFIG_HOME and ORVAN_AUDIO is replaced here.
    // ORVAN_HOME is kept if it was given, even when empty, which is how a test does without the
    // usual home. A failed assertion leaves only this method, not the test that called it.
    void start(QProcess &process, const QStringList &arguments, QMap<QString, QString> variables = {}) const {
        variables.insert("HOME", folder.path());
        variables.insert("XDG_CONFIG_HOME", folder.filePath(".config"));
        if (!variables.contains("ORVAN_HOME"))
            variables.insert("ORVAN_HOME", home);
        variables.insert("ORVAN_AUDIO", "wav:" + sound);
        screen.adopt(process, variables);
        process.start(program, arguments);
        ASSERT_TRUE(process.waitForStarted());
    }
    // The id of its window, once that is on the screen.
    QString open(const QStringList &arguments, const QMap<QString, QString> &variables = {}) {
        start(orvan, arguments, variables);
        // Blocks until the window is visible, so a test that expects no window has to call start()
        // instead.
        return screen.xdotool(QStringLiteral("search --sync --onlyvisible --pid %1").arg(orvan.processId()));
    }
    static int exitCodeOf(QProcess &process) {
        // The state is asked first because waitForFinished() returns false for a process that has
        // already ended. A crash is reported here, as it isn't a normal exit, whatever the code.
        EXPECT_TRUE(process.state() == QProcess::NotRunning || process.waitForFinished(60000));
        EXPECT_EQ(process.exitStatus(), QProcess::NormalExit);
        return process.exitCode();
    }
    int endWith(int signal) {
        ::kill(static_cast<pid_t>(orvan.processId()), signal);
        return exitCodeOf(orvan);
    }
    QVariantMap settings() const {
        // Reads the file anew at each call; the tests ask once the program has ended.
        return PropertyList::readDictionary(home + "/Library/ORVAN/Settings.plist");
    }

    // Not constant: the test of the log-in puts a copy in its place, and start() runs whatever
    // stands here.
    QString program = ORVAN;
    VirtualScreen screen;
    // Has to be declared before the paths below, which are made from it.
    const QTemporaryDir folder;
    // Longer than the path of a socket may be.
    const QString home = folder.filePath(QString(120, u'h'));
    const QString music = folder.filePath("音乐");
    const QString sound = folder.filePath("sound.wav");
    QProcess orvan;
};

TEST_F(Program, PlaysTheSongThatIsClicked) {
    // The same application in this process tells where the song's title stands, and what it looks like.
    QRect place;
    // Both outlive the block below, while the application in it is gone before the real program
    // starts.
    QImage title;
    {
        WholeApplication application;
        writeSongs(Home::documents());
        application.launch();
        // The place found in this window is used further down as a place on the screen, so the
        // real window has to have the same size and begin at the screen's corner.
        application.window().surface().resize(1024, 768);
        application.readSongs();
        const auto label = application.hand->find("Blue");
        ASSERT_TRUE(label) << qPrintable(application.hand->texts().join(u" | "));
        place = label->convertRect(label->bounds(), nullptr).toRect();
        title = application.hand->picture().copy(place);
    }
    ASSERT_NE(open({}), "");
    // Waits until the title is drawn where it is expected, since a click before that could miss
    // the song.
    ASSERT_TRUE(RunLoop::runUntil([&] { return hasSameLetters(screen.picture(place), title); }));
    screen.xdotool(QStringLiteral("mousemove %1 %2 click 1").arg(place.center().x()).arg(place.center().y()));
    // The header of 44 bytes and a second of sound at 4 bytes for each of 44100 frames: more than
    // 176444 bytes.
    ASSERT_TRUE(RunLoop::runUntil([&] { return QFileInfo(sound).size() > 44 + 4 * 44100; }));
    EXPECT_EQ(endWith(SIGTERM), 0);
    EXPECT_EQ(orvan.readAllStandardError().toStdString(), "");

    const WavSound song = readWav(testAudioPath("music-44100-stereo.wav")); // what Blue.flac was made from
    const WavSound heard = readWav(sound.toStdString());
    constexpr int AfterTheFadeIn = 44100, Samples = 2000;
    // Has to stop the test, or the comparison below would read past the end of a recording that is
    // too short.
    ASSERT_GE(heard.samples.size(), AfterTheFadeIn + Samples);
    // Both are read from the same offset and compared exactly, so a change of volume or silence
    // put before the song would show as well.
    EXPECT_TRUE(std::equal(heard.samples.begin() + AfterTheFadeIn,
                           heard.samples.begin() + AfterTheFadeIn + Samples,
                           song.samples.begin() + AfterTheFadeIn));
    EXPECT_GT(settings()["SongIdForLastPlayback"].toInt(), 0);
}

TEST_F(Program, RunsOnceForAHome) {
    const QString window = open({music});
    ASSERT_NE(window, "");
    QProcess second;
    start(second, {music});
    // The second program ends by itself with success, because the first already serves this home
    // with the same folder.
    EXPECT_EQ(exitCodeOf(second), 0);
    // The search prints a line for each window it finds, so equality also means that there is no
    // second one.
    EXPECT_EQ(screen.xdotool("search --onlyvisible --name Orvan"), window);

    start(second, {folder.path()});
    // Another folder for the same home is refused with a code of its own, and Documents still
    // leads to the first folder.
    EXPECT_EQ(exitCodeOf(second), 2);
    EXPECT_EQ(QFileInfo(home + "/Documents"), QFileInfo(music));
    EXPECT_EQ(endWith(SIGINT), 0);

    // One that was killed is in nobody's way.
    ASSERT_NE(open({}), "");
    // Gives the program no chance to tidy up, so what it keeps in its home stays behind for the
    // next start. The wait makes sure that it is gone by then.
    orvan.kill();
    orvan.waitForFinished();
    const QString phone = open({"--idiom", "phone"});
    EXPECT_THAT(screen.xdotool("getwindowgeometry " + phone).toStdString(), HasSubstr("400x710"));
    EXPECT_EQ(endWith(SIGHUP), 0);
}

TEST_F(Program, PlaysInItsWindowWhatAFileManagerOpens) {
    const QString song = folder.filePath("a song.wav");
    writeFile(song, testSound("music-44100-stereo.wav"));
    // Growth is counted from the size at which the previous call stopped, which heard keeps
    // between calls. The first call needs more than 32044 bytes; if it stopped at 40000, the
    // second needs more than 72044.
    auto comesToSound = [&, heard = qint64{0}]() mutable {
        const qint64 before = std::exchange(heard, QFileInfo(sound).size());
        return RunLoop::runUntil([&] { return (heard = QFileInfo(sound).size()) > before + 44 + 4 * 8000; });
    };
    ASSERT_NE(open({song}), "");
    EXPECT_TRUE(comesToSound());
    QProcess second;
    // Passes a file URL, in which the space of the name is written as %20, whereas the first start
    // got a plain path.
    start(second, {QUrl::fromLocalFile(song).toString(QUrl::FullyEncoded)});
    EXPECT_EQ(exitCodeOf(second), 0);
    EXPECT_EQ(second.readAllStandardOutput(), "");
    EXPECT_TRUE(comesToSound());
    EXPECT_EQ(endWith(SIGTERM), 0);
}

TEST_F(Program, ShowsAWindowWhenItsHomeCantBeWritten) {
    // A plain file takes the place of the home folder, so nothing can be created beneath it.
    writeFile(home, "no folder");
    ASSERT_NE(open({}), "");
    // waitForReadyRead() heeds only the current channel, which is the standard output unless it is
    // changed.
    orvan.setReadChannel(QProcess::StandardError);
    ASSERT_TRUE(orvan.waitForReadyRead());
    EXPECT_THAT(orvan.readAllStandardError().toStdString(), HasSubstr(home.toStdString()));
}

TEST_F(Program, PlaysInTheTerminalWhenItsScreenDoesNotAnswer) {
    // Neither kind of display leads anywhere. As no window will come, start() is used, for open()
    // would wait for one.
    start(orvan, {music}, {{"DISPLAY", "/nowhere:0"}, {"WAYLAND_DISPLAY", "nowhere"}});
    // What arrives first may be only part of a line, so this goes on until a whole one is there. A
    // wait that fails ends the test.
    while (!orvan.canReadLine())
        ASSERT_TRUE(orvan.waitForReadyRead());
    EXPECT_THAT(orvan.readLine().toStdString(), testing::AnyOf(HasSubstr("Amber"), HasSubstr("Blue")));
    EXPECT_EQ(endWith(SIGINT), 0);
    EXPECT_EQ(orvan.readAllStandardError().toStdString(),
              "There is no screen for a window, so Orvan plays here.\n");
}

// What it says of its connection is read and followed by other programs.
struct NetworkManager : QDBusVirtualObject {
    // SubPath makes this one object answer for each path below the root. It is in place before the
    // name is registered, so nobody who finds the service finds it empty.
    NetworkManager() {
        EXPECT_TRUE(bus.registerVirtualObject("/", this, QDBusConnection::SubPath));
        EXPECT_TRUE(bus.registerService(name));
    }
    // Qt keeps a connection under its name until it is told to drop it, and connectToBus() would
    // hand the old one to the next test that uses the same name.
    ~NetworkManager() override { QDBusConnection::disconnectFromBus(bus.name()); }
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &question, const QDBusConnection &) override {
        // Kept even when it is answered at once, for answer() replies to the last of the list.
        // Returning true tells Qt that the message is dealt with, so it sends no error for a
        // question that is left open.
        questions.append(question);
        if (!isSilent)
            answer();
        return true;
    }
    void answer() {
        constexpr uint ProbablyMetered = 3;
        // The reply to a question for a property is a variant on the bus, hence the wrapping in
        // QDBusVariant. There must have been a question, as last() needs one.
        bus.send(questions.last().createReply(QVariant::fromValue(QDBusVariant(ProbablyMetered))));
    }
    void becomeFree() {
        constexpr uint ProbablyNot = 4;
        auto signal = QDBusMessage::createSignal("/org/freedesktop/NetworkManager",
                                                 "org.freedesktop.DBus.Properties", "PropertiesChanged");
        // The arguments are those of the standard signal: the interface, here named like the
        // service, the changed values, and the names of those that merely became invalid.
        bus.send(signal << name << QVariantMap{{"Metered", ProbablyNot}} << QStringList());
    }

    // The order of these members counts: the address is read from the environment once the private
    // bus is there, and the connection needs both the address and the name.
    const PrivateBus daemon;
    const QString address = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS");
    const QString name = "org.freedesktop.NetworkManager";
    QDBusConnection bus = QDBusConnection::connectToBus(address, name);
    bool isSilent = false;
    QList<QDBusMessage> questions;
};

// Tells the service of its network.
class ProgramOnline : public Program {
protected:
    // Runs before the test starts the program, so the program finds the address of the local
    // server in its settings from the beginning. Skipping here skips the body of the test too.
    void SetUp() override {
        Reachability::followMachine();
        if (Reachability::status() == NetworkStatus::NotReachable)
            GTEST_SKIP() << "This machine has no network.";
        writeFile(home + "/services.conf",
                  QByteArray::fromStdString("online.songs.host = " + service.url("")));
    }
    // Asked once more for a song until it does.
    bool comesToTell(const char *network) {
        // Each round starts another process, which hands the song to the running program and ends.
        // Only the latest request counts, so an answer from before the network changed just leads
        // to another round.
        return RunLoop::runUntil([&] {
            QProcess second;
            start(second, {song});
            EXPECT_EQ(exitCodeOf(second), 0);
            const auto requests = service.requests();
            return !requests.empty() && requests.back().path.find(network) != std::string::npos;
        });
    }

    const LocalServer service;
    NetworkManager manager;
    // The private bus is given to the program as its system bus, where it looks for the network
    // manager. Declared after manager, whose address it takes.
    const QMap<QString, QString> bus{{"DBUS_SYSTEM_BUS_ADDRESS", manager.address}};
    const QString song = "orvan://play?target=song&id=987";
};

TEST_F(ProgramOnline, OpensWhileTheNetworkManagerIsSilentAndFollowsItLater) {
    manager.isSilent = true;
    ASSERT_NE(open({}, bus), "");
    ASSERT_TRUE(RunLoop::runUntil([&] { return manager.questions.size() == 2; })); // the first in a hurry
    // Answers the second question only; the first one is never answered, and the window has opened
    // regardless.
    manager.answer();
    EXPECT_TRUE(comesToTell("net=0"));
}

TEST_F(ProgramOnline, KnowsFromTheStartWhetherItsConnectionIsMetered) {
    start(orvan, {song}, bus);
    ASSERT_TRUE(RunLoop::runUntil([&] { return !service.requests().empty(); }));
    // The very first request has to know already what the manager answered, so no later correction
    // can hide a wrong start.
    EXPECT_THAT(service.requests().front().path, HasSubstr("net=0"));
    manager.becomeFree();
    EXPECT_TRUE(comesToTell("net=2"));
}

// The desktop's side of screen readers, all on one bus. Its reader listens for where the user is.
struct ReadersDesktop : QDBusVirtualObject {
    using Listeners = QList<std::pair<QString, QString>>;
    ReadersDesktop() {
        // Both the pair and the list of pairs have to be known to Qt before a list can be sent as
        // an answer.
        qDBusRegisterMetaType<Listeners::value_type>();
        qDBusRegisterMetaType<Listeners>();
        EXPECT_TRUE(bus.registerVirtualObject("/", this, QDBusConnection::SubPath));
        for (const char *name : {"org.a11y.atspi.Registry", "org.a11y.Bus"})
            EXPECT_TRUE(bus.registerService(name));
        // The timer serves as a flag: the signal starts it, and tests ask only whether it is
        // active. The hour keeps it from firing meanwhile.
        told.setInterval(std::chrono::hours(1));
        // Takes the signal from any sender and any path, but only if its first argument is
        // "focused".
        bus.connect({}, {}, "org.a11y.atspi.Event.Object", "StateChanged", {"focused"}, {}, &told,
                    SLOT(start()));
    }
    ~ReadersDesktop() override { QDBusConnection::disconnectFromBus(bus.name()); }
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &question, const QDBusConnection &) override {
        // Only the method's name decides, whatever the interface or path. GetAddress names this
        // same bus, so the questions about accessibility arrive here too, and a method that isn't
        // listed gets an empty reply.
        const auto &asked = question.member();
        timesAsked += asked == "GetRegisteredEvents";
        const auto answer = asked == "GetAddress"            ? QVariant(address)
                            : asked == "GetRegisteredEvents" ? QVariant::fromValue(listeners)
                            : asked == "Get"                 ? QVariant::fromValue(QDBusVariant(false))
                            : asked == "NotifyListenersSync" || asked == "NotifyListenersAsync"
                                ? QVariant(false) // a key, which goes on to the program
                                : QVariant();
        return bus.send(answer.isValid() ? question.createReply(answer) : question.createReply());
    }
    // Replaces the readers and announces only the last of them, so the list must not be empty. The
    // flag is cleared and the list changed before the signal goes out: whoever asks again because
    // of it gets the new list, and what was told earlier doesn't count.
    void changeReaders(const QStringList &readers, const QString &events = "object:") {
        told.stop();
        listeners.clear();
        for (const auto &reader : readers)
            listeners.emplace_back(reader, events);
        auto signal = QDBusMessage::createSignal("/org/a11y/atspi/registry", "org.a11y.atspi.Registry",
                                                 "EventListenerRegistered");
        bus.send(signal << readers.last() << events);
    }

    const PrivateBus daemon;
    const QString address = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS");
    QDBusConnection bus = QDBusConnection::connectToBus(address, "readers");
    Listeners listeners;
    int timesAsked = 0;
    QTimer told; // runs since it was
};

TEST_F(Program, TellsEachReaderThatIsSwitchedOnLaterWhereTheUserIs) {
    ReadersDesktop desktop;
    ASSERT_NE(open({}, {{"DBUS_SESSION_BUS_ADDRESS", desktop.address}}), "");
    ASSERT_TRUE(RunLoop::runUntil([&] { return desktop.timesAsked >= 2; })); // by Qt, too
    // The first reader comes, another takes its place, and then one joins a reader that stays.
    // Each change has to make the program tell the focus again, though the focus itself hasn't
    // moved.
    for (const QStringList &readers : {QStringList{":1.100"}, {":1.101"}, {":1.101", ":1.102"}}) {
        desktop.changeReaders(readers);
        EXPECT_TRUE(RunLoop::runUntil([&] { return desktop.told.isActive(); }))
            << qPrintable(readers.join(u' '));
    }
}

// A keyboard on the screen listens for where the user writes, and a magnifier for where he is.
TEST_F(Program, HeedsTheKeysOfReadersOnlyWhileOneIsThere) {
    ReadersDesktop desktop;
    const auto window = open({}, {{"DBUS_SESSION_BUS_ADDRESS", desktop.address}});
    ASSERT_TRUE(RunLoop::runUntil([&] { return desktop.timesAsked >= 2; }));
    // Tells whether the Down key moves the focus while the given listener is there. Being told of
    // the focus on arrival is expected of both listeners; only the answer to the key differs.
    const auto leadsOn = [&](const QString &listener, const QString &events) {
        constexpr Milliseconds Long{2000};
        const auto isTold = [&] { return desktop.told.isActive(); };
        desktop.changeReaders({listener}, events);
        EXPECT_TRUE(RunLoop::runUntil(isTold));
        // Without this the news sent on the listener's arrival would pass for the effect of the
        // key.
        desktop.told.stop();
        screen.xdotool("windowfocus --sync " + window + " key Down");
        // A key that does nothing can be told only by waiting, so the expected false takes the
        // full two seconds.
        return RunLoop::runUntil(isTold, Long);
    };
    EXPECT_FALSE(leadsOn(":1.100", "Object:StateChanged:Focused"));
    EXPECT_TRUE(leadsOn(":1.101", "object:"));
}

TEST_F(Program, EndsInPeaceWhenItsScreenVanishesWhileItReadsSongs) {
    // So many that reading them is meant to last beyond the moment the window appears, when the
    // screen is taken away.
    for (int song = 0; song < 2000; ++song)
        writeSong(music + QString("/%1.mp3").arg(song), {QString::number(song), "Anna"});
    ASSERT_NE(open({music}), "");
    screen.vanish();
    // An orderly end with code 1; a crash on the lost connection would fail in exitCodeOf().
    EXPECT_EQ(exitCodeOf(orvan), 1);
}

TEST_F(Program, RemembersTheMomentAtWhichItsScreenVanishes) {
    const QString song = music + "/Long.mp3";
    // A file takes an hour of it in a second or so. At its end it would begin again.
    writeFile(song, testSound("mp3-128-joint.mp3").repeated(1000));
    ASSERT_NE(open({music}), "");
    // Opens the library afresh for each look while the program runs. The table is looked for
    // first, since a question to a table that doesn't exist yet would be an error; && then leaves
    // out the second one.
    const auto isKnown = [&] {
        const library::Database library(home + "/Library/ORVAN/ratb");
        return library.exists("SELECT 1 FROM sqlite_schema WHERE name = 'songinfo'") &&
               library.exists("SELECT 1 FROM songinfo WHERE url = 'Long.mp3'");
    };
    ASSERT_TRUE(RunLoop::runUntil(isKnown));
    EXPECT_EQ(endWith(SIGTERM), 0);

    // The first run was only to get the song into the library; this one plays it.
    ASSERT_NE(open({song}), "");
    constexpr qint64 Second = 4 * 44100;
    ASSERT_TRUE(RunLoop::runUntil([&] { return QFileInfo(sound).size() > 60 * Second; }));
    screen.vanish();
    EXPECT_EQ(exitCodeOf(orvan), 1);
    // More than 60 seconds have been written by now, so a remembered position above 50 leaves room
    // for a small lag.
    EXPECT_GT(settings()["ProgressForLastPlayback"].toInt(), 50);
    // SQLite empties this log into the library when it is closed in order. The size is 0 for a
    // missing file as well, so either state passes.
    EXPECT_EQ(QFileInfo(home + "/Library/ORVAN/ratb-wal").size(), 0) << "the library lives in it";
}

TEST_F(Program, IsOpenedAgainByTheNextLogIn) {
    SessionManager desktop;
    // A path with a space and letters beyond ASCII, to show that the command for the next log-in
    // copes with both.
    program = folder.filePath("我的 música/orvan");
    QDir().mkpath(QFileInfo(program).path());
    ASSERT_TRUE(QFile::copy(ORVAN, program));
    const QMap<QString, QString> variables{{"SESSION_MANAGER", desktop.address()}};
    ASSERT_NE(open({"--idiom", "phone", music}, variables), "");
    QStringList command = desktop.logOut();
    EXPECT_EQ(exitCodeOf(orvan), 0);
    // logOut() returns an empty list if the program doesn't finish in time, and takeFirst() below
    // needs a word.
    ASSERT_GT(command.size(), 1);
    for (const QString &word : command) // others don't reach the next log-in whole
        EXPECT_TRUE(std::ranges::all_of(word, [](QChar letter) { return letter < QChar(128); }));

    // From here on start() runs what the session manager was told to run, and the remaining words
    // become its arguments.
    program = command.takeFirst();
    const QString window = open(command, variables);
    EXPECT_THAT(screen.xdotool("getwindowgeometry " + window).toStdString(), HasSubstr("400x710"));
    EXPECT_TRUE(desktop.hasCameBack());
    // The command may differ in its first word and its last one. If four arguments are left in
    // command, words 1 to 3 of the new list are compared with its first three.
    EXPECT_EQ(desktop.logOut().mid(1, command.size() - 1), command.first(command.size() - 1));
    EXPECT_EQ(exitCodeOf(orvan), 0);
    EXPECT_EQ(orvan.readAllStandardError().toStdString(), "");
}

TEST_F(Program, HasItsHomeWhereTheDesktopKeepsData) {
    // Only a whole path counts.
    for (const auto &[data, expected] :
         {std::pair("", ".local/share"), {"data", ".local/share"}, {"$", "data"}}) {
        // The "$" stands for a whole path that is known only once the folder exists. The other two
        // values, one empty and one relative, have to lead to the default below HOME.
        const QString named = QLatin1String(data) == u"$" ? folder.filePath("data") : QString(data);
        // The empty ORVAN_HOME keeps start() from putting in the usual home, which would hide the
        // choice.
        ASSERT_NE(open({}, {{"ORVAN_HOME", ""}, {"XDG_DATA_HOME", named}}), "");
        EXPECT_EQ(endWith(SIGTERM), 0);
        const QString lock = folder.filePath(expected) + "/orvan/player.lock";
        // Removing succeeds only if the file was there. It also clears the way for the second
        // round, which expects the same place as the first and would otherwise find the old file.
        EXPECT_TRUE(QFile::remove(lock)) << lock.toStdString();
    }
}

TEST(Installation, PutsTheProgramWhereTheDesktopFindsIt) {
    const QTemporaryDir folder;
    // A prefix with a space needs quotes around the command in the desktop entry; one without gets
    // none.
    for (const auto &[name, quote] : {std::pair("apps", ""), {"my apps", "\""}}) {
        const QString prefix = folder.filePath(name);
        ASSERT_EQ(QProcess::execute("cmake", {"--install", BUILD, "--prefix", prefix}), 0);
        for (const QString program : {"/bin/orvan", "/bin/orvan-web"})
            EXPECT_TRUE(QFileInfo(prefix + program).isExecutable());
        EXPECT_TRUE(QFile::exists(prefix + "/share/icons/hicolor/scalable/apps/orvan.svg"));
        QFile entry(prefix + "/share/applications/orvan.desktop");
        ASSERT_TRUE(entry.open(QIODevice::ReadOnly));
        const auto text = entry.readAll().toStdString();
        EXPECT_THAT(text,
                    HasSubstr("Exec=" + (quote + prefix + "/bin/orvan" + quote).toStdString() + " %U\n"));
        // The type is found by the extension alone, so no such file has to exist. The semicolon
        // that ends each entry keeps a longer type with the same beginning from passing for it.
        for (const char *extension : {"mp3", "m4a", "aac", "flac", "ape", "wav", "cue"}) {
            const auto type =
                QMimeDatabase().mimeTypeForFile(QString("song.") + extension, QMimeDatabase::MatchExtension);
            EXPECT_THAT(text, HasSubstr(type.name().toStdString() + ';')) << extension;
        }
    }
}

} // namespace
