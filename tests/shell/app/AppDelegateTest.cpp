/*
 * Runs the whole application and checks what it does over starts, quits, minimising, changes of
 * network and commands from outside. Most tests launch, bring the player to a known song and
 * second, and then poll for the result, because loading, notices and requests go on in the run
 * loop. Hooks such as outsideClients(), a StandInService and Reachability::pretend() take the
 * place of the world outside. Where a test quits and launches again, the settings and files of the
 * first run are the input of the next, so whatever is changed in between has to be in place before
 * that launch.
 */
#include "downloads/DownloadQueue.h"
#include "downloads/RequestInfo.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "foundation/FoundationServices.h"
#include "foundation/application/RaCrantab.h"
#include "foundation/application/RaLog.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Format.h"
#include "pictures/PictureManager.h"
#include "pictures/PictureNotices.h"
#include "platform/audio/AudioSession.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "playback/desktop/NowPlayingInfo.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/PlayerViews.h"
#include "screen-framework/SharedScreens.h"
#include "shell/app/AppFixture.h"
#include "shell/app/AppPrompts.h"
#include "shell/app/OutsideClients.h"
#include "shell/app/RaBetaTest.h"
#include "stand-in/StandInService.h"
#include "support/SongWithCover.h"
#include "ui-kit/alerts/RaAlertImageView.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"
#include "video/VideoNotices.h"

namespace {

class App : public AppFixture {
protected:
    using enum PlaybackStatus;

    static void minimise() { window().surface().showMinimized(); }
    static void restore() { window().bringToFront(); }
    // Makes a song with an id and an address but no file in the library. Its title "Far" is what
    // reaches() waits for once such a song plays.
    static MediaItemPtr onlineSong(int id, const QString &address) {
        const auto song = std::make_shared<MediaItem>();
        song->setItemWithId(0, LocationType::Online, "Far", "Anna", {});
        song->setPersistentID(id);
        song->setUrl(QUrl(address));
        return song;
    }
};

// Stops B at second 42, then starts and quits twice without playing. Those short runs must leave
// the remembered song and time as they were, or the last launch would have nothing to go on from.
TEST_F(App, GoesOnWhereItEnded) {
    launchAndReadSongs();
    RaSetting::currentSettings().setIsRemberRecentPlayedProgress(true);
    play(1);
    pauseAt(42);
    quit();

    launch(); // and is closed at once
    quit();
    launch(); // or before the song has opened
    AppDelegate::shared().gotoSongsListPlayedRecently();
    quit();

    launch();
    ASSERT_TRUE(reaches(Prepared, "B"));
    // Not just B has come back but the whole list around it, so next and previous still work.
    EXPECT_EQ(player().playCollection().itemCount(), 3);
    quit(); // nor was it played now

    launch();
    ASSERT_TRUE(reaches(Prepared, "B"));
    player().play();
    ASSERT_TRUE(reaches(Playing, "B"));
    // At least 42 rather than exactly 42, because the song runs on while reaches() is polling.
    EXPECT_GE(second(), 42);
}

TEST_F(App, RemembersEachSongAndItsTimeAtOnce) {
    // Reads the settings file afresh at each try rather than asking the dictionary in memory. This
    // proves that the value is on the disk while the application still runs, so that it would
    // outlast a crash.
    const auto isStored = [this](const char *key, int value) {
        return until(
            [=] { return StoredDictionary(sharedSettingsDictionary()->path()).value(key).toInt() == value; });
    };
    launchAndReadSongs();
    play(0);
    pauseAt(30);
    EXPECT_TRUE(isStored("ProgressForLastPlayback", 30));
    // B begins at its start, so the stored 30 of A has to give way to 0. Left as it was, it would
    // put B at second 30 on the next launch.
    player().playNext();
    ASSERT_TRUE(reaches(Playing, "B"));
    EXPECT_TRUE(isStored("SongIdForLastPlayback", player().currentMediaItem()->songId()));
    EXPECT_TRUE(isStored("ProgressForLastPlayback", 0));
}

TEST_F(App, AsksTheServicesOnceAboutASongThatIsRepeated) {
    StandInService service;
    launchAndReadSongs();
    TAEffectManager::sharedInstance().setCloudAudioEffect(true);
    player().setRepeatMode(RepeatMode::One);
    // Holds as soon as each of the three paths has had at least the given number of calls. The
    // exact number is checked at the end, when a call too many has had time to arrive.
    const auto everyServiceWasAsked = [&](int times) {
        return until([&] {
            return std::ranges::all_of(std::array{"/public/", "/search", "/picsearch"},
                                       [&](auto path) { return service.calls(path).size() >= times; });
        });
    };
    play(0);
    ASSERT_TRUE(everyServiceWasAsked(1));
    int rounds = 0;
    const auto beginnings = Notices::PlayItemChanged.observe([&] { ++rounds; });
    // The songs last 300 seconds, so one second is left before the song ends and RepeatMode::One
    // begins it again.
    player().seek(299);
    ASSERT_TRUE(until([&] { return rounds == 1; }));
    // Gives requests that the repetition might have caused the time to go out, so that they would
    // show in the count below.
    settle();
    play(1);
    // The first round of calls belongs to A and the second to B. Exactly 2 for each path therefore
    // means that the repetition of A added none.
    ASSERT_TRUE(everyServiceWasAsked(2));
    for (const char *path : {"/public/", "/search", "/picsearch"})
        EXPECT_EQ(service.calls(path).size(), 2) << path;
}

TEST_F(App, SaysThatNobodyHearsTheMusic) {
    launch();
    AudioSession::sharedInstance().reportUnheardSound();
    hand->wait(300);
    EXPECT_TRUE(hand->sees(Bundle::text("no sound server")));
}

TEST_F(App, RestoresTheListOfASongThatHasGone) {
    launchAndReadSongs();
    play(1);
    quit();
    // Both ids now name a song that the library lacks. This is done between two runs, so that the
    // next launch reads 999 as what was remembered.
    for (const char *key : {"SongIdForLastPlayback", "LibrarySongIdForLastPlayback"})
        changeSetting(key, 999);
    launch();
    settle();
    EXPECT_EQ(player().playCollection().itemCount(), 3);
    // The list of three is there, but with its song gone nothing is prepared or played in place of
    // it.
    EXPECT_EQ(player().playbackStatus(), Idle);
}

TEST_F(App, ShowsNothingOfItsLastSongOnceThatHasGone) {
    // Leaves A as the sole song, so that there is no other to go on with once it is deleted.
    for (const char *name : {"/B.wav", "/C.wav"})
        QFile::remove(Home::documents() + name);
    // The lyric shares the name of A.wav, and its line starts at time zero, so it can be seen as
    // soon as the player opens.
    writeFile(Home::documents() + "/A.lrc", "[00:00.00]Morning finds me\n");
    launchAndReadSongs();
    play(0);
    // A point inside the bar, converted to the coordinates of the window, where the hand taps.
    // This opens the player.
    hand->tap(hand->find<PlayerBar>()->convertPoint({20, 20}, nullptr));
    settle();
    // Counts a text as shown if its view lies within the player's own view, so the same title in a
    // list behind it doesn't matter.
    const auto playerShows = [&](const QString &text) {
        const auto &player = *ControllerUtility::musicPlayerController()->view();
        return std::ranges::any_of(hand->findAll(), [&](const ViewPtr &view) {
            return view->readableText() == text && view->isDescendantOf(player);
        });
    };
    ASSERT_TRUE(playerShows("A") && playerShows("Morning finds me"));
    // Stays empty until a notice comes. The last check can thus tell a notice without a song from
    // no notice at all.
    std::optional<NowPlayingInfo> onDesktop;
    const auto watching =
        Notices::NowPlayingInfoSet.observe([&](const NowPlayingInfo &info) { onDesktop = info; });

    ASSERT_TRUE(ListManager::sharedListManager().deleteSongFileByMediaItemOrPath(
        QList<MediaItemPtr>{player().currentMediaItem()}));
    // Each try moves the time on by 100 milliseconds, since the player lets go of the song some
    // time after the deletion has returned.
    ASSERT_TRUE(until([&] {
        hand->wait(100);
        return !player().currentMediaItem();
    }));
    settle();
    EXPECT_FALSE(playerShows("A") || playerShows("Morning finds me"));
    EXPECT_TRUE(onDesktop && !onDesktop->song);
}

TEST_F(App, StartsItsServices) {
    StandInService service;
    // The key has to be there before the launch, which hands it to startAnalytics.
    ServiceConfiguration::setValue("analytics.key", "k");
    QStringList analytics;
    outsideClients().startAnalytics = [&](const auto &setUp) { analytics.append("start " + setUp.key); };
    outsideClients().refreshAnalyticsConfiguration = [&] { analytics.append("refresh"); };
    launch();
    EXPECT_TRUE(until([&] { return !service.calls("/global").isEmpty(); }));
    EXPECT_EQ(sharedSettingsDictionary()->value("SleepTime"), "0");
    minimise();
    restore();
    // One start and two refreshes over a launch and one return to the front. The order matters as
    // well: the client is started before its configuration is refreshed.
    EXPECT_EQ(analytics, (QStringList{"start k", "refresh", "refresh"}));
    settle();
    // The start was noted on its true date, the return on that of the hand.
    EXPECT_EQ(QFileInfo(RaLog::shared().fileName()).dir().entryList(QDir::Files).size(), 2);

    QString beta;
    ServiceConfiguration::setValue("beta.token", "t");
    // Joins both arguments, so the expected "t" also says that the device is passed as an empty
    // text here.
    outsideClients().startBetaTest = [&](const QString &token, const QString &device) {
        beta = token + device;
    };
    RaBetaTest::enableTest(true);
    EXPECT_EQ(beta, "t");
    quit();
}

TEST_F(App, TakesUpOnWiFiTheDownloadsThatAMeteredNetworkRefused) {
    StandInService service;
    launchAndReadSongs();
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    settle();
    OnlineMusicInfoModel song;
    song.song_id = 1001;
    song.song_name = "Harbour";
    OnlineMusicUrlInfoModel file;
    file.url = service.url("/files/1001/3.mp3");
    auto &queue = DownloadQueue::sharedDownloadQueue();
    queue.addRequest(DownloadingMusicRequestInfo::create(file, song, {}), DownloadPriority::User);
    // The request stays in the queue, but the queue refuses to start on the metered network, even
    // for a download that the user asked for.
    EXPECT_FALSE(queue.startQueue(DownloadPriority::User));
    settle();
    EXPECT_TRUE(service.calls("/files").isEmpty());
    // Nobody calls startQueue() again. The change of network alone has to set the waiting download
    // going.
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    EXPECT_TRUE(until([&] { return queue.getAllDownloadRequestInfo().isEmpty(); }));
    // One call for the file: the refused start has left no second download behind.
    EXPECT_EQ(service.calls("/files").size(), 1);
    quit();
}

TEST_F(App, OffersToFetchTheDownloadsAgainWhoseFilesAreGone) {
    StandInService service;
    const auto downloads = [&] { return QDir(Home::documents() + "/Download").entryList(QDir::Files); };
    launchAndReadSongs();
    // Writes three songs into the download folder and enters each in the library with its online
    // id. By that id a lost file can be fetched again later.
    for (const int id : {1001, 1002, 1003}) {
        const QString path = Home::documents() + QString("/Download/%1_Song.mp3").arg(id);
        writeSong(path, {QString("Song %1").arg(id), "Anna", "Blue"});
        SongsSynchronizationManager::sharedSynchronizedManager().scanSongWithFilePath(path, RunLoop::date(),
                                                                                      id);
    }
    quit();
    service.use();
    // 1001 is gone for good, while 1002 has just moved to another place among the documents. The
    // note must therefore speak of "1" lost download and not of 2.
    QFile::remove(Home::documents() + "/Download/1001_Song.mp3");
    QFile::rename(Home::documents() + "/Download/1002_Song.mp3", Home::documents() + "/Moved.mp3");
    launchAndReadSongs();
    hand->save("app-lost-downloads");
    ASSERT_TRUE(hand->sees(stringWithFormat(Bundle::text("Lost Downloads Note"), {"1"})));
    hand->tap(Bundle::text("Sure"));
    ASSERT_TRUE(until([&] { return hand->sees("下载全部"); }));
    settle();
    hand->save("app-download-repair");
    hand->tap("下载全部");
    // The folder then holds 1001, fetched again, and 1003, which was there throughout. 1002 stays
    // at its new place, so a third file would mean that it was fetched without need.
    EXPECT_TRUE(until([&] { return downloads().filter("1001_").size() == 1 && downloads().size() == 2; }));
    quit();

    service.use();
    launchAndReadSongs();
    EXPECT_FALSE(hand->sees(Bundle::text("Lost Downloads")));
    quit();
}

TEST_F(App, MovesTheDownloadsOfOlderVersionsOnceTheirNewFolderCanBeWritten) {
    const QString folder = Home::documents() + "/Download";
    writeSong(dataFolderPath() + "/WebMusic/1001_Song.mp3", {"Song"});
    // A plain file with the name of the folder keeps the folder from being made, so the first
    // launch can't move anything. The song must stay where it is until the next try.
    writeFile(folder, "in the way");
    launchAndReadSongs();
    quit();
    QFile::remove(folder);
    launchAndReadSongs();
    EXPECT_TRUE(QFile::exists(folder + "/1001_Song.mp3"));
    quit();
}

TEST_F(App, CountsTheTimeInTheBackground) {
    QMap<QString, int> minutes;
    // The hook below holds references to local variables, so it is taken out however the test
    // ends, also after a failed assertion.
    const auto forget = qScopeGuard([] { usageAnalytics() = {}; });
    // Adds up the reported times for each label, so it makes no difference whether the minutes
    // come in one report or several.
    usageAnalytics().count = [&](const QString &event, const QString &label, int times) {
        if (event == u"stay_time")
            minutes[label] += times;
    };
    QStringList tasks;
    // Each task notes the number of its scene, which shows below both that the two ran once and in
    // which order.
    for (const auto scene : {RaCrantab::DidEnterBackground, RaCrantab::DidResumeActive})
        RaCrantab::shared().setCrantab([&](const QString &name) { tasks.append(name); },
                                       QString::number(scene), scene);
    launchAndReadSongs();
    play(0);
    minimise();
    EXPECT_EQ(AppDelegate::shared().appState(), AppDelegate::State::Background);
    // Two minutes with music, then one paused: 3 minutes in the background, of which 2 with
    // playing.
    hand->wait(120'000);
    pauseAt(5);
    hand->wait(60'000);
    restore();
    EXPECT_EQ(minutes, (QMap<QString, int>{{"Background", 3}, {"BackgroundPlay", 2}}));
    EXPECT_EQ(tasks, (QStringList{"2", "4"}));

    // Playing that ends without a word is not counted on into the next time.
    play(0);
    minimise();
    player().stop();
    restore();
    // A minute at the front after the music has stopped. If the playing from before still counted
    // as going on, this minute would be added as well.
    hand->wait(60'000);
    minimise();
    play(1);
    hand->wait(60'000);
    restore();
    // The 2 from before and the one minute of B make 3.
    EXPECT_EQ(minutes["BackgroundPlay"], 3);
    quit();
}

TEST_F(App, TellsOfBufferingAndOnceOfNoNetwork) {
    StandInService service;
    // The file comes slowly, which keeps the song in the state of buffering long enough to look at
    // it.
    service.setTrouble(Trouble::Slow, "/files");
    launchAndReadSongs();
    player().playMediaItemWithoutPlayingList(onlineSong(1001, service.url("/files/1001/3.mp3")));
    // play() switches between playing and pausing. The sign of buffering is there while playing is
    // wanted, goes with the pause and comes back with the third round.
    for (const bool isWanted : {true, false, true}) {
        hand->wait(500);
        EXPECT_EQ(hand->sees(Bundle::text("Caching")), isWanted);
        player().play(); // or pause
    }
    // The last call in the loop has paused the song, so one more is needed before the file may
    // come and the song play.
    player().play();
    service.setTrouble(Trouble::None, "/files");
    ASSERT_TRUE(reaches(Playing, "Far"));
    hand->wait(500);
    EXPECT_FALSE(hand->sees(Bundle::text("Caching")));

    Reachability::pretend(NetworkStatus::NotReachable);
    service.setTrouble(Trouble::Slow);
    settle();
    // Two different songs fail one after the other at the same address. Both run into the missing
    // network, yet the message below must be there once.
    for (const int id : {1002, 1003}) {
        player().playMediaItemWithoutPlayingList(onlineSong(id, service.url("/files/1002/3.mp3")));
        hand->wait(0);
    }
    EXPECT_EQ(hand->texts().count(Bundle::text("Net UnReachable")), 1);
    hand->wait(1000);
    // With the network gone there is nothing to wait for, so the sign of buffering must not stand
    // beside or behind the message.
    EXPECT_FALSE(hand->sees(Bundle::text("Caching")));
    hand->tap(Bundle::text("Sure"));
    quit();

    // The same song is there at the next start, where nobody has asked for it yet.
    service.use();
    launchAndReadSongs();
    // Waits until the remembered song has been taken up again. Before that, the missing message
    // would prove nothing.
    ASSERT_TRUE(until([] { return player().playbackStatus() != Idle; }));
    settle();
    EXPECT_FALSE(hand->sees(Bundle::text("Net UnReachable")));
    quit();
}

TEST_F(App, GivesTheDesktopThePictureOfTheCurrentSongAlone) {
    QImage shown;
    const auto watching = Notices::NowPlayingImageSet.observe([&](const QImage &image) { shown = image; });
    // Reports a picture as loaded for the song at an index and returns one pixel of the image that
    // the desktop was given last. If the report is ignored, that is the colour from before.
    const auto colorAfter = [&](int song, const QString &path) {
        Notices::PictureLoadingFinished.post({player().playCollection().mediaItemAtIndex(song), path});
        settle();
        return shown.pixelColor(1, 1);
    };
    QImage red(600, 600, QImage::Format_RGB32);
    red.fill(Qt::red);
    const QString path = home.path("red.png");
    red.save(path);
    launchAndReadSongs();
    play(0);
    settle();
    ASSERT_FALSE(shown.isNull());
    const QColor usual = shown.pixelColor(1, 1);
    // A plays, so a picture for B must leave the desktop as it is.
    EXPECT_EQ(colorAfter(1, path), usual);
    EXPECT_EQ(colorAfter(0, path), Qt::red);
    // An empty path stands for a song without a picture and brings the usual image back.
    EXPECT_EQ(colorAfter(0, {}), usual);
}

TEST_F(App, TheSwitchForEmbeddedPicturesHoldsForTheCurrentSongAtOnce) {
    QImage shown;
    const auto watching = Notices::NowPlayingImageSet.observe([&](const QImage &image) { shown = image; });
    QImage red(60, 60, QImage::Format_RGB32);
    red.fill(Qt::red);
    red.save(home.path("red.png"));
    songWithCover({.title = "Covered"}, contentsOf(home.path("red.png")));
    launchAndReadSongs();
    player().playDefaultSong();
    // "Covered" is the fourth song after A, B and C, hence index 3. It is prepared and not played,
    // as the picture must be there for a waiting song too.
    player().preparePlayMediaItem(player().playCollection().mediaItemAtIndex(3), 0);
    ASSERT_TRUE(reaches(PlaybackStatus::Prepared, "Covered"));
    settle();
    EXPECT_EQ(shown.pixelColor(1, 1), Qt::red);
    // Switches off and on again with the same song in place. The image must follow both times
    // without the song being loaded anew.
    for (const bool show : {false, true}) {
        PictureManager::sharedPictureManager().applyEmbededPictureToAllMediaItems(show);
        settle();
        EXPECT_EQ(shown.pixelColor(1, 1) == Qt::red, show);
    }
}

TEST_F(App, ShowsTheHeadsetTipOnceAndRingsInTheHeadset) {
    // Reports the route together with the reason that fits it, as a system does when a headset is
    // plugged in or pulled out.
    const auto plug = [](bool in) {
        AudioSession::sharedInstance().reportRoute(
            in ? AudioRoute{"Headphones", OutputKind::Headphones} : AudioRoute{"Speaker"},
            in ? RouteChangeReason::NewDeviceAvailable : RouteChangeReason::OldDeviceUnavailable);
    };
    launchAndReadSongs();
    QStringList rings;
    // Notes the names of the sounds instead of playing them. The result true tells the caller that
    // the sound was played.
    foundationServices().playSound = [&](const QString &path) {
        rings.append(QFileInfo(path).baseName());
        return true;
    };
    changeSetting("KSettingHeadsetSwitchSongTip", "On");
    play(0);
    // On the loudspeaker this command must neither ring nor show the tip. The list of rings
    // further down would otherwise hold a fourth entry.
    window().remoteControlReceived(AppWindow::NextTrack);
    EXPECT_FALSE(hand->find<RaAlertImageView>());

    plug(true);
    settle();
    const auto tip = hand->find<RaAlertImageView>();
    ASSERT_TRUE(tip);
    hand->save("headset-tip");
    hand->tap(tip->sureButton());
    for (const int command : {AppWindow::NextTrack, AppWindow::PreviousTrack, AppWindow::TogglePlayPause})
        window().remoteControlReceived(command);
    // The command after this one adds no ring, since the setting is read at the time of the
    // command.
    changeSetting("KSettingHeadsetSwitchSongTip", "Off");
    window().remoteControlReceived(AppWindow::NextTrack);
    EXPECT_EQ(rings, (QStringList{"ringWhenNext", "ringWhenUp", "ringWhenPlay"}));

    plug(false);
    plug(true);
    settle();
    EXPECT_FALSE(hand->find<RaAlertImageView>());
    // The audio session is shared, so it is put back to the loudspeaker at the end.
    plug(false);
}

TEST_F(App, ObeysTheMediaKeysUnlessAVideoPlays) {
    using Key = NowPlaying::Command;
    launchAndReadSongs();
    play(0);
    // The steps build on one another: each starts with the song and status that the one before has
    // left. {Pause, PlayOrPause} starts paused, for instance. Pause must leave it so, and
    // PlayOrPause then plays. Were Pause a switch, the step would end paused.
    const struct {
        std::vector<Key> keys;
        PlaybackStatus status;
        const char *title;
    } steps[] = {
        {{Key::Play, Key::Next}, Playing, "B"},
        {{Key::Stop}, Paused, "B"},
        {{Key::Stop, Key::Play}, Playing, "B"},
        {{Key::Pause}, Paused, "B"},
        {{Key::Pause, Key::PlayOrPause}, Playing, "B"},
        {{Key::Previous}, Playing, "A"},
        {{Key::PlayOrPause}, Paused, "A"},
        {{Key::Play}, Playing, "A"},
    };
    for (const auto &step : steps) {
        for (const Key key : step.keys)
            window().mediaKeyPressed(key);
        ASSERT_TRUE(reaches(step.status, step.title));
    }
    // While a video plays, the key for the next song is to be ignored. After the second notice the
    // same key works again, from A to B.
    Notices::MVPlayerStatusChangedNotification.post(true);
    window().mediaKeyPressed(Key::Next);
    hand->wait(0);
    EXPECT_EQ(currentTitle(), "A");
    Notices::MVPlayerStatusChangedNotification.post(false);
    window().mediaKeyPressed(Key::Next);
    EXPECT_TRUE(reaches(Playing, "B"));
}

TEST_F(App, SeeksWhileAButtonIsHeld) {
    int jumps = 0;
    const auto counting = Notices::PlayPositionJumped.observe([&] { ++jumps; });
    // Counts the jumps in a stretch of time. What is still under way is let through before the
    // count is set to 0, and late notices are let in before it is read.
    const auto jumpsWithin = [&](int seconds) {
        RunLoop::settle();
        jumps = 0;
        hand->wait(seconds * 1000);
        RunLoop::settle();
        return jumps;
    };
    launchAndReadSongs();
    play(0);
    // Paused, so that the time changes by the jumps alone and can be compared exactly.
    pauseAt(100);
    window().remoteControlReceived(AppWindow::BeginSeekingForward);
    EXPECT_EQ(jumpsWithin(1), 1);
    // One jump is 6 seconds long: from 100 to 106.
    EXPECT_TRUE(until([] { return second() == 106; }));
    window().remoteControlReceived(AppWindow::EndSeekingForward);
    EXPECT_EQ(jumpsWithin(3), 0);

    pauseAt(4);
    window().remoteControlReceived(AppWindow::BeginSeekingBackward);
    // A jump back from 4 would lead to -2. It ends at 0 instead, and holding the button longer
    // adds no further jumps.
    EXPECT_EQ(jumpsWithin(3), 1);
    EXPECT_TRUE(until([] { return second() == 0; }));

    window().remoteControlReceived(AppWindow::BeginSeekingForward);
    // A video that starts while the button is held stops the seeking before its first jump.
    Notices::MVPlayerStatusChangedNotification.post(true);
    EXPECT_EQ(jumpsWithin(3), 0);
    Notices::MVPlayerStatusChangedNotification.post(false);

    pauseAt(295);
    window().remoteControlReceived(AppWindow::BeginSeekingForward);
    // From 295 a jump of 6 would lead to 301, past the end at 300. As at the beginning of a song,
    // there is one jump and then no more, though the button is still held.
    EXPECT_EQ(jumpsWithin(3), 1);
}

TEST_F(App, SkipsAtTheTenthJolt) {
    ObserverTable<double> sensor;
    // Puts a table of observers in place of the sensor, so the test can send readings to whoever
    // watches. The returned observation keeps the watcher in the table.
    outsideClients().watchAccelerometer = [&](double, std::function<void(double)> tell) {
        return sensor.add({}, std::move(tell));
    };
    // Each jolt is a strong reading, a weaker one and rest. The strong one changes its side, -1.3,
    // 1.3, -1.3 and so on, so jolts to both sides are tried.
    const auto jolt = [&](int times) {
        for (int time = 0; time < times; ++time)
            for (const double x : {time % 2 ? 1.3 : -1.3, 1.2, 0.0})
                sensor.tell({}, x);
        hand->wait(0);
    };
    // Set before the launch, like the hook above, so that the application finds both when it
    // starts.
    RaSetting::currentSettings().setIsShakeSwitchEnabled(true);
    launchAndReadSongs();
    play(0);
    jolt(9);
    EXPECT_EQ(currentTitle(), "A");
    jolt(1);
    ASSERT_TRUE(reaches(Playing, "B"));
    // Ten jolts with the shaking switched off, and ten more with it on but the song paused.
    // Neither may skip, so B is still there at the end.
    AppDelegate::shared().shakeEnable(false);
    jolt(10);
    AppDelegate::shared().shakeEnable(true);
    pauseAt(1);
    jolt(10);
    EXPECT_EQ(currentTitle(), "B");
    quit();
}

TEST_F(App, AsksForAReviewAfterAMonth) {
    launchAndReadSongs();
    // Sets the clock to nine o'clock on the given day, checks, and waits 181 seconds, because the
    // question comes some time after the check and not at once.
    const auto asksOn = [&](int month, int day) {
        hand->clock.setDate(QDateTime(QDate(2015, month, day), QTime(9, 0)));
        AppPrompts::shared().checkRating();
        hand->wait(181'000);
        return hand->sees(Bundle::text("Score Title"));
    };
    EXPECT_FALSE(asksOn(2, 20));
    // 18 days after the first check is too soon; the next one, 31 days after it, brings the
    // question.
    EXPECT_FALSE(asksOn(3, 10));
    ASSERT_TRUE(asksOn(3, 23));
    hand->tap(Bundle::text("DecideLater"));
    EXPECT_FALSE(asksOn(3, 29));
    // Putting it off holds for a week: six days later there is no question, seven days later there
    // is.
    EXPECT_TRUE(asksOn(3, 30));
}

TEST_F(App, LeadsFromItsPromptToTheLogIn) {
    launchAndReadSongs();
    int logIns = 0;
    // Counts how often the log-in screen is asked for and gives back an empty controller to show
    // in its place.
    sharedScreens().login = [&] {
        ++logIns;
        return make<NRaBaseViewController>();
    };
    for (const char *button : {"Cancel", "Ok"}) {
        AppPrompts::shared().alertToLogin("Who are you?");
        settle();
        hand->tap(Bundle::text(button));
        settle();
    }
    // Two prompts, one log-in: "Cancel" closes its prompt without leading anywhere.
    EXPECT_EQ(logIns, 1);
}

} // namespace
