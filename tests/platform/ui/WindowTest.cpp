/*
 * Tests how a UIWindow whose shorter side is fixed at 768 points lays out, paints, takes clicks
 * and follows the state of its desktop window. A shared fixture shows a fresh window for each
 * test, which then adds views, changes the real surface and reads back a picture, a counter or a
 * list of states. Views are framed in points, while the surface, clicks and unscaled pictures
 * count pixels; window->scale() leads from points to pixels.
 */
#include "platform/core/ApplicationNotices.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/window/Application.h"
#include "support/ActiveWindow.h"
#include "support/Hand.h"

#include <QCoreApplication>
#include <QDialog>
#include <QLineEdit>
#include <QMouseEvent>
#include <QWindow>
#include <gmock/gmock.h>

namespace {

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

class Window : public testing::Test {
protected:
    Window() {
        window->setShorterSide(768);
        window->setBackground(Qt::white);
        window->makeKeyAndVisible();
    }
    // Takes pixels, and the shorter one sets the scale: 768 by 576 gives 576 / 768 = 0.75 and
    // leaves the bounds at 1024 by 768 points.
    void resize(int width, int height) {
        window->surface().resize(width, height);
        QCoreApplication::processEvents();
        hand.wait(50);
    }
    // Sends press and release straight to the surface, at a position in its pixels; both have been
    // handled when this returns.
    void click(QPointF at, Qt::MouseButton button) {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, at, at, button, button, {});
            QCoreApplication::sendEvent(&window->surface(), &event);
        }
    }

    // Must stay above hand: members are initialised in the order of their declaration, and hand is
    // built from *window.
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 1024, 768});
    Hand hand{*window};
};

TEST_F(Window, ShrinksWhatIsPaintedIntoPicturesToo) {
    struct Drawn : UIView {
        void drawRect(QPainter &painter, const QRectF &) override {
            painter.fillRect(0, 0, 100, 200, Qt::blue);
        }
    };
    const auto rounded = window->add<UIView>({0, 0, 200, 200});
    rounded->setClipsToBounds(true);
    rounded->setCornerRadius(10);
    rounded->add<UIView>({0, 0, 100, 200})->setBackground(Qt::blue);
    window->add<Drawn>({0, 200, 200, 200});
    window->setShorterSide(768);
    resize(768, 576);
    // Scaled back to 1024 by 768, the picture can be probed in points.
    const QImage picture = hand.picture().scaled(1024, 768);
    // Blue ends at x = 100 in both views: y = 100 lies in the rounded one, y = 300 in the one with
    // its own drawRect. Painted without the scale of 0.75, it would reach 100 pixels, which is 133
    // points here, and x = 110 would be blue.
    for (const int y : {100, 300}) {
        EXPECT_EQ(picture.pixelColor(90, y), Qt::blue) << y;
        EXPECT_EQ(picture.pixelColor(110, y), Qt::white) << y;
    }
}

TEST_F(Window, DrawsPicturesAtTheSizeThatTheyShrinkTo) {
    double scale = 0;
    // The callback notes the scale of the painter it is given, which is 0.75 only if the image is
    // drawn afresh at its final size.
    const auto picture =
        UIImage::scalable({100, 100}, [&](QPainter &painter, QSizeF) { scale = painter.transform().m11(); });
    window->add<UIImageView>({0, 0, 100, 100}, picture);
    resize(768, 576);
    hand.picture();
    EXPECT_DOUBLE_EQ(scale, window->scale()) << "one that is resampled has jagged edges";
}

TEST_F(Window, PaintsOfACoveredViewWhatShowsAndLittleMore) {
    struct Under : UIView {
        void paintContent(QPainter &painter) override {
            // The clip comes in the view's own coordinates, so it can be compared with sizes in
            // points.
            painted = painter.clipBoundingRect();
            painter.fillRect(bounds(), Qt::red);
        }
        QRectF painted;
    };
    const auto under = window->add<Under>(window->bounds());
    const auto screen = window->add<UIView>({});
    // The blue child is larger than the window, so with clipping the frame of screen alone decides
    // what is covered.
    screen->setClipsToBounds(true);
    screen->add<UIView>({0, 0, 2000, 2000})->setBackground(Qt::blue);
    resize(700, 525);
    // Pairs the frame of the cover with the size left to paint beneath it. A cover from x = 300.4
    // leaves a strip of 300.4 points; 302, give or take 1, leaves room for rounding to whole
    // pixels, each about 1.46 points at 700 by 525.
    const std::pair<QRectF, QSizeF> cases[] = {
        {{300.4, 0, 1024, 768}, {302, 768}},  {{-300.4, 0, 1024, 768}, {302, 768}},
        {{0, 500.6, 1024, 768}, {1024, 502}}, {{0, 0, 1024, 200}, {1024, 569}},
        {{300, 100, 1024, 768}, {1024, 768}}, // what is left is no rectangle
    };
    for (const auto &[frame, painted] : cases) {
        screen->setFrame(frame);
        const auto picture = hand.picture();
        EXPECT_NEAR(under->painted.width(), painted.width(), 1);
        EXPECT_NEAR(under->painted.height(), painted.height(), 1);
        // Red and blue contain no green but the white window background does, so any green marks a
        // spot that neither view has painted, such as a seam at a fractional edge.
        int holes = 0;
        for (int step = 20; step < 520; ++step)
            for (const QPoint at : {QPoint(step, 400), QPoint(600, step)})
                holes += picture.pixelColor(at).green() > 0;
        EXPECT_EQ(holes, 0);
    }
}

TEST_F(Window, DrawsWhatIsCoveredOrMinimisedOnlyWhenItShowsAgain) {
    struct Drawn : UIView {
        void drawRect(QPainter &, const QRectF &) override { ++times; }
        int times = 0;
    };
    const auto drawn = window->add<Drawn>({0, 0, 100, 100});
    const auto screen = window->add<UIView>(window->bounds());
    screen->setBackground(Qt::blue);
    // Resets the count as it returns it, so each expectation covers only the draws since the
    // previous call.
    const auto timesDrawn = [&] {
        hand.wait(100);
        return std::exchange(drawn->times, 0);
    };
    EXPECT_EQ(timesDrawn(), 0);
    screen->setAlpha(0.9);
    EXPECT_EQ(timesDrawn(), 1);

    window->surface().showMinimized();
    // The request is made while nothing can be seen; it must be kept and lead to a single draw
    // after showNormal().
    drawn->setNeedsDisplay();
    EXPECT_EQ(timesDrawn(), 0);
    window->surface().showNormal();
    EXPECT_EQ(timesDrawn(), 1);
}

TEST_F(Window, NeverShowsAnOlderLayoutInANewSize) {
    struct Screen : UIView {
        void layoutSubviews() override { laidOutFor = bounds().size(); }
        void paintContent(QPainter &) override { paintings.push_back(laidOutFor == bounds().size()); }
        QSizeF laidOutFor;
        std::vector<bool> paintings;
    };
    const auto screen = window->add<Screen>(window->bounds());
    screen->setAutoresizing(Flexible::Width | Flexible::Height);
    hand.picture();
    // Both sizes change the bounds, to 1152 by 768 and then 864 by 768 points, so each needs a new
    // layout before painting.
    for (const QSize size : {QSize(1200, 800), QSize(900, 800)}) { // as the desktop does it
        screen->paintings.clear();
        window->surface().windowHandle()->resize(size);
        QCoreApplication::processEvents();
        // Each(true) also holds for an empty list, so the test must ask separately that something
        // was painted.
        EXPECT_THAT(screen->paintings, AllOf(Not(IsEmpty()), Each(true))) << size.width();
    }
}

TEST_F(Window, TheClockCanBeReadOnEveryScreenThatPasses) {
    const auto screen = window->add<UIView>(window->bounds());
    window->sendSubviewToBack(*screen);
    const auto contrast = [this] {
        // The 40 pixels from 492 are centred on 512, the middle of the 1024 wide window.
        const QImage clock = hand.picture().copy(492, 0, 40, 20);
        int darkest = 255, lightest = 0;
        for (int pixel = 0; pixel < clock.width() * clock.height(); ++pixel) {
            const int grey = qGray(clock.pixel(pixel % clock.width(), pixel / clock.width()));
            darkest = std::min(darkest, grey);
            lightest = std::max(lightest, grey);
        }
        return lightest - darkest;
    };
    for (const auto style : {Application::StatusBarStyle::Dark, Application::StatusBarStyle::Light})
        for (const auto ground : {Qt::white, Qt::black, Qt::darkCyan}) {
            Application::setStatusBarStyle(style);
            screen->setBackground(ground);
            EXPECT_GT(contrast(), 80) << ground;
        }
}

TEST_F(Window, KeepsItsShorterSideInPoints) {
    const auto button = window->add<UIButton>({100, 100, 100, 100});
    button->setBackground(Qt::red);
    int taps = 0;
    button->addTarget(window, [&](UIControl &) { ++taps; });
    const auto field = window->add<UITextField>({400, 400, 200, 40});
    field->becomeFirstResponder();

    resize(1366, 700);
    // The scale is 700 / 768, and 1366 divided by it is 1498.7, which is expected as a whole 1499.
    EXPECT_EQ(window->bounds().size(), QSizeF(1499, 768));
    resize(1152, 1800);
    EXPECT_EQ(window->bounds().size(), QSizeF(768, 1200));
    EXPECT_EQ(window->scale(), 1.5);
    const auto picture = hand.picture();
    // At scale 1.5 the button covers pixels 150 to 299, so these two points lie just outside and
    // just inside it.
    EXPECT_EQ(picture.pixelColor(149, 149), Qt::white);
    EXPECT_EQ(picture.pixelColor(299, 299), Qt::red);
    EXPECT_EQ(picture.pixelColor(1151, 1799), Qt::white);
    // Pixel 120 is point 80, outside the button, though 120 taken as points would hit it. Pixel
    // 290 is point 193, inside, though 290 as points would miss.
    click({120, 120}, Qt::LeftButton);
    EXPECT_EQ(taps, 0);
    click({290, 290}, Qt::LeftButton);
    EXPECT_EQ(taps, 1);
    const auto *editor = window->surface().findChild<QLineEdit *>();
    EXPECT_EQ(editor->geometry(), QRect(600, 600, 300, 60));
    EXPECT_EQ(editor->font().pixelSize(), 21);
}

TEST_F(Window, TakesTheRightButtonForALongPressAndNeverForATap) {
    std::vector<GestureState> states;
    const auto button = window->add<UIButton>({0, 100, 100, 100});
    button->addTarget(window, [](UIControl &) { ADD_FAILURE(); });
    click({50, 150}, Qt::RightButton);
    button->addGestureRecognizer(
        make<UIGestureRecognizer>(UIGestureRecognizer::LongPress, window,
                                  [&](UIGestureRecognizer &press) { states.push_back(press.state()); }));
    click({50, 150}, Qt::RightButton);
    // Leaves time for any late state to arrive, which ElementsAre would then reject.
    hand.wait(1000);
    EXPECT_THAT(states, ElementsAre(GestureState::Began, GestureState::Ended));
    EXPECT_FALSE(button->highlighted());
}

TEST_F(Window, IsActiveUntilItIsMinimised) {
    QStringList told;
    std::vector<Observation> observations;
    for (const auto &notice : {Notices::WillResignActive, Notices::DidEnterBackground,
                               Notices::WillEnterForeground, Notices::DidBecomeActive})
        observations.push_back(notice.observe([&told, notice] { told.append(notice.name().mid(13, 7)); }));
    EXPECT_TRUE(Application::isActive());
    window->surface().showMinimized();
    EXPECT_FALSE(Application::isActive());
    window->surface().showNormal();
    EXPECT_THAT(told, ElementsAre("WillRes", "DidEnte", "WillEnt", "DidBeco"));
}

TEST_F(Window, ComesToTheFrontAsItWasAndWithItsQuestion) {
    auto &surface = window->surface();
    surface.showMaximized();
    surface.showMinimized();
    QWidget other;
    other.show();
    activate(other);
    const auto comesToTheFront = [&](const QWidget &one) {
        window->bringToFront();
        hand.wait(100);
        QCoreApplication::processEvents();
        return one.isActiveWindow();
    };
    EXPECT_TRUE(comesToTheFront(surface));
    // The active flag is masked out because it is set along with the maximised state that is being
    // checked.
    EXPECT_EQ(surface.windowState() & ~Qt::WindowActive, Qt::WindowMaximized);

    // open() makes the dialog modal to the surface, so the dialog, not the surface, has to end up
    // active.
    QDialog question(&surface);
    question.open();
    activate(other);
    EXPECT_TRUE(comesToTheFront(question));
}

} // namespace
