/*
 * Checks the order in which screens hear that they come and go, how presenting and dismissing turn
 * the window, and that controllers are freed. LoggedScreen writes a line to the fixture's log for
 * such calls, so a test reads the sequence as text. Unanimated changes are checked at once;
 * animated ones finish during hand.wait().
 */
#include "platform/ui/controllers/UISplitViewController.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/StatusBar.h"
#include "support/Hand.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class LoggedScreen : public UIViewController {
public:
    LoggedScreen(QString name, QStringList &log) : name_(std::move(name)), log_(log) {}
    void viewDidLoad() override { log_ << name_ + " loads"; }
    void viewWillAppear(bool) override { log_ << name_ + " comes"; }
    void viewDidAppear(bool) override { log_ << name_ + " is there"; }
    void viewWillDisappear(bool) override { log_ << name_ + " goes"; }
    void viewDidDisappear(bool) override { log_ << name_ + " is gone"; }
    void willRotate(Orientation to, double) override {
        log_ << name_ + (isLandscape(to) ? " lies down" : " stands up");
    }
    Orientations supportedOrientations() const override { return orientations; }

    Orientations orientations = Orientations::all();

private:
    QString name_;
    QStringList &log_;
};

class Controllers : public testing::Test {
protected:
    std::shared_ptr<LoggedScreen> screen(const QString &name) { return make<LoggedScreen>(name, log); }

    // Declared before the window, so it is destroyed after it: screens that the window still holds
    // write to this list by reference.
    QStringList log;
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 400, 600});
    Hand hand{*window};
};

} // namespace

TEST_F(Controllers, PresentedScreensCoverAndCloseFromAnywhere) {
    const auto root = screen("root");
    const auto first = screen("first");
    const auto second = screen("second");
    window->setRootViewController(root);
    window->makeKeyAndVisible();
    log.clear();
    // An animated presentation tells the screens at once that it begins; that they are there or
    // gone comes only after the animation.
    root->present(first, true);
    EXPECT_THAT(log, ElementsAre("root goes", "first loads", "first comes"));
    hand.wait(400);
    EXPECT_THAT(log.mid(3), ElementsAre("first is there", "root is gone"));
    // root already presents first, so second goes on top of first, the uppermost screen.
    root->present(second, false);
    EXPECT_EQ(first->presentedViewController(), second);

    log.clear();
    const auto inside = screen("inside");
    // inside isn't presented itself, its view merely lies in second's. Dismissing it closes
    // second, the screen around it.
    second->view()->addSubview(inside->view());
    inside->dismiss(true);
    hand.wait(400);
    EXPECT_THAT(
        log, ElementsAre("inside loads", "second goes", "first comes", "second is gone", "first is there"));
    EXPECT_EQ(root->presentedViewController(), first);
    root->present(second, false);
    // Dismissing from the bottom takes first and second down together.
    root->dismiss(false);
    EXPECT_EQ(root->presentedViewController(), nullptr);
    EXPECT_EQ(second->view()->window(), nullptr);
}

TEST_F(Controllers, AScreenMayComeBackWhileItLeaves) {
    const auto root = screen("root");
    const auto other = screen("other");
    window->setRootViewController(root);
    window->makeKeyAndVisible();
    root->present(other, true);
    hand.wait(400);
    root->dismiss(true);
    // Leaves the dismissal half done. Its end must not remove the view that has been presented
    // again meanwhile.
    hand.wait(100);
    root->present(other, true);
    hand.wait(1000);
    EXPECT_EQ(other->view()->window(), window.get());
    EXPECT_EQ(log.last(), "root is gone");
}

TEST_F(Controllers, ALyingScreenTurnsTheWindowForItsTime) {
    const auto root = screen("root");
    const auto film = screen("film");
    film->orientations = {Orientation::LandscapeLeft, Orientation::LandscapeRight};
    window->setRootViewController(root);
    window->makeKeyAndVisible();
    // film allows only landscape, so the window turns from 400 by 600 to 600 by 400, and root
    // underneath turns with it.
    root->present(film, false);
    EXPECT_EQ(window->bounds().size(), QSizeF(600, 400));
    EXPECT_EQ(film->view()->frame(), QRectF(0, 0, 600, 400));
    EXPECT_TRUE(log.contains("root lies down"));
    film->dismiss(false);
    EXPECT_EQ(window->bounds().size(), QSizeF(400, 600));

    // Under a root that only stands upright, the next screen doesn't lie down as the film did.
    root->orientations = {Orientation::Portrait};
    // Turns the window once more and back, so a leftover of film's landscape would show when form,
    // which allows all orientations, comes next.
    root->present(film, false);
    film->dismiss(false);
    root->present(screen("form"), false);
    EXPECT_EQ(window->bounds().size(), QSizeF(400, 600));
    root->dismiss(false);

    // Nor does the root turn a window that the user has laid down.
    const auto upright = screen("upright");
    upright->orientations = {Orientation::Portrait};
    window->setFrame({0, 0, 600, 400});
    root->present(screen("form"), false);
    root->dismiss(false);
    EXPECT_EQ(window->bounds().size(), QSizeF(600, 400));
    // A screen that can't lie down does turn the window, but the shape the user had chosen returns
    // with its dismissal.
    root->present(upright, false);
    EXPECT_EQ(window->bounds().size(), QSizeF(400, 600));
    root->dismiss(false);
    EXPECT_EQ(window->bounds().size(), QSizeF(600, 400));
}

TEST_F(Controllers, TornDownInAnyOrder) {
    // Bit 0 drops the root first and bit 1 empties the split, so 0 to 3 cover neither, one, the
    // other and both. The wait of order * 100 also catches the presentation at a different point
    // each time.
    for (int order = 0; order < 4; ++order) {
        auto split = make<UISplitViewController>();
        auto one = screen("one");
        auto other = screen("other");
        window->setRootViewController(split);
        window->makeKeyAndVisible();
        split->setViewControllers(other, one);
        other->present(screen("two"), true);
        hand.wait(order * 100);
        if (order & 1)
            window->setRootViewController(nullptr);
        if (order & 2)
            split->setViewControllers(nullptr, nullptr);
        // The test gives up its own references to split and one below, so whatever still holds one
        // after the wait keeps it too long.
        const std::weak_ptr<UIViewController> gone = one;
        split.reset();
        one.reset();
        window->setRootViewController(nullptr);
        hand.wait(1000);
        EXPECT_TRUE(gone.expired()) << order;
    }
}

TEST_F(Controllers, ATapOnTheStatusBarLeadsToTheTop) {
    const auto list = make<UIScrollView>({0, 0, 400, 600});
    list->setContentSize({400, 3000});
    list->setScrollsToTop(true);
    // At index 0 the list lies beneath whatever else the window holds, so the tap at y = 10 can
    // reach the status bar.
    window->insertSubview(list, 0);
    window->makeKeyAndVisible();
    list->setContentOffset({0, 1500});
    hand.tap({200, 10});
    hand.wait(500);
    EXPECT_EQ(list->contentOffset().y(), 0);
}
