/*
 * Drives the player bars of the tablet and the phone, their queue and the sleep timer as a finger
 * would, by taps, drags and waits on a small library of songs. Each fixture builds one screen; its
 * tests act through the hand, let the loop settle, and then compare what is seen with the state of
 * the player, the favourites or the timer. Many points are fixed positions in the layout, so
 * moving a control means changing them here. The player, the favourites, the settings and the
 * timer are shared objects, reached from the tests and the screens alike.
 */
#include "SmallLibrary.h"
#include "account/favourites/SongsCollector.h"
#include "foundation/settings/RaSetting.h"
#include "pictures/PictureManager.h"
#include "pictures/PictureNotices.h"
#include "platform/audio/AudioSession.h"
#include "platform/ui/controls/UIDatePicker.h"
#include "playback/device/DeviceVolume.h"
#include "player-screens/bars/JoinPlayerBars.h"
#include "player-screens/bars/MusicPlayerBarView_iPad.h"
#include "player-screens/bars/RaPlayListCell.h"
#include "player-screens/bars/SleepAlertView.h"
#include "player-screens/bars/SleepController.h"
#include "player-screens/bars/SleepTimer.h"
#include "screen-framework/SharedScreens.h"
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"
#include "ui-kit/controls/AlbumCover.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

namespace {

bool isAmongFavourites(const MediaItemPtr &song) {
    return SongsCollector::sharedSongsCollector().isIncludeMediaItem(*song);
}

class PadBar : public SmallLibrary {
protected:
    // The buttons in the order in which they stand.
    enum Button { ShareIt, Heart, Volume, Mode, Previous, PlayPause, Next, Queue };

    // The bar's frame ends at 692 + 76 = 768. With a flexible top margin it keeps to the foot of
    // the window when that is turned, and the flexible width lets it follow the new one.
    PadBar() {
        joinPlayerBars();
        show(make<NBaseListController>());
        bar = sharedScreens().padPlayerBar({0, 692, 1024, 76}, {});
        bar->setAutoresizing(Flexible::Width | Flexible::TopMargin);
        window->rootViewController()->view()->addSubview(bar);
        bar->startPlayerBarProgressTimer();
    }
    // Takes the buttons that lie directly in the bar, sorts them by their left edge and picks by
    // the place in the enum. A new button in the bar therefore needs its entry at the same place,
    // or all those to its right are mistaken for others. Buttons of the open queue have another
    // parent and drop out.
    UIButton &button(Button which) {
        auto all = hand.findAll<UIButton>();
        std::erase_if(
            all, [&](const auto &one) { return one->superview() != bar.get(); });
        std::ranges::sort(all, {}, [](const auto &one) { return one->frame().x(); });
        return *all.at(which);
    }
    void press(Button which) {
        hand.tap(button(which));
        settle();
    }
    void turnUpright() {
        window->turnTo(Orientation::Portrait);
        settle();
    }
    // Tells the cover by its size alone, so any picture shown in its stead must not measure 256 by
    // 256.
    bool showsCover() { return hand.find<AlbumCover>()->image().size() == QSizeF(256, 256); }
    void tapHeartOf(const QString &title) {
        const auto cell = hand.find<RaPlayListCell>(title);
        // The heart has no name to look for and is hit by its place in the cell, turned into a
        // point of the window.
        hand.tap(cell->convertPoint({25, 25}, nullptr));
        hand.wait(400);
    }

    std::shared_ptr<PlayerBar> bar;
};

TEST_F(PadBar, ShowsAndSteersThePlayer) {
    // The time is the text with a dash between its two parts, so an idle bar must show none.
    EXPECT_THAT(hand.texts(), testing::Not(testing::Contains(
                                  testing::Truly([](const QString &text) { return text.contains(" - "); }))));
    hand.save("pad-idle");
    play(0);
    EXPECT_TRUE(hand.sees("Morning") && hand.sees("Anna"));
    EXPECT_TRUE(button(PlayPause).selected());

    press(PlayPause);
    await(0, PlaybackStatus::Paused);
    EXPECT_FALSE(button(PlayPause).selected());
    seek(75);
    // Both parts have two digits: a song of 185 seconds gives "01:15 - 03:05".
    const auto time = QString("01:15 - %1:%2")
                          .arg(songs[0]->duration() / 60, 2, 10, QChar('0'))
                          .arg(songs[0]->duration() % 60, 2, 10, QChar('0'));
    settle();
    EXPECT_TRUE(hand.sees(time)) << hand.texts().join('|').toStdString();

    press(Next);
    await(1, PlaybackStatus::Playing);
    EXPECT_TRUE(hand.sees("林小雨"));
    press(Previous);
    await(0, PlaybackStatus::Playing);
    EXPECT_TRUE(bar->opensPlayerAt({120, 30}));
    // The bar opens the player where it is bare, but a tap on a button must stay with the button.
    EXPECT_FALSE(bar->opensPlayerAt(button(Heart).center()));
}

TEST_F(PadBar, OffersToPauseASongThatIsStillOnItsWay) {
    StandInService service;
    // The slow service keeps the song in Opening long enough to look at the buttons.
    service.setTrouble(Trouble::Slow);
    OnlineMusicInfoModel song;
    song.parseFromData(stand_in::songEntry(*stand_in::songWithId(1001), {{"GET", "/"}, service.url()}));
    // The queue is opened first, so that its own button is checked along with the bar's.
    press(Queue);
    player().playMediaItem(std::make_shared<MediaItem>(song, false));
    settle();
    ASSERT_EQ(player().playbackStatus(), PlaybackStatus::Opening);
    EXPECT_TRUE(button(PlayPause).selected());
    const auto isSelected = [](const auto &one) { return one->selected(); };
    EXPECT_EQ(std::ranges::count_if(hand.findAll<UIButton>(), isSelected), 2); // the queue has one too
}

TEST_F(PadBar, ALatePictureNeverShowsOnTheNextSong) {
    play(0);
    PictureManager::shared().loadLocalPicture(songs[0]);
    settle();
    EXPECT_TRUE(showsCover());
    // A notice without a picture must not take away the cover that is already there.
    Notices::PictureLoadingFinished.post({songs[0], {}, false}); // a failed download
    settle();
    EXPECT_TRUE(showsCover());

    play(1);
    PictureManager::shared().loadLocalPicture(songs[1]);
    // This picture belongs to the song before. It arrives while songs[1] plays, so the bar has to
    // compare the notice's song with the current one.
    PictureManager::shared().loadLocalPicture(songs[0]);
    settle();
    EXPECT_FALSE(showsCover());

    play(0);
    PictureManager::shared().loadLocalPicture(songs[0]); // still being decoded
    // No settling in between: the song changes before the picture is ready, and the picture then
    // comes too late.
    player().playsynchronouslyNext();
    settle();
    EXPECT_FALSE(showsCover());
}

TEST_F(PadBar, SharesAndCollectsTheCurrentSong) {
    MediaItemPtr shared;
    // Answers false when there is no song, and the bar then shows its hint instead.
    sharedScreens().share = [&](const Share &share) { return (shared = share.song) != nullptr; };
    press(ShareIt);
    EXPECT_TRUE(hand.sees("请选择你要分享的歌~"));
    play(0);
    press(ShareIt);
    EXPECT_EQ(shared, songs[0]);

    press(Heart);
    EXPECT_TRUE(button(Heart).selected() && isAmongFavourites(songs[0]));
    // The next song is collected beforehand. If the answer below were applied to the current song,
    // this heart would be lost.
    SongsCollector::shared().collectSongWithMediaItem(songs[1]);
    // On a collected song the heart asks first. The answer belongs to the song that was asked
    // about, even if another one plays by then.
    press(Heart);
    play(1); // while the question is open
    hand.tap("确定");
    settle();
    EXPECT_FALSE(isAmongFavourites(songs[0]));
    EXPECT_TRUE(button(Heart).selected() && isAmongFavourites(songs[1]));
}

TEST_F(PadBar, TheLastSongOfAListStaysInHand) {
    MediaItemPtr shared;
    sharedScreens().share = [&](const Share &share) { return (shared = share.song) != nullptr; };
    player().setRepeatMode(RepeatMode::Once);
    play(2);
    seek(75);
    player().playNextByForce(false); // as at its end
    ASSERT_TRUE(until([] { return player().playbackStatus() == PlaybackStatus::Idle; }));
    settle();
    press(Heart);
    EXPECT_TRUE(button(Heart).selected() && isAmongFavourites(songs[2]));
    press(ShareIt);
    EXPECT_EQ(shared, songs[2]);
    // Wants a time at its start with a total that is not zero, such as "00:00 - 03:20". The 0
    // after the dash holds only for songs under ten minutes.
    const auto begins = [](const QString &text) {
        return text.startsWith("00:00 - 0") && text != "00:00 - 00:00";
    };
    EXPECT_THAT(hand.texts(), testing::Contains(testing::Truly(begins)));
    EXPECT_FALSE(button(PlayPause).selected());
    // After the end of the list the button begins again with the first song.
    press(PlayPause);
    await(0, PlaybackStatus::Playing);
}

TEST_F(PadBar, TheVolumeSliderLiesInTheBarOrComesUpForAWhile) {
    DeviceVolume::setVolume(0.5);
    // The volume was set behind the bar's back, and this notice tells its slider.
    Notices::hardwareVolumeChangedByUser.post(0.5);
    settle();
    const auto slider = hand.find<Slider>();
    const auto thumb = [&] { return slider->convertPoint(slider->thumbRect().center(), nullptr); };
    // Forty points to the left take a quarter off: 0.5 becomes 0.25, so the thumb's way is about
    // 160 points long.
    hand.drag(thumb(), thumb() - QPointF(40, 0));
    EXPECT_NEAR(DeviceVolume::getVolume(), 0.25, 0.01);

    turnUpright();
    EXPECT_FALSE(hand.find<Slider>());
    press(Volume);
    hand.save("pad-upright-volume");
    // The slider found at the start is still meant, so this relies on one and the same view moving
    // from the bar into the popup.
    hand.press(thumb());
    hand.moveTo(thumb() - QPointF(0, 60));
    // Longer than the popup would stay by itself: it must not go while the finger holds it. The
    // time counts from the lift, with the slider there after 1900 ms and gone after 2100.
    hand.wait(3000);
    hand.lift();
    EXPECT_NEAR(DeviceVolume::getVolume(), 0.75, 0.01);
    hand.wait(1900);
    EXPECT_TRUE(hand.find<Slider>());
    hand.wait(200);
    EXPECT_FALSE(hand.find<Slider>());
}

TEST_F(PadBar, TheQueuePlaysPausesAndCollects) {
    play(0);
    PictureManager::shared().loadLocalPicture(songs[0]);
    press(Queue);
    tapHeartOf("清晨的海");
    EXPECT_TRUE(isAmongFavourites(songs[1]));
    settle();
    hand.save("pad-queue");
    // The first answer cancels and the second confirms. The check at the head of the second round
    // shows that cancelling has kept the song.
    for (const char *answer : {"取消", "确定"}) {
        EXPECT_TRUE(isAmongFavourites(songs[1]));
        tapHeartOf("清晨的海");
        hand.tap(answer);
        settle();
    }
    EXPECT_FALSE(isAmongFavourites(songs[1]));

    // The first tap on the row plays it, the second pauses and the third goes on.
    for (const auto status : {PlaybackStatus::Playing, PlaybackStatus::Paused, PlaybackStatus::Playing}) {
        hand.tap(*hand.find<RaPlayListCell>("清晨的海"));
        await(1, status);
        settle();
    }
    useNightSkin();
    bar->loadThemElements();
    settle();
    hand.save("pad-queue-night");
    // Turning the window closes the queue, whose place was worked out for the old shape.
    turnUpright();
    EXPECT_FALSE(hand.sees("播放列表"));
}

TEST_F(PadBar, ThePlayModeThatIsShownIsInForce) {
    press(Queue);
    const auto table = hand.find<RaPlayListCell>()->superview();
    // Worked out once, while the queue is open. The buttons in its foot are reached from this
    // point, as the row's parent is the table and the table's parent holds both.
    const auto modeButton = table->superview()->convertPoint({32, 455}, nullptr);
    // Each tap goes one mode further, in the order 1, 2, 3 and back to 0. The name, the player and
    // the bar's picture have to agree after each.
    for (const auto &[name, mode] :
         {std::pair{"单曲循环", 1}, {"顺序播放", 2}, {"随机播放", 3}, {"列表循环", 0}}) {
        hand.tap(modeButton);
        hand.wait(400);
        EXPECT_TRUE(hand.sees(name));
        EXPECT_EQ(player().repeatMode(), RepeatMode(mode));
        EXPECT_EQ(button(Mode).image().pixels(),
                  currentTheme()->playBarPanel().imageForRepeatMode(mode).pixels());
    }
    hand.tap(modeButton + QPointF(256, 0));
    settle();
    press(Mode);
    // The round has ended at 0, so one press on the bar's own button leads to mode 1, which is
    // also kept in the settings.
    EXPECT_EQ(player().repeatMode(), RepeatMode::One);
    EXPECT_EQ(RaSetting::currentSettings().repeatMode(), 1);
}

class MiniBar : public SmallLibrary {
protected:
    MiniBar() : SmallLibrary(Idiom::Phone) { joinPlayerBars(); }
    void showHost() {
        const auto host = make<NBaseListController>();
        show(host);
        host->setFooterViewAsDefault();
        settle();
    }
    // Hits the queue's button in the bar by its place on the phone's screen, and waits until the
    // sheet stands still.
    void openQueue() {
        hand.tap({302, 543});
        settle();
    }
};

TEST_F(MiniBar, OpensOnThePlayingSongAndBringsUpTheQueue) {
    for (int more = 0; more < 60; ++more) {
        const auto song = std::make_shared<MediaItem>();
        song->setItemWithId(100 + more, LocationType::HomeRelative, QString("Song %1").arg(more), {}, {});
        // The first thirty go in before the library's songs and the rest behind them, so "Morning"
        // moves from place 0 to 30.
        songs.insert(more < 30 ? 0 : songs.size(), song);
    }
    player().setPlayerList(nullptr, songs);
    play(30);
    showHost();
    EXPECT_TRUE(hand.sees("Morning"));
    hand.save("phone-bar");

    openQueue();
    const auto row = hand.find<RaPlayListCell>("Morning");
    ASSERT_TRUE(row);
    // The queue has to scroll by itself to bring the playing song, far down the list, into the
    // middle.
    EXPECT_NEAR(Hand::middleOf(*row).y(), 323, 2);
    hand.save("phone-queue");
    // Held weakly, to see that nothing keeps the sheet alive once it is closed, not even the row
    // that this test still holds.
    const std::weak_ptr<UIView> sheet = row->superview()->superview()->superview()->subviews().back();
    hand.tap({160, 40}); // beside it
    settle();
    EXPECT_FALSE(hand.sees("播放列表"));
    EXPECT_TRUE(sheet.expired());
}

TEST_F(MiniBar, NothingShowsUnderTheQueueAsItBounces) {
    play(0);
    showHost();
    const auto foot = [this] { return hand.picture().pixelColor(4, 566); };
    openQueue();
    // The colour of the sheet at rest, measured at the very foot, where a gap under it would show
    // first.
    const QColor ground = foot();
    hand.tap({160, 40});
    settle();
    // A bare tap, as openQueue() would settle and let the bounce go by unseen. After 210 ms the
    // foot is looked at 25 times, 8 ms apart, which covers the next 200 ms.
    hand.tap({302, 543});
    hand.wait(210); // it has arrived
    for (int frame = 0; frame < 25; ++frame, hand.wait(8))
        EXPECT_EQ(foot(), ground) << frame;
}

TEST_F(MiniBar, TheOpenQueueFollowsItsListAndKeepsItsPlace) {
    for (int night = 10; night < 20; ++night)
        addSong({QString("Night %1").arg(night), "Anna", "Days"});
    ListManager::sharedListManager().setNeedNotify(true);
    player().playDefaultSong();
    showHost();
    openQueue();
    // Adds a song and waits until the player's collection has grown by one, so the checks that
    // follow see a queue that has had the news.
    const auto comesAbove = [this](const QString &title) {
        const int count = player().playCollection().itemCount();
        addSong({title, "Anna", "Days"});
        EXPECT_TRUE(until([&] { return player().playCollection().itemCount() == count + 1; }));
    };
    // The finger goes down on one song's heart, and a new row pushes the list down before it
    // lifts. The touch must stay with the song it began on: after the library's three songs and
    // "Night 10", "Night 11" is songs[4].
    hand.press(hand.find<RaPlayListCell>("Night 11")->convertPoint({25, 25}, nullptr));
    comesAbove("A day");
    hand.wait(40);
    hand.lift();
    EXPECT_TRUE(isAmongFavourites(songs[4])) << "which was under the finger";

    const auto place = [this] { return Hand::middleOf(*hand.find<RaPlayListCell>("Night 15")).y(); };
    hand.drag({160, 400}, {160, 280});
    settle();
    // The list is scrolled away from its top, so a row that comes in above must not shift the ones
    // in view.
    const double before = place();
    comesAbove("Evening");
    settle();
    EXPECT_EQ(place(), before);
    // Back at the top, the new song shows: the place was kept although the row did come in.
    hand.drag({160, 200}, {160, 500});
    settle();
    EXPECT_TRUE(hand.sees("Evening"));
}

TEST_F(MiniBar, AnEmptyQueueSaysSo) {
    play(0);
    showHost();
    // Stopping empties the queue, and the open sheet then has to show a text in place of its rows.
    player().stop();
    openQueue();
    EXPECT_TRUE(hand.sees("播放列表为空"));
    window->turnTo(Orientation::LandscapeLeft);
    settle();
    EXPECT_FALSE(hand.sees("播放列表为空"));
}

// Holds the steps that the tablet and the phone share. The inherited constructors let the derived
// fixture choose its device.
class Sleeping : public SmallLibrary {
protected:
    using SmallLibrary::SmallLibrary;
    static SleepTimer &timer() { return SleepTimer::shared(); }
    // Gives the text of the first ticked row, or an empty string if none has a tick.
    QString ticked() {
        for (const auto &cell : hand.findAll<UITableViewCell>())
            if (cell->accessoryType() == UITableViewCell::Checkmark)
                return cell->textLabel().text();
        return {};
    }
    // Sets 45 minutes, then opens the picker again and cancels. The picker must offer the 2700
    // seconds that were chosen, not what is left of them, and cancelling must let the timer run
    // on.
    void setCustomTime() {
        show(make<SleepController>());
        hand.tap("自定义");
        settle();
        hand.find<UIDatePicker>()->setCountDown(45 * 60);
        hand.save(deviceFacts().isPad ? "sleep-custom" : "sleep-custom-phone");
        hand.tap("确定");
        // Asked before settling, while no second has passed yet.
        EXPECT_EQ(timer().leftSleepTime(), 45 * 60);
        settle();
        EXPECT_FALSE(hand.find<UIDatePicker>());
        EXPECT_EQ(ticked(), "自定义");

        hand.tap("自定义");
        settle();
        EXPECT_EQ(hand.find<UIDatePicker>()->countDown(), 45 * 60);
        hand.tap("取消");
        settle();
        EXPECT_FALSE(hand.find<UIDatePicker>());
        // More than two seconds have gone by in the steps above. A cancel that set the time anew
        // would bring it back to 2700.
        EXPECT_LT(timer().leftSleepTime(), 45 * 60 - 2);
    }
};

TEST_F(Sleeping, TheLastMinuteIsCountedDownAndCanBePutOff) {
    play(0);
    // After 1 second 61 are left and nothing shows; after 32 there are 30, which the alert names.
    // Five minutes more make 30 + 300 = 330.
    timer().activateSleepTimer(62);
    hand.wait(1000);
    EXPECT_FALSE(hand.find<SleepAlertView>());
    hand.wait(31'000);
    EXPECT_TRUE(hand.sees("音乐将在30秒后停止播放"));
    hand.tap("延长5分钟");
    EXPECT_EQ(timer().leftSleepTime(), 330);

    // 330 - 271 = 59, so the alert is up again. Escape closes only the alert, and the timer goes
    // on.
    hand.wait(271'000);
    hand.key(Qt::Key_Escape);
    hand.wait(500);
    EXPECT_FALSE(hand.find<SleepAlertView>());
    EXPECT_LE(timer().leftSleepTime(), 59);
    timer().activateSleepTimer(62);
    hand.wait(61'000);
    EXPECT_TRUE(hand.sees("音乐将在1秒后停止播放"));
    // Now 62.5 seconds in: the alert goes when the time is used up, but the timer ends with the
    // tick after that. At 63 it has stopped and the song is paused.
    hand.wait(1500);
    EXPECT_FALSE(hand.find<SleepAlertView>());
    EXPECT_TRUE(timer().isRunning());
    hand.wait(500);
    EXPECT_FALSE(timer().isRunning());
    await(0, PlaybackStatus::Paused);
}

TEST_F(Sleeping, TheTickFollowsTheTimerSoThatATimeCanBeSetAgain) {
    show(make<SleepController>());
    hand.tap("30分钟后");
    EXPECT_TRUE(hand.sees("30分00秒后停止播放"));
    hand.wait(55'000);
    // 1800 - 55 = 1745 seconds, or 29:05. A tap on the row that is already ticked must not start
    // the time again.
    hand.tap("30分钟后"); // goes on
    EXPECT_TRUE(hand.sees("29分05秒后停止播放"));
    show(make<SleepController>());
    EXPECT_EQ(ticked(), "30分钟后");
    hand.save("sleep");

    // The timer ends without a tap on this screen, so the tick has to follow the timer and not the
    // last row touched.
    timer().deactivateSleepTimer(); // by the now-playing screen
    EXPECT_EQ(ticked(), "不开启");
    show(make<SleepController>());
    EXPECT_TRUE(hand.sees("定时关闭未开启"));
    // The same row as before, but no longer ticked, and so it starts a full 1800 seconds.
    hand.tap("30分钟后");
    EXPECT_EQ(timer().leftSleepTime(), 1800);
    useNightSkin();
    hand.save("sleep-night");
    hand.tap("不开启");
    EXPECT_FALSE(timer().isRunning());
}

TEST_F(Sleeping, ACustomTimeIsPickedAndOfferedAgain) {
    setCustomTime();
}

// Runs the same steps in the phone's layout, as the idiom has to be known when the fixture is
// built.
class SleepingWithAPhone : public Sleeping {
protected:
    SleepingWithAPhone() : Sleeping(Idiom::Phone) {}
};

TEST_F(SleepingWithAPhone, ACustomTimeIsPickedAndOfferedAgain) {
    setCustomTime();
}

} // namespace
