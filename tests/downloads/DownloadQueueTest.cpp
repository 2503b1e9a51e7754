#include "DownloadsFixture.h"
#include "downloads/DownloadQuality.h"
#include "downloads/JoinDownloads.h"
#include "foundation/FoundationServices.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/storage/RaSerialization.h"
#include "foundation/storage/StorageRoots.h"
#include "library/database/Database.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ApplicationNotices.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/SongsOfList.h"
#include "support/FullDisk.h"
#include "support/TaggedSong.h"

#include <QCoreApplication>
#include <QProcess>
#include <QScopeGuard>
#include <random>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using enum NetworkStatus;
using namespace std::chrono_literals;

namespace {

// Helpers for bringing a transfer into a known state, for making tasks that have no song behind
// them, and for reading queue and library back. The fixture it derives from supplies the service,
// the clock and the temporary home.
class Downloads : public DownloadsFixture {
protected:
    // Until the file has come halfway, where the stalling service holds it.
    [[nodiscard]] static bool awaitHalf(const RequestInfoPtr &task) {
        // The size is 0 until the server has named it. Without the first condition 0 >= 0 would
        // count as halfway before a byte has come.
        return await([&] { return task->fileSize > 0 && task->downloadedFileSize >= task->fileSize / 2; });
    }
    // The trouble must end before the held answers are released. The other way round, a request
    // arriving between the two calls would be held again, with nobody left to release it.
    void letGo() {
        service.setTrouble(Trouble::None);
        service.server().release();
    }
    // While time passes: not in leaps, or all requests would run out of theirs.
    [[nodiscard]] bool awaitLeft(int count) {
        // Each look moves the clock by 100 ms, so retries come due while real answers still have
        // time to arrive. Tasks of both priorities count, paused and failed ones too, and the
        // number must be met exactly: a queue that has already fallen below it never satisfies the
        // wait.
        return await([=, this] {
            clock.advance(100ms);
            return queue().getAllDownloadRequestInfo().size() == count;
        });
    }
    // With one title for all, lists can be told apart by their number alone, so a mix-up by title
    // would show in the tests that use several lists.
    static OnlineListInfoModel list(int id) {
        OnlineListInfoModel made;
        made.list_id = id;
        made.title = "All have this title";
        return made;
    }
    // Keeps the order of the queue, so that a test can check the sequence as well as the members.
    static QStringList idsAt(DownloadPriority priority) {
        QStringList ids;
        for (const auto &task : queue().getDownloadRequestInfo(priority))
            ids.append(task->requestInfoID());
        return ids;
    }
    // From a web page, as it comes without a song's id; the path is one of the service.
    RequestInfoPtr downloadLink(const QString &address, const QString &title = "play") const {
        // A relative address is resolved against the service, while a full one, such as that of a
        // second server, stays as it is. The id -1 marks a task without a song, for which no fresh
        // address can be looked up. The task is returned because several of them share that id and
        // can't be found by it.
        OnlineMusicUrlInfoModel link;
        link.url = QUrl(service.url()).resolved(address).toString();
        link.format = "mp3";
        const RequestInfoPtr made = DownloadingMusicRequestInfo::create(link, title, "", -1, "thirdso");
        queue().addRequest(made, User);
        queue().startQueue(User);
        return made;
    }
    // Reads the library's own list of downloads rather than the folder, so it also shows whether a
    // file has been taken in or let go.
    static QList<MediaItemPtr> downloadedSongs() {
        auto &lists = ListManager::sharedListManager();
        return songsOfList(*lists.permanentListByPermanentListType(PermanentList::WebMusic));
    }
    static int songWithLossless() {
        return std::ranges::find(stand_in::songs(), true, &stand_in::Song::hasLossless)->id;
    }
};

// The file has to be found through the online song alone: the item that is played is made from the
// service's description and names no path. With the network gone and the number of file requests
// still 1 at the end, the sound can only have come from the disk.
TEST_F(Downloads, JoinTheLibraryAndPlayWithoutANetwork) {
    download(1001);
    expectStored(1001, original(1001));
    EXPECT_EQ(filesIn().size(), 1);

    networkIs(NotReachable);
    qputenv("ORVAN_AUDIO", "silent");
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    const auto online = std::make_shared<MediaItem>(song(1001), false);
    bool plays = false;
    // Playing may be over before the next look, so the flag is set from the notice and keeps its
    // value once it is true.
    const Observation status = Notices::PlayStatusChanged.observe(
        [&](const PlayStatus &now) { plays |= now.status == PlaybackStatus::Playing; });
    player.setPlayerList(nullptr, {online});
    player.playMediaItem(online);
    EXPECT_TRUE(await([&] {
        clock.advance({});
        return plays;
    }));
    EXPECT_EQ(service.calls("/files/").size(), 1);
}

TEST_F(Downloads, StayTheirOnlineSongWhetherTheLibraryReadsThemBeforeOrAfter) {
    // The name a download of 1001 would get. Nothing is downloaded here; the file is laid there by
    // hand, as if the program had ended between writing it and telling the library.
    const QString path = library::downloadDirectory() + '/' + task(1001)->fileName();
    const auto synchronize = [this] {
        crashAndLaunch();
        SongsSynchronizationManager::sharedSynchronizedManager();
        RunLoop::settle();
    };
    writeFile(path, original(1001));
    synchronize();
    // The library has already read the file as an ordinary one when it hears of the online id
    // 1001. The id has to be joined to the entry that exists.
    SongsSynchronizationManager::sharedSynchronizedManager().scanSongWithFilePath(path, RunLoop::date(),
                                                                                  1001);
    RunLoop::settle();
    EXPECT_EQ(OfflineStorage::localPathWithOnlineSongId(1001), path);
    TagLib::MPEG::File file(QFile::encodeName(path).constData());
    // A new title changes the file, so the next launch meets something other than what it had
    // recorded. The tie to song 1001 must outlast that second reading.
    file.tag()->setTitle("Edited");
    ASSERT_TRUE(file.save());
    synchronize();
    EXPECT_EQ(OfflineStorage::localPathWithOnlineSongId(1001), path);
}

// The first automatic task is stopped in its middle by a user's task. Song 1002 is queued as
// automatic and then asked for by the user, which must move it from one queue to the other instead
// of leaving it in both.
TEST_F(Downloads, OfTheUserGoFirstAndAreCountedOnce) {
    QList<int> counts;
    int known = 0;
    const Observation count = Notices::NewDownloadSongCount.observe([&](int added) { counts.append(added); });
    const Observation again = Notices::NewTaskInDownloadQueue.observe([&] { ++known; });
    service.setTrouble(Trouble::Stalling);
    const auto automatic = download(1001, Automatic);
    download(1002, Automatic);
    ASSERT_TRUE(awaitHalf(automatic));

    const auto own = download(1002);
    EXPECT_FALSE(automatic->isUnderWay());
    // 1002 is already the user's, so this adds two songs and the next count is 2, not 3. The
    // automatic requests that follow change no count: 1003 is the user's already, and 1005 is not
    // a wish of the user.
    queue().addArrayRequest({task(1002), task(1003), task(1004)}, User);
    download(1003, Automatic);
    download(1005, Automatic);
    EXPECT_TRUE(queue().addRequest(task(1005), Automatic)); // it has it
    EXPECT_THAT(counts, ElementsAre(1, 2));
    // A group that holds a known song beside new ones gives no notice about it. Asking for the
    // known song alone, as the next line does, gives one.
    EXPECT_EQ(known, 0);
    download(1002);
    EXPECT_EQ(known, 1);
    // 1002 has left this queue and 1003 never entered it. 1001 keeps its place at the head though
    // it was interrupted.
    EXPECT_THAT(idsAt(Automatic), ElementsAre("1001", "1005"));
    ASSERT_TRUE(awaitHalf(own));
    EXPECT_EQ(storage().stateOfOnlineSongId(1002), OfflineState::Downloading);
    EXPECT_EQ(storage().stateOfOnlineSongId(1001), OfflineState::Queued);
    EXPECT_FALSE(automatic->isUnderWay());

    letGo();
    for (int id = 1001; id <= 1005; ++id)
        expectStored(id, original(id));
    // 1002, 1003 and 1004 lie in the user's folder, 1001 and 1005 among the offline copies: the
    // priority at which a song is finished decides where it goes.
    EXPECT_EQ(filesIn().size(), 3);
    EXPECT_EQ(filesIn(offlineCopiesDirectory()).size(), 2);
}

// Instead of listing the combinations of setting, switch, network and relaunch, it walks through
// 150 random steps and compares the queue with a rule worked out anew after each. The four tasks
// stand for four cases: automatic, running, paused by hand and next in line.
TEST_F(Downloads, RunOrWaitAsTheSettingsSayInAnyOrderOfNetworks) {
    // The running song must outlast all the steps. If it were finished it would leave the queue,
    // and the lookup of 1002 below would find nothing.
    service.setTrouble(Trouble::Slow);
    download(1001, Automatic);
    for (const int id : {1002, 1003, 1004})
        download(id);
    queue().pauseRequest(*task(1003), User);
    // A fixed seed and plain remainders give the same walk on every platform, which the
    // distributions of the standard library would not. A failure can therefore be repeated from
    // the step number it prints.
    std::mt19937 chance(1);
    for (int step = 0; step < 150; ++step) {
        switch (chance() % 5) {
        case 0:
            RaSetting::currentSettings().setDownLoadSong(chance() % 2 ? DownloadMode::On
                                                                      : DownloadMode::WiFi);
            break;
        case 1:
            RaNetworkSwitcher::shared().setOnlyWifiMode(chance() % 3 == 0);
            break;
        case 2:
            // Relaunches are slow, so this case acts at every fourth step only and does nothing at
            // the others.
            if (step % 4 == 0) {
                Notices::WillTerminate.post();
                crashAndLaunch();
            }
            break;
        default:
            networkIs(static_cast<NetworkStatus>(chance() % 3));
        }
        // Wi-Fi is enough by itself. On a mobile network two things are needed together: the
        // switch for Wi-Fi only must be off, and the download mode must be On. With mode WiFi, for
        // example, 1002 has to stand at PausedForNetwork there.
        const bool runs =
            Reachability::status() == ReachableViaWiFi ||
            (Reachability::status() == ReachableViaWWAN && !RaNetworkSwitcher::shared().onlyWifiMode() &&
             RaSetting::currentSettings().downLoadSong() == DownloadMode::On);
        // Looked up by id in every step, because a relaunch may have replaced the task that an
        // earlier pointer names.
        const auto own = queue().requestInfoWithID("1002");
        // Only the head of the queue is waited for. Once it has settled, the others must already
        // be right. 1003 stays Paused whatever the network does, since the user's pause outranks
        // it, and automatic 1001 may not run while a song of the user is unfinished.
        ASSERT_TRUE(await([&] { return own->state == (runs ? Started : PausedForNetwork); })) << step;
        ASSERT_EQ(queue().requestInfoWithID("1003")->state, Paused) << step;
        ASSERT_EQ(queue().requestInfoWithID("1004")->state, runs ? Waiting : PausedForNetwork) << step;
        ASSERT_FALSE(queue().requestInfoWithID("1001")->isUnderWay()) << step;
    }
    letGo();
    networkIs(ReachableViaWiFi);
    for (const int id : {1001, 1002, 1004})
        expectStored(id, original(id));
    // A network that comes back restarts what had waited for one, but not what was paused by hand.
    EXPECT_THAT(idsAt(User), ElementsAre("1003"));
}

TEST_F(Downloads, ThatTheSettingsRefuseAskNothing) {
    RaSetting::currentSettings().setDownLoadSong(DownloadMode::Off);
    // With downloads off the state is Paused and not PausedForNetwork, as no change of network
    // could help. Resuming is refused with false, and no file request goes out.
    EXPECT_EQ(download(1002)->state, Paused);
    EXPECT_FALSE(queue().resumeQueue(User));
    EXPECT_THAT(service.calls("/files/"), IsEmpty());

    RaSetting::currentSettings().setDownLoadSong(DownloadMode::On);
    networkIs(ReachableViaWWAN);
    EXPECT_TRUE(queue().resumeQueue(User));
    expectStored(1002, original(1002));
}

TEST_F(Downloads, ThatAMeteredNetworkRefusesWaitForTheSettingOrAnotherNetwork) {
    int warnings = 0;
    // Counts how often the user is warned. One warning is due for the automatic task that meets a
    // network it may not use.
    const Observation warning = Notices::NotificationWillTriggerNoWIFIWarning.observe([&] { ++warnings; });
    networkIs(ReachableViaWWAN);
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    download(1001, Automatic);
    EXPECT_EQ(warnings, 1);
    RaNetworkSwitcher::shared().setOnlyWifiMode(false);
    // Lifting the switch is not enough here, because the download mode doesn't allow a mobile
    // network yet. The change of mode that follows starts the task without a call to resume.
    EXPECT_EQ(download(1002)->state, PausedForNetwork);
    RaSetting::currentSettings().setDownLoadSong(DownloadMode::On);
    expectStored(1002, original(1002));

    RaSetting::currentSettings().setDownLoadSong(DownloadMode::WiFi);
    const auto paused = download(1003);
    // Pausing turns a wait for the network into a pause by the user. The tap takes that back,
    // though nothing can run yet: the task returns to PausedForNetwork, and this difference must
    // survive the crash, as Wi-Fi would otherwise not start it.
    queue().pauseQueue(User);
    EXPECT_EQ(paused->state, Paused);
    queue().requestOpration(paused, User); // a tap
    EXPECT_EQ(paused->state, PausedForNetwork);
    crashAndLaunch();
    EXPECT_EQ(queue().requestInfoWithID("1003")->state, PausedForNetwork);
    networkIs(ReachableViaWiFi);
    expectStored(1003, original(1003));
    // The automatic song has been waiting since the first warning and takes its turn by itself as
    // well.
    expectStored(1001, original(1001));
}

TEST_F(Downloads, FromTheLocalNetworkNeedNoInternet) {
    Reachability::pretend(NotReachable);
    // An address that no longer holds, so the song needs a fresh one first. Both the question for
    // it and the file must get through without the internet.
    const auto stale = task(1001);
    stale->urlString = service.url("/files/expired");
    queue().addRequest(stale, User);
    EXPECT_FALSE(queue().startQueue(User));
    EXPECT_EQ(stale->state, PausedForNetwork);
    // The second argument makes the local network reachable while the internet stays away. As no
    // notice is sent, starting the queue has to look at the network itself instead of relying on
    // what it last heard.
    Reachability::pretend(NotReachable, true); // nobody is told
    queue().startQueue(User);
    storage().startAutoDownload(list(301));
    expectStored(1001, original(1001));
    // The content of an offline list, too, is asked for over the local network.
    EXPECT_TRUE(await([&] { return !service.calls("/orvan").isEmpty(); }));
}

// Or a hotel's page stands before it.
TEST_F(Downloads, WaitForAServiceThatIsAwayAndGoOnByThemselves) {
    int id = 1001;
    // Each kind of absence gets twenty songs of its own, 1001 to 1020 and then 1021 to 1040, so
    // that nothing stored in the first round helps the second.
    for (const Trouble trouble : {Trouble::HangingUp, Trouble::ErrorPage}) {
        service.setTrouble(trouble);
        const auto before = service.calls("/files/").size();
        const int first = id;
        for (; id < first + 20; ++id)
            download(id);
        // The tasks themselves are kept, so a task that left the queue or failed would be missed
        // in the count of twenty waiting ones.
        const auto all = queue().getDownloadRequestInfo(User);
        // An hour passes in leaps of a minute. After each leap all twenty must come back to
        // Waiting: an absent service is no reason to fail, however long it lasts.
        for (int minute = 0; minute < 60; ++minute) {
            clock.advance(1min);
            ASSERT_TRUE(await([&] { return std::ranges::count(all, Waiting, &RequestInfo::state) == 20; }));
        }
        const auto calls = service.calls("/files/").size() - before;
        // At least 60 requests in 60 minutes show that somebody keeps looking for the service. The
        // upper limit of 1200 would be reached if all twenty asked once in every minute.
        EXPECT_GE(calls, 60);
        EXPECT_LE(calls, 60 * 20) << "each time by all";
        service.setTrouble(Trouble::None);
        ASSERT_TRUE(awaitLeft(0));
        for (int song = first; song < id; ++song)
            expectStored(song, original(song));
    }
}

TEST_F(Downloads, ThatGetNoAnswerComeAfterTheOthers) {
    for (const int id : {1001, 1002}) {
        // The trouble is tied to the path of one song, so the service answers the others as usual.
        // It is set before the download starts, or the first request could still succeed.
        service.setTrouble(Trouble::HangingUp, QStringLiteral("/files/%1/").arg(id));
        const auto task = download(id);
        // A first try has to be behind it. Waiting alone would also be true of a task that has not
        // begun.
        ASSERT_TRUE(await([&] { return task->tries > 0 && task->state == Waiting; }));
        EXPECT_EQ(storage().stateOfOnlineSongId(id), OfflineState::Queued);
    }
    for (const int id : {1003, 1004, 1005}) {
        download(id);
        expectStored(id, original(id)); // the clock stands still
    }
    service.setTrouble(Trouble::None, "/files/1001/");
    // 1001 comes once its retry is due. 1002 still hangs up, so exactly one task is left.
    ASSERT_TRUE(awaitLeft(1));
    expectStored(1001, original(1001));

    // They are tried again now and then, but not when all are paused.
    service.setTrouble(Trouble::None, "/files/1002/");
    queue().pauseQueue(User);
    // Five minutes would be time enough for a retry, and the service would answer it now. That the
    // state is still Paused shows that the pause has also ended the waiting for the next try.
    clock.advance(5min);
    EXPECT_EQ(queue().requestInfoWithID("1002")->state, Paused);
    queue().resumeQueue(User);
    expectStored(1002, original(1002));
}

TEST_F(Downloads, ThatDontComeFailUntilTheyBeginAnew) {
    // The ways in which an answer can be useless. A 404 says that the file isn't there and is
    // believed at once. The others might pass, a page of HTML sent as a success included, so they
    // are tried several times before the task fails.
    const struct {
        LocalServer::Answer answer;
        bool isRefusal = false;
    } cases[] = {{{.status = 404}, true},
                 {{.status = 403, .body = "Forbidden"}},
                 {{.status = 429}},
                 {{.status = 500, .body = std::string(20'000, 'x')}},
                 {{.body = "<html>" + std::string(20'000, ' ')}},
                 {{.body = original(1006).toStdString(), .ranges = false, .cutAfter = 20'000}}};
    // The songs are counted along with the cases, so the sixth case runs with 1006. That is why
    // its body is made from that song. It breaks off at 20,000 bytes each time, and without ranges
    // no try can build on the one before.
    int id = 1001, told = 0;
    const Observation change = Notices::OfflinedCollectionChanged.observe(
        [&](const OfflineChange &now) { told += now.state == OfflineState::Failed; });
    bool isAnswered = false; // by the service, which is asked each time whether the song has moved
    const Observation address = Notices::OMMessage_GetUrlListBySongId.observe(
        [&](const UrlListAnswer &now) { isAnswered |= !now.isFromCache; });
    for (const auto &[answer, isRefusal] : cases) {
        service.serve(pathAtService(id), answer);
        const auto task = download(id);
        const auto begun = RunLoop::now();
        ASSERT_TRUE(await([&] {
            // Time moves only while the task waits and the service has answered the question for
            // an address. As soon as the task leaves Waiting the flag falls, and the clock stands
            // until the next answer that isn't from the cache.
            isAnswered &= task->state == Waiting;
            if (isAnswered) // a request's time mustn't run out while a busy machine still answers
                clock.advance(1s);
            return storage().stateOfOnlineSongId(id) == OfflineState::Failed;
        })) << answer.status;
        // Measured on the clock of the tests: giving up may take several tries, but less than
        // seven minutes.
        EXPECT_LT(RunLoop::now() - begun, 7min);
        const auto calls = service.calls(pathAtService(id)).size();
        // A refusal costs exactly one request for the file. The other answers cost at least 6 and
        // at most 12, which shows both that the queue is patient and that it has an end.
        EXPECT_GE(calls, isRefusal ? 1 : 6) << answer.status;
        EXPECT_LE(calls, isRefusal ? 1 : 12) << answer.status;
        service.serve(pathAtService(id), {.body = original(id).toStdString()});
        // Losing the network and finding it again is what starts failed tasks anew here. The good
        // file is in place before that, so the new start can succeed.
        networkIs(NotReachable);
        networkIs(ReachableViaWiFi);
        expectStored(id, original(id));
        ++id;
    }
    service.serve("/missing", {.status = 404});
    // A link has no song id, so there is nothing to ask the service about. The number of calls is
    // taken before and compared after everything has settled.
    const auto calls = service.calls("/v2/").size();
    const auto link = downloadLink("/missing");
    ASSERT_TRUE(await([&] { return link->state == Failed; }));
    RunLoop::settle();
    EXPECT_EQ(service.calls("/v2/").size(), calls); // which knows no other address of it
    EXPECT_EQ(told, 0);                             // the user's own show that by themselves
}

TEST_F(Downloads, GoOnAtOnceHoweverOftenTheyBreakOff) {
    // Rounded up to more than 800,000 bytes. Cut after 20,000 at a time, the file needs more than
    // 40 pieces, far above the number of tries that a task without progress gets.
    const QByteArray bytes = testSound().repeated(1 + 800'000 / testSound().size());
    // The tag is the same in each answer, by which a client can tell that a further piece belongs
    // to the same file. The clock is never moved, so each piece must be asked for without a pause.
    service.serve(pathAtService(1001),
                  {.body = bytes.toStdString(), .headers = {{"ETag", "\"1\""}}, .cutAfter = 20'000});
    download(1001);
    expectStored(1001, bytes);
}

// Elsewhere what has come may count for nothing.
TEST_F(Downloads, ThatStopInTheirMiddleStayAtTheirServer) {
    service.setTrouble(Trouble::Stalling, "/files/");
    ASSERT_TRUE(awaitHalf(download(1001)));
    // Nine seconds in three parts, with the run loop settled after each, so that whatever watches
    // the progress can notice the standstill and act on it.
    for (int look = 0; look < 3; ++look) {
        clock.advance(3s);
        RunLoop::settle();
    }
    letGo();
    expectStored(1001, original(1001));
    EXPECT_THAT(service.calls("/v2/"), IsEmpty()); // for another address
}

TEST_F(Downloads, ForOfflineListsWaitForAServerThatIsAwayToo) {
    service.setTrouble(Trouble::HangingUp, "/files/");
    storage().startAutoDownload(QList{song(1001)}, list(1));
    // The task is looked up in each call and may not exist at the first ones, as the list is
    // worked through only after the start.
    const auto isWaiting = [] {
        const auto task = queue().requestInfoWithID("1001");
        return task && task->tries > 0 && task->state == Waiting;
    };
    // For a minute the song stays Queued in the eyes of the offline storage. A failed state in
    // between would show up in the list though nothing is wrong with the song.
    for (int second = 0; second < 60; ++second) {
        ASSERT_TRUE(await(isWaiting));
        EXPECT_EQ(storage().stateOfOnlineSongId(1001), OfflineState::Queued);
        clock.advance(1s);
    }
    service.setTrouble(Trouble::None, "/files/");
    ASSERT_TRUE(await([&] {
        clock.advance(100ms);
        return storage().stateOfOnlineSongId(1001) == OfflineState::Stored;
    }));
}

TEST_F(Downloads, AtTheHeadOfAListWithoutAnswersDoNotHoldUpTheOthers) {
    for (int id = 1001; id <= 1020; ++id) {
        // The first seven of twenty hang up. Thirteen can be finished, which is why the wait below
        // is for 7 and not for 0. The seven are repaired afterwards and must come without being
        // asked for again.
        if (id <= 1007)
            service.setTrouble(Trouble::HangingUp, QStringLiteral("/files/%1/").arg(id));
        download(id);
    }
    ASSERT_TRUE(awaitLeft(7));
    for (int id = 1001; id <= 1007; ++id)
        service.setTrouble(Trouble::None, QStringLiteral("/files/%1/").arg(id));
    ASSERT_TRUE(awaitLeft(0));
    for (int id = 1001; id <= 1007; ++id)
        expectStored(id, original(id));
}

// Three of them look like a service that is away.
TEST_F(Downloads, AtDeadAddressesDoNotHoldUpTheOthers) {
    service.setTrouble(Trouble::HangingUp, "/dead/");
    // None of these has a song id, so none can move to a better address. They stand at the head of
    // the user's queue, and the automatic song behind them has to get its turn too, though the
    // user's queue never empties.
    for (const auto *address : {"/dead/1.mp3", "/dead/2.mp3", "/dead/3.mp3"})
        downloadLink(address);
    download(1001);
    download(1002, Automatic);
    ASSERT_TRUE(awaitLeft(3));
    expectStored(1001, original(1001));
    expectStored(1002, original(1002));
}

TEST_F(Downloads, ThatAreRefusedHoldUpNoOthersWhileTheServiceIsAway) {
    // After a 404 the service is asked whether the song has moved, and here that question fails
    // while the files themselves can be had. The two refused songs then have no verdict yet, but
    // the eighteen behind them must not wait for one.
    service.setTrouble(Trouble::Failing, "/v2/");
    for (int id = 1001; id <= 1020; ++id) {
        if (id <= 1002)
            service.serve(pathAtService(id), {.status = 404});
        queue().addRequest(task(id), User);
    }
    queue().startQueue(User);
    for (int id = 1003; id <= 1020; ++id) // the clock stands still
        expectStored(id, original(id));
    // Without an answer about the address the refusal isn't final. Once the service says nothing
    // better, the song fails.
    EXPECT_NE(storage().stateOfOnlineSongId(1001), OfflineState::Failed);
    service.setTrouble(Trouble::None, "/v2/");
    ASSERT_TRUE(await([&] {
        clock.advance(100ms);
        return storage().stateOfOnlineSongId(1001) == OfflineState::Failed;
    }));
}

TEST_F(Downloads, AtAServerThatIsGoneHoldUpNeitherOthersNorThoseThatHaveMoved) {
    // Takes connections and never answers, so only a time limit ends a request to it. The other
    // address used below refuses connections at once; the queue has to cope with both.
    LocalServer silent;
    silent.answerOthers([](const LocalServer::Request &) { return LocalServer::Answer{.silent = true}; });
    int id = 1001;
    for (const std::string &server : {LocalServer::refusingUrl(), silent.url("/")}) {
        const int last = id + 9;
        // Makes one task of the mixture. A gone one points to the dead server, and one without an
        // id is given -1, so it has no way to a new address and stays in the queue until it is
        // stopped.
        const auto add = [&](int song, DownloadPriority priority, bool isGone, bool hasId = true) {
            const auto made = task(song);
            if (isGone)
                made->urlString = QString::fromStdString(server) + QString::number(song);
            if (!hasId)
                made->setRequestInfoID("-1");
            queue().addRequest(made, priority);
        };
        for (int link = 1; link <= 4; ++link)
            add(link + 1000, User, true, false);
        // In the first round 1001 to 1005 are at the dead server and 1006 to 1010 are not, while
        // 1009 and 1010 are automatic. All ten must be stored, although the four links before them
        // never are.
        for (int song = id; song <= last; ++song)
            add(song, song > last - 2 ? Automatic : User, song < id + 5);
        queue().startQueue(User);
        for (; id <= last; ++id)
            ASSERT_TRUE(await([&] {
                clock.advance(100ms);
                return storage().stateOfOnlineSongId(id) == OfflineState::Stored;
            })) << id;
        // Removes the four links, which would otherwise stand before the songs of the second
        // round.
        queue().stopQueue(User);
    }
}

TEST_F(Downloads, WithoutASongsIdNeverTakeAnothersFile) {
    // Two bodies of different length under one name: only the number in the query tells the links
    // apart. A file taken for the other's would show in its bytes.
    const QByteArray songs[] = {testSound(), testSound() + testSound()};
    service.serve("/f/play.mp3", [&](stand_in::Call &call) {
        // Holding the answer after 5000 bytes keeps both downloads unfinished side by side, when
        // two temporary files could collide. The loops below release again at each look, as later
        // answers are held too.
        return LocalServer::Answer{.body = songs[call.integer("id") - 1].toStdString(), .holdAfter = 5000};
    });
    downloadLink("/f/play.mp3?id=1");
    downloadLink("/f/play.mp3?id=2");
    ASSERT_TRUE(await([&] {
        service.server().release();
        return queue().getDownloadRequestInfo(User).isEmpty();
    }));
    // The same link a second time is a new download, since without a song id nothing says that it
    // is the same song. Hence the third file.
    downloadLink("/f/play.mp3?id=2");
    ASSERT_TRUE(await([&] {
        service.server().release();
        return queue().getDownloadRequestInfo(User).isEmpty();
    }));
    EXPECT_THAT(filesIn(), ElementsAre("-1_play (2).mp3", "-1_play (3).mp3", "-1_play.mp3"));
    // Compared inside EXPECT_TRUE, so a failure doesn't print two whole sound files.
    EXPECT_TRUE(contentsOf(library::downloadDirectory() + "/-1_play.mp3") == songs[0]);
    EXPECT_TRUE(contentsOf(library::downloadDirectory() + "/-1_play (2).mp3") == songs[1]);
    ASSERT_TRUE(await([] { return downloadedSongs().size() == 3; }));
    for (const auto &song : downloadedSongs())
        EXPECT_EQ(song->title(), "play");
}

TEST_F(Downloads, WithoutTagsKeepWhatTheTaskKnowsOfThem) {
    const QByteArray bare = testSound("mp3-64-mono.mp3");
    // The file served has no title or artist of its own to read, so both must come from the song
    // that the task was made with.
    service.serve(pathAtService(1001), {.body = bare.toStdString()});
    download(1001);
    expectStored(1001, bare);
    const auto stored = ListManager::sharedListManager().mediaItemsWithPersistentId(1001).first();
    EXPECT_EQ(stored->title(), song(1001).song_name);
    EXPECT_EQ(stored->artist(), song(1001).singer_name);
}

TEST_F(Downloads, ThatHaveFailedStartAgainWhenTheyAreAskedForAgain) {
    QList<int> counts;
    const Observation count = Notices::NewDownloadSongCount.observe([&](int added) { counts.append(added); });
    for (const int id : {1001, 1002, 1003}) {
        service.serve(pathAtService(id), {.status = 404});
        download(id);
        ASSERT_TRUE(awaitState(id, OfflineState::Failed));
        // The good file is back at once, but a failed task isn't looked at again until it is asked
        // for.
        service.serve(pathAtService(id), {.body = original(id).toStdString()});
    }
    download(1001);
    expectStored(1001, original(1001));
    // Asked for in another quality than the one that failed. The new wish must win over what the
    // old task remembers.
    download(1002, User, Extreme);
    expectStored(1002, original(1002, Extreme));
    // Three first requests and two repeated ones make five notices of 1. Asking again for a failed
    // song counts as a new download, unlike asking for one that is still under way.
    EXPECT_THAT(counts, ElementsAre(1, 1, 1, 1, 1));

    // At the address that was fresh then.
    const auto late = queue().requestInfoWithID("1003");
    late->urlString = service.url("/files/expired");
    queue().requestOpration(late, User);
    expectStored(1003, original(1003));
}

TEST_F(Downloads, ThatTheUserPausesOrDeletesByHandAreSo) {
    service.setTrouble(Trouble::Stalling, "/files/");
    const auto running = download(1002);
    ASSERT_TRUE(awaitHalf(running));
    queue().pauseRequest(*running, User);
    // Gives the pause time to be written before the crash, after which only the saved state is
    // left.
    ASSERT_TRUE(RunLoop::settle());
    crashAndLaunch();
    EXPECT_EQ(queue().requestInfoWithID("1002")->state, Paused);

    letGo();
    download(1001);
    download(1003);
    expectStored(1001, original(1001));
    expectStored(1003, original(1003));
    EXPECT_EQ(downloadedSongs().size(), 2);
    for (int second = 0; second < 5; ++second) { // until their folder is at rest
        RunLoop::settle();
        clock.advance(1s);
    }
    const QString trash = home.path("trash");
    // The path is read while the file exists; once it is gone, the storage can't be asked for it
    // any more. One file is deleted for good and the other moved away so that it can come back.
    const QString deleted = OfflineStorage::localPathWithOnlineSongId(1003);
    ASSERT_TRUE(QFile::remove(OfflineStorage::localPathWithOnlineSongId(1001)));
    ASSERT_TRUE(QFile::rename(deleted, trash));
    // Nobody tells the program about the deletion. It must notice the missing files by itself as
    // time passes, and the returning one in the same way.
    EXPECT_TRUE(await([&] {
        clock.advance(1s);
        return storage().stateOfOnlineSongId(1001) == OfflineState::None &&
               storage().stateOfOnlineSongId(1003) == OfflineState::None;
    }));
    ASSERT_TRUE(QFile::rename(trash, deleted));
    EXPECT_TRUE(await([&] {
        clock.advance(1s);
        return storage().stateOfOnlineSongId(1003) == OfflineState::Stored;
    }));
    ASSERT_TRUE(QFile::remove(deleted));
    DownloadQuality::setAutoDownRow(1);
    // The song that the user deleted may still be fetched for an offline list. It is then stored,
    // but it doesn't return to the user's downloads, which the last check expects to be empty.
    storage().startAutoDownload(QList{song(1001)}, list(1));
    expectStored(1001, original(1001));
    EXPECT_TRUE(await([&] {
        clock.advance(1s);
        return downloadedSongs().isEmpty();
    }));
}

TEST_F(Downloads, UnderWayBeginAnewWhenAnotherMusicFolderIsChosen) {
    for (const QString name : {"First", "Second"})
        QDir().mkpath(home.path(name));
    ASSERT_TRUE(Home::linkDocuments(home.path("First")));
    service.setTrouble(Trouble::Stalling);
    ASSERT_TRUE(awaitHalf(download(1001)));
    SongsSynchronizationManager::sharedSynchronizedManager().linkDocuments(home.path("Second"), {});
    // The move takes a while. Were the held answer released before it is done, the download could
    // still end in the first folder.
    ASSERT_TRUE(await([&] { return Home::musicFolder() == home.path("Second"); }));
    letGo();
    expectStored(1001, original(1001));
    // One file, and it lies in the new folder: the half that had come to the old one is not what
    // the song is finished with there.
    EXPECT_EQ(filesIn(home.path("Second/Download")).size(), 1);
}

TEST_F(Downloads, StopWhenTheyAreSwitchedOff) {
    service.setTrouble(Trouble::Stalling);
    const auto running = download(1002);
    ASSERT_TRUE(awaitHalf(running));
    RaSetting::currentSettings().setDownLoadSong(DownloadMode::Off);
    // No waiting in between: the change of the setting itself has to stop the transfer.
    EXPECT_EQ(running->state, Paused);
}

TEST_F(Downloads, GiveWayToASongThatIsHeardAndRunsDry) {
    service.setTrouble(Trouble::Stalling, "/files/");
    const auto own = download(1001);
    const auto automatic = download(1002, Automatic);
    ASSERT_TRUE(awaitHalf(own));
    // Stands for a song that is being streamed and has run out of data. The running download goes
    // back to Waiting, and the automatic one must not slip into the free place, or the line would
    // be as busy as before.
    Notices::AuditionIsBuffering.post();
    RunLoop::settle();
    EXPECT_EQ(own->state, Waiting);
    EXPECT_FALSE(automatic->state == Started || automatic->state == Receiving);
    letGo();
    ASSERT_TRUE(awaitLeft(0));
    expectStored(1001, original(1001));
}

// Prepares the folder as crashes might leave it, with files of the user that merely look alike,
// and checks after two launches which are kept, renamed or removed.
TEST_F(Downloads, SurviveCrashesAndLeaveTheUsersFilesAlone) {
    service.setTrouble(Trouble::Stalling);
    download(1001, Automatic);
    const auto own = download(1002);
    ASSERT_TRUE(awaitHalf(own));
    // Opening creates the files empty. The first two belong to the user in spite of their endings.
    // The third has the form of a download's temporary file, but no task in the queue owns it, so
    // it has to go.
    for (const QString name : {"notes.tmp", "2015_thesis.txttmp", "1777_Lost - Task.mp3tmp"})
        ASSERT_TRUE(QFile(library::downloadDirectory() + '/' + name).open(QFile::WriteOnly));
    // Copies that were giving way to new ones, of which the first has not arrived.
    for (const QString name : {"1778_Away.mp3old", "1779_There.mp3", "1779_There.mp3old"})
        ASSERT_TRUE(QFile(library::downloadDirectory() + '/' + name).open(QFile::WriteOnly));

    queue().pauseQueue(Automatic); // as those were left that had to wait
    networkIs(NotReachable);
    crashAndLaunch();
    // The second launch sees what the first has saved and tidied, so a state that survives once
    // but is not written again would be noticed.
    crashAndLaunch();
    // Five remain: two files of the user, the half of 1002, 1778 under its proper name again
    // because nothing had replaced it, and 1779, whose new copy had arrived and whose old one is
    // dropped.
    EXPECT_TRUE(await([] { return filesIn().size() == 5; }));
    EXPECT_THAT(filesIn(), UnorderedElementsAre("notes.tmp", "2015_thesis.txttmp", own->fileName() + "tmp",
                                                "1778_Away.mp3", "1779_There.mp3"));
    // The task must come back as the kind that knows about songs, since that is what can fetch a
    // fresh address and fill in tags.
    EXPECT_TRUE(std::dynamic_pointer_cast<DownloadingMusicRequestInfo>(queue().requestInfoWithID("1002")));
    letGo();
    networkIs(ReachableViaWiFi);
    expectStored(1002, original(1002));
    expectStored(1001, original(1001));
    // A range in the last request shows that the song went on from the saved half instead of
    // starting over.
    EXPECT_TRUE(service.calls(pathAtService(1002)).last().headers.contains("range"));
    crashAndLaunch();
    EXPECT_THAT(queue().getAllDownloadRequestInfo(), IsEmpty());
}

TEST_F(Downloads, StayInTheArchiveUntilTheLibraryHasThem) {
    // Writes the archive first and then counts its entries, so the number is that of this moment.
    const auto archived = [] {
        queue().archiveToFile();
        return RaSerialization::objectForKey("RequestInfo_3").toList().size();
    };
    const auto &arrivals = SongsSynchronizationManager::sharedSynchronizedManager().arrivals();
    // With arrivals suspended the file is complete, but the library doesn't learn of it. The task
    // has left the visible queue and is still archived: a crash now would otherwise lose the song.
    arrivals.suspend();
    download(1001);
    ASSERT_TRUE(await([] { return !queue().requestInfoWithID("1001"); }));
    EXPECT_EQ(archived(), 1);
    arrivals.resume();
    expectStored(1001, original(1001));
    EXPECT_EQ(archived(), 0);
}

TEST_F(Downloads, OfLinksComeOnceWhenTheProgramIsKilledBeforeTheLibraryHasThem) {
    service.serve("/f/play.mp3", {.body = testSound().toStdString()});
    const auto &arrivals = SongsSynchronizationManager::sharedSynchronizedManager().arrivals();
    arrivals.suspend();
    downloadLink("/f/play.mp3");
    ASSERT_TRUE(await([] { return queue().getDownloadRequestInfo(User).isEmpty(); }));
    queue().archiveToFile();
    // Keeps the archive as it was when the library knew nothing yet. It is put back after the
    // restart, which gives the state of a program killed in that gap: the file lies in its place,
    // and a task for it is still listed.
    const QVariant archived = RaSerialization::objectForKey("RequestInfo_3");
    arrivals.resume();
    TemporaryHome::restart();
    RaSerialization::addObject(archived, "RequestInfo_3");
    launch();
    ASSERT_TRUE(await([] { return queue().getDownloadRequestInfo(User).isEmpty(); }));
    EXPECT_TRUE(RunLoop::settle());
    // The repeated task must recognise its own file. If it didn't, a second one named "-1_play
    // (2).mp3" would appear, and a second song in the list.
    EXPECT_THAT(filesIn(), ElementsAre("-1_play.mp3"));
    ASSERT_EQ(downloadedSongs().size(), 1);
    EXPECT_EQ(downloadedSongs()[0]->title(), "play");
}

TEST_F(Downloads, InTwoQualitiesLeaveOneFileHoweverBusyTheLibraryIs) {
    const int id = songWithLossless();
    const auto &arrivals = SongsSynchronizationManager::sharedSynchronizedManager().arrivals();
    // Both qualities are finished before the library hears of either, so the second can't rely on
    // an entry of the first when it replaces it.
    arrivals.suspend();
    for (const int type : {Lossless, Normal}) {
        download(id, User, type);
        ASSERT_TRUE(await([] { return queue().getDownloadRequestInfo(User).isEmpty(); }));
    }
    arrivals.resume();
    // The quality that was asked for last is the one that stays, and the other's file is gone.
    expectStored(id, original(id));
    EXPECT_EQ(filesIn().size(), 1);
}

// Each answer is whole, as that of a cache which keeps what once broke off.
TEST_F(Downloads, ThatAreNoWholeSongsLeaveTheOlderCopy) {
    const int id = songWithLossless();
    download(id);
    expectStored(id, original(id));
    const auto half = [&](int type) { return original(id, type).first(original(id, type).size() / 2); };
    // 17 bytes repeated 20,000 times give 340,000 bytes of text. Appended to half a song, they
    // make up for missing length without adding any sound.
    const QByteArray text = QByteArray("Your time is up.\n").repeated(20'000);
    const struct {
        int type;
        QByteArray body;
        bool hasLength = true;
        const char *listed = "00:06";
    } cases[] = {
        {Lossless, half(Lossless)},
        {Lossless, half(Lossless), false},
        {Lossless, half(Lossless) + text},
        {Lossless, text},
        {Normal, half(Normal)},
        {Compressed, half(Compressed)},
        {Normal, testSound()},                                                // whole, but another
        {Normal, half(Normal).first(half(Normal).size() / 2), true, "00:01"}, // a sample
        {Normal, "{\"code\": 0}" + text},
    };
    for (const auto &[type, body, hasLength, listed] : cases) {
        service.serve(pathAtService(id, type), {.body = body.toStdString(), .length = hasLength});
        const auto calls = [&] { return service.calls(pathAtService(id, type)).size(); };
        const auto before = calls();
        OnlineMusicUrlInfoModel file = *song(id).getUrlInfoByQualityType(type);
        file.duration = listed;
        const RequestInfoPtr task = DownloadingMusicRequestInfo::create(file, song(id), {});
        queue().addRequest(task, User);
        queue().startQueue(User);
        ASSERT_TRUE(await([&] {
            clock.advance(100ms);
            return task->state == Failed;
        }));
        // A doubtful file is fetched a second time before the task fails, as the first might have
        // been an accident.
        EXPECT_GE(calls(), before + 2); // it is asked for once more
        // The failed task is removed before the next case. The checks that follow look for
        // leftovers: one file in the folder, with the bytes of the older copy.
        queue().stopQueue(User);
        EXPECT_TRUE(await([] { return filesIn().size() == 1; }));
        EXPECT_TRUE(contentsOf(OfflineStorage::localPathWithOnlineSongId(id)) == original(id));
    }
}

// A doubt costs one more try, and then they count.
TEST_F(Downloads, AreTakenThoughListOrFileAreWrongAboutThem) {
    const QByteArray bare = testSound("mp3-64-mono.mp3");
    const QByteArray sample = original(1001).first(original(1001).size() / 3);
    const struct {
        const char *size, *length;
        QByteArray body;
        qsizetype tries;
    } cases[] = {
        {"9.99M", "00:06", bare, 1}, {"9.99M", "09:59", original(1001), 1}, {"", "", bare, 1},
        {"", "", sample, 2},         {"0.03M", "00:11", bare, 2},           {"9.99M", "", bare, 2},
    };
    int id = 1001;
    for (const auto &[size, length, body, tries] : cases) {
        // Once with ranges and a length and once with neither, so a file is judged alike when the
        // server tells nothing about it. Six cases at two servers take the songs 1001 to 1012.
        for (const bool isOldServer : {false, true}) {
            OnlineMusicUrlInfoModel file = *song(id).getUrlInfoByQualityType(Normal);
            file.size = size;
            file.duration = length;
            service.serve(pathAtService(id),
                          {.body = body.toStdString(), .ranges = !isOldServer, .length = !isOldServer});
            queue().addRequest(DownloadingMusicRequestInfo::create(file, song(id), {}), User);
            queue().startQueue(User);
            expectStored(id, body);
            EXPECT_EQ(service.calls(pathAtService(id)).size(), tries) << size << ' ' << length;
            ++id;
        }
    }
}

// A cache on the way may have kept the half, or the connection has ended without a word.
TEST_F(Downloads, ThatMayBeHalvesAreAskedForOnceMorePastAnyCache) {
    const std::string whole = original(1001).toStdString();
    for (const bool hasLength : {true, false}) {
        for (const bool hasRanges : {true, false}) {
            bool isFirst = true;
            service.serve(pathAtService(1001), [&](stand_in::Call &call) {
                // Checked in every call, the first included, since a cache could already hold the
                // half when it is first asked for.
                EXPECT_TRUE(call.headers.contains("cache-control"));
                // The exchange gives true once and false from then on, so the first answer is half
                // the song and the later ones are whole. The flag is made anew in each of the four
                // rounds.
                const auto bytes = std::exchange(isFirst, false) ? whole.size() / 2 : whole.size();
                return LocalServer::Answer{
                    .body = whole.substr(0, bytes), .ranges = hasRanges, .length = hasLength};
            });
            download(1001);
            expectStored(1001, original(1001));
            // The next round uses the same song, which has to be missing again to be downloaded.
            ASSERT_TRUE(QFile::remove(OfflineStorage::localPathWithOnlineSongId(1001)));
        }
    }
}

TEST_F(Downloads, ThatBreakOffSoonerThanBeforeWaitForABetterLine) {
    int id = 1001;
    for (const bool hasLength : {true, false}) { // else nobody says that there was more
        const std::string whole = original(id).toStdString();
        // Raised before each use, so the answers end after a quarter, a fifth, a sixth and so on.
        // Without ranges each try starts from nothing and gets less far than the one before, which
        // is a sign to wait rather than to go on at once.
        std::size_t part = 3;
        service.serve(pathAtService(id), [&](stand_in::Call &) {
            return LocalServer::Answer{
                .body = whole, .ranges = false, .length = hasLength, .cutAfter = whole.size() / ++part};
        });
        const auto task = download(id);
        ASSERT_TRUE(await([&] { return task->tries > 0; }));
        service.serve(pathAtService(id), {.body = whole});
        ASSERT_TRUE(awaitLeft(0));
        expectStored(id++, QByteArray::fromStdString(whole));
    }
}

TEST_F(Downloads, GoOnAfterACrashThoughOthersHadBegunAllTheTime) {
    service.setTrouble(Trouble::Stalling, "/files/");
    for (const int id : {1001, 1002, 1003})
        download(id);
    // Each song is brought to its half and then left without progress. After 8 seconds the next
    // one must have got its turn, because awaitHalf moves no time itself. At the crash all three
    // have a half, though only one was running.
    for (const int id : {1001, 1002, 1003}) {
        ASSERT_TRUE(awaitHalf(queue().requestInfoWithID(QString::number(id))));
        if (id != 1003)
            clock.advance(8s);
    }
    crashAndLaunch();
    letGo();
    for (const int id : {1001, 1002, 1003})
        expectStored(id, original(id));
    // The first song had been set aside for 16 seconds before the crash. Its half must have been
    // saved nevertheless, so its last request asks for a range.
    EXPECT_TRUE(service.calls(pathAtService(1001)).last().headers.contains("range"));
}

// The program of the next test, in the home that it is given.
TEST(KilledProgram, DISABLED_Downloads) {
    Reachability::pretend(ReachableViaWiFi);
    Keychain::useFile(Home::path() + "/keychain.plist");
    ListManager::sharedListManager().ensureDBExecutable();
    joinDownloads();
    DownloadQueue::sharedDownloadQueue().resumeWhenAppBecameActive();
    RunLoop::runUntil([] { return false; });
}

TEST_F(Downloads, AreWholeAfterTheProgramWasKilledAgainAndAgain) {
    constexpr int First = 1001, Last = 1012;
    RaSetting::currentSettings().setDownLoadSong(DownloadMode::On);
    networkIs(NotReachable);
    // Without a network the twelve tasks are only queued. The ids divisible by 3, which are 1002,
    // 1005, 1008 and 1011, become automatic and the other eight are the user's.
    for (int id = First; id <= Last; ++id)
        download(id, id % 3 ? User : Automatic);
    TemporaryHome::restart();

    for (int life = 0; life < 6; ++life) {
        // Lives alternate: in one the transfers stall, so the kill hits a half-written file, and
        // in the next they run, so it may hit a file that is just being finished or taken in.
        const bool stalls = life % 2 == 0;
        service.setTrouble(stalls ? Trouble::Stalling : Trouble::None);
        const auto enough = service.server().requests().size() + (stalls ? 1 : 2);
        QProcess program;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("ORVAN_HOME", Home::path());
        program.setProcessEnvironment(environment);
        program.start(QCoreApplication::applicationFilePath(),
                      {"--gtest_filter=KilledProgram.*", "--gtest_also_run_disabled_tests"});
        // Looks for a temporary file with bytes in it in either folder. An empty one would not do,
        // as there would be nothing to go on with after the kill.
        const auto hasPart = [] {
            return std::ranges::any_of(
                QDir(library::downloadDirectory()).entryInfoList({"*tmp"}) +
                    QDir(offlineCopiesDirectory()).entryInfoList({"*tmp"}),
                [](const QFileInfo &file) { return file.size() > 0; });
        };
        ASSERT_TRUE(
            await([&] { return service.server().requests().size() >= enough && (!stalls || hasPart()); }));
        // The process gets no chance to save anything or to close its files, unlike the crash that
        // the other tests play within one process.
        program.kill();
        ASSERT_TRUE(program.waitForFinished());
        // Stops early when the folders hold more than 8 files, as further lives would find little
        // left to interrupt.
        if (const auto done = filesIn() + filesIn(offlineCopiesDirectory()); done.size() > Last - First - 3)
            break;
    }
    letGo();
    networkIs(ReachableViaWiFi);
    launch();
    for (int id = First; id <= Last; ++id)
        expectStored(id, original(id));
    // Twelve files for twelve songs: neither a duplicate nor a leftover of any of the lives.
    EXPECT_EQ(filesIn().size() + filesIn(offlineCopiesDirectory()).size(), Last - First + 1);
}

TEST_F(Downloads, GetOneFreshAddressInTheirOwnQuality) {
    QStringList reported;
    // Declared after the list and before the recorder is set, so the recorder, which refers to the
    // list, is taken away before the list is gone, even when an ASSERT leaves the test early.
    const auto forget = qScopeGuard([] { usageAnalytics() = {}; });
    usageAnalytics().record = [&](const QString &, const QVariantMap &values, int) {
        reported.append(values["downstatus"].toString());
    };
    for (int time = 0; time < 2; ++time) { // the song may be downloaded once more after it was deleted
        const auto stale = task(1001, Extreme);
        stale->urlString = service.url("/files/expired");
        queue().addRequest(stale, User);
        queue().startQueue(User);
        expectStored(1001, original(1001, Extreme));
        ASSERT_TRUE(QFile::remove(OfflineStorage::localPathWithOnlineSongId(1001)));
    }
    // Each round reports one failure, that of the expired address, and one success with the fresh
    // one. A second failure would mean that more than one new address was needed.
    EXPECT_THAT(reported, ElementsAre("failed", "success", "failed", "success"));

    // A list that names no address doesn't know what kind of file it is.
    const int lossless = songWithLossless();
    // Only the quality is known here, neither address nor format. The ending of the file must
    // follow from the fresh address, which the count of flac files checks.
    OnlineMusicUrlInfoModel unknown;
    unknown.type = Lossless;
    queue().addRequest(DownloadingMusicRequestInfo::create(unknown, song(lossless), {}), User);
    queue().startQueue(User);
    expectStored(lossless, original(lossless, Lossless));
    EXPECT_EQ(filesIn().filter("flac").size(), 1);
    // Needed for the end of the test, which expects that no flac file is left in the folder.
    ASSERT_TRUE(QFile::remove(OfflineStorage::localPathWithOnlineSongId(lossless)));

    // A quality that is gone: the other has a name and a size of its own.
    const int id = 1020;
    OnlineMusicUrlInfoModel rare;
    rare.type = 9;
    rare.format = "flac";
    rare.url = service.url("/rare");
    // The address is refused, and the service's answer offers this song in another quality than
    // the one asked for. Name and ending have to be taken from what is really fetched, not from
    // the flac that was wished for.
    service.serve("/rare", {.status = 404});
    queue().addRequest(DownloadingMusicRequestInfo::create(rare, song(id), {}), User);
    queue().startQueue(User);
    expectStored(id, original(id));
    EXPECT_TRUE(filesIn().filter("flac").isEmpty());
}

// As those of a long list do while they wait for their turn, or have moved to another server. The service is
// there, and so nobody waits for it.
TEST_F(Downloads, WhoseAddressesNoLongerHoldGoOnAtOnce) {
    service.serve("/expired", {.status = 403});
    int first = 1001;
    // An address that is refused with 403, and one where no server listens. In each round the
    // first ten of twenty songs have it and the other ten are fine.
    for (const QString &old : {service.url("/expired"), QString::fromStdString(LocalServer::refusingUrl())}) {
        const int last = first + 19;
        for (int id = first; id <= last; ++id) {
            const auto made = task(id);
            if (id < first + 10)
                made->urlString = old;
            queue().addRequest(made, User);
        }
        queue().startQueue(User);
        for (; first <= last; ++first) // the clock stands still
            expectStored(first, original(first));
    }
}

// All of a list may have left a server that doesn't say so. None waits for it a second time.
TEST_F(Downloads, ThatHaveLeftASilentServerAreFound) {
    LocalServer silent;
    silent.answerOthers([](const LocalServer::Request &) { return LocalServer::Answer{.silent = true}; });
    for (int id = 1001; id <= 1020; ++id) {
        const auto made = task(id);
        made->urlString = QString::fromStdString(silent.url("/song"));
        queue().addRequest(made, User);
    }
    queue().startQueue(User);
    ASSERT_TRUE(awaitLeft(0));
    for (int id = 1001; id <= 1020; ++id)
        expectStored(id, original(id));
    // Twenty songs and at most twenty requests: after its first silence a song must go to its
    // fresh address and not ask the old server again.
    EXPECT_LE(silent.requests().size(), 20);
}

// Each answer of the service names another address, at another server or for a single use.
TEST_F(Downloads, AreAskedForMoreAndMoreRarelyThoughTheyMoveEachTime) {
    // This and the two objects below are used by the server's answers. They are declared before
    // the server, so they outlive it.
    std::set<std::string> used;
    std::mutex answering; // several connections at once
    std::atomic isSilent = false;
    LocalServer busy;
    busy.answerOthers([&](const LocalServer::Request &request) {
        const std::lock_guard guard(answering);
        // The first request for a path gets 503 and every repetition 403, so no address works and
        // none is worth asking twice. A task that took each new address for a fresh start would
        // ask without end.
        return LocalServer::Answer{.status = used.insert(request.path).second ? 503 : 403,
                                   .silent = isSilent};
    });
    service.serve("/time", LocalServer::Answer{});
    std::atomic answers = 0;
    const struct { bool isElsewhere, isSilent; } cases[] = {{true, false}, {false, false}, {true, true}};
    int id = 1001;
    for (const auto &[isElsewhere, staysSilent] : cases) {
        isSilent = staysSilent;
        const auto address = [&busy, &answers, isElsewhere] {
            const int answer = ++answers;
            const auto place = QString::fromStdString(busy.url('/' + std::to_string(answer)));
            // Every other address names the same machine differently, which makes it look like a
            // move to another server.
            return isElsewhere && answer % 2 ? QString(place).replace("127.0.0.1", "localhost") : place;
        };
        // The id is copied into the handler before the counter goes on below, so the service
        // always answers for the song of this round.
        service.serve("/v2/songs/download", [address, id](stand_in::Call &) {
            const auto &song = *stand_in::songWithId(id);
            return stand_in::success(QVariantList{stand_in::songEntry(song, {{"GET", "/"}, address()})});
        });
        const auto before = busy.requests().size();
        const auto made = task(id++);
        made->urlString = address();
        queue().addRequest(made, User);
        queue().startQueue(User);
        for (int second = 0; second < 200; ++second) {
            clock.advance(1s);
            // Time on the test's clock passes in an instant, but answers need real time. A round
            // trip to the service after each second lets the others arrive in between.
            HttpRequest::create(service.url("/time"))->startSynchronous(); // for an answer
        }
        // Fewer than 20 requests in 200 seconds, in each of the three cases. The pauses have to
        // grow although every answer brings an address that has never been tried.
        EXPECT_LT(busy.requests().size(), before + 20);
        queue().stopQueue(User);
    }
}

TEST_F(Downloads, ThatAreTriedAgainHoldUpNoOthers) {
    LocalServer silent;
    silent.answerOthers([](const LocalServer::Request &) { return LocalServer::Answer{.silent = true}; });
    const auto waiting = downloadLink(QString::fromStdString(silent.url("/song")));
    ASSERT_TRUE(await([&] {
        clock.advance(100ms);
        // The second request shows that the link is being tried again. Like the first, it gets no
        // answer, so it is still open while the automatic song is fetched.
        return silent.requests().size() == 2;
    }));
    download(1001, Automatic);
    expectStored(1001, original(1001)); // the clock stands still
    EXPECT_EQ(waiting->state, Started);
}

TEST_F(Downloads, WhoseFreshAddressComesOnAMeteredNetworkWaitForAnother) {
    service.serve("/expired", {.status = 403});
    service.setTrouble(Trouble::Slow, "/v2/");
    const auto stale = task(1001);
    stale->urlString = service.url("/expired");
    queue().addRequest(stale, User);
    queue().startQueue(User);
    ASSERT_TRUE(await([&] { return !service.calls("/v2/").isEmpty(); }));
    UrlListAnswer older; // that somebody else has asked for
    older.onlineSongId = 1001;
    older.isFromCache = true;
    // An answer about the same song that isn't the one the task is waiting for. It carries no
    // address, and taking it as the service's last word would make the task fail.
    Notices::OMMessage_GetUrlListBySongId.post(older);
    EXPECT_NE(storage().stateOfOnlineSongId(1001), OfflineState::Failed);
    // The network changes while the question is still open. When the address arrives, the task
    // must look at the present network before it uses it.
    networkIs(ReachableViaWWAN);
    service.setTrouble(Trouble::None, "/v2/");
    ASSERT_TRUE(await([&] { return stale->state == PausedForNetwork; }));
    networkIs(ReachableViaWiFi);
    expectStored(1001, original(1001));
}

TEST_F(Downloads, ThatArePausedOrDeletedWhileTheirAddressIsAskedForStaySo) {
    service.serve("/expired", {.status = 403});
    for (const bool isDeleted : {false, true}) {
        service.setTrouble(Trouble::Slow, "/v2/");
        const auto calls = service.calls("/v2/").size();
        const auto stale = task(1001);
        stale->urlString = service.url("/expired").replace("127.0.0.1", "localhost"); // it has moved, too
        queue().addRequest(stale, User);
        queue().startQueue(User);
        ASSERT_TRUE(await([&] { return service.calls("/v2/").size() > calls; }));
        if (isDeleted)
            queue().stopQueue(User);
        else
            queue().pauseQueue(User);
        bool answered = false;
        // Set up before the service is let go, or the answer could pass unnoticed. The states are
        // checked only once it has come, as it is the answer that could wrongly start the task
        // again.
        const Observation answer = Notices::OMMessage_GetUrlListBySongId.observe([&] { answered = true; });
        service.setTrouble(Trouble::None, "/v2/");
        ASSERT_TRUE(await([&] { return answered; }));
        EXPECT_EQ(stale->state, isDeleted ? Removed : Paused);
        EXPECT_EQ(storage().stateOfOnlineSongId(1001), isDeleted ? OfflineState::None : OfflineState::Queued);
        // Clears the paused task away for the second round, which uses the same song.
        queue().stopQueue(User);
    }
}

TEST_F(Downloads, AreNotMadeOfHalfASongThatWasStreamedUnlessThereIsNoMore) {
    RaSetting::currentSettings().setIsListenAndSave(true);
    // Every call makes a new cache, so whatever the second look at a song knows of the first has
    // been kept outside that object. The result is false straight after adding, because the file
    // is checked only later.
    const auto isKept = [this](int id, const QByteArray &bytes) {
        StreamMediaCacheManager cache; // each time the program runs
        writeFile(StreamMediaCacheManager::filePath(id), bytes);
        cache.add(std::make_shared<MediaItem>(song(id), false));
        EXPECT_FALSE(cache.isInCache(id)); // nobody waits until it is read through
        EXPECT_TRUE(RunLoop::settle());
        return cache.isInCache(id);
    };
    const QByteArray whole = original(1001), half = whole.first(whole.size() / 2);
    EXPECT_FALSE(isKept(1001, half));
    EXPECT_THAT(filesIn(), IsEmpty());
    EXPECT_TRUE(isKept(1001, whole));
    EXPECT_EQ(filesIn().size(), 1);
    // The same half is refused the first time and accepted the second. When a stream ends twice at
    // the same place, there is no more of the song to wait for.
    EXPECT_FALSE(isKept(1002, half));
    EXPECT_TRUE(isKept(1002, half));
    EXPECT_EQ(filesIn().size(), 2);
}

TEST_F(Downloads, ReplaceAnOldCopyOnlyWhenTheyAreWhole) {
    const int id = songWithLossless();
    download(id, Automatic);
    expectStored(id, original(id));
    auto &lists = ListManager::sharedListManager();
    const auto mine = lists.addMediaList("Mine");
    // The user's list refers to the song while it is still an automatic copy. Each replacement of
    // the file has to keep that entry.
    ASSERT_TRUE(lists.addMediaItem(lists.mediaItemsWithPersistentId(id), mine));

    service.setTrouble(Trouble::Stalling);
    ASSERT_TRUE(awaitHalf(download(id, User, Lossless)));
    // Half of the lossless file is there, but playback must still get the old copy, unharmed. The
    // exchange may come only when the new one is complete.
    EXPECT_TRUE(contentsOf(playbackServices().offlinePath(id)) == original(id));
    letGo();
    expectStored(id, original(id, Lossless));
    download(id, User, Extreme);
    expectStored(id, original(id, Extreme));
    // A download by the user also replaces the automatic copy, so the song doesn't lie in both
    // folders.
    EXPECT_THAT(filesIn(offlineCopiesDirectory()), IsEmpty());
    EXPECT_EQ(filesIn().size(), 1);
    EXPECT_TRUE(lists.isMediaItemWithPersistentId(id, *mine));
}

// And none is fetched for nothing.
TEST_F(Downloads, FailTogetherWithAMessageOnAFullDisk) {
    QStringList toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.append(text); };
    {
        // The disk is full only within this block. After it there is room again, and the last
        // resume must succeed.
        const FullDisk disk(2 << 10);
        for (const int id : {1001, 1002, 1003})
            queue().addRequest(task(id), User);
        queue().startQueue(User);
        // Three songs fail at each start, yet requests and messages each grow by one only. The
        // first song finds the disk full, and the others fail with it without asking for their
        // files.
        for (const qsizetype starts : {1, 2}) {
            for (const int id : {1001, 1002, 1003})
                ASSERT_TRUE(awaitState(id, OfflineState::Failed));
            clock.advance(1s);
            EXPECT_EQ(toasts.size(), starts);
            EXPECT_EQ(service.calls("/files/").size(), starts);
            if (starts == 1)
                queue().resumeQueue(User);
        }
    }
    // The second song never wrote anything itself but carries the same reason as the first.
    EXPECT_EQ(queue().requestInfoWithID("1002")->errorCodeForFail(), DownloadFailure::NotWritten);
    EXPECT_TRUE(await([] { return filesIn().isEmpty(); }));
    queue().resumeQueue(User);
    for (const int id : {1001, 1002, 1003})
        expectStored(id, original(id));
}

TEST_F(Downloads, WhosePlaceCantBeWrittenFailAlone) {
    const auto made = task(1001);
    // A folder lies where the temporary file of 1001 would go, and as it isn't empty it can't
    // simply be removed. This trouble concerns one path and not the disk, so 1002 must go on.
    ASSERT_TRUE(QDir().mkpath(library::downloadDirectory() + '/' + made->fileName() + "tmp/in the way"));
    for (const int id : {1001, 1002})
        download(id);
    expectStored(1002, original(1002));
    EXPECT_TRUE(awaitState(1001, OfflineState::Failed));
}

TEST_F(Downloads, OfListsBelongToTheirListAndShareTheirFiles) {
    SongsSynchronizationManager::sharedSynchronizedManager();
    RunLoop::settle();
    DownloadQuality::setAutoDownRow(1);
    service.setTrouble(Trouble::Stalling, "/files/");
    // A stalled song of the user keeps the automatic ones in their queue while lists are added and
    // taken away.
    download(1009);
    // Without an address this song can't be queued at once. It must still end up in its place
    // between the others after the service has been asked.
    OnlineMusicInfoModel withoutAddress = song(1003);
    withoutAddress.url_info.clear();
    storage().startAutoDownload({song(1001), song(1002), withoutAddress}, list(1));
    storage().startAutoDownload({song(1004), song(1005)}, list(3));
    storage().startAutoDownload({song(1002), song(1004)}, list(2));
    ASSERT_TRUE(awaitState(1003, OfflineState::Queued));
    // List 3 wanted 1004 and 1005. Only 1005 leaves, since 1004 is also wanted by list 2, and 1002
    // appears once though two lists name it.
    storage().stopAutoDownload(list(3));
    OfflineStorage::clearStorageForList(0, 3);
    EXPECT_THAT(idsAt(Automatic), ElementsAre("1001", "1002", "1003", "1004"));
    EXPECT_THAT(idsAt(User), ElementsAre("1009"));
    service.server().release();
    for (int id = 1001; id <= 1004; ++id)
        expectStored(id, original(id));

    OfflineStorage::clearStorageForList(0, 1);
    ASSERT_TRUE(awaitState(1001, OfflineState::None));
    // Without list 1 nobody wants 1001 and 1003 any more. 1002 and 1004 stay for list 2, and go
    // when that is cleared too.
    EXPECT_EQ(filesIn(offlineCopiesDirectory()).size(), 2);
    EXPECT_TRUE(OfflineStorage::isOfflinedWithOnlineSongId(1002));
    OfflineStorage::clearStorageForList(0, 2);
    EXPECT_THAT(filesIn(offlineCopiesDirectory()), IsEmpty());
}

TEST_F(Downloads, WithoutAnAddressFailOnceTheServiceHasNone) {
    DownloadQuality::setAutoDownRow(1);
    service.serve("/v2/songs/download", [](stand_in::Call &) { return stand_in::success(QVariantList()); });
    OnlineMusicInfoModel gone = song(1001);
    gone.url_info.clear();
    storage().startAutoDownload({gone, song(1002)}, list(1));
    // An empty but successful answer is final, so one question is enough and no retry is waited
    // for. The other song of the list is not affected.
    ASSERT_TRUE(awaitState(1001, OfflineState::Failed)); // the clock stands still
    EXPECT_EQ(service.calls("/v2/songs/download").size(), 1);
    expectStored(1002, original(1002));
}

TEST_F(Downloads, OfAListTakeAllItsPagesWhenThereIsWifiAndAService) {
    const auto &all = stand_in::listWithId(stand_in::AllSongsId)->songs;
    // The list has to be longer than 50 songs for this to say anything about several pages.
    ASSERT_GT(all.size(), 50);
    networkIs(ReachableViaWWAN);
    storage().startAutoDownload(list(stand_in::AllSongsId));
    storage().startAutoDownload(list(301));
    RunLoop::settle();
    // On a mobile network not even the content of the lists is asked for. The wish is remembered
    // and acted on when Wi-Fi comes.
    EXPECT_THAT(service.calls("/orvan"), IsEmpty());

    service.setTrouble(Trouble::Failing, "/orvan");
    networkIs(ReachableViaWiFi);
    ASSERT_TRUE(await([&] {
        clock.advance({});
        // One question for each list. Both fail, and one list is then stopped, so the total at the
        // end must be that of the other list alone.
        return service.calls("/orvan").size() == 2;
    }));
    storage().stopAutoDownload(list(301));
    service.setTrouble(Trouble::None, "/orvan");
    // Files are held back so that the songs stay in the queue, where their number can be compared
    // with that of the whole list.
    service.setTrouble(Trouble::Stalling, "/files/");
    ASSERT_TRUE(await([&] {
        clock.advance(50ms); // a request's time mustn't run out while a busy machine still answers
        return idsAt(Automatic).size() == all.size();
    }));
}

TEST_F(Downloads, OfAListDontBeginAnewWhileTheLibraryIsBeingRescued) {
    constexpr int Charts = 301;
    const auto &songs = stand_in::listWithId(Charts)->songs;
    // Moves the clock a little at each look, so it can be used both for waiting on downloads and
    // for waiting on the rescue.
    const auto areStored = [&] {
        clock.advance(50ms);
        return std::ranges::all_of(songs, [](const stand_in::Song &song) {
            return storage().stateOfOnlineSongId(song.id) == OfflineState::Stored;
        });
    };
    storage().startAutoDownload(list(Charts));
    ASSERT_TRUE(await(areStored));
    TemporaryHome::restart();
    const QString path = dataFolderPath() + "/ratb";
    // An earlier copy is removed first, so the one made next holds the library with all the songs
    // stored.
    QFile::remove(path + ".copy");
    library::Database(path).copyTo(path + ".copy"); // as an hour later
    QFile file(path);
    // Overwrites the first 4096 bytes and leaves the rest, which makes the library unreadable at
    // the next launch while its copy stays good.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.write(QByteArray(4096, 'x')) > 0);
    file.close();

    const auto files = service.calls("/files/").size();
    launch();
    storage().startAutoDownload(list(Charts));
    clock.advance(1s);
    EXPECT_TRUE(RunLoop::settle());
    // The list is started again while the library can't say yet what it has. The songs must not be
    // taken for missing: they turn up as stored after the rescue, with nothing queued and the
    // number of file requests unchanged.
    EXPECT_TRUE(ListManager::sharedListManager().isBeingRescued());
    EXPECT_TRUE(await(areStored));
    EXPECT_TRUE(RunLoop::settle());
    EXPECT_THAT(idsAt(Automatic), IsEmpty());
    EXPECT_EQ(service.calls("/files/").size(), files);
}

} // namespace
