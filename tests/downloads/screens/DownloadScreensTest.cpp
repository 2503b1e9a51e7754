/*
 * Plays through the download screens as a user would: tasks start in UserDownloads, a controller
 * lists them, and they are tapped, paused, deleted or left to finish while screen texts and task
 * states are compared. The fixture makes the service stall on file paths from the start, so
 * downloads stay unfinished until a test changes that. Helpers that reach into the list need
 * showTasks() first, because it creates the screen they work on.
 */
#include "downloads/screens/DownloadController.h"
#include "downloads/screens/DownloadSongContentView_iPad.h"
#include "downloads/screens/JoinDownloadScreens.h"
#include "downloads/screens/RaDownloadPopup.h"
#include "downloads/screens/SongsDownloadController.h"
#include "foundation/settings/RaSetting.h"
#include "online-screens/OnlineStage.h"
#include "online-screens/lists/UserDownloads.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "screen-framework/SharedScreens.h"

#include <gmock/gmock.h>

namespace {

class DownloadScreens : public testing::Test, protected OnlineStage {
protected:
    explicit DownloadScreens(Idiom idiom = Idiom::Pad) : OnlineStage(idiom) {
        joinDownloadScreens();
        sharedScreens().downloadSetting = [this] { return setting; };
        service.setTrouble(Trouble::Stalling, "/files/");
    }

    // Song details repeat after 70, but the id is overwritten so that the tasks stay distinct:
    // index 70 borrows the details of 1001 and gets id 1071.
    void download(int count) {
        QList<OnlineMusicInfoModel> all;
        for (int index = 0; index < count; ++index) {
            all.append(song(1001 + index % 70));
            all.last().song_id = 1001 + index;
        }
        UserDownloads::start(UserDownloads::batchOf(all, 5, {}).tasks);
    }
    void showTasks() {
        screen = make<SongsDownloadController>();
        show(screen);
        choose(Bundle::text("Downloading"));
    }
    // Takes a position from zero while the views count from 1, so row(0) is the view with index 1.
    // A row that has no view at the moment throws.
    DownloadSongContentView_iPad &row(int index) {
        for (const auto &one : hand.findAll<DownloadSongContentView_iPad>())
            if (one->index() == index + 1)
                return *one;
        throw std::out_of_range("no such row");
    }
    // Dereferences screen, so showTasks() has to come first.
    void chooseForAll(const char *command) {
        hand.tap(*screen->navigationItem()->rightButtonItems().at(0)->barButton());
        choose(Bundle::text(command));
    }
    // The row is looked up afresh on each poll, because its view may change while the run loop
    // turns.
    [[nodiscard]] bool isReceiving(int index) {
        return RunLoop::runUntil(
            [&] { return row(index).progress() > 0 && row(index).subTitleText().contains("M/"); });
    }
    [[nodiscard]] bool comesToCount(int count) {
        return RunLoop::runUntil([&] {
            hand.wait(1);
            return hand.sees(QString("共%1个下载任务").arg(count));
        });
    }

    const ScreenPtr setting = make<NBaseFrameController>();
    std::shared_ptr<SongsDownloadController> screen;
};

TEST_F(DownloadScreens, RowsFollowTheirTasksUntilTheSongsStandUnderTheOtherTab) {
    showTasks();
    EXPECT_TRUE(comesToCount(0));
    download(3);
    ASSERT_TRUE(comesToCount(3));
    ASSERT_TRUE(isReceiving(0));
    // Row 1 waits for as long as row 0 is receiving; the tap below pauses row 0, and row 1 must
    // then begin.
    EXPECT_EQ(row(1).subTitleText(), Bundle::text("DownStateWaiting"));

    hand.tap(row(0));
    EXPECT_EQ(row(0).subTitleText(), Bundle::text("DownStatePause"));
    ASSERT_TRUE(isReceiving(1));
    settle();
    hand.save("downloading");
    changeSkin("Night");
    hand.save("downloading-dark");

    // The size is checked at the start of both rounds, so the second check shows that Cancel
    // removed nothing. Ok then leaves two of the three tasks.
    for (const auto *answer : {"Cancel", "Ok"}) {
        EXPECT_EQ(tasks().size(), 3);
        hand.tap(row(2).convertPoint(row(2).deleteFrame().center(), nullptr));
        choose(Bundle::text(answer));
    }
    EXPECT_TRUE(comesToCount(2));

    // Row 0 is still paused from the earlier tap and needs another to go on. With the third task
    // deleted, songs 1001 and 1002 are the two that must arrive.
    service.setTrouble(Trouble::None, "/files/");
    hand.tap(row(0));
    service.server().release();
    ASSERT_TRUE(comesToCount(0));
    choose(Bundle::text("Downloaded"));
    EXPECT_TRUE(RunLoop::runUntil([&] {
        hand.wait(100);
        return hand.sees(song(1001).song_name) && hand.sees(song(1002).song_name);
    }));
    hand.save("downloaded");
}

TEST_F(DownloadScreens, OnAMeteredNetworkATapLeadsToTheSetting) {
    RaSetting::currentSettings().setDownLoadSong(DownloadMode::WiFi);
    for (const auto network : {NetworkStatus::NotReachable, NetworkStatus::ReachableViaWiFi}) {
        networkIs(network);
        sharedScreens().meteredNetworkAlert();
        EXPECT_FALSE(hand.sees(Bundle::text("Can not download In Cellar")));
    }

    // The loop above ends on WiFi, which the WiFi setting allows, so the pause seen below comes
    // from the change to the mobile network.
    download(1);
    showTasks();
    networkIs(NetworkStatus::ReachableViaWWAN);
    EXPECT_EQ(row(0).subTitleText(), Bundle::text("Down pause for network change"));
    // The second round starts with the setting screen still not loaded, which shows that Cancel
    // did not open it.
    for (const auto *answer : {"Cancel", "Setting"}) {
        EXPECT_FALSE(setting->isViewLoaded());
        hand.tap(row(0));
        choose(Bundle::text(answer));
    }
    EXPECT_TRUE(setting->sharedPopoverController());
    EXPECT_FALSE(tasks().first()->isUnderWay());

    // No tap follows: changing the setting has to be enough to set the paused task going.
    RaSetting::currentSettings().setDownLoadSong(DownloadMode::On);
    EXPECT_TRUE(isReceiving(0));
}

TEST_F(DownloadScreens, AllArePausedAndStartedTogetherOnThePadToo) {
    service.setTrouble(Trouble::Slow, "/files/");
    download(3);
    showTasks();
    chooseForAll("Pause All Task");
    // A task paused by hand must stay paused when the setting becomes more generous, unlike one
    // that the network paused.
    RaSetting::currentSettings().setDownLoadSong(DownloadMode::On);
    for (const auto &task : tasks())
        EXPECT_EQ(task->state, DownloadState::Paused);
    chooseForAll("Start All Task");
    EXPECT_EQ(tasks().size(), 3);
    for (const auto &task : tasks())
        EXPECT_TRUE(task->isUnderWay());
}

TEST_F(DownloadScreens, ThePopupHandsOverWhatIsTickedAlsoOutOfSight) {
    const auto popup = make<RaDownloadPopup>();
    for (const auto &one : stand_in::songs().mid(0, 12))
        popup->addItem(RaPopupDescription::descriptionWithTitle(one.title, {}, one.id));
    // Starts with a dummy entry, so that an empty list after the first confirmation proves the
    // callback ran with no items.
    QList<int> handed{0};
    popup->shouldDownloadItems = {Unowned, [&](RaPopup &, const std::vector<RaPopupDescription> &items) {
                                      handed.clear();
                                      for (const auto &item : items)
                                          handed.append(item.userInfo.toInt());
                                  }};
    popup->showFromRect({500, 80, 40, 40}, *window);
    // The tick box lies to the left of the title, hence the negative x; tapping the title itself,
    // as done first below, ticks nothing.
    const auto tick = [&](const QString &title) {
        hand.tap(hand.find(title)->convertPoint({-22, 22}, nullptr));
    };
    choose(stand_in::songs()[1].title);
    choose("确认下载");
    EXPECT_THAT(handed, testing::IsEmpty());
    // Ticked in the order fourth, second, yet handed over in list order as 1002, 1004.
    tick(stand_in::songs()[3].title);
    tick(stand_in::songs()[1].title);
    choose("确认下载");
    EXPECT_THAT(handed, testing::ElementsAre(1002, 1004));
    hand.save("ticks");
    tick("全选");
    choose("确认下载");
    EXPECT_EQ(handed.size(), 12);
    EXPECT_EQ(popup->contentSize().height(), 396 + 44);
}

class DownloadScreensOnAPhone : public DownloadScreens {
protected:
    DownloadScreensOnAPhone() : DownloadScreens(Idiom::Phone) {}
};

TEST_F(DownloadScreensOnAPhone, FiveHundredTasksArePausedAndDeletedTogether) {
    download(500);
    showTasks();
    ASSERT_TRUE(isReceiving(0));
    hand.save("phone-downloading");
    // Far fewer views than the 500 tasks: rows out of sight have none, so row() works just for
    // positions near the top.
    EXPECT_LT(hand.findAll<DownloadSongContentView_iPad>().size(), 12U);

    chooseForAll("Pause All Task");
    EXPECT_EQ(row(5).subTitleText(), Bundle::text("DownStatePause"));
    // Holding the finger down brings up the menu with the delete command. Row 1 held song 1002, so
    // after its removal 1003 moves up into that place.
    hand.press(Hand::middleOf(row(1)));
    hand.wait(600);
    hand.lift();
    choose(Bundle::text("Delete Task"));
    choose(Bundle::text("Ok"));
    EXPECT_EQ(tasks().size(), 499);
    EXPECT_THAT(row(1).titleText().toStdString(), testing::StartsWith(song(1003).song_name.toStdString()));

    chooseForAll("Delete All Task");
    choose(Bundle::text("Ok"));
    EXPECT_TRUE(comesToCount(0));
}

} // namespace
