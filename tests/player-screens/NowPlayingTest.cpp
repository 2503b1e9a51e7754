/*
 * Drives the player screen with a simulated hand and checks what it shows, what it tells the
 * player, and how it copes as songs, skins and window sizes change. The NowPlaying fixture adds a
 * lyric and a base screen to the three songs, and open() then brings the player screen up. Tests
 * act through press(), swipe() and tapPage(), which settle before they return, and read the
 * outcome from controls, the player or shared settings. Many tests pause the song first, because a
 * running clock would blur the expected times. Screen, player and settings are shared objects, so
 * a change made directly on them reaches the open screen too.
 */
#include "SmallLibrary.h"
#include "account/favourites/SongsCollector.h"
#include "foundation/FoundationServices.h"
#include "foundation/settings/RaSetting.h"
#include "lyrics/LyricNotices.h"
#include "lyrics/screens/LyricSearchPanel.h"
#include "lyrics/screens/LyricView.h"
#include "lyrics/screens/PictureSearchPanel.h"
#include "online/JoinOnline.h"
#include "online/OnlineMusicManager.h"
#include "online/OnlineServices.h"
#include "pictures/ImageProcessing.h"
#include "pictures/PictureManager.h"
#include "platform/audio/AudioSession.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIPageControl.h"
#include "platform/ui/window/StatusBar.h"
#include "player-screens/JoinPlayerScreens.h"
#include "player-screens/bars/RaPlayListCell.h"
#include "player-screens/bars/SleepTimer.h"
#include "player-screens/now-playing/DoubleImageView.h"
#include "player-screens/now-playing/FloatingPanel.h"
#include "player-screens/now-playing/MusicPlayerController.h"
#include "player-screens/now-playing/MusicPlayerPortraitView.h"
#include "player-screens/now-playing/MusicPlayerShowEffect.h"
#include "player-screens/now-playing/PageView.h"
#include "player-screens/now-playing/SkinControls.h"
#include "player-screens/now-playing/VisualEffectCtrlPanel.h"
#include "player-screens/visuals/RaSceneOwner.h"
#include "screen-framework/MusicPlayerSlide.h"
#include "screen-framework/NBaseFrameController.h"
#include "screen-framework/SharedScreens.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"
#include "support/Reader.h"
#include "themes/MusicPlayerThemePanel.h"
#include "ui-kit/controls/AlbumCover.h"
#include "ui-kit/controls/VolumeView.h"

namespace {

// A line every four seconds.
const QStringList Verses{"天还没亮 街灯先睡了",         "风把窗帘 轻轻翻过一页",     "我数着远处 第一班电车",
                         "Morning finds me on the way", "河面上 有人撒下金色的网",   "面包店 亮起暖黄的光",
                         "昨夜的雨 还挂在叶尖",         "And the day begins to sing"};

// On the pad the player screen is opened by a slide over a bar at the bottom of the window; on the
// phone it is opened by the base screen. slide_ stays null on the phone, and open() uses that to
// choose the way.
class NowPlaying : public SmallLibrary {
protected:
    explicit NowPlaying(Idiom idiom = Idiom::Pad) : SmallLibrary(idiom) {
        // The size has to be in place before show() below builds the first view. 640 by 1136
        // pixels is twice the 320 by 568 points to which the phone test returns.
        if (idiom == Idiom::Phone)
            deviceFacts().screenPixels = {640, 1136};
        joinPlayerScreens();
        QString lyric;
        for (int line = 0; line < 56; ++line)
            lyric += QString::asprintf("[%02d:%02d.00]", line / 15, line % 15 * 4) + Verses[line % 8] + u'\n';
        // The lyric shares its base name and folder with Morning.mp3, which addSong() has written.
        // Only the first song gets one, and the tests rely on the second having none.
        writeFile(Home::documents() + "/Morning.lrc", lyric.toUtf8());
        // As the application does.
        asksForPictures_ = Notices::PlayItemChanged.observe(
            [](const MediaItemPtr &song) { PictureManager::shared().loadPictureWithMediaItem(song); });
        show(below_);
        if (idiom == Idiom::Phone) {
            below_->setFooterViewAsDefault();
        } else {
            // 692 + 76 = 768, so the bar sits on the bottom edge of a 1024 by 768 window. The
            // flexible width and top margin keep it there when the window is resized.
            const auto bar = sharedScreens().padPlayerBar({0, 692, 1024, 76}, {});
            bar->setAutoresizing(Flexible::Width | Flexible::TopMargin);
            window->rootViewController()->view()->addSubview(bar);
            slide_ = make<MusicPlayerSlide>(window->rootViewController(), bar);
        }
    }

    // Works a second time after the screen was closed, and the screen then comes back in the state
    // it was left in; the landscape test depends on that.
    void open() {
        slide_ ? slide_->showMusicPlayer() : below_->showMusicPlayer();
        settle();
    }
    // The player is paused before the seek, so the clock stands still while the test looks. With
    // 14 seconds the line of 00:12 is in force, which is Verses[3]; with 34 it is the line of
    // 00:32, Verses[0] again.
    void openPaused(int song, int seconds = 0) {
        play(song);
        player().pause();
        await(song, PlaybackStatus::Paused);
        seek(seconds);
        open();
    }
    // Goes from the outside in: the surface, the window on it, then the screen's view, which takes
    // its frame from the window's new bounds and so has to come last.
    void resize(QSizeF size) {
        window->surface().resize(size.toSize());
        window->setFrame({{}, size});
        screen().view()->setFrame(window->bounds());
        settle();
    }
    static MusicPlayerController &screen() { return *MusicPlayerController::sharedMusicPlayerController(); }
    static MusicPlayerPortraitView &pages() { return screen().portraitView(); }
    // Looks through the pages in their order and returns the first control that has this id and
    // this type. The id must exist on one of them. The reference belongs to the present skin, so
    // fetch it again after a skin change.
    template <class Control = UIControl>
    static Control &control(const QString &id) {
        const auto all = pages().pages();
        return *(*std::ranges::find_if(all, [&](auto *page) {
                    return page->template control<Control>(id);
                }))->template control<Control>(id);
    }
    static bool isOn(const QString &id) { return control<skin::State2Button>(id).switchState(); }
    static LyricView &wholeLyric() { return *pages().lyricView()->lyricShow(); }
    static bool showsPicture() { return !control<AlbumCover>("AlbumCover").originalImage().isNull(); }
    void press(const QString &id) {
        hand.tap(control(id));
        settle();
    }
    // The finger goes from 80% to 10% of the width for the lyric and the other way for the main
    // page. At a third of the height it runs over the page itself: in a 1024 by 768 window from x
    // 819 to x 102 at y 256.
    void swipe(bool toLyric) {
        const auto size = window->bounds().size();
        const QPointF left(size.width() * 0.1, size.height() / 3), right(size.width() * 0.8, left.y());
        toLyric ? hand.fling(right, left) : hand.fling(left, right);
        settle();
    }
    // One tap in the same place does two things: it brings up the floating panel when nothing is
    // open, and it closes the panel that is open. Tests call it in pairs for that reason.
    void tapPage() {
        hand.tap(QPointF(window->bounds().width() / 2, 130));
        settle();
    }
    void openEffect() {
        hand.tap(QPointF(window->bounds().width() - 40, 50));
        hand.wait(100);
    }
    // Gives the window position of the thumb's centre for a value from 0 to 1. The centre stays
    // half a thumb, taken as half the gauge's height, away from both ends. A gauge of 300 by 20
    // would give x 10 for 0, x 150 for 0.5 and x 290 for 1.
    QPointF gaugeAt(double value) {
        auto &gauge = control<Slider>("Guage");
        const auto size = gauge.bounds().size();
        return gauge.convertPoint({size.height() / 2 + value * (size.width() - size.height()), 10}, nullptr);
    }
    // The margin of 1.5 seconds allows for whole-second rounding and for a seek that lands a
    // little beside its target.
    bool comesTo(double seconds) {
        return until([&] { return std::abs(player().currentTime() - seconds) < 1.5; });
    }
    // Plays the part of the picture loader: it saves a cover and posts the notice that a picture
    // has arrived for the song. The seed also names the file, so different seeds leave different
    // files and a later picture does not overwrite an earlier one.
    void showPicture(const MediaItemPtr &song, int seed) {
        const auto path = Home::documents() + QString("/%1.jpg").arg(seed);
        stand_in::cover(seed, {900, 900}).save(path);
        Notices::PictureLoadingFinished.post({song, path});
    }
    // Every control is inside the window and takes the taps that are meant for it.
    void expectAllInReach() {
        for (const auto &one : pages().commonView()->controls()) {
            EXPECT_TRUE(window->bounds().contains(one->frame()));
            // A control must receive the tap on its own middle, while something that is only
            // shown, such as a text, must let it through. Comparing the two answers catches a
            // covered button as well as a label that swallows taps.
            const bool takesTaps = window->hitTest(Hand::middleOf(*one)) == one.get();
            EXPECT_EQ(takesTaps, dynamic_cast<UIControl *>(one.get()) != nullptr);
        }
    }
    // Expects the main page in front and leaves it in front again, so that it can be called once
    // for each size in a loop.
    void savePages(const QString &name) {
        expectAllInReach();
        hand.save(name + "-main");
        swipe(true);
        hand.save(name + "-lyric");
        swipe(false);
    }

private:
    // The base class is built before this member, so the stage already exists when the screen is
    // made.
    const std::shared_ptr<NBaseFrameController> below_ = make<NBaseFrameController>();
    std::shared_ptr<MusicPlayerSlide> slide_;
    // Held as a member so that pictures are asked for during the whole test and not just inside
    // the constructor.
    Observation asksForPictures_;
};

class NowPlayingOnThePhone : public NowPlaying {
protected:
    NowPlayingOnThePhone() : NowPlaying(Idiom::Phone) {}
};

TEST_F(NowPlaying, ShowsAndSteersThePlayer) {
    play(0);
    open();
    EXPECT_TRUE(hand.sees("Morning") && hand.sees("Anna") && hand.sees("Days"));
    EXPECT_TRUE(isOn("PlayPauseButton") && showsPicture() && wholeLyric().lyricData());
    // The song is a file of the library, so there is nothing to download.
    EXPECT_FALSE(control("DownloadButton").enabled());

    press("PlayPauseButton");
    await(0, PlaybackStatus::Paused);
    EXPECT_FALSE(isOn("PlayPauseButton"));
    seek(65); // as the desktop's panel does
    hand.wait(100);
    EXPECT_TRUE(hand.sees("01:05") && hand.sees(Verses[0]));
    EXPECT_NEAR(control<Slider>("Guage").value(), 65.0 / songs[0]->duration(), 0.01);

    press("NextSongButton");
    await(1, PlaybackStatus::Playing);
    settle();
    EXPECT_TRUE(hand.sees("清晨的海") && isOn("PlayPauseButton"));
    // The second song has neither cover nor lyric. Anything still visible here, the old time
    // included, would be left over from the first.
    EXPECT_FALSE(showsPicture() || wholeLyric().lyricData() || hand.sees("01:05"));
    press("PrevSongButton");
    await(0, PlaybackStatus::Playing);

    press("ListButton");
    // The button must take the whole screen out of the window, not merely cover it with another
    // one.
    EXPECT_FALSE(screen().isFront() || screen().view()->window());
}

TEST_F(NowPlaying, CopesWithoutASong) {
    // An empty queue leaves no current song, so each button below and the gauge must cope with
    // none. The gauge has to return to 0 after the drag, as there is nothing to seek in.
    player().setPlayerList(nullptr, {});
    open();
    for (const auto *id : {"LoveButton", "ShareButton", "NextSongButton", "PrevSongButton", "DownloadButton"})
        press(id);
    hand.drag(gaugeAt(0), gaugeAt(0.5));
    settle();
    EXPECT_EQ(control<Slider>("Guage").value(), 0);
    savePages("pad-nothing");
}

TEST_F(NowPlaying, TheGaugeSeeksAndStaysUnderTheFinger) {
    play(0);
    open();
    const int half = songs[0]->duration() / 2;
    // The last subview of the gauge is its thumb, so the hold starts exactly on it.
    hand.press(Hand::middleOf(*control<Slider>("Guage").subviews().back()));
    hand.moveTo(gaugeAt(0.5));
    // The player moves on its own while the finger holds the thumb at the middle. The gauge must
    // ignore that until the finger is gone.
    seek(20);
    hand.wait(1000);
    EXPECT_NEAR(control<Slider>("Guage").value(), 0.5, 0.01);
    // The touch is cancelled rather than lifted, so no seek may follow. The gauge goes back to the
    // player's position near 20 seconds, which is well below a quarter of the song.
    hand.loseFingers();
    EXPECT_LT(control<Slider>("Guage").value(), 0.25);
    // A cancelled hold must not leave the paging blocked, so the swipe has to reach the lyric
    // page.
    swipe(true);
    EXPECT_EQ(pages().curViewName(), PlayerPage::Lyric);

    player().pause();
    await(0, PlaybackStatus::Paused);
    settle();
    hand.drag(Hand::middleOf(*control<Slider>("Guage").subviews().back()), gaugeAt(0.5));
    // The lyric counts in milliseconds and the player in seconds, hence the factor of 1000. The
    // lyric is expected at the new place straight after the drag, before the player is waited for.
    EXPECT_NEAR(wholeLyric().curPlayingTime(), 1000 * half, 1500);
    EXPECT_TRUE(comesTo(half));
    EXPECT_EQ(pages().curViewName(), PlayerPage::Lyric);
}

TEST_F(NowPlaying, AHoldEndsWithItsSong) {
    // The song changes between two movements of the same finger. Neither the later movement nor
    // the lift may seek in the new song, so both its position and the gauge must still be near the
    // start.
    const auto holdIntoTheNextSong = [this](QPointF from, QPointF to) {
        hand.press(from);
        hand.moveTo(to);
        play(1);
        hand.moveTo(to + QPointF(20, -20));
        hand.lift();
        settle();
        EXPECT_LT(player().currentTime(), 20);
        EXPECT_LT(control<Slider>("Guage").value(), 0.2);
    };
    play(0);
    open();
    holdIntoTheNextSong(Hand::middleOf(*control<Slider>("Guage").subviews().back()), gaugeAt(0.5));
    play(0);
    swipe(true);
    // The same check for a hold on the lyric, which seeks by an upward drag of 200 points.
    holdIntoTheNextSong({512, 450}, {516, 250});
}

TEST_F(NowPlaying, DraggingTheLyricSeeksAndLeavesThePagingOn) {
    openPaused(0, 40);
    swipe(true);
    hand.press({512, 450});
    hand.moveTo({516, 250});
    // A cancelled drag puts the lyric back to the 40 seconds of the paused song. The same way
    // travelled again and ended by a lift does seek, to somewhere after 50 seconds.
    hand.loseFingers();
    EXPECT_NEAR(wholeLyric().curPlayingTime(), 40'000, 500);
    hand.drag({512, 450}, {516, 250});
    const int dragged = wholeLyric().curPlayingTime();
    EXPECT_GT(dragged, 50'000);
    EXPECT_TRUE(comesTo(dragged / 1000.0));
    // The drag locks onto the lyric's direction, and the sideways swipe must work again once it is
    // over.
    swipe(false);
    EXPECT_EQ(pages().curViewName(), PlayerPage::Main);
}

TEST_F(NowPlaying, ALyricThatIsDraggedWhileTheWheelBringsItFollowsTheSongAgain) {
    play(0);
    open();
    // The wheel starts to turn the page, and after 60 ms the finger takes hold of the lyric that
    // is still on its way in. After seven seconds of rest the page must have arrived and the lyric
    // must no longer count as being scrolled by the user.
    window->wheelTurned({512, 300}, {80, 0}, false);
    hand.wait(60);
    hand.drag({512, 450}, {516, 370});
    hand.wait(7000);
    settle();
    EXPECT_EQ(pages().curViewName(), PlayerPage::Lyric);
    EXPECT_FALSE(wholeLyric().userScrollingView());
}

TEST_F(NowPlaying, TheDotsFollowASwipeAndTurnThePage) {
    openPaused(0, 40);
    swipe(true);
    const auto dots = hand.find<UIPageControl>();
    EXPECT_EQ(dots->currentPage(), 1);
    // Ten points from the left edge lies on the side of the first dot, so the tap asks for the
    // main page.
    hand.tap(dots->convertPoint({10, 10}, nullptr));
    hand.wait(500);
    EXPECT_EQ(pages().curViewName(), PlayerPage::Main);
}

TEST_F(NowPlaying, ButtonsShowWhatIsInForce) {
    openPaused(0);
    auto &repeat = control<skin::RepeatButton>("RepeatButton");
    RaSetting::currentSettings().setRepeatMode(0);
    // A press that leaves the button before it is lifted must not count, so the mode stays 0.
    hand.drag(Hand::middleOf(repeat), {500, 300});
    EXPECT_EQ(repeat.repeatMode(), 0);
    int mode = 0;
    for (const auto *tip : {"Repeat One", "Normal", "Repeat Shuffle", "Repeat List"}) {
        press("RepeatButton");
        // Runs 1, 2, 3 and back to 0. The tips are listed in that order, so mode 1 says "Repeat
        // One" and mode 0 says "Repeat List". Button and player must agree after each press.
        mode = (mode + 1) % 4;
        EXPECT_TRUE(hand.sees(Bundle::text(tip)));
        EXPECT_EQ(repeat.repeatMode(), mode);
        EXPECT_EQ(player().repeatMode(), static_cast<RepeatMode>(mode));
    }

    SleepTimer::shared().activateSleepTimer(600);
    settle();
    EXPECT_TRUE(isOn("SleepButton"));
    // While the timer runs, the button stops it at once; with no timer it opens the sleep screen,
    // which another test covers.
    press("SleepButton");
    EXPECT_FALSE(isOn("SleepButton") || SleepTimer::shared().isRunning());

    ListManager::sharedListManager().setNeedNotify(true); // as after the first look at the disk
    // The song is collected behind the screen's back, so the button can only learn of it from the
    // notice.
    SongsCollector::shared().collectSongWithMediaItem(songs[0]);
    settle();
    EXPECT_TRUE(isOn("LoveButton"));
}

TEST_F(NowPlaying, TheHeartRemovesTheSongThatTheQuestionNamed) {
    auto &collector = SongsCollector::shared();
    // The second song is a favourite from the start. If the answer were applied to the song
    // playing at that moment, this one would be lost.
    collector.collectSongWithMediaItem(songs[1]);
    openPaused(0);
    press("LoveButton");
    EXPECT_TRUE(isOn("LoveButton") && collector.isIncludeMediaItem(*songs[0]));
    // Adding needs no question, but removing does. The song changes while the question is open,
    // and the answer must still remove the first song and leave the second with its heart on.
    press("LoveButton");
    play(1);
    hand.tap(Bundle::text("Ok"));
    settle();
    EXPECT_FALSE(collector.isIncludeMediaItem(*songs[0]));
    EXPECT_TRUE(isOn("LoveButton") && collector.isIncludeMediaItem(*songs[1]));
}

TEST_F(NowPlaying, ALateLyricOrPictureNeverShowsOnTheNextSong) {
    // Songs outside the library all have the same row.
    for (int index = 0; index < 3; ++index)
        songs[index]->setSongId(0);
    openPaused(0);
    // Kept to compare with after the failures: a failed search must leave a lyric that is already
    // shown in its place.
    const auto lyric = wholeLyric().lyricData();
    ASSERT_TRUE(lyric && showsPicture());
    for (const auto failure :
         {LyricAction::NothingFound, LyricAction::SearchFailed, LyricAction::DownloadFailed})
        Notices::NotificationLyricNotify.post({songs[0], failure});
    EXPECT_EQ(wholeLyric().lyricData(), lyric);
    showPicture(songs[0], 1); // it is still being decoded when the song changes
    play(1);
    // These notices all name the song that has just gone. With equal song ids, the screen can tell
    // them from its own only by the item itself.
    Notices::NotificationLyricNotify.post({songs[0], LyricAction::Ready, lyric});
    showPicture(songs[0], 2);
    Notices::PictureSearchingFinished.post({songs[0]});
    settle();
    EXPECT_FALSE(wholeLyric().lyricData() || showsPicture() ||
                 hand.sees(Bundle::text("Picture Search Failed")));

    // The same kinds of notice for the current song do have to show, otherwise the checks above
    // would also pass on a screen that ignores everything.
    Notices::NotificationLyricNotify.post({songs[1], LyricAction::DownloadFailed});
    EXPECT_TRUE(hand.sees(Bundle::text("Lyric Download Failed")));
    showPicture(songs[1], 3);
    settle();
    // A notice without a path reports the failure in words, but the picture that arrived before it
    // stays.
    Notices::PictureLoadingFinished.post({songs[1], {}, false});
    settle();
    EXPECT_TRUE(showsPicture() && hand.sees(Bundle::text("Picture Download Failed")));
}

TEST_F(NowPlaying, ASongGoesWithoutItsPictureWhileThatIsTooLarge) {
    open();
    const auto playWithPoster = [&](int side) {
        // One bit for each pixel keeps 12,000 by 12,000 pixels to about 18 MB in memory, and a
        // single colour packs into a small PNG.
        QImage poster(side, side, QImage::Format_Mono);
        poster.fill(0);
        QBuffer cover;
        poster.save(&cover, "PNG");
        // The title is the same on both calls, so the second call writes over the file of the
        // first while the list gains another entry. The song just added is the last in the list.
        addSong({"Poster", "Anna", "Days"}, cover.data());
        player().setPlayerList(nullptr, songs);
        play(static_cast<int>(songs.size()) - 1);
    };
    // The fourth song, songs[3], must also lose its record of an embedded picture, so that the
    // large one is not tried again.
    playWithPoster(12'000);
    EXPECT_TRUE(until([&] { return hand.sees(Bundle::text("Super Large Size")); }));
    EXPECT_FALSE(showsPicture() || songs[3]->embededPicExist());
    EXPECT_EQ(PictureInfoOfSong::fullPictureInfoOfSong(*songs[3]).itemOfPicture(PictureMarker::Embedded),
              nullptr);
    playWithPoster(120);
    EXPECT_TRUE(until([] { return showsPicture(); })) << "its file has a smaller one now";
}

TEST_F(NowPlaying, PicturesFadeIntoEachOtherHoweverQuicklyTheyChange) {
    openPaused(0);
    for (const QPointF place : {QPointF(280, 300), QPointF(20, 300)}) { // the cover, and the lyric's backdrop
        const auto colour = [&] { return hand.picture().pixelColor(place.toPoint()); };
        auto last = colour();
        for (const auto next : {Qt::red, Qt::blue, Qt::green, Qt::transparent, Qt::yellow}) {
            const auto picture = next == Qt::transparent ? UIImage() : createUIImageFromUIColor(next);
            pages().setAlbumCover(picture, PictureDirection::None);
            // Gives each picture 20 frames of 16 ms, 320 ms in all, before the next replaces it.
            // No colour channel may jump by 20 or more between frames, so a change from 0 to 255
            // has to spread over at least 14 of them. Since last is carried over, the first frame
            // of each picture is compared with the final one before it.
            for (int frame = 0; frame < 20; ++frame, hand.wait(16)) {
                ASSERT_TRUE(RunLoop::settle());
                const auto now = colour();
                for (const int step :
                     {now.red() - last.red(), now.green() - last.green(), now.blue() - last.blue()})
                    EXPECT_LT(std::abs(step), 20)
                        << frame << " of " << QColor(next).name().toStdString() << " at " << place.x();
                last = now;
            }
        }
        swipe(true);
    }
}

TEST_F(NowPlaying, AScreenReaderGoesIntoTheFloatingPanelAndBack) {
    openPaused(0, 14);
    Reader reader(*window, hand);
    EXPECT_TRUE(hand.sees("00:14"));
    EXPECT_FALSE(reader.names().contains("00:14")); // or it would be said in every second
    // Waits a second for the focus to move and then gives the spoken name of what has it, or an
    // empty string when nothing has.
    const auto place = [&] {
        hand.wait(1000);
        const auto *now = reader.window()->focusChild();
        return now ? now->text(QAccessible::Name) : QString();
    };
    for (const char *tool : {"Picture_AdjustLyric", "Picture_ChangePicture"}) {
        reader.press(Bundle::text("Spoken Lyric Tools"));
        // Opening the panel must put the focus on its first tool. Escape must bring it back to the
        // button that opened the panel, whichever tool was used in between.
        EXPECT_EQ(place(), Bundle::text("Picture_AdjustLyric"));
        reader.press(Bundle::text(tool));
        hand.key(Qt::Key_Escape);
        EXPECT_EQ(place(), Bundle::text("Spoken Lyric Tools"));
    }
    EXPECT_TRUE(reader.nameless.isEmpty());
}

TEST_F(NowPlaying, TheFloatingPanelOpensEachTool) {
    using Tool = FloatingPanel::Tool;
    openPaused(0, 14);
    // Opens the floating panel, taps one tool and keeps hold of the panel that appears before
    // closing it again, so its type can still be checked afterwards. The floating panel has to be
    // gone by then.
    const auto choose = [&](Tool tool) {
        tapPage();
        hand.tap(hand.find<FloatingPanel>()->button(tool));
        settle();
        EXPECT_FALSE(hand.find<FloatingPanel>());
        hand.save(QString("pad-tool-%1").arg(static_cast<int>(tool)));
        const auto panel = hand.find<BottomPanel>();
        tapPage();
        return panel;
    };
    EXPECT_TRUE(std::dynamic_pointer_cast<LyricAdjustPanel>(choose(Tool::LyricAdjust)));
    EXPECT_TRUE(std::dynamic_pointer_cast<LyricSearchPanel>(choose(Tool::ChangeLyric)));
    EXPECT_TRUE(std::dynamic_pointer_cast<PictureSearchPanel>(choose(Tool::ChangePicture)));
    EXPECT_TRUE(std::dynamic_pointer_cast<LyricSettingPanel>(choose(Tool::LyricSetting)));

    AudioSession::sharedInstance().setOutputVolume(1);
    tapPage();
    hand.save("pad-floating");
    const auto volume = hand.find<VolumeView>();
    const auto line = volume->convertRect(volume->bounds(), nullptr);
    // Starts on the thumb, which at full volume is near the right end, and drags it to the middle
    // for a volume of 0.5.
    hand.drag({line.right() - 14, line.center().y()}, line.center());
    // A tap on the panel's own area must not close it; the tap on the page further down does.
    hand.tap({20, 740});
    settle();
    EXPECT_NEAR(AudioSession::sharedInstance().outputVolume(), 0.5, 0.02);
    EXPECT_TRUE(hand.find<FloatingPanel>());
    tapPage();
    EXPECT_FALSE(hand.find<FloatingPanel>());

    screen().volumeAdjustRequested();
    settle();
    EXPECT_TRUE(hand.find<VolumeView>());
    tapPage();
    EXPECT_FALSE(hand.find<VolumeView>());
}

TEST_F(NowPlaying, ANewSkinComesInUnderAnOpenPanel) {
    openPaused(0);
    screen().volumeAdjustRequested();
    settle();
    // The place is noted before the skin changes, so both checks test the same point of the
    // window. The pages of the new skin must go in beneath the open panel, or a tap there would
    // reach the play button.
    const auto play = Hand::middleOf(control("PlayPauseButton"));
    const auto covers = [&] { return window->hitTest(play)->isDescendantOf(*hand.find<BottomPanel>()); };
    EXPECT_TRUE(covers());
    useNightSkin();
    EXPECT_TRUE(covers());
    // With the panel closed, the controls of the new skin must be in the window and take their
    // taps.
    tapPage();
    expectAllInReach();
}

TEST_F(NowPlaying, OpensTheQueueTheEffectsTheSleepScreenAndSharing) {
    const auto effects = make<NBaseFrameController>();
    MediaItemPtr shared;
    sharedScreens().effects = [&] { return effects; };
    // Answers true when it was given a song and remembers which, so the check at the end shows
    // that the button shares the current one.
    sharedScreens().share = [&](const Share &share) { return (shared = share.song) != nullptr; };
    openPaused(0);
    press("PlayingListButton");
    EXPECT_TRUE(hand.find<RaPlayListCell>("清晨的海"));
    hand.save("pad-queue");
    hand.tap({30, 300});
    settle();
    press("EQButton");
    EXPECT_TRUE(effects->view()->window() && effects->themeInsensitive);
    hand.tap({30, 300});
    settle();
    press("SleepButton");
    EXPECT_TRUE(hand.find<UITableView>());
    hand.save("pad-sleep");
    hand.tap({30, 300});
    settle();
    press("ShareButton");
    EXPECT_EQ(shared, songs[0]);
}

TEST_F(NowPlaying, WaitsForTheDownloadAddressesOfItsOwnSong) {
    StandInService service;
    joinOnline();
    QList<OnlineMusicInfoModel> offered;
    sharedScreens().downloadQualityMenu = [&](const DownloadChoice &choice) { offered.append(choice.song); };
    const auto song = std::make_shared<MediaItem>(OnlineMusicInfoModel::withSongId(1001), false);
    // The slow service leaves time to press twice and to post an answer for song 1002 before the
    // real one arrives. The foreign answer must not cause a message, and the two presses must lead
    // to a single offer.
    service.setTrouble(Trouble::Slow, "/v2/songs/download");
    player().playMediaItemWithoutPlayingList(song);
    open();
    press("DownloadButton");
    press("DownloadButton");
    Notices::OMMessage_GetUrlListBySongId.post({1002});
    EXPECT_FALSE(hand.sees(Bundle::text("Find No Download Url")));
    service.setTrouble(Trouble::None, "/v2/songs/download");
    ASSERT_TRUE(until([&] { return !offered.isEmpty(); }));
    settle();
    ASSERT_EQ(offered.size(), 1);
    EXPECT_TRUE(offered[0].song_id == 1001 && !offered[0].url_info.isEmpty());
    EXPECT_TRUE(until([&] {
        hand.wait(100);
        return control<Slider>("Guage").value2() > 0;
    }));
    player().stop();
}

TEST_F(NowPlaying, TheLandscapeViewRunsOnlyWhileItIsSeen) {
    openPaused(0, 14);
    openEffect();
    const auto view = hand.find<MusicPlayerShowEffect>();
    ASSERT_TRUE(view && RaSceneOwner::shared().animating());
    // At 14 seconds the lyric is at Verses[3]. The line with artist and title belongs to another
    // page of this view and must not show yet.
    EXPECT_TRUE(hand.sees(Verses[3]) && !hand.sees("Anna - Morning"));
    hand.tap({500, 300});
    hand.wait(350);
    hand.tap(*view->viewWithTag(1002));
    await(0, PlaybackStatus::Playing);
    hand.wait(300);
    hand.save("pad-effect-top");

    RaSetting::currentSettings().setIsLandscapeEnabled(true);
    // Turning has to be allowed first, otherwise the refusal after the lock would prove nothing.
    EXPECT_TRUE(screen().shouldAutorotate());
    hand.tap(*view->viewWithTag(999));
    EXPECT_TRUE(hand.sees(Bundle::text("LandscapeViewLocked")));
    EXPECT_FALSE(screen().shouldAutorotate());
    window->touches().pressedLong(Hand::middleOf(*view->viewWithTag(1004)));
    // The long press leads to the view with the picture, where no scene is visible, so the
    // animation must stop.
    EXPECT_FALSE(RaSceneOwner::shared().animating());
    hand.wait(1500);
    EXPECT_TRUE(hand.sees("Anna - Morning"));
    hand.save("pad-effect-picture");
    // A song without title and artist must not leave the line of the previous one standing.
    songs[1]->setTitle({});
    songs[1]->setArtist({});
    play(1);
    EXPECT_THAT(hand.texts(), testing::Not(testing::Contains("Anna - Morning")));

    hand.tap(*view->viewWithTag(1004));
    EXPECT_FALSE(screen().bShowEffect());
    openEffect();
    // Escape closes one level only: the effect goes, the player screen stays.
    hand.key(Qt::Key_Escape);
    EXPECT_TRUE(screen().isFront() && !screen().bShowEffect());
    play(0);
    swipe(true);
    openEffect();
    // Opened from the lyric page, the view starts with its own page for the lyric instead of the
    // first one.
    EXPECT_EQ(hand.find<MusicPlayerShowEffect>()->curViewName(),
              StayTimeHelper::Page::LandscapePlayLyricVisualEffect);
    hand.wait(500);
    hand.save("pad-effect-left");
    // This corner closes the whole player screen, with the effect still open inside it. The
    // animation must stop then and resume when the screen is opened again.
    hand.tap({44, 56});
    settle();
    EXPECT_FALSE(screen().isFront() || RaSceneOwner::shared().animating());
    open();
    EXPECT_TRUE(RaSceneOwner::shared().animating());
    // An upright window normally ends the landscape view, but the lock holds it. After the lock is
    // cleared, the next change of size ends it, and the lyric page from which it was opened is in
    // front again.
    resize({768, 1024});
    EXPECT_TRUE(screen().bShowEffect()) << "it is locked";
    hand.save("pad-effect-locked");
    changeSetting("LandscapeLocked", "");
    resize({768, 1000});
    EXPECT_FALSE(screen().bShowEffect() || RaSceneOwner::shared().animating());
    EXPECT_EQ(pages().curViewName(), PlayerPage::Lyric);
}

TEST_F(NowPlaying, RestsAndLetsTheScreenDimWhileItIsNotSeen) {
    bool isLit = false;
    foundationServices().keepScreenLit = [&](bool lit) { isLit = lit; };
    RaSetting::currentSettings().setIsLyricLightAlwaysOn(true);
    openPaused(0);
    EXPECT_TRUE(isLit);
    // While the application is inactive the screen may dim and the labels rest, so the new
    // position must not appear although the seek has taken place.
    Notices::WillResignActive.post();
    seek(65);
    settle();
    EXPECT_FALSE(isLit || hand.sees("01:05"));
    Notices::DidBecomeActive.post();
    // There is no settle() in between: the light and the time must be right as soon as the notice
    // has been handled.
    EXPECT_TRUE(isLit && hand.sees("01:05"));
    press("ListButton");
    // The player screen has been closed, so coming back to the application must not light the
    // display for it.
    Notices::DidBecomeActive.post();
    EXPECT_FALSE(isLit);
    // The function set above refers to the local isLit, so it is replaced before that variable
    // goes out of scope.
    foundationServices().keepScreenLit = [](bool) {};
}

TEST_F(NowPlaying, FitsEveryWindowInBothSkins) {
    openPaused(0, 34);
    showPicture(songs[0], 503);
    // Wide, nearly square and tall windows. Only the first entry needs its type written out, as it
    // settles the type of the list.
    for (const QSize size :
         {QSize(1024, 768), {1500, 768}, {790, 768}, {768, 1024}, {768, 800}, {768, 1300}}) {
        resize(size);
        savePages(QString("pad-%1x%2").arg(size.width()).arg(size.height()));
    }
    resize({1228, 768});
    useNightSkin();
    // New pages are built for the skin, so title, lyric and picture must have been handed over to
    // them.
    EXPECT_TRUE(hand.sees("Morning") && hand.sees(Verses[0]) && showsPicture());
    // The third song has a title too long for the row, which must not push a control out of the
    // window.
    play(2);
    settle();
    savePages("pad-night");
    hand.fling({600, 130}, {600, 600}); // the new main page has the drag that closes the screen
    settle();
    EXPECT_FALSE(screen().isFront());
}

TEST_F(NowPlayingOnThePhone, FitsEveryWindowAndOpensItsScreens) {
    const auto effects = make<NBaseFrameController>();
    sharedScreens().effects = [&] { return effects; };
    openPaused(0, 34);
    showPicture(songs[0], 506);
    for (const QSize size : {QSize(320, 480), {320, 680}, {568, 320}, {320, 568}}) {
        resize(size);
        // The status bar is there only in an upright window; 568 by 320 is the one size without
        // it.
        EXPECT_EQ(hand.find<StatusBar>() != nullptr, size.height() > size.width());
        const auto name = QString("phone-%1x%2").arg(size.width()).arg(size.height());
        savePages(name);
        tapPage();
        hand.save(name + "-floating");
        hand.tap({10, 100});
        settle();
    }
    press("EQButton");
    EXPECT_EQ(stack()->topViewController(), effects);
    effects->closeMyself();
    settle();
    // The position changes after another screen was on top, so the time shows 01:05 only if the
    // player screen has taken up its updates again.
    seek(65);
    hand.wait(100);
    EXPECT_TRUE(screen().isFront() && hand.sees("01:05"));

    resize({568, 320});
    openEffect();
    hand.tap({200, 100});
    hand.wait(350);
    hand.save("phone-effect");
    // The upright size ends the landscape view, so that the press below finds its button.
    resize({320, 568});
    press("SleepButton");
    hand.save("phone-sleep");
    EXPECT_TRUE(screen().presentedViewController());
}

// A skin of somebody else's: no cover, no lyric page, a narrow title and a turning button.
TEST_F(NowPlaying, ShowsAForeignSkin) {
    openPaused(0);
    auto panel = MusicPlayerThemePanel::loadPlayerPanel(R"x(<Theme Ver="4" Size="768 1024">
        <View ID="Portait"><Panel ID="Main" ZOrder="2">
            <Text ID="Title" Position="100 200 60 30" FontSize="20" ZOrder="5"/>
            <Text ID="Played" Position="100 300 20 30" ZOrder="1"/>
            <Button ID="CollectButton" Position="0 400 40 40" NormalIcon="player_eq player_eq"/>
        </Panel><Panel ID="Common">
            <Button ID="EQButton" Position="300 400 40 40" ZOrder="-1" NormalIcon="player_eq"/>
            <Button ID="ShareButton" Position="400 400 40 40" ZOrder="2" NormalIcon="player_share"
                    Transform="Rotation(45)"/>
        </Panel></View></Theme>)x",
                                                        {});
    panel.background = createUIImageFromUIColor(Qt::green);
    pages().setSkinObjects(panel);
    EXPECT_TRUE(control("CollectButton").hidden());
    // Controls are stacked by ZOrder, so the title with 5 is last although the skin lists it
    // first.
    EXPECT_EQ(pages().mainView()->controls().back().get(), &control<skin::Text>("Title"));
    // A control with ZOrder -1 lies beneath the main page, which takes the tap in its place. The
    // one with 2 lies above and gets its own.
    EXPECT_EQ(window->hitTest(Hand::middleOf(control("EQButton"))), pages().mainView().get());
    EXPECT_EQ(window->hitTest(Hand::middleOf(control("ShareButton"))), &control("ShareButton"));
    // The rotation must leave the bounds alone. Only the frame around a square of 40 grows, to
    // about 57 at 45 degrees.
    EXPECT_EQ(control("ShareButton").bounds().size(), QSizeF(40, 40));
    // This skin has no lyric page, so the swipe has nowhere to go.
    swipe(true);
    EXPECT_EQ(pages().curViewName(), PlayerPage::Main);

    auto &title = control<skin::Text>("Title");
    pages().setTitleText("Morning song");
    // 86,401 seconds are one more than a day, a time beyond what the label counts.
    pages().setPlayedTimeText(86401);
    // The title moves by one point every 200 ms through its box of 60. A text 95.3 wide hangs over
    // by 35.3, which gives 36 + 1 = 37 steps, so after 7.4 seconds it stands at -37. After 38 more
    // steps it is back at 0.
    const int overhang = qCeil(title.contentRect().width() - 60) + 1;
    hand.wait(200 * overhang);
    EXPECT_EQ(title.contentRect().x(), -overhang);
    hand.wait(200 * (overhang + 1));
    EXPECT_EQ(title.contentRect().x(), 0);
    EXPECT_TRUE(hand.sees("0:00") && control<skin::Text>("Played").contentRect().x() == 0);

    const auto layer = hand.find<DoubleImageView>();
    const auto picture = createUIImageFromUIColor(Qt::red);
    pages().setAlbumCover(picture, PictureDirection::Forward);
    EXPECT_EQ(layer->nextImageView().image(), picture);
    // Going forward, the old picture is sent one window width to the left.
    EXPECT_EQ(layer->previousImageView().frame().x(), -1024);
    pages().setAlbumCover({}, PictureDirection::None);
    // Without a cover the layer falls back to the skin's background instead of staying red.
    EXPECT_EQ(layer->nextImageView().image(), panel.background);
}

} // namespace
