/*
 * Opens context menus and popups over a page, partly together with alerts, a toast and a picker,
 * and checks their sizes, their answers and that they go away again. Operation is both source and
 * listener: fill() renews its items, its base class shows them as a menu, and choices end up in
 * heard. Popups use it as their delegate, so both kinds report to one list. Animations overlap on
 * purpose in several tests, where a tap or a new window follows while the last one is still
 * closing.
 */
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/window/KeyboardNotices.h"
#include "ui-kit/ScreenBench.h"
#include "ui-kit/UiKitServices.h"
#include "ui-kit/alerts/ListPickerView.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"
#include "ui-kit/menus/BaseAccessoryOperation.h"
#include "ui-kit/menus/PopoverControllerQueue.h"
#include "ui-kit/menus/RaPopup.h"

#include <cmath>
#include <random>

using testing::ElementsAre;

namespace {

UIImage icon() {
    return UIImage::named("list_menu_add_to_list.png");
}

QString titleOf(int number) {
    return QString("第%1项").arg(number);
}

struct Operation : BaseAccessoryOperation, RaPopupDelegate {
    using BaseAccessoryOperation::BaseAccessoryOperation;
    // Starts from an empty list, so one operation can serve several menus in a row. Commands start
    // at 100 to keep them apart from row numbers: row 1 is heard as "101". With 0 rows the menu
    // has no items at all.
    Operation &fill(int rows) {
        contextMenuItems().clear();
        for (int row = 0; row < rows; ++row)
            addMenuItemDescWithTitle(titleOf(row), 100 + row, icon());
        return *this;
    }
    void handleCommand(ContextMenu &menu, int command) override {
        // The base class handles the command first, and the test only adds its note. A menu closed
        // without a choice arrives here as -1.
        BaseAccessoryOperation::handleCommand(menu, command);
        heard << QString::number(command);
    }
    void rightIconClicked(ContextMenu &, int command) override { heard << QString("icon %1").arg(command); }
    void didSelectAtIndex(RaPopup &, int index, const RaPopupDescription &item) override {
        heard << QString("%1 %2").arg(index).arg(item.userInfo.toInt());
    }
    void popupShouldDismiss(RaPopup &popup) override {
        heard << "gone";
        // This runs even when dismiss() was called by code, so the call here is nested in the
        // first one. The popup must not report again for it, or "gone" would be logged twice.
        popup.dismiss(true);
    }

    QStringList heard;
};

class Menus : public ScreenBench {
protected:
    std::shared_ptr<RaPopup> popupOf(int items, RaPopup::Style style = RaPopup::Style::List) {
        auto popup = make<RaPopup>(style);
        for (int item = 0; item < items; ++item)
            popup->addItem(RaPopupDescription::descriptionWithTitle(titleOf(item), icon(), 100 + item));
        popup->setPopupDelegate(operation);
        return popup;
    }
    void show(const std::shared_ptr<RaPopup> &popup) {
        popup->showFromRect({140, 150, 40, 20}, *page, Arrow::Up);
        hand.wait(300);
    }

    std::shared_ptr<Operation> operation = make<Operation>(page);
};

} // namespace

TEST_F(Menus, AreAsHighAsTheirRowsAndNeverLeaveTheCanvas) {
    window->setFrame({0, 0, 320, 600});
    // These menus stand on the lower edge of the window: a height of 306 gives a top of 294.
    const auto rising = [](double height) { return QRectF(0, 600 - height, 320, height); };
    EXPECT_EQ(operation->fill(6).popupRowContextMenu({})->visbleFrame(), rising(306));
    // Lower than with six rows: from here on the height is limited instead of growing with the
    // rows.
    EXPECT_EQ(operation->fill(7).popupRowContextMenu({})->visbleFrame(), rising(303));
    EXPECT_EQ(operation->fill(2).popupRowContextMenu("title")->visbleFrame(), rising(156));
    EXPECT_EQ(operation->fill(9).popGridContextMenu({}, 0, 4)->visbleFrame(), rising(288));
    EXPECT_EQ(operation->fill(9).popGridContextMenu("title", 0, 4)->visbleFrame(), rising(340));
    EXPECT_EQ(operation->fill(7).popGridContextMenu({}, 0, 1)->visbleFrame(), rising(567));
    // A title adds 52 to the grid of nine, from 288 to 340, but this one is close to the window's
    // 600 and gets lower with its title, 556 after 567.
    EXPECT_EQ(operation->fill(7).popGridContextMenu("title", 0, 1)->visbleFrame(), rising(556));
    // The menu keeps the y it was given but not the x: it is 190 wide and ends at 310, 10 short of
    // the window's right edge. Thirty rows are cut off at the window's lower edge.
    EXPECT_EQ(operation->fill(3).dropDownListContextMenuAt({7, 64})->visbleFrame(),
              QRectF(120, 64, 190, 160));
    EXPECT_EQ(operation->fill(30).dropDownListContextMenuAt({7, 64})->visbleFrame().bottom(), 600);
}

TEST_F(Menus, ADoubleTapRunsACommandOnceAndTheMenuTellsWhenItHasGone) {
    QStringList gone;
    const auto watch = Notices::NotificationConextMenuDismissed.observe(
        [&](const QVariantMap &info) { gone << info.value("about").toString(); });
    for (const bool grid : {false, true}) {
        operation->fill(grid ? 7 : 5);
        // Held weakly, so the test does not keep the menu alive and can see at the end that
        // nothing else does.
        std::weak_ptr menu =
            grid ? operation->popGridContextMenu("分享到", 0, 4) : operation->popupRowContextMenu("歌曲");
        menu.lock()->setUserInfo({{"about", "song"}});
        hand.wait(400);
        hand.save(grid ? "menu-grid" : "menu-rows");
        // Worked out before the first tap, so the second one hits the same spot even if the row is
        // already leaving.
        const auto place = Hand::middleOf(*hand.find(titleOf(grid ? 6 : 1)));
        hand.tap(place);
        operation->fill(7); // for the next menu
        hand.tap(place);
        hand.tap({10, 100});
        // The notice must wait until the menu has really gone: in the second round the one entry
        // is still that of the first menu.
        EXPECT_EQ(gone.size(), grid ? 1 : 0);
        hand.wait(400);
        EXPECT_TRUE(menu.expired());
    }
    EXPECT_THAT(operation->heard, ElementsAre("101", "106"));
    EXPECT_THAT(gone, ElementsAre("song", "song"));
}

TEST_F(Menus, ADisabledRowCannotBeChosenButItsIconCan) {
    wear("Night");
    operation->addMenuItemDescWithTitle("标准音质", 1, {}, {}, MenuItemState::Marked);
    operation->addMenuItemDescWithTitle("无损音质", 2, icon(), icon(), MenuItemState::Disabled);
    operation->addMenuItemDescWithTitle("一个很长很长很长很长很长很长很长很长的名字", 3, icon());
    operation->popupRowContextMenu("选择音质");
    hand.wait(400);
    hand.save("menu-dark");
    hand.tap("无损音质");
    EXPECT_TRUE(operation->heard.isEmpty());
    // The button is the right icon of the disabled row. Tapping the row did nothing and left the
    // menu open; tapping the icon reports command 2 and closes it.
    hand.tap(*hand.find<UIButton>());
    hand.wait(400);
    EXPECT_THAT(operation->heard, ElementsAre("icon 2"));
    EXPECT_FALSE(hand.find<ContextMenu>());
}

TEST_F(Menus, ATapBesideTheRowsClosesTheMenuAndEmptiesThem) {
    for (const QPointF place : {QPointF(50, 300), QPointF(200, 69)}) { // the dimmed canvas; the tip's strip
        operation->fill(3).dropDownListContextMenuAt({0, 64});
        hand.wait(400);
        hand.save("menu-drop");
        hand.tap(place);
        hand.wait(400);
        EXPECT_TRUE(operation->contextMenuItems().empty());
    }
    EXPECT_THAT(operation->heard, ElementsAre("-1", "-1"));

    operation->fill(2).popupRowContextMenu({});
    // The test lets go of the operation while its menu is open. A tap on the canvas must still
    // close the menu.
    operation.reset();
    hand.wait(400);
    hand.tap({50, 100});
    hand.wait(400);
    EXPECT_FALSE(hand.find<ContextMenu>());
}

TEST_F(Menus, AMenuClosesWhenItsWindowChangesItsSize) {
    operation->fill(12).popupRowContextMenu({});
    hand.wait(400);
    EXPECT_TRUE(hand.find<ContextMenu>());
    // The turned window no longer fits the menu's layout, so the menu closes, and its owner hears
    // -1 as after a tap beside it.
    window->setFrame({0, 0, 568, 320});
    hand.wait(400);
    EXPECT_FALSE(hand.find<ContextMenu>());
    EXPECT_THAT(operation->heard, ElementsAre("-1"));
}

TEST_F(Menus, TheCanvasStaysAsDarkFromAMenuToItsQuestion) {
    for (const QSizeF size : {QSizeF(320, 568), QSizeF(1024, 768)}) {
        window->setFrame({{}, size});
        operation->fill(2).popupRowContextMenu({});
        hand.wait(400);
        // Measured near the left edge, away from the menu and the alert, on a page that is white
        // when nothing dims it.
        const int dark = colorAt({4, 40}).lightness();
        EXPECT_LT(dark, 160);
        hand.tap(titleOf(1));
        // The menu is still closing when the alert opens, so two dimmed canvases meet. In 30
        // frames of 16 ms the page may become neither clearly brighter nor clearly darker.
        const auto question = showAlert("Sure?", {}, "No", {}, {});
        for (int frame = 0; frame < 30; ++frame, hand.wait(16))
            EXPECT_NEAR(colorAt({4, 40}).lightness(), dark, 16) << frame << " of " << size.width();
        question->dismiss(0);
        hand.wait(400);
        EXPECT_EQ(colorAt({4, 40}), Qt::white);
    }
}

TEST_F(Menus, APopupIsSizedForItsItemsAndStaysAfterAChoice) {
    window->setFrame({0, 0, 400, 800});
    const auto list = popupOf(3);
    list->setTitle("排序方式");
    show(list);
    hand.save("popup-list");
    // The width is 108 plus the measured title, rounded up, and at least 200. The height is four
    // times 44: three items and the title.
    EXPECT_EQ(list->contentSize(),
              QSizeF(std::max(200.0, 108 + std::ceil(textSize(titleOf(0), systemFont(15)).width())), 176));
    // The new description brings its own userInfo, so the choice is heard as "1 5", with the old
    // index but not the old 101.
    list->modifyItem(list->data()[1], RaPopupDescription::descriptionWithTitle("new", {}, 5));
    hand.tap("new");
    EXPECT_TRUE(list->isVisible());
    list->dismiss(false);

    wear("Night");
    const auto grid = popupOf(4, RaPopup::Style::Grid);
    show(grid);
    hand.save("popup-grid");
    EXPECT_EQ(grid->contentSize(), QSizeF(340, 194));
    ASSERT_TRUE(hand.sees(titleOf(3)));
    hand.tap(*hand.find<UIButton>());
    hand.tap({200, 700});
    EXPECT_THAT(operation->heard, ElementsAre("1 5", "gone", "3 103", "gone"));

    // Eleven items of 44 make 484 and still fit. Twelve would need 528 and are held to 480, so the
    // longer list is the lower one.
    for (const auto &[items, height] : {std::pair{11, 484}, {12, 480}}) {
        const auto popup = popupOf(items);
        popup->setNeedLimitSize(true);
        show(popup);
        EXPECT_EQ(popup->contentSize().height(), height);
    }
    const auto wide = popupOf(0);
    wide->addItem(RaPopupDescription::descriptionWithTitle("写给远方的信和那年夏天没有唱完的歌", icon()));
    show(wide);
    EXPECT_EQ(hand.find<UITableViewCell>(wide->data().front().title)->bounds().width(),
              108 + textSize(wide->data().front().title, systemFont(15)).width());
}

TEST_F(Menus, PopupsTellOnceThatTheyClose) {
    auto &queue = PopoverControllerQueue::sharedPopoverControllerQueue();
    const auto closed = popupOf(1);
    const auto turning = popupOf(1);
    // Only a popup with this setting closes when the orientation changes; the two others stay in
    // the queue.
    turning->setSupportScreenMode(1);
    show(closed);
    closed->dismiss(true);
    // The test keeps no pointer to this popup or the next, so the queue has to keep them alive
    // until it is cleared.
    show(popupOf(1));
    show(popupOf(2));
    show(turning);
    Notices::NotificationOrientationStateChanged.post();
    EXPECT_FALSE(turning->isVisible() || closed->isVisible());
    EXPECT_EQ(queue.controllers().size(), 2u);
    queue.clearPopoverControllers();
    EXPECT_TRUE(queue.controllers().empty());
    EXPECT_THAT(operation->heard, ElementsAre("gone", "gone", "gone", "gone"));
}

TEST_F(Menus, APopupMakesRoomForAKeyboard) {
    const auto popup = popupOf(0, RaPopup::Style::Custom);
    popup->setContentSize({200, 100});
    // Without this the popup would not follow the two keyboard notices below.
    popup->registerKeyboardObservers();
    show(popup);
    const auto top = [&] { return popup->content()->view()->frame().top(); };
    const double before = top();
    Notices::KeyboardWillShow.post();
    EXPECT_EQ(top(), before - 100);
    Notices::KeyboardWillHide.post();
    EXPECT_EQ(top(), before);
}

// For the address sanitizer, and to see that nothing stays over the screen for good.
TEST_F(Menus, OpenCloseAndGoInAnyOrder) {
    // Fixed seeds make a failure repeatable, and its number is in the message.
    for (unsigned seed = 0; seed < 12; ++seed) {
        std::mt19937 random(seed);
        // Gives 0 up to count - 1, so count must not be 0.
        const auto upTo = [&](unsigned count) { return static_cast<int>(random() % count); };
        // Replaces the whole screen while things may still be open on the old one. The page and
        // the operation have to change with it, or later moves would work on a screen that is no
        // longer shown.
        const auto renew = [&] {
            window->setRootViewController(screen = make<UIViewController>());
            operation = make<Operation>(page = screen->view());
        };
        const auto tap = [&] { hand.tap(QPointF(upTo(320), 20 + upTo(548))); };
        // Taps are listed four times, which makes them 4 of 15 moves, so that what was opened is
        // also used and closed.
        const std::function<void()> moves[] = {
            [&] { operation->fill(upTo(9)).popupRowContextMenu("rows"); },
            [&] { operation->fill(upTo(9)).popGridContextMenu({}, 0, 3); },
            [&] {
                operation->fill(upTo(4)).dropDownListContextMenuAt({0, 64});
            },
            [&] {
                popupOf(upTo(5), RaPopup::Style(upTo(2)))->showFromRect({100, 60, 9, 9}, *page);
            },
            [&] {
                // Answering this alert replaces the screen from inside its own callback, the
                // hardest moment for anything that still points to the old page.
                showAlert("title", "message", "ok", {}, {Unowned, [&](int) { renew(); }});
            },
            [&] { RaToast::showWithText("toast", *page); },
            [&] {
                make<ListPickerView>({}, std::weak_ptr<ListPickerViewDelegate>(),
                                     ListPickerView::Style::CountDown)
                    ->showInView(*page);
            },
            [&] { PopoverControllerQueue::shared().clearPopoverControllers(); },
            [&] { Notices::NotificationOrientationStateChanged.post(); },
            [&] { hand.wait(upTo(400)); },
            renew,
            tap,
            tap,
            tap,
            tap};
        // No move waits for the one before it unless the waiting move is drawn, so they meet
        // half-finished animations.
        for (int step = 0; step < 40; ++step)
            moves[upTo(std::size(moves))]();
        hand.wait(2500);
        // Clears what is left, one layer per round, until the page itself is hit. An alert and a
        // picker need their button; the rest gets a tap on the canvas. The page is read anew each
        // time, since "ok" can replace it. The limit of 40 keeps a layer that will not close from
        // hanging the test.
        for (int left = 40; left > 0 && window->hitTest({5, 40}) != page.get(); --left) {
            const auto *top = window->hitTest({5, 40});
            if (dynamic_cast<const UIAlertView *>(top))
                hand.tap("ok");
            else if (dynamic_cast<const ListPickerView *>(top->superview()))
                hand.tap("取消");
            else
                hand.tap({5, 40});
            hand.wait(400);
        }
        EXPECT_EQ(window->hitTest({5, 40}), page.get()) << "seed " << seed;
        EXPECT_TRUE(PopoverControllerQueue::shared().controllers().empty()) << "seed " << seed;
    }
}
