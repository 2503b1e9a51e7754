/*
 * Drives a window through 150 random steps, which present, dismiss, resize, compose text and
 * touch, with waits of random length between them. Then it takes everything down and checks that
 * no view is still pressed and no Page still alive. All choices come from one generator seeded
 * with the test's parameter. The fixture holds Pages only weakly, so one that is left at the end
 * is kept by something else.
 */
#include "platform/ui/controllers/UIPopoverController.h"
#include "platform/ui/controllers/UISplitViewController.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/scrolling/UITableView.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "platform/ui/views/UIAlertView.h"
#include "support/PressedViews.h"

#include <QInputMethodEvent>
#include <gtest/gtest.h>
#include <random>

namespace {

constexpr int FieldTag = 7;
int living = 0;

// A screen with a bit of everything, which knows when it is used after its end.
class Page : public UIViewController, public UITableViewDelegate, public UITextFieldDelegate {
public:
    Page() { ++living; }
    ~Page() override { --living; }

    // shared_from_this() needs a shared_ptr that already owns the Page, so the delegates can be
    // set here but not in the constructor.
    void viewDidLoad() override {
        table = make<UITableView>(view()->bounds());
        table->setAutoresizing(Flexible::Width | Flexible::Height);
        table->setDelegate(std::static_pointer_cast<Page>(shared_from_this()));
        view()->addSubview(table);
        field = make<UITextField>({10, 70, 100, 30});
        field->setDelegate(std::static_pointer_cast<Page>(shared_from_this()));
        field->setTag(FieldTag);
        view()->addSubview(field);
    }
    void viewDidAppear(bool) override { table->reloadData(); }
    // Giving up the field ends the editing, so didEndEditing() stores the text in name, and the
    // reload at the next appearance shows it in the rows.
    void viewWillDisappear(bool) override { field->resignFirstResponder(); }
    void didEndEditing(UITextField &) override { name = field->text(); }

    int numberOfRows(UITableView &, int) override { return 40; }
    CellPtr cellForRow(UITableView &list, IndexPath path) override {
        auto cell = list.dequeue("row");
        if (!cell)
            cell = make<UITableViewCell>({}, UITableViewCell::Value1, "row");
        cell->textLabel().setText(name + QString::number(path.row));
        return cell;
    }
    void didSelect(UITableView &list, IndexPath path) override { list.deselectRow(path, true); }

    QString name = "Row ";
    std::shared_ptr<UITableView> table;
    std::shared_ptr<UITextField> field;
};

class AnyOrder : public testing::TestWithParam<unsigned> {
protected:
    int any(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    QPointF anywhere() { return {double(any(600)), double(any(800))}; }
    // Entries of ended pages stay in the list. Drawing one gives a fresh Page, so the result is
    // never null, and new screens become likelier as old ones end.
    std::shared_ptr<Page> known() {
        const auto screen = screens.empty() ? nullptr : screens[std::size_t(any(int(screens.size())))].lock();
        return screen ? screen : fresh();
    }
    // The list keeps a weak reference, so the Page lives on only if the caller passes it to
    // something that holds it.
    std::shared_ptr<Page> fresh() {
        const auto screen = make<Page>();
        screens.push_back(screen);
        return screen;
    }

    void step() {
        const bool animated = any(3) > 0;
        // Of the twenty numbers, 0 to 9 have a case each, 10 to 12 tap, and 13 to 19 go to
        // touch(), so loose finger events make up seven steps in twenty.
        switch (any(20)) {
        case 0:
            return known()->present(fresh(), animated);
        case 1:
            return known()->dismiss(animated);
        case 2:
            return make<UIPopoverController>(fresh())->present({anywhere(), QSizeF(0, 20)}, *window,
                                                               Arrow::Up | Arrow::Left, animated);
        case 3: {
            const auto alert = make<UIAlertView>({}, "Sure?", QString(), "No", QStringList("Yes"));
            const auto screen = known();
            alert->addTextField().becomeFirstResponder();
            // The captured pointer is raw, so the handler doesn't keep the Page alive by itself.
            alert->onButton(weak(screen.get()), [screen = screen.get()](int) { screen->dismiss(true); });
            return alert->show();
        }
        case 4:
            known()->view()->viewWithTag(FieldTag)->becomeFirstResponder();
            return;
        case 5:
            if (any(4) == 0)
                newRoot();
            return;
        case 6: {
            const auto progress = make<ProgressOverlay>({});
            progress->show(*known()->view());
            return progress->hide(0.1);
        }
        case 7:
            return window->setFrame({0, 0, 500.0 + any(300), 500.0 + any(300)});
        case 8:
            return hand.fling(anywhere(), anywhere());
        case 9:
            return compose();
        case 10:
        case 11:
        case 12:
            return hand.tap(anywhere());
        default:
            return touch();
        }
    }
    void touch() {
        // A finger that is up can only be pressed, one that is down is moved or lifted with even
        // odds, and one call in fifteen loses all of them at once.
        const int finger = any(3);
        if (any(15) == 0)
            hand.loseFingers();
        else if (!hand.isDown(finger))
            hand.press(anywhere(), finger);
        else if (any(2))
            hand.moveTo(anywhere(), 48, finger);
        else
            hand.lift(finger);
    }
    void compose() {
        QInputMethodEvent half("yue", {});
        if (auto *editor = window->surface().focusWidget())
            QCoreApplication::sendEvent(editor, &half);
    }

    void newRoot() {
        if (any(2)) {
            const auto split = make<UISplitViewController>();
            split->setViewControllers(fresh(), fresh());
            window->setRootViewController(split);
        } else {
            window->setRootViewController(fresh());
        }
    }

    std::mt19937 random{GetParam()};
    std::vector<std::weak_ptr<Page>> screens;
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 600, 800});
    Hand hand{*window};
};

} // namespace

TEST_P(AnyOrder, ScreensComeAndGoWithoutATrace) {
    newRoot();
    window->makeKeyAndVisible();
    for (int i = 0; i < 150; ++i) {
        step();
        // A third of the waits are 400, the others 0 to 59, so steps land both after an animation
        // and within one.
        hand.wait(any(3) == 0 ? 400 : any(60));
    }
    // Fingers may still be down from the last steps, and the views under them would rightly count
    // as pressed.
    for (int finger = 0; finger < 3; ++finger)
        hand.lift(finger);
    hand.wait(1000);
    EXPECT_TRUE(pressedViews(hand).empty());
    window->setRootViewController(nullptr);
    for (const auto &view : window->subviews())
        view->removeFromSuperview();
    // Gives running animations and delayed calls time to let go of what they hold.
    hand.wait(5000);
    EXPECT_EQ(living, 0);
}
// The upper bound is left out, so the seeds are 1 to 12.
INSTANTIATE_TEST_SUITE_P(Seeds, AnyOrder, testing::Range(1u, 13u));
