/*
 * Drives the pad's split view: the column of rows on the left, the stack of screens beside it, the
 * bars across the window and the player that covers them. start() builds a new split view in the
 * window; choose() then changes the row and with it the active stack, which stack() and barTitle()
 * look at. Places are checked in window coordinates, and the order in which screens come and go is
 * read from the diary, which is often emptied just before the step that matters. The later tests
 * bring in real files, to see what the frames tell while the library is empty, being read or being
 * repaired.
 */
#include "FramesFixture.h"
#include "downloads/DownloadQueue.h"
#include "foundation/storage/StorageRoots.h"
#include "library/MediaLibrary.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "online/OnlineMusicManager.h"
#include "online/TalentShow.h"
#include "platform/ui/controls/UIButton.h"
#include "screen-framework/NTabBar.h"
#include "shell/frames/MasterTableViewCell.h"
#include "shell/frames/MasterViewController.h"
#include "shell/frames/NDetailsContainerViewController.h"
#include "shell/frames/NSplitViewController.h"
#include "shell/frames/UserAvatarView.h"
#include "stand-in/StandInService.h"
#include "support/FileDialogue.h"
#include "support/OpenedAddresses.h"
#include "support/Reader.h"
#include "support/TaggedSong.h"
#include "ui-kit/UiKitServices.h"
#include "ui-kit/bars/TVNavigationBar.h"
#include "ui-kit/cells/RaMagneticView.h"

#include <latch>

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

class PadFrames : public FramesFixture {
protected:
    PadFrames() : FramesFixture(Idiom::Pad) {}

    // May be called twice in a test: the new split view takes the place of the old one, while the
    // counters run on.
    void start() {
        split = make<NSplitViewController>();
        // Connected before the split view enters the window, or its first appearance would be
        // missed.
        split->didFirstAppear = {Unowned, [this] { ++secondStages; }};
        window->setRootViewController(split);
        settle();
    }
    // Returns null if no row has that title. choose() doesn't check for this, so its row must
    // exist.
    std::shared_ptr<MasterTableViewCell> row(const QString &title) {
        return hand.find<MasterTableViewCell>(title);
    }
    void choose(const QString &title) { tapAndSettle(*row(title)); }
    // Takes the first button that lies inside the column, as the bars and the tiles may have
    // buttons too. Without one it taps nothing.
    void tapGear() {
        const auto column = split->masterViewController()->view();
        for (const auto &button : hand.findAll<UIButton>())
            if (button->isDescendantOf(*column))
                return tapAndSettle(*button);
    }
    // A point beside the popover in a window of 1024 by 768, the size a test begins with.
    void closePopover() { tapAndSettle(QPointF(900, 600)); }
    QString barTitle() const { return split->topBar()->navigationItem()->title(); }

    std::shared_ptr<NSplitViewController> split;
};

TEST_F(PadFrames, StartsOnlineOnlyWithAService) {
    start();
    EXPECT_EQ(barTitle(), "我的");
    EXPECT_TRUE(row("我的")->selected());
    EXPECT_THAT(diary, IsEmpty()) << "nothing online is shown";
    EXPECT_EQ(secondStages, 1);
    EXPECT_EQ(firstAppearances, 1);

    // The row to start with is settled while the frames come up, so the service has to be there
    // before start() builds new ones.
    const StandInService service;
    start();
    EXPECT_EQ(barTitle(), "online");
    EXPECT_TRUE(row("在线")->selected());
}

// Who reads the window line by line would hear them with what the screen has beside them.
TEST_F(PadFrames, AScreenReaderFindsTheColumnInMenuBars) {
    start();
    Reader reader(*window, hand);
    for (const auto &name : {Bundle::text("Spoken Account"), titleOfMasterRow(MasterRow::My)}) {
        const auto things = reader.all();
        EXPECT_TRUE(std::ranges::any_of(things, [&](auto *thing) {
            return Reader::nameOf(*thing) == name && thing->parent()->role() == QAccessible::MenuBar;
        })) << qPrintable(name);
    }
    // A press by the screen reader has to choose the row just as a tap does.
    reader.press(*reader.find(titleOfMasterRow(MasterRow::Discovery)));
    EXPECT_TRUE(row(titleOfMasterRow(MasterRow::Discovery))->selected());
}

TEST_F(PadFrames, EachRowKeepsItsStackUntilItIsChosenAgain) {
    start();
    choose("在线");
    push(make<Blank>("list", diary));
    // The canvas of a pushed screen begins 32 to the right of the stack: 176 + 32 = 208, which
    // leaves 816 of 1024.
    EXPECT_EQ(placeOf(*std::static_pointer_cast<Blank>(stack()->topViewController())->canvasView()),
              QRectF(208, 0, 816, 768));
    takeDiary();
    choose("发现");
    choose("在线");
    // The screen that leaves notes it before the next one comes. "list" returns at the end because
    // it has stayed on the stack of its row.
    EXPECT_THAT(takeDiary(), ElementsAre("list.", "timeline 2/0*", "timeline 2/0.", "list*"));
    EXPECT_EQ(barTitle(), "list");

    // A new skin must cost neither the chosen row nor what was pushed there.
    changeSkin("Night");
    EXPECT_EQ(barTitle(), "list");
    EXPECT_TRUE(row("在线")->selected());

    // The row is already chosen, so this tap takes its stack back to the first screen.
    choose("在线");
    EXPECT_EQ(barTitle(), "online");
    EXPECT_FALSE(stack()->canPopViewControllers());
}

TEST_F(PadFrames, FillsAnyWindow) {
    start();
    int rotations = 0;
    const auto turned = Notices::NotificationOrientationStateChanged.observe([&] { ++rotations; });
    // The last number is a running total of the turns. A square window counts as upright: 768 by
    // 768 adds none to the 1, and 800 by 768 makes it 2. The column is 176 wide when the window
    // lies and 88 when it stands. The songs tile takes the odd point: 1499 - 176 = 1323, less four
    // gaps of 8 and a third tile of 160 leaves 1131, shared as 566 and 565. In narrow windows the
    // lists tile stays at 160, and the songs tile gets the rest.
    const struct {
        double width, height, column, songsTile, listsTile;
        int rotations;
    } cases[] = {{1024, 768, 176, 328, 328, 0}, {1499, 768, 176, 566, 565, 0}, {768, 1024, 88, 328, 160, 1},
                 {768, 768, 88, 328, 160, 1},   {800, 768, 176, 272, 160, 2},  {1366, 768, 176, 499, 499, 2}};
    for (const auto &size : cases) {
        // Names the width in a failure message, since the checks are the same for each size.
        SCOPED_TRACE(size.width);
        resize(size.width, size.height);
        hand.save(QString("pad-%1x%2").arg(size.width).arg(size.height));
        EXPECT_EQ(rotations, size.rotations);
        // The stack reaches down to the window's edge; the bar lies over its last 76 points and
        // runs under the column too.
        EXPECT_EQ(placeOf(*stack()->view()), QRectF(size.column, 0, size.width - size.column, size.height));
        EXPECT_EQ(placeOf(*split->bottomBar()), QRectF(0, size.height - 76, size.width, 76));
        // A wide column has rows of 60, the narrow one higher rows of 75.
        EXPECT_EQ(placeOf(*row("我的")).size(), QSizeF(size.column, size.column > 100 ? 60 : 75));
        EXPECT_TRUE(row("我的")->selected());
        EXPECT_EQ(placeOf(*hand.find<RaMagneticView>("收藏歌曲")),
                  QRectF(size.column + 8, 72, size.songsTile, 160));
        EXPECT_EQ(placeOf(*hand.find<RaMagneticView>("收藏歌单")).width(), size.listsTile);
        EXPECT_EQ(placeOf(*hand.find<RaMagneticView>("音乐圈")).right(), size.width - 8);
    }
}

TEST_F(PadFrames, TheTilesGoWithTheListAndStayAwayWhenTheWindowChanges) {
    // Enough songs to make the list longer than the window. Otherwise there would be nothing to
    // scroll.
    for (int number = 0; number < 40; ++number)
        writeSong(Home::documents() + QString("/%1.mp3").arg(number), {QString("Song %1").arg(number)});
    start();
    const auto tabs = hand.find<NTabBar>();
    hand.drag({600, 650}, {600, 350});
    resize(1366, 768);
    // Scrolled up, the bar keeps its lowest 32 points in sight below the 64 at the top. The new
    // window size must not bring the rest back.
    EXPECT_EQ(placeOf(*tabs).bottom(), 64 + 32);
    hand.drag({600, 200}, {600, 650});
    settle();
    // Dragged down again, it begins at 64 with its whole height, and the tiles are back.
    EXPECT_EQ(placeOf(*tabs).top(), 64);
    EXPECT_TRUE(hand.sees("收藏歌曲"));
}

TEST_F(PadFrames, AHiddenStackCatchesUpWithARotation) {
    start();
    choose("在线");
    const auto list = make<Blank>("list", diary);
    push(list);
    choose("下载");
    resize(768, 1024);
    // The list lies in the stack of a row that isn't chosen, so nobody has told it of the turn.
    EXPECT_EQ(list->lies, std::nullopt);
    choose("在线");
    // It is told on its return, and its canvas has its new place as well: 88 + 32 = 120, and 768 -
    // 120 = 648.
    EXPECT_EQ(list->lies, false);
    EXPECT_EQ(placeOf(*list->canvasView()), QRectF(120, 0, 648, 1024));
}

TEST_F(PadFrames, ThePlayerCoversTheColumnsAndIsCoveredAlone) {
    start();
    choose("在线");
    takeDiary();
    const auto bar = hand.find<BlankBar>();
    tapAndSettle(*bar);
    EXPECT_THAT(takeDiary(), ElementsAre("online.", "player*"));
    // The bar is covered by the player, so its progress needn't run.
    EXPECT_FALSE(bar->runs);

    resize(768, 1024);
    EXPECT_EQ(player->lies, false);
    EXPECT_EQ(placeOf(*player->view()), window->bounds());

    // What is presented over the player covers it alone: the online screen beneath was gone
    // already and must not note a second leaving.
    split->present(make<UIViewController>(), false);
    split->dismiss(false);
    EXPECT_THAT(takeDiary(), ElementsAre("player.", "player*"));

    ControllerUtility::popLoginController(); // the avatar that it points at elsewhere is covered
    settle();
    ASSERT_TRUE(hand.sees("login"));
    // In the middle of the window, half of 768, and not beside the avatar.
    EXPECT_NEAR(placeOf(*hand.find("login")).center().x(), 384, 2);
    // A tap beside the popover closes it. Its notes are thrown away, to leave those of the swipe
    // alone.
    tapAndSettle(QPointF(40, 900));
    takeDiary();

    hand.fling({400, 200}, {400, 700});
    settle();
    EXPECT_THAT(takeDiary(), ElementsAre("player.", "online*"));
    EXPECT_TRUE(bar->runs);
    // Coming back from under the player is not a first appearance.
    EXPECT_EQ(secondStages, 1);
    EXPECT_EQ(firstAppearances, 1);
}

TEST_F(PadFrames, WhatOpensByItselfDoesNotHideBehindThePlayer) {
    start();
    tapAndSettle(*hand.find<BlankBar>());
    ASSERT_TRUE(player->isFront());
    // The push goes to the stack under the player. The player has to leave, or the new screen
    // would arrive unseen.
    ControllerUtility::pushOnActiveStack(make<Blank>("arrived", diary), {});
    settle();
    EXPECT_EQ(barTitle(), "arrived");
    EXPECT_FALSE(player->isFront() || player->view()->window());
}

TEST_F(PadFrames, NewDownloadsAreMarkedUntilTheirRowIsChosen) {
    start();
    Notices::NewDownloadSongCount.post(2);
    EXPECT_TRUE(hand.sees("已添加2个下载任务"));
    choose("在线");
    // The narrow column has to show the mark that was set in the wide one.
    resize(768, 1024);
    EXPECT_FALSE(row("下载")->markedImageView().hidden());
    EXPECT_TRUE(row("在线")->markedImageView().hidden());
    choose("下载");
    EXPECT_TRUE(row("下载")->markedImageView().hidden());
    // A new skin must not bring back a mark that has been dealt with.
    changeSkin("Night");
    EXPECT_TRUE(row("下载")->markedImageView().hidden());
    Notices::NewTaskInDownloadQueue.post();
    EXPECT_TRUE(hand.sees("已在下载列表中"));
}

TEST_F(PadFrames, ThePartnerShowGetsOneRow) {
    start();
    OnlineMusicManager::getInstance().setIsTalentShowEnable(true);
    // The notice comes twice but may add a single row, which makes six.
    Notices::GetTalentShowNotification.post();
    Notices::GetTalentShowNotification.post();
    settle();
    ASSERT_THAT(hand.findAll<MasterTableViewCell>(), SizeIs(6));
    EXPECT_TRUE(row("我的")->selected());
    // Rows begin at 254 and are 60 high, so 254 + 5.5 * 60 = 584 is the middle of the sixth. 88 is
    // half the column.
    tapAndSettle(QPointF(88, 254 + 5.5 * 60));
    EXPECT_EQ(barTitle(), "timeline 2/18");
    hand.save("pad-partner");
}

TEST_F(PadFrames, TheAvatarAndTheTilesFollowTheLogIn) {
    start();
    EXPECT_TRUE(hand.sees("未登录"));
    tapAndSettle(*hand.find<UserAvatarView>());
    closePopover();
    tapAndSettle("音乐圈");
    closePopover();
    // Without a user, the avatar and the tile both lead to the login, each in a popover that a tap
    // beside it closes.
    EXPECT_THAT(takeDiary(), ElementsAre("login*", "login.", "login*", "login."));

    logIn();
    EXPECT_TRUE(hand.sees("Anna"));
    tapAndSettle(*hand.find<UserAvatarView>());
    EXPECT_THAT(takeDiary(), ElementsAre("profile*"));
    closePopover();
    for (const auto &[tile, title] :
         {std::pair{"收藏歌曲", "songs"}, {"收藏歌单", "lists"}, {"音乐圈", "timeline 0/0"}}) {
        tapAndSettle(tile);
        EXPECT_EQ(barTitle(), title);
        // The tile has opened its screen on the stack of this row. Choosing the row again goes
        // back to the tiles, which the next turn needs.
        choose("我的");
    }
    RaUser::logoutCurrentUser();
    EXPECT_TRUE(hand.sees("未登录"));
}

TEST_F(PadFrames, TheGearsMenuOpensItsScreensInThePopover) {
    start();
    tapGear();
    hand.save("pad-menu");
    for (const auto &[entry, title] : {std::pair{"Wi-Fi传歌", "wifi"},
                                       {"音效", "effects"},
                                       {"定时关闭", "sleep"},
                                       {"设置", "settings"},
                                       {"关于", "about"}}) {
        tapAndSettle(entry);
        const auto bar = hand.find<TVNavigationBar>(title);
        ASSERT_TRUE(bar) << title;
        EXPECT_EQ(bar->superview()->bounds().size(), QSizeF(320, 480));
        // The left button leads back to the menu, where the next entry is waiting.
        tapAndSettle(*bar->leftButtons().front());
    }
    // The stack beside the popover has not moved.
    EXPECT_EQ(barTitle(), "我的");
}

TEST_F(PadFrames, WithoutSongsItTellsHowMusicGetsIn) {
    const OpenedAddresses opened;
    start();
    ASSERT_TRUE(hand.sees("还没有歌曲"));
    EXPECT_FALSE(hand.sees("打开文件夹")) << "it is a hidden one";
    hand.save("pad-first-start");
    tapAndSettle("Wi-Fi传歌");
    // From here the screen opens on the stack, and not in a popover as from the gear's menu.
    EXPECT_EQ(barTitle(), "wifi");
    choose("我的");
    changeSkin("Night");
    hand.save("pad-first-start-night");

    // The folder has to exist before the dialogue is answered with it.
    QDir().mkpath(home.path("Music"));
    tapAndSettle("选择音乐文件夹");
    answerFileDialogue(*window, home.path("Music"));
    settle();
    EXPECT_TRUE(hand.sees(home.path("Music")));
    hand.save("pad-no-songs");
    tapAndSettle("打开文件夹");
    EXPECT_EQ(opened, QList<QUrl>{QUrl::fromLocalFile(home.path("Music"))});

    writeSong(Home::documents() + "/a.mp3", {"Morning", "Anna"});
    // Nothing announces the new file. The app has to notice it by itself, and the waiting gives it
    // time for that.
    EXPECT_TRUE(RunLoop::runUntil([&] {
        hand.wait(500);
        return !hand.sees("还没有歌曲");
    }));
    EXPECT_EQ(MediaLibrary::sharedMediaLibrary().localItemCount(), 1);
}

TEST_F(PadFrames, WhileTheFolderIsReadItTellsHowFarThatHasCome) {
    writeSong(Home::documents() + "/a.mp3", {"Morning", "Anna"});
    std::latch goOn(1);
    // The handler blocks the pass as soon as it reports that it runs, while the test goes on in
    // front of the window.
    const auto holding = Notices::SynchronizedStatusChanged.observe([&](SynchronizedStatus status) {
        if (status == SynchronizedStatus::Running)
            goOn.wait();
    });
    // Runs just what is pending, without the settle() of start(), since the pass is still held up.
    window->setRootViewController(make<NSplitViewController>());
    RunLoop::runPending();
    EXPECT_FALSE(hand.sees("还没有歌曲")) << "nobody knows yet";

    // The pass stands still, and these figures stand in for those of a large folder.
    auto &progress = const_cast<library::PassProgress &>(
        SongsSynchronizationManager::sharedSynchronizedManager().progress());
    progress.toRead = 5000;
    for (const int read : {0, 1200}) {
        progress.read = read;
        // Writing the figures posts no notice, so the text needs a moment to pick them up. With
        // 1200 read it ends in "1200 / 5000".
        hand.wait(300);
        EXPECT_TRUE(hand.sees(QString("正在读取歌曲 %1 / 5000").arg(read)));
    }
    // The checks above are EXPECTs, so a failing one still gets here. A return before this line
    // would leave the pass waiting for a latch that is gone.
    goOn.count_down();
    settle();
    EXPECT_THAT(hand.texts().join(u' ').toStdString(),
                AllOf(HasSubstr("Morning"), Not(HasSubstr("正在读取")), Not(HasSubstr("还没有歌曲"))));
}

TEST_F(PadFrames, WhileTheLibraryIsBeingRescuedItSaysSo) {
    writeSong(Home::documents() + "/a.mp3", {"Morning", "Anna"});
    start();
    ASSERT_TRUE(hand.sees("Morning"));
    // Takes the screens away first, so that none of them uses the library while its file is being
    // damaged.
    window->setRootViewController(nullptr);
    settle();
    auto &library = ListManager::sharedListManager();
    library.closeIdleConnections();
    QFile file(dataFolderPath() + "/ratb");
    // ReadWrite doesn't cut the file off: the first 4096 bytes are overwritten, and what lies
    // behind them stays for the rescue.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.write(QByteArray(4096, 'x')) > 0);
    file.close();

    library.ensureDBExecutable();
    // The new frames come up while the rescue is under way, and have to say so in place of the
    // songs.
    window->setRootViewController(make<NSplitViewController>());
    hand.wait(300);
    EXPECT_TRUE(hand.sees("正在修复受损的音乐库…"));
    EXPECT_FALSE(hand.sees("Morning"));
    // Both must hold at once: the song is back and the message is gone.
    EXPECT_TRUE(RunLoop::runUntil([&] {
        hand.wait(300);
        return hand.sees("Morning") && !hand.sees("正在修复受损的音乐库…");
    }));
}

} // namespace
