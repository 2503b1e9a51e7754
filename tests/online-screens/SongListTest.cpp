/*
 * Works the online song lists by touch and checks what follows in the player, the download queue,
 * the offline storage and the collections. The fixture is itself the stage: a test opens a list
 * into screen, aims at marks inside its rows through row() and tapIn(), and waits in the run loop
 * until player or storage has caught up. Player, queue, storage and settings are shared objects,
 * so tests compare them with what the screen shows. Slow, stalling or failing answers hold a
 * download in the state that is to be looked at.
 */
#include "account/RaUser.h"
#include "account/RaUserAPI.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/DownloadQuality.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/text/Format.h"
#include "library-screens/rows/SongTableViewCell.h"
#include "online-screens/OnlineStage.h"
#include "online-screens/lists/IdsSongsController.h"
#include "online-screens/lists/OMPlazaController.h"
#include "online-screens/lists/OMSongAccessoryOperation.h"
#include "online-screens/lists/OnlineSonglistHeaderView.h"
#include "online-screens/lists/UserDownloads.h"
#include "online-screens/video/MVPlayerController.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UISwitch.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "screen-framework/SharedScreens.h"
#include "support/FullDisk.h"
#include "support/MusicFolderWatch.h"

#include <gmock/gmock.h>

namespace {

// The row helpers go through screen, so openSongs() has to come before them.
class OnlineSongList : public testing::Test, protected OnlineStage {
protected:
    explicit OnlineSongList(Idiom idiom = Idiom::Pad) : OnlineStage(idiom) {
        // Without it a song could end during a wait and the player move on to the next row, and
        // comesTo() would miss the row it waits for.
        player().setRepeatMode(RepeatMode::One); // the songs are short
    }

    // Waits until there are songs, so it doesn't suit lists that stay empty; tests of those call
    // open() themselves. The assertion leaves this helper, not the test that called it.
    template <class Screen = OMSongsController, class What>
    void openSongs(const What &what) {
        screen = open<Screen>(what);
        ASSERT_TRUE(RunLoop::runUntil([&] { return !screen->songs().isEmpty(); }));
    }
    OnlineSongContentView_iPad &row(int index) {
        // Composing a frame first lays the table out, so that the cell exists and its marks have
        // their places. Rows may be made anew by a reload, hence a fresh call for each look
        // instead of a kept reference.
        window->composer().makeFrame();
        const auto cell = screen->tableView()->cellAt({0, index});
        return dynamic_cast<SongTableViewCell_iPad<OnlineSongContentView_iPad> &>(*cell).content();
    }
    // The mark's frame is in the row's own coordinates. Converting to nullptr gives the point in
    // the window, where the hand taps.
    void tapIn(int index, const QRectF &mark) { hand.tap(row(index).convertPoint(mark.center(), nullptr)); }
    // Hits the point 60 across and 22 down in the row, apart from the marks that have actions of
    // their own.
    void tapRow(int index) { tapIn(index, {40, 0, 40, 44}); }
    int idOf(int index) const { return screen->songs().at(index).song_id; }

    static AuMusicPlayer &player() { return AuMusicPlayer::sharedMusicPlayer(); }
    // Song and row are both compared, since a list may hold a song twice. The status comes first:
    // the current item is looked at once the player has the awaited state.
    [[nodiscard]] bool comesTo(PlaybackStatus status, int index) {
        return RunLoop::runUntil([&] {
            hand.wait(1);
            return player().playbackStatus() == status &&
                   player().currentMediaItem()->onlineSongId() == idOf(index) &&
                   screen->tableView()->selectedRow() == IndexPath{0, index};
        });
    }
    [[nodiscard]] static bool comesToBeStored(int songId) {
        return RunLoop::runUntil(
            [=] { return OfflineStorage::sharedStorage().hasStorageWithOnlineSongId(songId); });
    }
    static void logIn() {
        RaUserDicLogin anna;
        anna.setParam_user_name("anna@example.org");
        anna.setParam_password("secret-anna");
        RaUserAPI::create(UserAPI::Login)->runAPIWithParam(anna, {});
        // Being logged in isn't enough: requests that follow the login must be finished too, or
        // their answers would come in during the steps of the test.
        ASSERT_TRUE(RunLoop::runUntil([] {
            return RunLoop::settle() && RaUser::currentActiveUser().isLoggedIn() &&
                   HttpQueue::shared().requests().isEmpty();
        }));
    }
    // The buttons of the list's picture, from the right: play, download.
    void tapInHeader(int button) {
        const auto cover = hand.find<OnlineSonglistHeaderView>()->subviews().front();
        // Counts from the end of the subviews: 0 is the last one, 1 the one before it.
        hand.tap(**(cover->subviews().end() - 1 - button));
    }
    void tapListHeart() {
        hand.tap(*screen->navigationItem()->rightButtonItem()->barButton());
        settle();
    }
    QStringList menuRows() {
        // The menu may still be on its way in, so it has to settle before its texts are read.
        // Quality rows are known by the word "音质".
        settle();
        return hand.texts().filter(QRegularExpression("音质"));
    }

    std::shared_ptr<OMSongsController> screen;
};

TEST_F(OnlineSongList, ATapPlaysTheListFromThereAndTheNextOnePauses) {
    openSongs(list(301));
    tapRow(2);
    ASSERT_TRUE(comesTo(PlaybackStatus::Playing, 2));
    hand.wait(500); // else it is a double click
    tapRow(2);
    ASSERT_TRUE(comesTo(PlaybackStatus::Paused, 2));
    // A tap on the third row queues the whole list, not just the songs from there on.
    EXPECT_EQ(player().playCollection().itemCount(), 12);
    // The queue is stored for the next session some time after playing begins, so this has to be
    // waited for.
    EXPECT_TRUE(
        RunLoop::runUntil([] { return LastPlaybackLocation::readOnlinePlayList().songs.size() == 12; }));
    save("paused");

    changeSkin("Night"); // which reloads the rows
    EXPECT_EQ(screen->tableView()->selectedRow(), (IndexPath{0, 2}));
    save("paused-dark");
    player().playNext();
    ASSERT_TRUE(comesTo(PlaybackStatus::Playing, 3));

    // Keeps the earlier screen alive after openSongs() replaces it, to see its mark go once the
    // other list plays.
    const auto first = screen;
    openSongs(list(302));
    EXPECT_FALSE(screen->tableView()->selectedRow());
    tapInHeader(0);
    ASSERT_TRUE(comesTo(PlaybackStatus::Playing, 0));
    EXPECT_TRUE(RunLoop::runUntil([&] { return !first->tableView()->selectedRow(); }));
}

TEST_F(OnlineSongList, OfASongThatStandsThereTwiceTheTappedRowIsMarked) {
    service.serve("/orvan", [](stand_in::Call &call) {
        const auto &all = stand_in::songs();
        // Rows 0 and 2 are the same song. Its id alone would fit both, so the selected row
        // decides.
        return stand_in::success(stand_in::songEntries({all[0], all[1], all[0]}, call));
    });
    openSongs(list(301));
    tapRow(2);
    EXPECT_TRUE(comesTo(PlaybackStatus::Playing, 2));
}

TEST_F(OnlineSongList, ThePlazaPlaysWhatItShowsUnderItsVersion) {
    openSongs<OMPlazaController>(list(80));
    tapRow(1);
    ASSERT_TRUE(comesTo(PlaybackStatus::Playing, 1));
    // The queue goes by the id 7, though the screen was opened with list(80).
    EXPECT_EQ(player().playList()->listid, 7);
    // A queue of an earlier session has the addresses of then.
    for (const auto &song : player().playCollection().items())
        song->setUrl(QUrl(QString::fromStdString(LocalServer::refusingUrl())));
    // The queued songs now have addresses that refuse. Playing can only succeed if the tap takes
    // the addresses from the screen's songs, and it must do so without asking the service for
    // them.
    tapRow(4);
    ASSERT_TRUE(comesTo(PlaybackStatus::Playing, 4));
    EXPECT_EQ(player().playList()->listid, 7);
    EXPECT_TRUE(service.calls("/v2/songs/download").isEmpty());
}

TEST_F(OnlineSongList, AVideoCoversTheList) {
    openSongs(list(stand_in::AllSongsId));
    // The video's answer is held back, so the player screen is still there when it is looked for.
    service.setTrouble(Trouble::Slow, "/videos/");
    tapIn(0, row(0).mvFrame());
    settle();
    EXPECT_TRUE(std::dynamic_pointer_cast<MVPlayerController>(
        window->rootViewController()->presentedViewController()));
    EXPECT_FALSE(player().currentMediaItem());
}

TEST_F(OnlineSongList, AHeartCollectsAtOnceAndAsksBeforeItLetsGo) {
    openSongs(list(301));
    // Kept to compare with: the count on the row goes up by one with the heart and back when it is
    // taken away.
    const int picks = row(1).pickCount();
    tapIn(1, row(1).collectedFrame());
    EXPECT_TRUE(SongsCollector::sharedSongsCollector().isIncludeOnlineSongID(idOf(1)));
    EXPECT_EQ(row(1).pickCount(), picks + 1);
    EXPECT_FALSE(player().currentMediaItem());

    // The heart is taken away after a question. The second round begins by checking that "Cancel"
    // has left it in place, then "Ok" removes it.
    for (const auto *answer : {"Cancel", "Ok"}) {
        EXPECT_TRUE(row(1).collected());
        tapIn(1, row(1).collectedFrame());
        choose(Bundle::text(answer));
    }
    EXPECT_FALSE(row(1).collected());
    EXPECT_EQ(row(1).pickCount(), picks);
}

TEST_F(OnlineSongList, AHeartThatCantBeStoredChangesNothing) {
    openSongs(list(301));
    const int picks = row(1).pickCount();
    {
        // The disk is full just within this block, so the tap after it can succeed.
        const FullDisk disk;
        tapIn(1, row(1).collectedFrame());
        settle();
        EXPECT_TRUE(hand.sees(Bundle::text("Change Not Stored")));
    }
    EXPECT_FALSE(row(1).collected());
    EXPECT_EQ(row(1).pickCount(), picks);

    tapIn(1, row(1).collectedFrame());
    EXPECT_TRUE(row(1).collected());
    {
        // Now the other way round: a heart that is stored can't be taken away, and both mark and
        // count must stay as they were.
        const FullDisk disk;
        tapIn(1, row(1).collectedFrame());
        choose(Bundle::text("Ok"));
    }
    EXPECT_TRUE(row(1).collected());
    EXPECT_EQ(row(1).pickCount(), picks + 1);
}

TEST_F(OnlineSongList, AnotherQualityTakesThePlaceOfACopyOnlyWhenItIsWhole) {
    openSongs(list(stand_in::AllSongsId));
    const auto wanted = screen->songs().first();
    // Gives the bytes of the stored copy, or nothing when there is no path or the file can't be
    // opened.
    const auto stored = [&] {
        QFile file(OfflineStorage::localPathWithOnlineSongId(wanted.song_id));
        return !file.fileName().isEmpty() && file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    };
    const auto original = [&](int type) {
        return stand_in::songFile(*stand_in::songWithId(wanted.song_id), type);
    };

    tapIn(0, row(0).downloadButtonFrame());
    save("qualities");
    // Quality 3 is remembered as 128 and quality 5, further down, as 320. The choice is remembered
    // when it is made, before the file is there.
    choose(UserDownloads::titleOf(*wanted.getUrlInfoByQualityType(3), {}));
    ASSERT_TRUE(comesToBeStored(wanted.song_id));
    EXPECT_TRUE(RunLoop::runUntil([&] { return !row(0).fileStatusImageView().image().isNull(); }));
    EXPECT_EQ(DownloadQuality::getDownloadBitrate(), 128);

    // Slows the second file down, so the old copy can be read while the new one is still on its
    // way.
    service.setTrouble(Trouble::Slow, "/files/");
    tapIn(0, row(0).addToListFrame());
    settle();
    hand.save("menu");
    const auto menu = std::static_pointer_cast<UITableView>(hand.find<ContextMenu>()->contentView());
    hand.tap(*menu->cellAt({0, 1})->accessoryView());
    choose(UserDownloads::titleOf(*wanted.getUrlInfoByQualityType(5)));
    EXPECT_EQ(DownloadQuality::getDownloadBitrate(), 320);
    ASSERT_EQ(tasks().size(), 1);
    EXPECT_EQ(tasks().first()->downloadTaskFrom, "热歌榜");
    // The first copy has to stay whole until the other has arrived. EXPECT_TRUE keeps the bytes of
    // two songs out of the message if they differ.
    EXPECT_TRUE(stored() == original(3));
    service.setTrouble(Trouble::None, "/files/");
    EXPECT_TRUE(RunLoop::runUntil([&] { return stored() == original(5); }));

    tapIn(0, row(0).addToListFrame());
    choose(Bundle::text("Delete File"));
    EXPECT_FALSE(OfflineStorage::isOfflinedWithOnlineSongId(wanted.song_id));
}

TEST_F(OnlineSongList, ADownloadLetsNobodyWaitForItsDisk) {
    openSongs(list(stand_in::AllSongsId));
    // Begun after the list is open, so looks() tells what happens during the downloads and not
    // during the opening.
    const MusicFolderWatch watch;
    const auto download = [&](int index) {
        tapIn(index, row(index).downloadButtonFrame());
        choose(UserDownloads::titleOf(*screen->songs().at(index).getUrlInfoByQualityType(3), {}));
    };
    download(0);
    EXPECT_TRUE(comesToBeStored(idOf(0)));

    // A stalling answer sends a part and then stops. The wait for a size above 0 makes sure the
    // download is stopped midway and not before its first byte.
    service.setTrouble(Trouble::Stalling, "/files/");
    download(1);
    ASSERT_TRUE(RunLoop::runUntil([] { return tasks().value(0)->downloadedFileSize > 0; }));
    DownloadQueue::sharedDownloadQueue().stopQueue(DownloadPriority::User);
    service.setTrouble(Trouble::None, "/files/");
    OnlineMusicUrlInfoModel link; // from a web page
    link.url = service.url(stand_in::songPath(*stand_in::songWithId(idOf(2)), 3));
    UserDownloads::start({DownloadingMusicRequestInfo::create(link, "Song", "", -1, {})});
    // The download stopped midway has to finish as well, since the queue must become empty, not
    // just lose the new task.
    EXPECT_TRUE(RunLoop::runUntil([] { return tasks().isEmpty() && RunLoop::settle(); }));
    EXPECT_EQ(watch.looks(), QStringList());
}

TEST_F(OnlineSongList, OnlyADownloadThatHasBegunIsSaidToRun) {
    service.setTrouble(Trouble::Slow, "/files/");
    openSongs(list(stand_in::AllSongsId));
    const auto wanted = screen->songs().first();
    // Asks for a quality and tells whether the screen then says that a download is running.
    const auto download = [&](int type) {
        tapIn(0, row(0).downloadButtonFrame());
        choose(UserDownloads::titleOf(*wanted.getUrlInfoByQualityType(type), {}));
        return !hand.texts().filter("正在下载").isEmpty();
    };
    EXPECT_TRUE(download(3));
    // Lets the first message go away; the next check would otherwise find it and take it for a new
    // one.
    hand.wait(3000);
    // The song is already being downloaded, so another quality neither adds a task nor is
    // announced.
    EXPECT_FALSE(download(5));
    EXPECT_EQ(tasks().size(), 1);

    DownloadQueue::sharedDownloadQueue().stopQueue(DownloadPriority::User);
    // The stopped task is still in the queue but can't begin without a network, so nothing may be
    // said to run.
    networkIs(NetworkStatus::NotReachable);
    EXPECT_FALSE(download(3));
    EXPECT_EQ(tasks().size(), 1);
}

TEST_F(OnlineSongList, ACollectedListIsCopiedOnWifiUntilItIsLetGo) {
    openSongs(list(307));
    tapListHeart();
    // Without a login the heart leads to the login screen and collects nothing, so the switch for
    // copying isn't offered.
    EXPECT_THAT(askedOfThePad, testing::ElementsAre("log-in"));
    EXPECT_FALSE(hand.find<UISwitch>());

    logIn();
    tapListHeart();
    networkIs(NetworkStatus::ReachableViaWWAN);
    hand.tap(*hand.find<UISwitch>());
    EXPECT_TRUE(hand.sees(Bundle::text("Enabled auto-download on Wi-Fi")));
    EXPECT_TRUE(tasks(DownloadPriority::Automatic).isEmpty());
    // On the mobile network nothing is queued yet, but the rows are already marked as waiting.
    EXPECT_FALSE(row(0).fileStatusImageView().image().isNull());

    // The third song never comes, and holds up those behind it.
    service.setTrouble(Trouble::Slow, QString("/files/%1/").arg(idOf(2)));
    networkIs(NetworkStatus::ReachableViaWiFi);
    ASSERT_TRUE(comesToBeStored(idOf(1)));
    settle();
    hand.save("copying");
    // The same song is now wanted by the user too. Switching the copying off empties the automatic
    // queue and must leave this one task alone.
    UserDownloads::start(*song(idOf(2)).getUrlInfoByQualityType(3), song(idOf(2)), {});
    hand.tap(*hand.find<UISwitch>());
    EXPECT_TRUE(tasks(DownloadPriority::Automatic).isEmpty());
    EXPECT_EQ(tasks().size(), 1);
    EXPECT_FALSE(row(1).fileStatusImageView().image().isNull());
    // The second song is stored and keeps its mark. The fourth was just waiting behind the third
    // and loses it.
    EXPECT_TRUE(row(3).fileStatusImageView().image().isNull());

    const QString copy = OfflineStorage::localPathWithOnlineSongId(idOf(1));
    // The first answer is "Cancel" and the second "OK". The check at the start of the second round
    // shows that cancelling has left the copy where it was.
    for (const auto *answer : {"取消", "确定"}) {
        EXPECT_TRUE(QFile::exists(copy));
        tapListHeart();
        choose(answer);
    }
    EXPECT_FALSE(QFile::exists(copy));
    EXPECT_FALSE(hand.find<UISwitch>());
    EXPECT_FALSE(ListCollector::defaultCollector().hasCollectSongsCollection(*screen->onlineList()));
}

TEST_F(OnlineSongList, TheRepairDownloadsWhatWasAskedForAndCloses) {
    QList<int> ids{1003, 1001};
    // Fills up to 250 ids with 5000 to 5247, so that 1002 comes 251st.
    for (int unknown = 5000; ids.size() < 250; ++unknown)
        ids.append(unknown);
    ids.append(1002);
    service.setTrouble(Trouble::Slow, "/files/");
    openSongs<IdsSongsController>(ids);
    // 199 commas separate 200 ids: a long list is asked for in portions, and the first ends before
    // 1002.
    EXPECT_EQ(service.calls("/v2/songs/download").first().text("song_id").count(','), 199);
    tapRow(0);
    EXPECT_FALSE(player().currentMediaItem());
    choose("下载全部");
    EXPECT_EQ(tasks().size(), 2);
    EXPECT_NE(stack()->topViewController(), screen);

    // open() and not openSongs(), because no song will come for this id.
    open<IdsSongsController>(QList{5000});
    EXPECT_TRUE(comesToSee("抱歉，未找到"));
    EXPECT_FALSE(hand.sees("下载全部"));
}

TEST_F(OnlineSongList, ABatchOffersWhatDiffersAndAsksWhenItIsLargeOrMetered) {
    service.setTrouble(Trouble::Slow, "/files/");
    // Makes songs that have just the qualities 1 and 4, the first at 0.50M each and the other at
    // the given size. Each copy gets an id of its own, so the queue can't take them for one song.
    const auto batch = [&](int count, const QString &size) {
        QList<OnlineMusicInfoModel> all(count, song(1001));
        for (int index = 0; index < count; ++index) {
            all[index].song_id += index;
            all[index].url_info.removeIf([](const auto &file) { return file.type != 1 && file.type != 4; });
            for (auto &file : all[index].url_info)
                file.size = file.type == 4 ? size : "0.50M";
        }
        OMSongAccessoryOperation::overRoot()->popupDownloadBatchList(all);
    };
    // For 101 songs the five qualities are offered without sizes, and the choice has to be
    // confirmed. Cancelling leaves the queue empty.
    batch(101, "1.00M");
    EXPECT_THAT(menuRows(),
                testing::IsSupersetOf({"无损音质", "极高音质", "高音质", "标准音质", "流畅音质"}));
    choose("高音质");
    choose(Bundle::text("Cancel"));
    EXPECT_TRUE(tasks().isEmpty());

    // For 50 songs the menu shows just the two qualities they have, each with its sum: 50 times
    // 2.00 is 100.00 and 50 times 0.50 is 25.00.
    batch(50, "2.00M");
    EXPECT_THAT(menuRows().filter("MB"),
                testing::UnorderedElementsAre("高音质 (100.00MB)", "流畅音质 (25.00MB)"));
    // Even where the settings allow downloads on the mobile network, the question comes first and
    // nothing is queued until it is answered.
    RaSetting::currentSettings().setDownLoadSong(DownloadMode::On);
    networkIs(NetworkStatus::ReachableViaWWAN);
    choose("高音质 (100.00MB)");
    EXPECT_THAT(hand.texts(), testing::Contains(QString(
                                  "您目前使用运营商网络，而且设置了允许在使用运营商网络时下载,要继续吗？")));
    EXPECT_TRUE(tasks().isEmpty());
    choose(Bundle::text("continue"));
    EXPECT_EQ(tasks().size(), 50);
}

TEST_F(OnlineSongList, TheHeaderShowsTheWholeDescription) {
    const auto described = list(301);
    described->details = QString("听歌的人\n").repeated(40) + "完";
    openSongs(described);
    save("description");
    // The text has 40 lines and a last one with "完". The header must be taller than 300 plus 41
    // lines, or the end would be cut off.
    EXPECT_GT(hand.find<OnlineSonglistHeaderView>()->frame().height(), 300 + 41 * lineHeight(systemFont(14)));

    service.serve("/orvan", [](stand_in::Call &) { return stand_in::success(QVariantList()); });
    const auto empty = list(302);
    empty->details = described->details;
    open<OMSongsController>(empty);
    // The long header pushes the note about the empty list off the screen, and a few flings bring
    // it up.
    for (int times = 0; times < 4; ++times) {
        hand.fling({500, 600}, {500, 100});
        settle();
    }
    EXPECT_TRUE(comesToSee("未找到歌曲"));
}

TEST_F(OnlineSongList, TheWholeListIsDownloadedFromItsHeader) {
    service.setTrouble(Trouble::Slow, "/files/");
    openSongs(list(stand_in::AllSongsId));
    // The screen holds 50 songs at this point. The tasks are compared with the service's whole
    // stock, so songs not yet listed have to be fetched and queued as well.
    EXPECT_EQ(screen->songs().size(), 50);
    tapInHeader(1);
    ASSERT_TRUE(RunLoop::runUntil([&] { return hand.find<ContextMenu>() != nullptr; }));
    save("download-all");
    choose(menuRows().filter("标准音质").first());
    EXPECT_EQ(tasks().size(), stand_in::songs().size());
}

// Runs the same helpers in the phone layout.
class OnlineSongListOnAPhone : public OnlineSongList {
protected:
    OnlineSongListOnAPhone() : OnlineSongList(Idiom::Phone) {}
};

TEST_F(OnlineSongListOnAPhone, TheMenuHasWhatTheRowHasNoRoomFor) {
    QList<Share::Origin> shared;
    // Stands in for the share sheet and notes where each request came from; true tells the caller
    // that it was dealt with.
    sharedScreens().share = [&](const Share &share) {
        shared.append(share.origin);
        return true;
    };
    openSongs(list(303));
    tapRow(0);
    ASSERT_TRUE(comesTo(PlaybackStatus::Playing, 0));
    save("phone");
    // Row 0 is playing and row 1 is not, so the same menu entry must report two different origins.
    // Holding for 600 ms makes the touch a long press, which opens the menu.
    for (const int index : {0, 1}) {
        hand.press(Hand::middleOf(row(index)));
        hand.wait(600);
        hand.lift();
        save("phone-menu");
        choose(Bundle::text("Share With Friends"));
    }
    EXPECT_THAT(shared, testing::ElementsAre(Share::Origin::PlayingSong, Share::Origin::Song));

    // From the favourites, where nobody holds the menu's maker.
    auto bare = OnlineMusicInfoModel::withSongId(7);
    sharedScreens().onlineSongMenu(bare);
    // The song has an id but neither files nor a video. Both entries say so in their titles, and
    // choosing them starts no download; sharing still works and brings the count to 3.
    choose("下载歌曲(暂无资源)");
    choose("观看MV(暂无资源)");
    choose(Bundle::text("Share With Friends"));
    EXPECT_EQ(shared.size(), 3);
    EXPECT_TRUE(tasks().isEmpty());
}

TEST(StringWithFormat, NeverTakesAValueForAPattern) {
    // The value "%d %@" is put in as it is and not searched for places again, so "3" goes to the
    // pattern's own %d. A lone "%" stays, and the value left over is dropped.
    EXPECT_EQ(stringWithFormat("100% %@ - %d", {"%d %@", "3", "spare"}), "100% %d %@ - 3");
}

} // namespace
