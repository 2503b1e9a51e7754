/*
 * Shows alerts, popovers and a progress overlay in one window and works them through a simulated
 * hand. The tests follow an overlay from being shown to its end: which button is reported, how
 * often, and what a callback may do at that moment, such as showing the same or another overlay.
 * Callbacks belong to the window, which lives as long as the fixture. The waits let opening and
 * closing slides finish, and some keys are pressed before that on purpose. Places of popovers are
 * compared as exact frames.
 */
#include "platform/ui/controllers/UIPopoverController.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "platform/ui/views/UIAlertView.h"
#include "support/Hand.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class Overlays : public testing::Test {
protected:
    Overlays() { window->makeKeyAndVisible(); }
    Owner owner() { return weak(window.get()); }

    // Buttons are counted from 0 for the cancel button, with the others following from 1.
    std::vector<int> pressed;
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 600, 800});
    Hand hand{*window};
};

} // namespace

TEST_F(Overlays, AnAlertClosesThenReportsAndMayAskAgain) {
    auto first = make<UIAlertView>({}, "Delete?", "It can't be undone.", "Cancel", QStringList("Delete"));
    auto second = make<UIAlertView>({}, QString(), "Really?", "No", QStringList{"Yes", "Maybe"});
    first->onButton(
        owner(),
        [&](int button) {
            pressed.push_back(button);
            // Shown from inside the first alert's report, so one alert has to be able to follow
            // another directly.
            second->show();
        });
    second->onButton(owner(), [&](int button) { pressed.push_back(10 + button); });
    first->show();
    const std::weak_ptr<UIAlertView> shown = first;
    // From here on the alert lives on being shown, not on this test. Once closed, nothing may hold
    // it any more.
    first.reset();
    hand.wait(300);
    hand.tap({10, 400}); // beside it
    EXPECT_THAT(pressed, ElementsAre());
    hand.tap({370, 435}); // the right one of two
    EXPECT_THAT(pressed, ElementsAre(1));
    hand.wait(500);
    EXPECT_TRUE(shown.expired());
    second->setMessage("One line\nand another");
    second->dismiss(2);
    // The second call finds the alert already answered and must report nothing. The 12 is 10 plus
    // button 2.
    second->dismiss(2);
    EXPECT_THAT(pressed, ElementsAre(1, 12));
}

TEST_F(Overlays, AnAnswerMayBringTheSameAlertBack) {
    const auto alert = make<UIAlertView>({}, "Password", "Wrong", "Cancel", QStringList("Log in"));
    alert->onButton(owner(), [&](int button) {
        // Shows the alert while its own closing is still under way. That closing, when it ends,
        // may not take the alert off again, which the wait of a second checks.
        if (button == 1)
            alert->show();
    });
    alert->show();
    hand.wait(300);
    alert->dismiss(1);
    hand.wait(1000);
    EXPECT_TRUE(alert->window());
    alert->dismiss(0);
    hand.wait(1000);
    EXPECT_FALSE(alert->window());
}

TEST_F(Overlays, KeysAnswerAnAlertAsItsButtonsDo) {
    struct Case {
        const char *cancel;
        QStringList others;
        std::optional<std::pair<int, int>> keyButtons;
        std::vector<int> escaped, returned;
    };
    // Escape means the cancel button and Return the one other button, or the single button if
    // there is no other. With two others Return has no clear meaning and does nothing, and without
    // a cancel button neither has Escape. Key buttons set by hand replace this, Return's first:
    // the pair 0, 1 makes Return press 0 and Escape press 1.
    const Case cases[] = {{"Ok", {}, {}, {0}, {0}},
                          {"Cancel", {"Delete"}, {}, {0}, {1}},
                          {"Log out", {"Cancel"}, std::pair(0, 1), {1}, {0}},
                          {"Five minutes more", {"Ok"}, std::pair(1, 1), {1}, {1}},
                          {"Cancel", {"One", "Two"}, {}, {0}, {}},
                          {nullptr, {"One", "Two"}, {}, {}, {}}};
    for (const Case &one : cases)
        for (const int key : {Qt::Key_Escape, Qt::Key_Return}) {
            const auto alert = make<UIAlertView>({}, "?", QString(), QString(one.cancel), one.others);
            if (one.keyButtons)
                alert->setKeyButtons(one.keyButtons->first, one.keyButtons->second);
            alert->onButton(owner(), [&](int button) { pressed.push_back(button); });
            alert->show();
            hand.key(Qt::Key_Return); // meant for what was there before
            hand.wait(300);
            hand.key(key);
            // The same key again comes when the alert may already be closing, and must not give a
            // second report.
            hand.key(key);
            EXPECT_EQ(std::exchange(pressed, {}), key == Qt::Key_Escape ? one.escaped : one.returned)
                << one.others.join(' ').toStdString();
            // Closes the alerts that the key has left open. That counts as a press, so the list is
            // emptied again for the next case.
            alert->dismiss(0);
            pressed.clear();
            hand.wait(300);
        }
}

TEST_F(Overlays, EscapeClosesThemFromTheFront) {
    const auto root = make<UIViewController>(), page = make<UIViewController>();
    window->setRootViewController(root);
    root->present(page, false);
    const auto popover = make<UIPopoverController>(make<UIViewController>());
    popover->present({280, 100, 40, 40}, *page->view(), Arrow::Up, false);
    const auto alert = make<UIAlertView>({}, "?", QString(), "Cancel");
    alert->show();
    window->add<UIButton>(QRectF(window->bounds().center() - QPointF(50, 20), QSizeF(100, 40))); // a toast
    const auto open = [&] {
        return QList{alert->window() != nullptr, popover->isVisible(),
                     root->presentedViewController() == page};
    };
    // In the order of open(): alert, popover, page. Each Escape takes away one from the front, and
    // the button added last to the window doesn't count as one of them.
    for (const auto &left : {QList{false, true, true}, {false, false, true}, {false, false, false}}) {
        hand.wait(400);
        hand.key(Qt::Key_Escape);
        hand.wait(400);
        EXPECT_EQ(open(), left);
    }
    // With everything closed, another Escape must leave the root screen alone.
    hand.key(Qt::Key_Escape);
    EXPECT_EQ(window->rootViewController(), root);
}

TEST_F(Overlays, ReturnInAFieldDoesNotAnswerWhatItLeadsTo) {
    const auto name = make<UIAlertView>({}, "Name", QString(), "Cancel", QStringList("Save"));
    const auto taken = make<UIAlertView>({}, "It is taken.", QString(), "Ok");
    // Makes Return go to the text field first, from where it presses Save.
    name->addTextField().becomeFirstResponder();
    name->onButton(owner(), [&](int button) {
        pressed.push_back(button);
        taken->show();
    });
    name->show();
    hand.wait(300);
    hand.key(Qt::Key_Return);
    EXPECT_THAT(pressed, ElementsAre(1));
    // The second alert appears during the very key press that answered the first. It must still be
    // there afterwards, not answered by the same Return.
    EXPECT_TRUE(taken->window());
    hand.wait(300);
    hand.key(Qt::Key_Escape);
    hand.wait(300);
    EXPECT_FALSE(taken->window());
}

TEST_F(Overlays, TextFieldsOfAnAlert) {
    const auto alert = make<UIAlertView>({}, "Name", QString(), "Cancel", QStringList("Save"));
    auto &field = alert->addTextField();
    // One field was added, so index 1 gives a null pointer and not a new field.
    EXPECT_EQ(alert->textField(1), nullptr);
    field.becomeFirstResponder();
    alert->show();
    hand.wait(300);
    EXPECT_TRUE(field.isFirstResponder());
    field.setText("Party");
    // Takes the keyboard from the field, but the text can be read from the alert after it has
    // closed.
    alert->dismiss(1);
    EXPECT_FALSE(field.isFirstResponder());
    EXPECT_EQ(alert->textField(0)->text(), "Party");
}

TEST_F(Overlays, APopoverPointsAtItsAnchorAndReportsItsEndOnce) {
    const auto content = make<UIViewController>();
    const auto popover = make<UIPopoverController>(content);
    popover->setContentSize({200, 300});
    int dismissals = 0;
    popover->onDismiss(owner(), [&] { ++dismissals; });
    struct Case {
        QRectF anchor;
        Arrows arrows;
        QRectF box;
    };
    // The box keeps 12 points from its anchor. Under the first, 140 plus 12 gives y 152, and the
    // middle at 300 less half of 200 gives x 200. The second has no room below, since 752 plus 300
    // passes 800, so it goes above: 700 less 12 and 300 is 388. The fourth would start at x -80
    // and is held at 10. The fifth would start at y -100 and is held at 20.
    const Case cases[] = {
        {{280, 100, 40, 40}, Arrow::Up | Arrow::Down, {200, 152, 200, 300}},
        {{280, 700, 40, 40}, Arrow::Up | Arrow::Down, {200, 388, 200, 300}},
        {{590, 400, 0, 40}, Arrow::Right, {378, 270, 200, 300}},
        {{0, 0, 40, 40}, Arrow::Up, {10, 52, 200, 300}},
        {{100, 30, 40, 40}, Arrow::Left, {152, 20, 200, 300}}, // below the clock
    };
    for (const auto &one : cases) {
        // Presented five times with no dismissal between. Moving an open popover may not count as
        // its end, so the count is still 0 below.
        popover->present(one.anchor, *window, one.arrows, false);
        EXPECT_EQ(content->view()->frame(), one.box);
    }
    hand.tap({200, 200}); // on the bubble, which nobody there wants
    EXPECT_EQ(dismissals, 0);
    hand.tap({500, 700});
    // The tap outside has already closed it, so this adds no second report.
    popover->dismiss(true);
    hand.wait(300);
    EXPECT_EQ(dismissals, 1);
    EXPECT_EQ(content->view()->window(), nullptr);
    popover->present({0, 0, 40, 40}, *window, Arrow::Up, true);
    EXPECT_TRUE(popover->isVisible());
}

TEST_F(Overlays, APopoverFollowsWhatItPointsAt) {
    const auto button = window->add<UIControl>({100, 100, 40, 40});
    const auto popover = make<UIPopoverController>(make<UIViewController>());
    popover->setContentSize({200, 300});
    popover->present({100, 100, 40, 40}, *window, Arrow::Up, false);
    button->setFrame({300, 100, 40, 40});
    // The anchor was given as a rectangle, yet the popover stays with the button that lay there.
    // The button's middle is now at 320, and less half of 200 that is 220.
    window->setFrame({0, 0, 500, 800});
    hand.wait(20);
    EXPECT_EQ(popover->content()->view()->frame(), QRectF(220, 152, 200, 300));
}

TEST_F(Overlays, ProgressStaysUntilTheLastHide) {
    const auto progress = make<ProgressOverlay>({});
    progress->setText(QStringLiteral("正在扫描"));
    progress->show(*window);
    hand.wait(300);
    progress->hide(1);
    progress->hide(1);
    hand.wait(900);
    EXPECT_TRUE(progress->window());
    // Both hides are still waiting here. Showing again has to call them off, or the overlay would
    // be gone within the next three seconds.
    progress->show(*window);
    hand.wait(3000);
    EXPECT_TRUE(progress->window());
    progress->hide();
    hand.wait(300);
    EXPECT_FALSE(progress->window());
}
