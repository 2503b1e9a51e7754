/*
 * Tries helpers that work on plain views and pictures: loading files, turning, fading, rounding,
 * smoothing paths, drawing text and moving bodies. Those that take time are let run with
 * hand.wait() or RunLoop::settle(), and then judged by the colour at a point in the window.
 * Several tests start a second action while the first is under way, as the newest one has to win.
 */
#include "ui-kit/helpers/ViewHelpers.h"
#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/views/UIImageView.h"
#include "ui-kit/WidgetBench.h"
#include "ui-kit/helpers/DynamicBehaviors.h"
#include "ui-kit/helpers/OneFingerRotationGestureRecognizer.h"
#include "ui-kit/helpers/PathSmoothing.h"
#include "ui-kit/helpers/RaAnimation.h"
#include "ui-kit/helpers/TextDrawing.h"
#include "ui-kit/helpers/ViewRotation.h"

#include <numbers>

namespace {

using ViewHelpers = WidgetBench;

TEST_F(ViewHelpers, AReusedViewNeverShowsTheOlderFile) {
    // A large bitmap and a tiny file, so that the load that was asked for first is likely to
    // finish last.
    plain(Qt::red, {1500, 1500}).pixels().save(home.path("slow.bmp"));
    plain(Qt::blue, {50, 80}).pixels().save(home.path("quick.png"));
    const auto view = make<UIImageView>({});
    setImageWithContentsOfFile(*view, home.path("slow.bmp"), {50, 50});
    setImageWithContentsOfFile(*view, home.path("quick.png"), {50, 50});
    RunLoop::settle();
    EXPECT_EQ(view->image().size(), QSizeF(50, 80));

    setImageWithContentsOfFile(*view, home.path("slow.bmp"), {50, 50});
    // The old picture goes at once, not only when the new one is ready.
    EXPECT_TRUE(view->image().isNull());
    RunLoop::settle();
    EXPECT_EQ(view->image().size(), QSizeF(50, 50));

    const auto given = plain(Qt::green);
    setImageWithContentsOfFile(*view, home.path("slow.bmp"), {50, 50});
    // A picture set directly must survive the load that is still under way for this view.
    view->setImage(given);
    // Nothing in the test keeps this view, so the load may end after its view is gone, and its
    // result must not land in the first one.
    setImageWithContentsOfFile(*make<UIImageView>({}), home.path("slow.bmp"), {50, 50});
    RunLoop::settle();
    EXPECT_EQ(view->image(), given);
}

TEST_F(ViewHelpers, ASkinsElementTurnsOnFromWhereItPaused) {
    const auto disc = page->add<UIView>({100, 100, 100, 100});
    disc->add<UIView>({40, 0, 20, 20})->setBackground(Qt::red);
    // A negative duration turns against the clock, one round in 4 seconds. A second is a quarter:
    // the mark goes from the top to the left, then to the bottom.
    setRotationDuration(*disc, -4);
    enableRotation(*disc);
    // Enabling alone does not start the turning; the mark is still at the top.
    hand.wait(1000);
    EXPECT_EQ(colorAt({150, 110}), Qt::red);
    for (const QPointF mark : {QPointF(110, 150), QPointF(150, 190)}) {
        resumeRotation(*disc);
        hand.wait(1000);
        pauseRotation(*disc);
        // If the disc went on during the pause, the mark would be far from the place checked here.
        hand.wait(700);
        EXPECT_EQ(colorAt(mark), Qt::red);
    }
}

TEST_F(ViewHelpers, ACrossFadeEndsOnTheNewestPicture) {
    const auto screen = make<UIViewController>();
    const auto old = plain(Qt::red);
    const auto view = screen->view()->add<UIImageView>({0, 100, 20, 20}, old);
    fadeInOneAndFadeOutAnother(*view, plain(Qt::green));
    hand.wait(500);
    EXPECT_EQ(view->image(), old); // its screen is not shown

    page->addSubview(screen->view());
    fadeInOneAndFadeOutAnother(*view, plain(Qt::green));
    hand.wait(100);
    // The second fade begins in the middle of the first. The end of the first must not put green
    // back.
    fadeInOneAndFadeOutAnother(*view, old);
    hand.wait(500);
    EXPECT_EQ(colorAt({10, 110}), Qt::red);
}

TEST_F(ViewHelpers, AnAvatarIsRound) {
    makeViewAsCircle(*page->add<UIImageView>({100, 100, 40, 40}, plain(Qt::red)));
    // The circle has its centre at (120, 120) and a radius of 20. This point is 16 away and
    // inside, the next one about 24 away and outside.
    EXPECT_EQ(colorAt({120, 104}), Qt::red);
    EXPECT_EQ(colorAt({103, 103}), Qt::white);
}

TEST_F(ViewHelpers, TheSmoothCurveGoesThroughEveryPoint) {
    QPainterPath path({0, 0});
    path.lineTo(10, 10);
    path.lineTo(20, 0);
    // Three points are too few for a curve and come back unchanged.
    EXPECT_EQ(smoothedPathWithGranularity(path, 4), path);
    path.lineTo(30, 0);
    const auto curve = smoothedPathWithGranularity(path, 4);
    // Three stretches of 4 steps and the starting point make 13 elements, with each given point at
    // a multiple of 4.
    ASSERT_EQ(curve.elementCount(), 13);
    for (int point = 0; point < 4; ++point)
        EXPECT_EQ(QPointF(curve.elementAt(4 * point)), QPointF(path.elementAt(point)));
    // Halfway between the second and third points the curve weighs the four points -1, 9, 9, -1
    // sixteenths: (90 + 180 - 30) / 16 = 15 across and 90 / 16 = 5.625 down.
    EXPECT_EQ(QPointF(curve.elementAt(6)), QPointF(15, 5.625));
}

TEST_F(ViewHelpers, BlendedLinesStandCentredFromTheBottomUp) {
    const auto font = systemFont(20);
    const auto picture =
        blendWithText(plain(Qt::white, {200, 200}), {{"██", font, Qt::red}, {"██", font, Qt::blue}},
                      plain(Qt::black, {4, 50}))
            .pixels();
    EXPECT_EQ(picture.pixelColor(5, 45), Qt::white);
    EXPECT_EQ(picture.pixelColor(5, 55), Qt::black);
    EXPECT_EQ(picture.pixelColor(105, 175), Qt::blue);
    // The last line stands lowest, and the one before it is four thirds of a line height above.
    EXPECT_EQ(picture.pixelColor(95, 175 - qRound(lineHeight(font) * 4 / 3)), Qt::red);

    const double word = textSize("word", font).width();
    // The width has room for one word, so three words need three lines; the limit of 2 then cuts
    // the height. An empty text has no height but keeps the width.
    EXPECT_EQ(calcLabelLine("word word word", font, word + 1), 3);
    EXPECT_EQ(calcLabelSize("word word word", font, 2, word + 1).height(), 2 * lineHeight(font));
    EXPECT_EQ(calcLabelSize({}, font, 2, 50), QSizeF(50, 0));
}

TEST_F(ViewHelpers, ACirclingFingerTurnsAViewButNotIntoItsDeadZone) {
    const auto dial = page->add<UIView>({100, 100, 200, 200});
    const auto gesture = std::make_shared<OneFingerRotationGestureRecognizer>(
        alive, [&](OneFingerRotationGestureRecognizer &turn) { transformToAngle(*dial, turn.rotation()); });
    gesture->setUnusedAngle(1);
    dial->addGestureRecognizer(gesture);
    // From the top to the left of the dial is a quarter turn against the clock, which would go
    // below 0 and is refused. The same way to the right counts in full.
    hand.drag({200, 120}, {120, 200});
    EXPECT_EQ(gesture->rotation(), 0);
    hand.drag({200, 120}, {280, 200});
    EXPECT_NEAR(gesture->rotation(), std::numbers::pi / 2, 1e-6);
}

TEST_F(ViewHelpers, BodiesComeToRestWhereTheyBelong) {
    const auto body = page->add<UIView>({100, 300, 20, 20});
    body->setBackground(Qt::red);
    // The behaviour object is gone after this statement, so the movement must not depend on it.
    TVPushHintBehavior().push(*body);
    hand.wait(400);
    EXPECT_EQ(colorAt({110, 230}), Qt::red);
    hand.wait(2000);
    TVSnapBehavior().snap(*body, {250, 100});
    // Still at its first place, which shows that the push has let the body come back; the snap has
    // only just begun.
    EXPECT_EQ(colorAt({110, 310}), Qt::red);
    hand.wait(900);
    EXPECT_EQ(colorAt({250, 100}), Qt::red);
}

} // namespace
