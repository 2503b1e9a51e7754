#include "online-screens/video/MVControlsView.h"
#include "online-screens/video/MVPlayerController.h"
#include "online-screens/video/MVPlayerViews.h"
#include "online-screens/video/OMMVListController.h"
#include "online/JoinOnline.h"
#include "online/OnlineServices.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/ui/controls/UIButton.h"
#include "stand-in/Catalogue.h"
#include "stand-in/MusicVideo.h"
#include "stand-in/StandInService.h"
#include "support/Stage.h"
#include "support/TestAudio.h"
#include "ui-kit/controls/RaSlider.h"
#include "ui-kit/scrolling/ContentLoadState.h"
#include "video/VideoNotices.h"

#include <QtEndian>
#include <gmock/gmock.h>

namespace {

class MusicVideos : public testing::TestWithParam<Stage::Idiom> {
protected:
    // The members are built before this body runs, so stage and service already stand when the
    // list controller is made.
    MusicVideos() {
        joinOnline();
        const auto videos = std::make_shared<OnlineListInfoModel>();
        videos->list_id = stand_in::VideosId;
        videos->title = "MV";
        list = make<OMMVListController>(videos);
    }
    // Lets the hand wait a little before each look at the condition, where arrive() only looks. On
    // a timeout ASSERT_TRUE leaves this helper alone: the failure is recorded and the calling test
    // goes on with its next line.
    void until(const std::function<bool()> &condition) {
        ASSERT_TRUE(RunLoop::runUntil([&] { return hand.wait(5), condition(); }));
    }
    void arrive(const std::function<bool()> &condition) { ASSERT_TRUE(RunLoop::runUntil(condition)); }
    int rows() { return list->numberOfRows(*list->tableView(), 0); }
    // The suffix keeps the pictures of the two layouts from overwriting each other.
    void save(const QString &name) {
        hand.save(name + (GetParam() == Stage::Idiom::Pad ? "-pad" : "-phone"));
    }

    Stage stage{GetParam()};
    Hand &hand = stage.hand;
    StandInService service;
    std::shared_ptr<OMMVListController> list;
    RaAVPlayer &player = RaAVPlayer::sharedMVPlayer();
};

TEST_P(MusicVideos, AreChosenWatchedPausedSoughtAndLeftAtTheirEnd) {
    std::vector<bool> told;
    // The callback writes to told by reference, so told is declared first and outlives the
    // observation.
    const auto watching =
        Notices::MVPlayerStatusChangedNotification.observe([&](bool is) { told.push_back(is); });
    stage.show(list);
    arrive([&] { return rows() > 0; });
    stage.settle();
    save("video-list");

    // The answer is slowed before the tap; otherwise the loading view could be gone before it is
    // looked for.
    service.setTrouble(Trouble::Slow, "/videos/");
    hand.tap(*hand.find<UITableViewCell>());
    stage.settle();
    ASSERT_TRUE(hand.find<RaMVLoadingView>());
    EXPECT_TRUE(stage.window->surface().isFullScreen());
    save("video-loading");
    service.setTrouble(Trouble::None, "/videos/");
    // Playing alone does not mean that a picture is there yet, so both are waited for. The player
    // is asked first, since the view is dereferenced without a check.
    arrive([&] { return player.isPlaying() && !hand.find<MVPlayerView>()->picture().isNull(); });
    EXPECT_TRUE(service.calls("/videos/").first().path.endsWith("high.mp4"));
    EXPECT_FALSE(hand.find<RaMVLoadingView>());
    EXPECT_TRUE(hand.sees("00:06"));

    const auto controls = hand.find<MVControlsView>();
    hand.tap(*controls->playButton);
    EXPECT_FALSE(player.isPlaying());
    auto &slider = *controls->playbackSlider;
    // Pulls the thumb to nine tenths of the slider's width. Of six seconds that is about 5.4,
    // which reads as 00:05 below.
    hand.drag(Hand::middleOf(slider.thumbImageView()),
              slider.convertPoint({slider.bounds().width() * 0.9, 2}, nullptr));
    hand.tap(*controls->volumeButton);
    stage.settle();
    EXPECT_TRUE(hand.sees("00:05"));
    save("video-paused");

    hand.wait(4000);
    EXPECT_FALSE(controls->showsBars());
    // Nothing was touched for the length of the wait and the bars are gone; a tap on a bare part
    // of the picture brings them back.
    hand.tap({40, 150});
    EXPECT_TRUE(controls->showsBars());

    hand.tap(*controls->centerPlayButton);
    EXPECT_TRUE(player.isPlaying());
    // Leaving the foreground pauses the film. It does not go on by itself, so the button has to be
    // tapped again.
    Notices::WillResignActive.post();
    EXPECT_FALSE(player.isPlaying());
    hand.tap(*controls->centerPlayButton);
    until([&] { return !hand.find<MVPlayerView>(); });
    // One true and one false for the whole film: neither the pauses nor the new starts in between
    // were announced.
    EXPECT_THAT(told, testing::ElementsAre(true, false));
    EXPECT_FALSE(stage.window->surface().isFullScreen());
}

TEST_P(MusicVideos, ChangeTheirQualityAndCloseWhenItCannotBePlayed) {
    stage.show(make<NBaseFrameController>());
    // A line of text stands where the first address promises a film. Watching starts with index 1,
    // the good one, so the failure comes only with the change of quality.
    service.serve("/videos/broken.mp4", stand_in::bytes("This is no video, but a line of text."));
    MVPlayerController::watch({service.url("/videos/broken.mp4"), service.url("/videos/1/low.mp4")}, 1,
                              "晚风");
    arrive([&] { return player.isPlaying(); });
    // A paused film cannot reach its end and close the view while the menu is open.
    player.pause();
    stage.settle();
    hand.tap(*hand.find<MVControlsView>()->qualityButton);
    hand.wait(500);
    save("video-quality");
    const auto rowsOfMenu = hand.findAll<UITableViewCell>();
    ASSERT_EQ(rowsOfMenu.size(), 2u);
    // The order in which cells are found is not relied on: the topmost row is the first address,
    // the broken one. One star is for the iterator, the other for the cell it points to.
    hand.tap(**std::ranges::min_element(rowsOfMenu, {}, [](const auto &row) { return row->frame().top(); }));
    hand.wait(500);
    arrive([&] { return hand.sees("无法播放此视频"); });
    stage.settle();
    EXPECT_FALSE(hand.find<MVPlayerView>());
}

TEST_P(MusicVideos, FillTheScreenOrAreWholeOnOneThatIsTurnedTheOtherWay) {
    stage.show(make<NBaseFrameController>());
    for (const bool lies : {false, true}) {
        SCOPED_TRACE(lies);
        const auto file = readFile(testAudioPath("../video/samples/video-reordered.mp4"));
        QByteArray film(reinterpret_cast<const char *>(file.data()), std::ssize(file));
        // The matrix starts 44 bytes after the name of a version 0 box: 4 of name, 4 of version
        // and flags, 20 of times, id and duration, 8 reserved, 8 for layer, group and volume. Its
        // cells are big-endian 16.16 numbers, so 1 is 0x00010000 and -1 is 0xFFFF0000. With 0, 1,
        // -1, 0 in these four cells the film is turned by a quarter.
        if (lies) // on its left side, as the matrix in the track's header tells
            for (const auto &[cell, value] : {std::pair(0, 0), {4, 1}, {12, -1}, {16, 0}})
                qToBigEndian(value * 0x10000, film.data() + film.indexOf("tkhd") + 44 + cell);
        const QString path = lies ? "/videos/high.mp4" : "/videos/wide.mp4";
        service.serve(path, stand_in::bytes(film, "video/mp4"));
        MVPlayerController::watch({service.url(path)}, 0, "晚风");
        arrive([&] { return hand.find<MVPlayerView>() && !hand.find<MVPlayerView>()->picture().isNull(); });
        player.pause();
        stage.settle();
        save(lies ? "video-high" : "video-wide");
        // A fifth of the film's width is blue at its top. Its pixels are wider than high.
        const QImage window = hand.picture(), seen = window.transformed(QTransform().rotate(lies ? -90 : 0));
        // A wide film in an upright window is turned the other way, and so is a lying film in a
        // wide window. These are shown whole; the other two pairings fill the window.
        const bool isTurned = (window.height() > window.width()) != lies;
        // 160 by 96 pixels of 4:3 make a shape of 213.3 by 96. Filling a window of 800 by 300, it
        // becomes 800 by 360 and hangs over by 30 above and below.
        const QSizeF shown =
            QSizeF(160 * 4.0 / 3, 96)
                .scaled(seen.size(), isTurned ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding);
        // An eighth of the film's height below its own top edge, which may lie outside the window:
        // in the example -30 + 45 is row 15.
        const int top = static_cast<int>((seen.height() - shown.height()) / 2 + shown.height() / 8);
        int blue = 0;
        for (int x = 0; x < seen.width(); ++x) {
            const QColor color = seen.pixelColor(x, top);
            blue += color.blue() > 200 && color.red() < 50 && color.green() < 50;
        }
        EXPECT_NEAR(blue / shown.width(), 0.2, 0.01);
        // Closes this film, so that the next round finds its own player view and not this one.
        hand.tap(*hand.find<MVControlsView>()->backButton);
        stage.settle();
    }
}

TEST_P(MusicVideos, AListThatFailedIsTriedAgain) {
    service.setTrouble(Trouble::Failing, "/orvan");
    stage.show(list);
    until([&] { return contentLoadState(*list->contentView()) == LoadState::NetworkDisabled; });
    // The service has to be well before the tap, because the tap sends the new request.
    service.setTrouble(Trouble::None, "/orvan");
    stage.settle();
    hand.tap(*list->contentView());
    arrive([&] { return rows() > 0; });
}

INSTANTIATE_TEST_SUITE_P(On, MusicVideos, testing::Values(Stage::Idiom::Pad, Stage::Idiom::Phone));

} // namespace
