/*
 * Leads the whole application through a fixed tour of tabs, an album and the player, once as a pad
 * and once as a phone. Input and time go through the hand in steps of about one frame. After each
 * step look() compares what is shown with a fresh grab of the window, and a differing rectangle
 * fails the test with the name of the moment. Frames equal to the last one are skipped, so the
 * count at the end tells whether anything moved.
 */
#include "foundation/device/DeviceFacts.h"
#include "foundation/settings/GuideFlags.h"
#include "platform/ui/controls/MenuButton.h"
#include "platform/ui/controls/UIButton.h"
#include "screen-framework/PageGuideController.h"
#include "shell/tour/SongsOnTour.h"
#include "support/WholeApplication.h"
#include "ui-kit/bars/TVNavigationBar.h"

namespace {

// Of two pictures, by more than the rounding of a colour.
QRect difference(const QImage &one, const QImage &other) {
    // Only green is compared. Differing pixels at (3, 4) and (10, 6) give a rectangle of 8 x 3
    // from (3, 4); none leaves it null, which look() expects. Both pictures need 32 bits a pixel
    // and the same size.
    QRect all;
    for (int y = 0; y < one.height(); ++y) {
        const auto *left = reinterpret_cast<const QRgb *>(one.constScanLine(y));
        const auto *right = reinterpret_cast<const QRgb *>(other.constScanLine(y));
        for (int x = 0; x < one.width(); ++x)
            if (std::abs(qGreen(left[x]) - qGreen(right[x])) > 12)
                all |= QRect(x, y, 1, 1);
    }
    return all;
}

// Whatever moves, each frame leaves on the screen what a new painting would show: nothing in it belongs to
// another one. The windows are those of small desktops, where a point isn't a pixel.
class WholeFrames : public testing::TestWithParam<Idiom>, public WholeApplication {
protected:
    // The member isPad has its value before this body runs. The device and its seen guides are set
    // before launch().
    WholeFrames() {
        writeSongsOnTour();
        deviceFacts().isPad = isPad; // each has its own guides
        markGuideAsSeen(GuideFlag::SideBar);
        std::ignore = PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun);
        launch(GetParam());
        window().surface().resize(isPad ? QSize(942, 707) : QSize(397, 705));
        readSongs();
    }

    void look(const char *what) {
        const auto shown = hand->shown();
        // The new picture is stored even when the two differ, so each frame is compared with the
        // one just before it.
        if (shown == std::exchange(last_, shown))
            return;
        const auto painted = window().surface().grab().toImage().convertToFormat(QImage::Format_RGB32);
        EXPECT_EQ(difference(shown, painted), QRect()) << what << ", frame " << frames;
        ++frames;
    }
    // 500 milliseconds make 32 steps, 100 make 7.
    void watch(const char *what, int milliseconds = 500) {
        for (int time = 0; time < milliseconds; time += 16) {
            hand->wait(16);
            look(what);
        }
    }
    void drag(const char *what, QPointF from, QPointF to) {
        constexpr int Steps = 10;
        hand->press(from);
        for (int step = 1; step <= Steps; ++step) {
            hand->moveTo(from + (to - from) * step / Steps, 16);
            look(what);
        }
        hand->lift();
        watch(what);
    }
    // Several bars may exist during or after a slide, so the button must also be what a touch at
    // its middle would hit.
    void goBack() {
        for (const auto &bar : hand->findAll<TVNavigationBar>())
            for (const auto &button : bar->leftButtons())
                if (const auto *hit = window().hitTest(Hand::middleOf(*button));
                    hit && hit->isDescendantOf(*button))
                    return hand->tap(*button);
        ADD_FAILURE() << "There is no way back";
    }

    const bool isPad = GetParam() == Idiom::Pad;
    int frames = 0;

private:
    QImage last_;
};

TEST_P(WholeFrames, ShowOneMomentWhileScreensSlide) {
    const double width = window().bounds().width(), height = window().bounds().height();
    if (!isPad) {
        hand->tap(*hand->find<MenuButton>());
        watch("the side bar opens");
        drag("it is pushed back", {20, height / 2}, {width - 20, height / 2});
        hand->tap("本地音乐");
        watch("the songs come");
    }
    hand->tap("歌手");
    // Cut short, so that the next tap falls into the slide.
    watch("another tab", 100);
    hand->tap("专辑");
    watch("and another on the way there");
    hand->tap("慢船");
    watch("an album comes", isPad ? 500 : 150); // the pad has its arrow at the end
    goBack();
    watch("and goes again");
    hand->tap("慢船");
    watch("it comes");
    drag("it is pushed away", {isPad ? 200.0 : 5, height / 2}, {width * 0.8, height / 2 + 5});
    EXPECT_TRUE(hand->sees("街角"));
    hand->tap({40, height - 25});
    watch("the player rises");
    drag("it is pulled down", {width / 2, 100}, {width / 2, height * 0.7});
    EXPECT_TRUE(hand->sees("街角"));
    // Without this floor a tour in which nothing moves would pass.
    EXPECT_GT(frames, 80);
}

INSTANTIATE_TEST_SUITE_P(, WholeFrames, testing::Values(Idiom::Pad, Idiom::Phone),
                         [](const auto &frames) { return frames.param == Idiom::Pad ? "Pad" : "Phone"; });

} // namespace
