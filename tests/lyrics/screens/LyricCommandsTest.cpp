/*
 * Runs the lyric and picture commands on a small now-playing screen, with a real player and
 * simulated taps and keys, and checks the panels, the lyric file and the settings that result. A
 * change of the play item makes the screen load lyric and picture; their notices fill the view and
 * the cover, while search results go back to the commands, which show them in the open panel. Most
 * steps end in rest(), because panels move and work goes on after a tap. Where something
 * short-lived has to be seen, the test taps through the hand directly and waits an exact time.
 */
#include "lyrics/screens/LyricCommands.h"
#include "foundation/storage/SettingsDictionary.h"
#include "library/lists/ListManager.h"
#include "lyrics/LyricManager.h"
#include "lyrics/screens/LyricLineView.h"
#include "lyrics/screens/LyricView.h"
#include "lyrics/screens/SearchPanel.h"
#include "pictures/PictureManager.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "platform/net/Reachability.h"
#include "platform/ui/window/KeyboardNotices.h"
#include "playback/player/AuMusicPlayer.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"
#include "support/Hand.h"
#include "support/SongWithCover.h"
#include "support/TemporaryHome.h"
#include "ui-kit/controls/SettingButton.h"

#include <gmock/gmock.h>

namespace {

using Step = LyricAdjustPanel::Step;
using testing::ElementsAre;

AuMusicPlayer &player() {
    return AuMusicPlayer::sharedMusicPlayer();
}

// As much of a now-playing screen as the commands need.
class SmallPlayer : public UIView, public LyricCommandsHost {
public:
    // The children are made before the observers, whose callbacks use them without a check.
    void init() override {
        setBackground(QColor(52, 70, 98));
        cover = add<UIImageView>({110, 30, 100, 100});
        lyricView = add<LyricView>({10, 140, 300, 260});
        lyricView->setColors(Qt::yellow, Qt::white, {}, {});
        lyricView->setFading(false);
        observations_.push_back(Notices::PlayItemChanged.observe([](const MediaItemPtr &song) {
            LyricManager::sharedLyricManager().loadLyric(song);
            PictureManager::sharedPictureManager().loadPictureWithMediaItem(song);
        }));
        // Search results go to the panel and leave the lyric on show alone. Any other notice
        // replaces it, so one without data empties the view.
        observations_.push_back(Notices::NotificationLyricNotify.observe([this](const LyricNotify &notice) {
            if (notice.action == LyricAction::SearchResults)
                commands.lyricSearchResultCome(notice.xmlLyric);
            else
                lyricView->setLyricData(notice.unformattedData);
        }));
        // The picture comes in two steps: this notice brings the path, and the image follows in a
        // callback tied weakly to the screen, so that a late one finds no destroyed cover.
        observations_.push_back(Notices::PictureLoadingFinished.observe([this](const PictureLoading &result) {
            picturePath = result.pictureFilePath;
            PictureManager::sharedPictureManager().loadImage(
                picturePath, result.mediaItem, {200, 200},
                {weak(this), [this](const UIImage &image) { cover->setImage(image); }});
        }));
        observations_.push_back(
            Notices::PictureSearchingFinished.observe([this](const PictureSearching &result) {
                commands.popupPictureChangePanel(result.pictureInfoOfSong, result.searchDefaultText);
            }));
    }

    UIView &musicPlayerView() override { return *this; }
    PlayerPage curViewName() const override { return page; }
    LyricDataPtr lyricData() const override { return lyricView->lyricData(); }
    void redrawLyrics(int time) override { lyricView->setCurPlayingTime(time, true); }
    // Keeps each call, so that tests can count how often settings were applied as well as compare
    // the last ones.
    void applyLyricSettings(const LyricSettings &settings) override { applied.push_back(settings); }
    void setTipsInfoText(const QString &text) override { tips += text; }

    // Receives the host while the members below are not constructed yet; a call back to the host
    // from its constructor would reach a cover and a view that do not exist.
    LyricCommands commands{*this};
    std::shared_ptr<UIImageView> cover;
    std::shared_ptr<LyricView> lyricView;
    PlayerPage page = PlayerPage::Lyric;
    QString picturePath;
    std::vector<LyricSettings> applied;
    QStringList tips;

private:
    // Declared last and so destroyed first, before the members its callbacks use.
    std::vector<Observation> observations_;
};

class Commands : public testing::Test {
protected:
    Commands() {
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        ListManager::sharedListManager().ensureDBExecutable();
        window->makeKeyAndVisible();
        // The home has to exist before this write, which holds because members are constructed
        // before the constructor body runs.
        writeFile(lyricFile, Lyric);
    }

    // Lets the hand take a turn in each round too, so that conditions about what is on the screen
    // can come true.
    bool until(const std::function<bool()> &condition) {
        return RunLoop::runUntil([&] {
            hand.wait(0);
            return condition();
        });
    }
    // Paused, so that it never ends under the test.
    void open(const MediaItemPtr &wanted) {
        player().setPlayerList(nullptr, {wanted});
        player().playMediaItem(wanted);
        // Pausing waits until playback has really begun. A failing ASSERT leaves only this helper;
        // the test that called it goes on.
        ASSERT_TRUE(until([] { return player().playbackStatus() == PlaybackStatus::Playing; }));
        player().pause();
        ASSERT_TRUE(until([] { return player().playbackStatus() == PlaybackStatus::Paused; }));
        rest();
    }
    // Two rounds, because the end of an animation can start new work: the second round takes in
    // what the first 400 ms set off.
    void rest() {
        for (int round = 0; round < 2; ++round) {
            RunLoop::settle();
            hand.wait(400);
        }
    }
    void run(void (LyricCommands::*command)()) {
        (screen->commands.*command)();
        rest();
    }
    template <class Target>
    void tap(const Target &target) {
        hand.tap(target);
        rest();
    }
    // Checks the text that the panel puts into the bar before replacing it, then submits with
    // Return.
    void search(const QString &offered, const QString &typed) {
        auto &bar = hand.find<SearchPanel>()->searchBar();
        tap(static_cast<UIView &>(bar));
        EXPECT_EQ(bar.text(), offered);
        bar.setText(typed);
        hand.key(Qt::Key_Return);
        rest();
    }
    // Yellow is the colour given to the view for the current row. The exact comparison works
    // because fading is switched off; the result is empty when no row is lit.
    QString litRow() {
        for (const auto &line : hand.findAll<LyricLineView>())
            if (line->color() == Qt::yellow)
                return line->readableText();
        return {};
    }

    static constexpr auto Lyric = "[00:00]Wool and woodsmoke\n[00:02]晚风把路灯吹亮\n[00:03]Thaw\n";
    // A point near the upper edge of the window, above the panels, where a tap closes them.
    static constexpr QPointF Outside{160, 25};

    // A member only so that it runs before everything else in the fixture: the variable has to be
    // set before the player is first used.
    const bool withoutSound = qputenv("ORVAN_AUDIO", "silent");
    const TemporaryHome home;
    const MediaItemPtr song = songWithCover({"Thaw", "Mara Quillon"}, stand_in::encoded(stand_in::cover(1)));
    const QString lyricFile = Home::documents() + "/Thaw.lrc";
    const std::shared_ptr<UIWindow> window = make<UIWindow>(QRectF(0, 0, 320, 568));
    const std::shared_ptr<SmallPlayer> screen = window->add<SmallPlayer>(window->bounds());
    Hand hand{*window};
};

TEST_F(Commands, WithoutAServiceASongShowsItsLyricAndCoverAndEitherCanBeHidden) {
    // Nothing has been opened in this test yet, so these commands have no song to work on and must
    // not bring up a panel.
    for (const auto command : {&LyricCommands::changeLyricRequested, &LyricCommands::lyricAdjustRequested,
                               &LyricCommands::changePictureRequested})
        run(command);
    EXPECT_FALSE(hand.find<BottomPanel>());

    open(song);
    EXPECT_FALSE(screen->cover->image().isNull());
    EXPECT_TRUE(hand.sees("Wool and woodsmoke"));
    run(&LyricCommands::changeLyricRequested);
    // Row 0 is the entry for no lyric, row 1 the file beside the song.
    EXPECT_EQ(hand.find<SearchPanel>()->selected(), 1);
    tap("不显示歌词");
    EXPECT_FALSE(screen->lyricData() || hand.find<BottomPanel>());
    run(&LyricCommands::changeLyricRequested);
    // Tapping the row that is marked already changes nothing and leaves the panel open, so the
    // next tap still finds its row.
    tap("不显示歌词"); // it is marked already
    tap("Thaw");
    EXPECT_TRUE(screen->lyricData());

    // Neither hiding the picture nor going back to the embedded one closes this panel; the search
    // further down still uses it.
    run(&LyricCommands::changePictureRequested);
    tap("不显示图片");
    EXPECT_TRUE(screen->cover->image().isNull());
    tap("歌曲内嵌图片");
    EXPECT_FALSE(screen->cover->image().isNull());
    EXPECT_THAT(screen->tips, ElementsAre());
    search("Mara Quillon", "anyone");
    EXPECT_THAT(screen->tips, ElementsAre(Bundle::text("no service set up")));
    EXPECT_EQ(contentsOf(lyricFile), Lyric);
}

TEST_F(Commands, TheLyricIsShiftedAtOnceAndSavedWhenThePanelCloses) {
    open(song);
    // The second row begins at 2000 and one step is 500 ms. From 1700, a step forward reaches 2200
    // and lights the second row, while a step back gives 1200 and keeps the first. The tolerance
    // of 0.15 s keeps both results: 1.85 is still before the row, and 1.55 plus 0.5 is already
    // behind its start.
    ASSERT_TRUE(player().seekByMillisecond(1700));
    ASSERT_TRUE(until([] { return std::abs(player().currentTime() - 1.7) < 0.15; }));
    run(&LyricCommands::lyricAdjustRequested);
    // Taps through the hand, because the fixture's tap() rests for 800 ms and the prompt would be
    // gone by then. It must be visible after 250 ms and have vanished 360 ms later.
    const auto press = [&](Step step, const QString &prompt, const QString &lit) {
        hand.tap(hand.find<LyricAdjustPanel>()->button(step));
        hand.wait(250);
        EXPECT_TRUE(hand.sees(prompt));
        EXPECT_EQ(litRow(), lit);
        hand.save("adjust");
        hand.wait(360);
        EXPECT_FALSE(hand.sees(prompt));
    };
    press(Step::SpeedDown, "-1", "Wool and woodsmoke");
    press(Step::Cancel, "0", "Wool and woodsmoke");
    press(Step::SpeedUp, "+1", "晚风把路灯吹亮");
    // This point lies on the panel itself, so the panel stays open and nothing is written yet.
    tap(QPointF(110, 560));
    EXPECT_EQ(contentsOf(lyricFile), Lyric);
    tap(Outside);
    // The shift is written as a tag in front of the text, which otherwise stays byte for byte the
    // same.
    EXPECT_EQ(contentsOf(lyricFile), QByteArray("[offset:500]\n") + Lyric);

    run(&LyricCommands::lyricAdjustRequested);
    // The prompt counts from zero again in each panel, while the shift adds to the one in the
    // file: 500 and one step make 1000. At 1.7 s this gives 2.7 s, still short of the third row.
    press(Step::SpeedUp, "+1", "晚风把路灯吹亮");
    // Another song closes the panel, and the shift must go to the file of the song it was made
    // for.
    open(songWithCover({"Next"}));
    EXPECT_FALSE(hand.find<BottomPanel>());
    EXPECT_EQ(contentsOf(lyricFile), QByteArray("[offset:1000]\n") + Lyric);

    open(song);
    run(&LyricCommands::lyricAdjustRequested);
    tap(hand.find<LyricAdjustPanel>()->button(Step::SpeedUp));
    // Saves without closing the panel, which is used again right below.
    Notices::WillTerminate.post(); // the user closes the window
    EXPECT_EQ(contentsOf(lyricFile), QByteArray("[offset:1500]\n") + Lyric);
    tap(hand.find<LyricAdjustPanel>()->button(Step::SpeedUp));
    QFile::remove(lyricFile);
    // The second tap comes while the panel is still on its way out. The single tip shows that
    // closing tried to save only once.
    hand.tap(Outside);
    tap(Outside);
    EXPECT_THAT(screen->tips, ElementsAre("歌词保存失败"));
}

TEST_F(Commands, AnotherLyricAndAnotherPictureAreSearchedAndChosen) {
    StandInService service;
    open(song);
    run(&LyricCommands::changeLyricRequested);
    search("Thaw - Mara Quillon", "Thaw or Half a Map");
    ASSERT_TRUE(until([&] { return hand.sees("Half a Map - The Tidewater Foxes"); }));
    rest();
    // After a new search no row is marked, since none of the fresh results has been chosen.
    EXPECT_EQ(hand.find<SearchPanel>()->selected(), -1);
    tap(*hand.find<SearchPanel>()->tableView().cellAt({0, 3}));
    // The chosen lyric has to be fetched first, so the screen changes only some time after the
    // tap.
    ASSERT_TRUE(until([&] { return screen->lyricData()->ti == u"Thaw"; }));
    run(&LyricCommands::changeLyricRequested);
    // The reopened panel offers the earlier results again, with the chosen one marked at the place
    // where it was tapped.
    EXPECT_EQ(hand.find<SearchPanel>()->selected(), 3);
    hand.save("lyric-search");
    tap("Thaw"); // the user's own file
    ASSERT_TRUE(until([&] { return hand.sees("Wool and woodsmoke"); }));
    run(&LyricCommands::changeLyricRequested);
    EXPECT_EQ(hand.find<SearchPanel>()->selected(), 5);
    EXPECT_EQ(contentsOf(lyricFile), Lyric);

    Notices::KeyboardWillShow.post({768, 264});
    EXPECT_EQ(hand.find<SearchPanel>()->frame().y(), -261);
    Notices::KeyboardWillHide.post();
    rest();
    // While the bar has the focus, a tap outside or Escape only ends the typing. The same tap
    // would otherwise close the panel.
    const std::function<void()> onlyEndTyping[] = {[&] { tap(Outside); }, [&] { hand.key(Qt::Key_Escape); }};
    for (const auto &end : onlyEndTyping) {
        tap(static_cast<UIView &>(hand.find<SearchPanel>()->searchBar()));
        end();
        ASSERT_TRUE(hand.find<SearchPanel>());
        EXPECT_FALSE(hand.find<SearchPanel>()->searchBar().isFirstResponder());
    }

    // The lyric panel is still open here; the picture panel takes its place instead of opening
    // over it.
    run(&LyricCommands::changePictureRequested);
    EXPECT_EQ(hand.findAll<BottomPanel>().size(), 1U);
    search("Mara Quillon", "苏晚汀");
    ASSERT_TRUE(until([&] { return hand.sees("苏晚汀[1021](网络)"); }));
    rest();
    tap("苏晚汀[1021](网络)");
    EXPECT_FALSE(hand.find<BottomPanel>());
    ASSERT_TRUE(until([&] { return screen->picturePath.endsWith("/苏晚汀/1021.jpg"); }));
    run(&LyricCommands::changePictureRequested);
    EXPECT_EQ(hand.find<SearchPanel>()->selected(), 2);
    hand.save("picture-search");
}

TEST_F(Commands, DisplaySettingsAreAppliedAtOnceAndKept) {
    // Prepending turns the order of findAll around, so the titles can be compared in the order
    // expected below.
    const auto switchedOn = [&] {
        QStringList titles;
        for (const auto &button : hand.findAll<SettingButton>())
            if (button->on())
                titles.prepend(button->title());
        return titles;
    };
    run(&LyricCommands::changeLyricSettingRequested);
    EXPECT_THAT(switchedOn(), ElementsAre("居中", "淡入淡出", "平滑滚动"));
    // The first title is on already, so its tap applies nothing: four taps, three calls. The
    // second takes over from it, as only one alignment can be on; the last switches its setting
    // off.
    for (const char *title : {"居中", "居右", "卡拉OK", "淡入淡出"})
        tap(title);
    EXPECT_THAT(switchedOn(), ElementsAre("居右", "卡拉OK", "平滑滚动"));
    EXPECT_EQ(screen->applied.size(), 3U);
    hand.save("settings-lyric-page");
    tap(Outside);

    // On the main page the first button found chooses how many lyric rows are shown there. The
    // choices made on the lyric page carry over into the same settings.
    screen->page = PlayerPage::Main;
    run(&LyricCommands::changeLyricSettingRequested);
    tap(*hand.find<SettingButton>());
    hand.save("settings-main-page");
    const LyricSettings wanted{Alignment::Right, true, false, true, MainViewLyricMode::Single};
    EXPECT_EQ(screen->applied.back(), wanted);
    // Read back after a restart, so the settings have to come from storage and not from what the
    // panel still held.
    TemporaryHome::restart();
    EXPECT_EQ(LyricSettings::stored(), wanted);
    EXPECT_EQ(sharedSettingsDictionary()->value("MainViewLyricDisplayMode"), "SingleMode");
}

} // namespace
