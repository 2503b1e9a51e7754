/*
 * Puts one screen into a window and lets a test work on it through a simulated hand. The
 * constructor sets the device kind and shows the window, show() builds the surroundings for that
 * kind, and push() adds to the stack they hold. Both end in settle(), so a test meets the screen
 * at rest. On the pad a small root controller stands in for the shell and notes in askedOfThePad
 * what the screen wanted opened.
 */
#pragma once

#include "foundation/device/DeviceFacts.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NDetailNavigationController.h"
#include "support/Hand.h"
#include "support/TemporaryHome.h"
#include "themes/SkinColors.h"
#include "ui-kit/JoinUiKit.h"
#include "ui-kit/bars/TVNavigationBar.h"

// A fresh application with a window, in which a screen stands as the shell would place it: on the pad in the
// detail column between the two bars, on the phone in the root stack. The shell's own views are blank.
class Stage {
public:
    enum class Idiom { Pad, Phone };

    explicit Stage(Idiom idiom = Idiom::Pad)
        : window(make<UIWindow>(idiom == Idiom::Pad ? QRectF(0, 0, 1024, 768) : QRectF(0, 0, 320, 568))) {
        qputenv("ORVAN_AUDIO", "silent");
        deviceFacts().isPad = idiom == Idiom::Pad;
        joinUiKit();
        window->makeKeyAndVisible();
    }
    // The window lets go of its root here, while askedOfThePad, to which a PadRoot keeps a
    // reference, still exists.
    ~Stage() { window->setRootViewController(nullptr); }

    // As the root of a new stack, in place of what was there.
    void show(const ScreenPtr &screen) {
        if (deviceFacts().isPad) {
            const auto pad = make<PadRoot>(askedOfThePad);
            // Between this and the end of setUp() the pad has no stack yet, and
            // currentNavigationController() gives null.
            ControllerUtility::setRoot({}, pad);
            pad->setUp(screen);
            // Comes after setUp(), because laying out the pad's view dereferences both bars and
            // the stack.
            window->setRootViewController(pad);
        } else {
            const auto phone = make<NBaseNavigationController>(screen);
            ControllerUtility::setRoot(phone, {});
            window->setRootViewController(phone);
        }
        // Asked last, as placing the screen may already have loaded it.
        if (!screen->viewInfoLoaded())
            screen->initViewInfos();
        settle();
    }
    // Needs a show() before it, which gives stack() something to return.
    void push(const ScreenPtr &screen) {
        stack()->topViewController()->push(screen);
        settle();
    }
    // Until background work, slides and fades are over.
    void settle() {
        // Waiting can set off new background work, and finished work can start new slides, so the
        // two alternate: four waits of 250, 1000 in all.
        for (int round = 0; round < 4; ++round) {
            EXPECT_TRUE(RunLoop::settle());
            hand.wait(250);
        }
    }
    static std::shared_ptr<NBaseNavigationController> stack() {
        return ControllerUtility::currentActiveNavigationController();
    }

    QStringList askedOfThePad; // "log-in", "feedback", "player"
    TemporaryHome home;
    std::shared_ptr<UIWindow> window;
    // Made from the window, so it has to be declared after it.
    Hand hand{*window};

private:
    class PadRoot : public UIViewController, public SplitRoot {
    public:
        explicit PadRoot(QStringList &asked) : asked_(asked) {}
        void setUp(const ScreenPtr &screen) {
            view()->setBackground(SkinColors::current().controlGround);
            // The width of 1 is a placeholder that the layout below replaces.
            top_ = view()->add<TVNavigationBar>({0, 0, 1, 64});
            bottom_ = view()->add<UIView>({0, 0, 1, 76});
            bottom_->setBackground(SkinColors::current().separator);
            stack_ = make<NDetailNavigationController>(screen);
            stack_->setCanvasSize(detailArea().size());
            // Index 0 puts the stack beneath the bars, which cover the top and bottom of its full
            // height.
            view()->insertSubview(stack_->view(), 0);
            // Called by hand once all three views exist; before that it would dereference null.
            viewDidLayoutSubviews();
        }
        void viewDidLayoutSubviews() override {
            const auto size = view()->bounds().size();
            top_->setFrame({0, 0, size.width(), 64});
            bottom_->setFrame({0, size.height() - 76, size.width(), 76});
            stack_->view()->setFrame(detailArea());
        }
        std::vector<ControllerPtr> heldScreens() const override { return {stack_}; }

        std::shared_ptr<NBaseNavigationController> currentNavigationController() const override {
            return stack_;
        }
        std::shared_ptr<TVNavigationBar> topBar() const override { return top_; }
        ViewPtr bottomBar() const override { return bottom_; }
        // This and the next two open nothing; they append a word that a test can look for, in the
        // order of the requests.
        void showLoginController() override { asked_.append("log-in"); }
        void showFeedbackController() override { asked_.append("feedback"); }
        void showMusicPlayer() override { asked_.append("player"); }

    private:
        QRectF detailArea() {
            const auto all = view()->bounds();
            // Only the left edge moves: bounds of 1024 x 768 leave a column 848 wide from x = 176,
            // and bounds of 768 x 1024 leave 680 from x = 88.
            return all.adjusted(all.width() > all.height() ? 176 : 88, 0, 0, 0);
        }

        QStringList &asked_;
        std::shared_ptr<TVNavigationBar> top_;
        ViewPtr bottom_;
        std::shared_ptr<NDetailNavigationController> stack_;
    };
};
