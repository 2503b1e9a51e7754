/*
 * Checks what reaches the application from outside: its own addresses, files, cue sheets, pushed
 * messages, a second start and the command line. Tests that only ask which screen would open
 * replace the shared screens with functions that write to a string, while the others play real
 * files and wait for the player's state and title. Much of it is about refusal: malformed or
 * unplayable input must leave the screens, the queue and the current song as they were. Several
 * tests quit and launch again to see what the next start restores.
 */
#include "foundation/storage/ServiceConfiguration.h"
#include "library-screens/songs/ListPlayback.h"
#include "pictures/PictureNotices.h"
#include "playback/queue/SongsOfList.h"
#include "player-screens/bars/PlayerCommands.h"
#include "screen-framework/SharedScreens.h"
#include "shell/app/APNS_iGetui.h"
#include "shell/app/AppFixture.h"
#include "shell/app/CommandLine.h"
#include "shell/app/RaResponser.h"
#include "shell/app/SingleInstance.h"
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"
#include "support/SongWithCover.h"

#include <QBuffer>
#include <future>

namespace {

class Addresses : public AppFixture {
protected:
    void launchAndNoteScreens() {
        launchAndReadSongs();
        auto &screens = sharedScreens();
        screens.post = [this](const QString &id, bool, const QString &) { return note("post " + id); };
        screens.userHome = [this](qint64 id, const QString &) { return note("user " + QString::number(id)); };
        screens.webPage = [this](const QString &address, const QString &title, bool) {
            return note(address + u' ' + title);
        };
        screens.shareCallback = [this](const QUrl &url) { return !note("share " + url.host()); };
    }
    static void open(const QStringList &paths) {
        QList<QUrl> addresses;
        for (const QString &path : paths)
            addresses.append(QUrl::fromLocalFile(path));
        RaResponser::open(addresses);
    }
    // Appends instead of replacing, so a screen that opens twice, or a second one that shouldn't
    // open, shows up in the comparison.
    ScreenPtr note(const QString &screen) {
        opened += screen;
        return nullptr;
    }

    QString opened;
};

TEST_F(Addresses, OpenWhatTheyNameAndNothingElse) {
    launchAndNoteScreens();
    // The answer doesn't tell whether something opened: the first address opens a post and still
    // gives false, while those that belong to sharing give true. Among the ids,
    // 99999999999999999999 doesn't fit into 64 bits, and 4294967297 is 2 to the 32nd plus 1, which
    // would turn into song 1 if it were cut to 32 bits.
    const struct {
        const char *address;
        const char *opens;
        bool answer = false;
    } cases[] = {
        {"orvan://open?target=post&id=123", "post 123"},
        {"orvan://open?target=user&id=45", "user 45"},
        {"orvan://open?target = post & id = 7", "post 7"},
        {"orvan://open?target=post", ""},
        {"orvan://open?target=post&id=0", ""},
        {"orvan://open?target=post&id=1/../2", ""},
        {"orvan://open?target=user&id=-4", ""},
        {"orvan://open?target=user&id=99999999999999999999", ""},
        {"orvan://play?target=song&id=4294967297", ""},
        {"orvan://play?target=MV&id=5", ""},
        {"orvan://open?target=post&id=1&share_musiccard", "", true},
        {"orvan.weixin://done", "share done", true},
        {"orvan.qqapi://done", "share done", true},
        {"orvan.qqapi://done?request_from_qq", ""},
        {"other://open?target=post&id=1", ""},
        {"", ""},
    };
    for (const auto &[address, opens, answer] : cases) {
        EXPECT_EQ(RaResponser::openURL(QUrl(address)), answer) << address;
        // Takes the notes and empties them in one step, so that a case can't pass or fail on what
        // the one before it left.
        EXPECT_EQ(std::exchange(opened, {}), opens) << address;
        EXPECT_FALSE(player().currentMediaItem()) << address;
    }
}

TEST_F(Addresses, PlayAnOnlineSong) {
    StandInService service;
    launchAndReadSongs();
    RaResponser::openURL(QUrl("orvan://play?target=song&id=1001"));
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, stand_in::songWithId(1001)->title));
    quit();
}

TEST_F(Addresses, OfFilesPlayTheseInTheirOrderAndLeaveTheLibraryAsItWas) {
    launchAndReadSongs();
    play(0);
    const QString outside = home.path("Outside.wav");
    writeSilence(outside, 60);
    for (int time = 0; time < 2; ++time) { // and doesn't pause at the second
        // One file lies outside the library and the other inside it, so a single queue mixes both
        // kinds.
        open({outside, QFileInfo(Home::documents() + "/B.wav").canonicalFilePath()});
        EXPECT_TRUE(reaches(PlaybackStatus::Playing, "Outside"));
    }
    settle();
    EXPECT_EQ(player().playCollection().itemCount(), 2);
    // A song from outside has no place in the library, so it can't become a favourite and the user
    // is told why.
    toggleFavourite(player().currentMediaItem());
    EXPECT_TRUE(hand->sees("这首歌不在音乐库中，无法收藏"));
    quit();
    launchAndReadSongs();
    // After the restart the player has A ready, the song played from the library before the files
    // were opened, and not the file from outside.
    EXPECT_TRUE(reaches(PlaybackStatus::Prepared, "A"));

    open({outside, QFileInfo(Home::documents() + "/B.wav").canonicalFilePath()});
    ASSERT_TRUE(until([&] { return player().playCollection().itemCount() == 2; }));
    player().playNext();
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "B"));
    // An id above zero shows that B was recognised as the library's own song though it came in as
    // a plain path.
    EXPECT_GT(player().currentMediaItem()->songId(), 0);
    quit();
}

TEST_F(Addresses, OfFilesThatCannotBePlayedLeaveTheMusicAlone) {
    launchAndReadSongs();
    play(1);
    const QString picture = home.path("1.jpg"), missing = home.path("2.mp3");
    // Five thousand letters under a picture's name: the file exists but can't be played, unlike
    // the missing one, which gets its own message.
    writeFile(picture, QByteArray(5000, 'x'));
    const auto queue = player().playCollection().items();
    open({missing});
    EXPECT_TRUE(until([&] { return hand->sees("无法播放《2.mp3》：文件不存在"); }));
    settle();
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "B"));
    EXPECT_EQ(player().playCollection().items(), queue);

    // Two of the four can be played. The message names the first that failed and counts both
    // failures, and the queue holds A and C.
    open({picture, Home::documents() + "/A.wav", missing, Home::documents() + "/C.wav"});
    EXPECT_TRUE(until([&] { return hand->sees("无法播放《1.jpg》等2个文件"); }));
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "A"));
    EXPECT_EQ(player().playCollection().itemCount(), 2);
    quit();
}

TEST_F(Addresses, OfACueSheetPlayItsTracks) {
    // The second track starts at 01:00:00, which a cue sheet reads as minutes, seconds and frames,
    // so the first track lasts exactly one minute.
    const auto writeSheet = [](const QString &path, const QByteArray &file) {
        writeFile(path, "FILE \"" + file +
                            "\" WAVE\n"
                            "TRACK 01 AUDIO\nTITLE \"One\"\nINDEX 01 00:00:00\n"
                            "TRACK 02 AUDIO\nTITLE \"Two\"\nINDEX 01 01:00:00\n");
    };
    const QString image = home.path("Image.wav"), own = home.path("Image.cue"),
                  other = home.path("Album.cue"), known = Home::documents() + "/B";
    writeSilence(image, 300);
    writeSheet(known + ".cue", "B.wav");
    launchAndReadSongs();
    // Opens the paths and expects the sheet's two tracks whichever way they are named. An image
    // given together with its sheet must not add a third item for the whole file.
    const auto playsBoth = [&](const QStringList &paths) {
        open(paths);
        EXPECT_TRUE(reaches(PlaybackStatus::Playing, "One")) << qPrintable(paths.join(' '));
        settle();
        EXPECT_EQ(player().playCollection().itemCount(), 2) << qPrintable(paths.join(' '));
        // The player reports the length of the track, although the file behind it is longer.
        EXPECT_EQ(player().player().duration(), std::chrono::minutes(1)); // and no longer
        player().playNext();
        EXPECT_TRUE(reaches(PlaybackStatus::Playing, "Two")) << qPrintable(paths.join(' '));
    };
    playsBoth({known + ".wav"});
    playsBoth({known + ".cue"});
    EXPECT_GT(player().currentMediaItem()->songId(), 0);
    // The sheet names its image by a Windows path in capitals, yet Image.wav beside it has to be
    // found.
    writeSheet(other, "C:\\Music\\IMAGE.WAV");
    playsBoth({other});
    playsBoth({image, other});
    // This sheet names a file that doesn't exist but shares its base name with Image.wav. Opening
    // the image, with or without the sheet, still has to give both tracks.
    writeSheet(own, "Unknown.wav");
    playsBoth({image});
    playsBoth({own, image});
    quit();
}

TEST_F(Addresses, OfFilesShowTheCoversInThem) {
    QBuffer picture;
    QImage(8, 8, QImage::Format_RGB32).save(&picture, "PNG");
    songWithCover({"Covered"}, picture.data());
    const QString outside = home.path("Covered.mp3");
    // Moved out of the documents folder before the launch, so the library doesn't read the song
    // and its cover has to come from the file itself.
    ASSERT_TRUE(QFile::rename(Home::documents() + "/Covered.mp3", outside));
    launchAndReadSongs();
    QString shown;
    // Observes before the file is opened, or the notice could pass unheard. The marker stands
    // where a picture's path would be and says that the cover is embedded.
    const Observation loading = Notices::PictureLoadingFinished.observe(
        [&](const PictureLoading &loaded) { shown = loaded.pictureFilePath; });
    RaResponser::open({QUrl::fromLocalFile(outside)});
    EXPECT_TRUE(until([&] { return shown == PictureMarker::Embedded; }));
    quit();
}

TEST_F(Addresses, OfTheLibrarysOwnFilesAreFoundThereAtTheNextStart) {
    launchAndReadSongs();
    const MediaItemPtr liked = allSongs().songs.first();
    toggleFavourite(liked);
    // The queue is a favourites list with A alone in it. If the next start went back to that list,
    // C could not follow B, so reaching C shows that playback goes on in the library.
    ListPlayback::play(liked, {ListKind::Favorite, 0, 0, 0}, {liked});
    ASSERT_TRUE(reaches(PlaybackStatus::Playing, "A"));
    RaResponser::open({QUrl::fromLocalFile(Home::documents() + "/B.wav")});
    ASSERT_TRUE(reaches(PlaybackStatus::Playing, "B"));
    quit();
    launchAndReadSongs();
    ASSERT_TRUE(reaches(PlaybackStatus::Prepared, "B"));
    player().play();
    player().playNext();
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "C"));
    quit();
}

TEST_F(Addresses, LeaveTheMusicAloneWhenTheirSongCannotBePlayed) {
    launchAndReadSongs();
    play(1);
    // The address names a song that can't be had, each time for another reason: no service is set,
    // the service has no song 987, or there is no network. B must play on in its queue of three.
    const auto saysAndPlaysOn = [&](const char *reason) {
        RaResponser::openURL(QUrl("orvan://play?target=song&id=987"));
        EXPECT_TRUE(until([&] { return hand->sees(reason); })) << reason;
        settle();
        EXPECT_TRUE(reaches(PlaybackStatus::Playing, "B"));
        EXPECT_EQ(player().playCollection().itemCount(), 3);
    };
    saysAndPlaysOn("尚未设置在线服务");
    StandInService service;
    saysAndPlaysOn("无法播放链接中的歌曲");
    Reachability::pretend(NetworkStatus::NotReachable);
    // The last two cases show the same words, so the earlier message has to be gone before the
    // next call, or the check would find the old one.
    hand->wait(3000);
    saysAndPlaysOn("无法播放链接中的歌曲");
}

TEST(SecondStart, HandsOnWhatLetsTheWindowComeToTheFront) {
    const QTemporaryDir home;
    // Both instances are given the same folder, which is how the second finds the first.
    SingleInstance first(home.path());
    ASSERT_EQ(first.claim({}), SingleInstance::Claim::Ours);
    QList<QUrl> opened;
    first.startedAgain = [&](const QList<QUrl> &addresses) { opened = addresses; };
    const QList<QUrl> wanted{QUrl("file:///a b/1.mp3"), QUrl("file:///二.mp3")};
    qputenv("DESKTOP_STARTUP_ID", "a token");
    // The second claim runs on a thread of its own because the first instance answers from this
    // thread's loop, which the wait below keeps running. Claiming here directly would block that
    // loop.
    const auto second = std::async(
        std::launch::async, [&] { return SingleInstance(home.path()).claim(wanted); });
    EXPECT_TRUE(
        RunLoop::runUntil([&] { return second.wait_for(Milliseconds(0)) == std::future_status::ready; }));
    EXPECT_EQ(opened, wanted);
    // The second start's DESKTOP_STARTUP_ID comes out as the activation token, which lets a window
    // be raised under Wayland. Both variables are unset afterwards so that later tests don't
    // inherit them.
    EXPECT_EQ(qgetenv("XDG_ACTIVATION_TOKEN"), "a token");
    qunsetenv("DESKTOP_STARTUP_ID");
    qunsetenv("XDG_ACTIVATION_TOKEN");
}

TEST_F(Addresses, OfPushedMessagesAreChecked) {
    launchAndNoteScreens();
    // Here the answer is true even for messages that open nothing; the one marked V9.0 gives
    // false. A link without a title gets a default one. The id with an ampersand must not be read
    // as a second target, and a link to a local file isn't followed.
    const struct {
        const char *payload;
        const char *opens;
        bool answer = true;
    } cases[] = {
        {"kind=post;postId=88", "post 88"},
        {"v=V1.2.7;kind=link;link=https://a.example/?b=c", "https://a.example/?b=c 消息"},
        {"v=V9.0;kind=post;postId=88", "", false},
        {"kind=post;postId=1&target=user&id=2", ""},
        {"kind=link;link=file:///etc/passwd", ""},
        {"kind=theme", ""},
    };
    for (const auto &[payload, opens, answer] : cases) {
        EXPECT_EQ(APNS_iGetui::shared().doWithPostMessage(payload, true), answer) << payload;
        EXPECT_EQ(std::exchange(opened, {}), opens) << payload;
    }
    const QVariantMap notification{{"payload", "kind=post;postId=5"}};
    // While the window is in use, the notification opens nothing by itself. The same one opens its
    // post once the window is minimised.
    APNS_iGetui::shared().didReceiveRemoteNotification(notification);
    EXPECT_EQ(opened, "");
    window().surface().showMinimized();
    APNS_iGetui::shared().didReceiveRemoteNotification(notification);
    EXPECT_EQ(opened, "post 5");
}

// Its payloads are their own ids.
struct EchoingPushClient : PushClient {
    // Logs its start, tokens and end, which makes the client's lifetime visible to the test. The
    // list is held by reference and must outlive the client.
    explicit EchoingPushClient(QStringList &log) : told(log) { told.append("start"); }
    ~EchoingPushClient() override { told.append("end"); }
    void registerDeviceToken(const QString &token) override { told.append(token); }
    QByteArray payloadWithId(const QString &id) override { return id.toLatin1(); }
    QStringList &told;
};

TEST_F(Addresses, FromThePushClientWaitForTheUser) {
    QStringList told;
    PushClient::Delegate *client = nullptr;
    ServiceConfiguration::setValue("push.id", "ours");
    // Set before the launch, since the client is made while the application starts. The delegate's
    // address is kept so that the test can speak in the service's place.
    outsideClients().makePushClient = [&](const PushClient::Account &, PushClient::Delegate &delegate) {
        client = &delegate;
        return std::make_unique<EchoingPushClient>(told);
    };
    // The token comes before there is a client, so it has to be kept and handed over later. The
    // log shows its two bytes in hexadecimal, as 01ab.
    APNS_iGetui::shared().registerDeviceToken("\x01\xab");
    launchAndNoteScreens();
    ASSERT_TRUE(client);
    client->didRegisterClient("c1");

    // None of these three may ask the user anything: the first carries another id than the
    // configured one, the second has an unknown kind, and the third holds the byte FF, which never
    // occurs in UTF-8.
    client->didReceivePayload("kind=post;postId=1", "theirs");
    client->didReceivePayload("kind=other", "ours");
    client->didReceivePayload("kind=post;postId=1;alertBody=ÿ", "ours"); // no UTF-8
    settle();
    EXPECT_FALSE(hand->sees("查看"));
    // The same message is first dismissed and then accepted. As the notes pile up, a single entry
    // below proves that dismissing opened nothing.
    for (const char *button : {"取消", "查看"}) {
        client->didReceivePayload("kind=link;link=http://a.example;alertTitle=News", "ours");
        settle();
        EXPECT_TRUE(hand->sees("你有一条新消息"));
        hand->tap(button);
        settle();
    }
    EXPECT_EQ(opened, "http://a.example News");

    window().surface().showMinimized();
    window().bringToFront();
    quit();
    // Minimising and returning ends the first client and starts another, which quitting ends in
    // turn. The token appears once, with the first client.
    EXPECT_EQ(told, (QStringList{"start", "01ab", "end", "start", "end"}));
}

TEST(CommandLineWords, TellFoldersAddressesAndSongsApart) {
    const auto read = [](std::vector<const char *> words) { return CommandLine::read(words); };
    EXPECT_EQ(read({"--idiom", "phone", "/"}).folder, "/");
    EXPECT_EQ(read({"/", "--idiom=phone"}).idiom, Idiom::Phone);
    EXPECT_EQ(read({"orvan://play?id=1"}).address, QUrl("orvan://play?id=1"));
    // A colon alone doesn't make an address, so a song may have one in its name.
    EXPECT_EQ(read({"Live: One.mp3"}).songs, QStringList{"Live: One.mp3"});
    // What the next log-in opens again.
    EXPECT_EQ(read({"--idiom", "phone", "/", "1.mp3"}).forSession("id_key"),
              QStringList({"--idiom", "phone", "-session", "id_key"}));
    // Reads back what was written for the session: the idiom and the session's key survive, while
    // the folder and the song were left out.
    const CommandLine again = read({"--idiom", "phone", "-session", "id_key"});
    EXPECT_EQ(again.idiom, Idiom::Phone);
    EXPECT_EQ(again.session, "id_key");
    EXPECT_EQ(again.songs, QStringList());
    // A missing value, an unknown idiom and an unknown option each have to leave a mistake to
    // report.
    for (const auto &wrong : {read({"--idiom"}), read({"--idiom", "watch"}), read({"--loud"})})
        EXPECT_NE(wrong.mistake, "");
}

} // namespace
