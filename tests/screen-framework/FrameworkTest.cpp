/*
 * Drives a stack of screens, pages of tabs, a side bar and the player with simulated fingers,
 * wheel, keys and direct calls, on a phone and on a pad. The screens write their appearance calls
 * into a diary owned by the fixture; happened() lets everything settle, returns the diary as one
 * string and empties it, so a test compares just the calls since its last look. Many tests start a
 * second movement while the first still slides, and then check that one screen is in front, in
 * place and told so.
 */
#include "online/models/OnlineListInfoModel.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UITextField.h"
#include "screen-framework/NBaseListController.h"
#include "screen-framework/PlayerViews.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/SidebarSlide.h"
#include "screen-framework/TabBarFrameController.h"
#include "support/Stage.h"
#include "themes/ThemeManage.h"

#include <gmock/gmock.h>
#include <random>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Notes its life in a diary: "A+" will appear, "A*" did, "A-" will disappear, "A." did.
template <class Base>
class Noted : public Base {
public:
    // Keeps a reference to the diary, so the diary must outlive the screen.
    Noted(QString name, QStringList &diary) : name_(std::move(name)), diary_(diary) {}
    void viewWillAppear(bool animated) override {
        // The note is made before the base class acts, so that entries stand in the order in which
        // the calls arrive, even if the base sets off further ones.
        diary_.append(name_ + '+');
        Base::viewWillAppear(animated);
    }
    void viewDidAppear(bool animated) override {
        diary_.append(name_ + '*');
        Base::viewDidAppear(animated);
    }
    void viewWillDisappear(bool animated) override {
        diary_.append(name_ + '-');
        Base::viewWillDisappear(animated);
    }
    void viewDidDisappear(bool animated) override {
        diary_.append(name_ + '.');
        Base::viewDidDisappear(animated);
    }

protected:
    QString name_;
    QStringList &diary_;
};

class List : public Noted<NBaseListController> {
public:
    using Noted::Noted;
    void viewDidLoad() override {
        Noted::viewDidLoad();
        setFooterViewAsDefault();
    }
    NavigationItemPtr navigationBarDescription() override { return defaultNavigationDescription(name_); }
    // A page that has not been filled has no rows at all, so a test that sees "B0" knows that page
    // b was filled.
    int numberOfRows(UITableView &, int) override { return viewInfoLoaded() || nonInbuilt ? 40 : 0; }
    CellPtr cellForRow(UITableView &table, IndexPath path) override {
        const auto cell = table.dequeue<UITableViewCell>();
        cell->textLabel().setText(name_ + QString::number(path.row));
        cell->textLabel().setTextColor(colors().text);
        return cell;
    }
    void initViewInfos() override {
        Noted::initViewInfos();
        // The number of rows goes from 0 to 40 once the infos are loaded, which the table learns
        // only by a reload.
        tableView()->reloadData();
    }
};

// Comes up scrolled, and keeps something right under the tabs.
class ScrolledList : public List {
public:
    using List::List;
    void viewDidAppear(bool animated) override {
        List::viewDidAppear(animated);
        // Moves the list without a finger, once the page is already up, so that the tabs have to
        // follow an offset they did not see coming.
        tableView()->setContentOffset({0, 400});
    }
    void didScroll(UIScrollView &view) override {
        List::didScroll(view);
        // Read after the base class has handled the scroll, so it holds where the bar ended up at
        // the latest scroll. The list must stand inside tabs, as the controller is used unchecked.
        underTabs = tabBarController()->tabBar()->frame().bottom();
    }
    double underTabs = 0;
};

class Tabs : public TabBarFrameController {
public:
    // The pages are kept until the view loads. numberOfTabs() counts them here, so it is right
    // even before setViewControllers() is called.
    explicit Tabs(std::vector<ScreenPtr> pages) : given_(std::move(pages)) {}
    void viewDidLoad() override {
        TabBarFrameController::viewDidLoad();
        setTabBarAsDefault();
        setFooterViewAsDefault();
        setViewControllers(given_);
    }
    NavigationItemPtr navigationBarDescription() override { return defaultNavigationDescription("Tabs"); }
    int numberOfTabs() const override { return static_cast<int>(given_.size()); }
    TabBarButtonDescription cellForIndex(int index) const override { return {QString("Tab %1").arg(index)}; }

private:
    std::vector<ScreenPtr> given_;
};

// Replaces the timer by a flag, so that a test can read whether the bar of a covered screen has
// stopped.
class Bar : public PlayerBar {
public:
    void startPlayerBarProgressTimer() override { runs = true; }
    void stopPlayerBarProgressTimer() override { runs = false; }
    void loadThemElements() override {}
    // Only the left 200 points open the player: a tap at x = 100 does, one at x = 250 does not.
    bool opensPlayerAt(QPointF point) const override { return point.x() < 200; }
    bool runs = false;
};

// The fixture is itself the stage, so tests call show(), push() and settle() directly.
class Phone : public testing::Test, public Stage {
protected:
    explicit Phone(Idiom idiom = Idiom::Phone) : Stage(idiom) {
        // Two of these factories capture this and write into the diary, so they may be called only
        // while the fixture lives.
        sharedScreens().miniPlayerBar = [](const QRectF &frame, auto) { return make<Bar>(frame); };
        sharedScreens().nowPlaying = [this] { return make<Noted<NowPlayingScreen>>("P", diary); };
        sharedScreens().popUpPlayQueue = [this](const auto &) { diary.append("queue"); };
    }
    void TearDown() override {
        // The screens leave the window while the diary is still there to be written to. Members of
        // this class are destroyed before the Stage base, so leaving it to the destructors would
        // turn that order round.
        window->setRootViewController(nullptr);
        TemporaryHome::restart();
    }
    std::shared_ptr<List> list(const QString &name) { return make<List>(name, diary); }
    // The exchange empties the diary as it is read; a second call with nothing in between gives
    // "".
    QString happened() {
        settle();
        return std::exchange(diary, {}).join(' ');
    }
    // Leaves a, b and c on the stack with c on top. The entries of getting there are dropped, so
    // what a test reads begins with its own first step.
    void showThree() {
        show(a);
        push(b);
        push(c);
        diary.clear();
    }
    std::shared_ptr<Tabs> showTabs() {
        const auto tabs = make<Tabs>(std::vector<ScreenPtr>{a, b, c});
        show(tabs);
        return tabs;
    }
    void goAnyWay();

    // Stands before the lists, which refer to it, so that it is built before them and destroyed
    // after them.
    QStringList diary;
    std::shared_ptr<List> a = list("A"), b = list("B"), c = list("C");
};

class Pad : public Phone {
protected:
    Pad() : Phone(Idiom::Pad) {}
    // On the pad the title is read from the one bar above the split view, not from a bar of the
    // screen itself.
    QString title() { return ControllerUtility::splitViewController()->topBar()->navigationItem()->title(); }
};

TEST_F(Phone, ScreensAreToldWhenTheyComeAndGo) {
    show(a);
    EXPECT_EQ(happened(), "A+ A*");
    a->push(b);
    // The stack refuses c here, so the diary must hold no entry of C.
    a->push(c); // as deep as the top
    EXPECT_EQ(happened(), "A- B+ A. B*");
    EXPECT_FALSE(static_cast<Bar &>(*a->footerView()).runs);
    hand.save("phone-pushed");
    hand.tap(*b->navigationBar()->leftButtons().at(0));
    // The second pop must not take a away as well: only B leaves, and A comes once.
    stack()->popViewControllerAnimated(true); // a second pop during the slide
    EXPECT_EQ(happened(), "B- A+ B. A*");
    EXPECT_TRUE(static_cast<Bar &>(*a->footerView()).runs);
    // The root is all that is left, so this pop changes nothing and tells nobody.
    stack()->popViewControllerAnimated(true);
    EXPECT_EQ(happened(), "");
    EXPECT_EQ(a->view()->frame(), window->bounds());
}

TEST_F(Phone, AScreenMayLeaveFromTheMiddle) {
    showThree();
    // b lies hidden under c, so its removal tells nobody. When c closes afterwards, the way leads
    // straight to a.
    stack()->popViewController(*b, false);
    EXPECT_EQ(happened(), "");
    c->closeMyself();
    EXPECT_EQ(happened(), "C- A+ C. A*");
}

TEST_F(Phone, TheWayBackToTheRootIsOneSlide) {
    showThree();
    stack()->popToRootViewController();
    // b is passed over without an entry, since it is never seen on the way.
    EXPECT_EQ(happened(), "C- A+ C. A*");
    EXPECT_THAT(stack()->viewControllers(), ElementsAre(a));
}

TEST_F(Phone, TheDeepestScreensRefuseEachOtherAndOpenMore) {
    show(a);
    b->depth = c->depth = NRaBaseViewController::Deepest;
    stack()->pushViewController(b, true);
    // b and c are equally deep, so the stack refuses c when it is asked directly. The push through
    // b, the screen on top, opens it all the same.
    stack()->pushViewController(c, true);
    EXPECT_THAT(stack()->viewControllers(), ElementsAre(a, b));
    b->push(c);
    EXPECT_THAT(stack()->viewControllers(), ElementsAre(a, b, c));
}

TEST_F(Phone, ASwipeClosesAScreenOrPutsItBack) {
    showThree();
    const auto isInPlace = [&] {
        settle();
        return c->isFront() && c->view()->frame() == window->bounds() && c->tableView()->scrollEnabled();
    };
    // 70 points at this pace are too few to close c. The screen below is told that it comes and
    // then that it goes, while c, which never left, writes nothing.
    hand.drag({100, 300}, {170, 300});
    EXPECT_TRUE(isInPlace());
    EXPECT_EQ(happened(), "B+ B- B.");
    // A swipe to the left is no way back, however long it is.
    hand.drag({300, 300}, {20, 300});
    EXPECT_TRUE(isInPlace());
    hand.press({20, 300});
    hand.moveTo({250, 300});
    hand.save("phone-swiped");
    // The finger is taken away by the system and not lifted, so c returns although it had been
    // moved by 230 of 320 points.
    hand.loseFingers();
    EXPECT_TRUE(isInPlace());
    diary.clear();
    // 100 points are enough, where 70 were not.
    hand.drag({100, 300}, {200, 300});
    EXPECT_EQ(happened(), "B+ C- C. B*");
    EXPECT_TRUE(b->isFront());
    // Only a and b are left by now, so at most one of these two swipes finds a screen to close.
    // The root has to stay, filling the window.
    hand.fling({100, 300}, {170, 300}, 40);
    settle();
    hand.drag({20, 300}, {300, 300});
    settle();
    EXPECT_THAT(stack()->viewControllers(), ElementsAre(a));
    EXPECT_EQ(a->view()->frame(), window->bounds());
}

TEST_F(Phone, AListKeepsClearOfItsBarsAndScrollsOnlyAsFarAsNeeded) {
    show(a);
    const auto &table = *a->tableView();
    // The bars end at 64, and 22 is half the height of a row.
    EXPECT_EQ(hand.middleOf(*hand.find<UITableViewCell>("A0")).y(), 64 + 22);
    // Row 3 is in sight already, so the list must stay at its top, which is -64 because of the
    // bar.
    EXPECT_TRUE(a->selectRow({0, 3}, true));
    settle();
    EXPECT_EQ(table.contentOffset().y(), -64);
    a->selectRow({0, 39}, true);
    settle();
    // The last row ends right above the footer of 51: its middle is at 568 - 51 - 22 = 495.
    EXPECT_EQ(hand.middleOf(*hand.find<UITableViewCell>("A39")).y(), 568 - 51 - 22);
}

TEST_F(Phone, OnlyPagesThatAreSeenAppearAndAreFilled) {
    const auto tabs = showTabs();
    EXPECT_EQ(happened(), "A+ A*");
    hand.save("phone-tabs");
    // The way from tab 0 to tab 2 leads past b, which must be neither told nor filled.
    hand.tap("Tab 2");
    EXPECT_EQ(happened(), "A- C+ A. C*");
    EXPECT_TRUE(hand.sees("C0") && c->isFront() && !a->isFront() && !b->viewInfoLoaded());
    hand.press({20, 300});
    hand.moveTo({100, 300});
    // A pull of 80 points brings b into sight, and only now is it filled.
    EXPECT_TRUE(hand.sees("B0"));
    hand.wait(200);
    hand.moveTo({20, 300});
    hand.moveTo({100, 300}); // to and fro
    hand.wait(200);
    hand.lift();
    // Though the finger went out, back and out again, b came and went just once. c wrote nothing,
    // as it stayed in front.
    EXPECT_EQ(happened(), "B+ B- B.");
    hand.drag({20, 300}, {300, 300});
    EXPECT_EQ(happened(), "B+ C- C. B*");
    // The second of three tabs has its middle at half the width, 320 / 2 = 160. Below, 96 is the
    // 64 of the bar and the 32 of the tabs.
    EXPECT_EQ(hand.middleOf(tabs->tabBar()->indicatorView()).x(), 160);
    EXPECT_EQ(hand.middleOf(*hand.find<UITableViewCell>("B0")), QPointF(160, 96 + 22));
}

TEST_F(Phone, ATappedTabTakesThePagesFromAnotherFinger) {
    const auto tabs = showTabs();
    // Finger 1 holds the pages, moved a little or nearly a whole page, while another finger taps
    // the tab. From then on finger 1 has no say: neither its further move nor its lift may shift
    // the pages.
    for (const double way : {60, 250}) {
        hand.press({300, 300}, 1);
        hand.moveTo({300 - way, 300}, 100, 1);
        hand.tap("Tab 2");
        hand.wait(100);
        hand.moveTo({20, 300}, 100, 1);
        hand.lift(1);
        settle();
        EXPECT_TRUE(hand.sees("C0") && c->isShown() && !a->isShown() && !b->isShown());
        EXPECT_EQ(tabs->tabBar()->selectedIndex(), 2);
        hand.tap("Tab 0");
        settle();
    }
}

TEST_F(Phone, ATappedTabTakesThePagesFromTheWheel) {
    const auto tabs = showTabs();
    for (const bool smooth : {false, true})
        for (const int tab : {0, 2}) {
            // Four turns of 80 points make 320, the width of one page, so the pages are on their
            // way when the tab is tapped.
            for (int turn = 0; turn < 4; ++turn)
                window->wheelTurned({160, 300}, {80, 0}, smooth);
            hand.wait(50);
            hand.tap(QString("Tab %1").arg(tab));
            settle();
            EXPECT_EQ(tabs->tabBar()->selectedIndex(), tab);
            // The chosen page alone may count as shown; a page left half on its way by the wheel
            // would be found here.
            for (const auto &page : {a, b, c})
                EXPECT_EQ(page->isShown(), page == tabs->viewControllers().at(tab));
            EXPECT_TRUE(hand.sees(tab == 0 ? "A0" : "C0"));
            hand.tap("Tab 0");
            settle();
        }
}

TEST_F(Phone, ASwipeThatItsOpenerHasSwitchedOffStaysOff) {
    show(list("R"));
    const auto tabs = make<Tabs>(std::vector<ScreenPtr>{a, b});
    const auto isOpenAfterSwipe = [&] {
        hand.drag({20, 300}, {300, 300});
        settle();
        return stack()->topViewController() == tabs;
    };
    stack()->topViewController()->push(tabs);
    // Called before the slide has settled, so neither the end of the slide nor a later change of
    // tab may switch the gesture on again.
    tabs->setEnableGesture(false); // as it slides in
    settle();
    EXPECT_TRUE(isOpenAfterSwipe());
    // The order matters for the last check: it ends on the first page, where a swipe to the right
    // has no page to turn to and closes the tabs if it is allowed to.
    for (const char *tab : {"Tab 1", "Tab 0"}) {
        hand.tap(tab);
        settle();
        EXPECT_TRUE(isOpenAfterSwipe());
    }
    tabs->setEnableGesture(true);
    EXPECT_FALSE(isOpenAfterSwipe());
}

TEST_F(Phone, TheTitleOfTabsScrollsAwayWithTheList) {
    const auto tabs = showTabs();
    tabs->synchronizeTabBarScrollView = true;
    hand.drag({100, 400}, {100, 100});
    settle();
    // The tabs have gone up with the list, from 96 to 52.
    EXPECT_EQ(tabs->tabBar()->frame().bottom(), 20 + 32);
    hand.tap("Tab 1");
    settle();
    // A page that comes now begins under the tabs where they stand, at 52, and not at 96.
    EXPECT_EQ(hand.middleOf(*hand.find<UITableViewCell>("B0")).y(), 20 + 32 + 22);
    // A second tap on the tab that is already chosen brings the title back.
    hand.tap("Tab 1");
    settle();
    EXPECT_EQ(tabs->tabBar()->frame().top(), 0);
}

TEST_F(Phone, APageThatComesUpScrolledFollowsTheTabs) {
    const auto scrolled = make<ScrolledList>("S", diary);
    const auto tabs = make<Tabs>(std::vector<ScreenPtr>{scrolled, a});
    tabs->synchronizeTabBarScrollView = true;
    show(tabs);
    EXPECT_EQ(tabs->tabBar()->frame().bottom(), 20 + 32);
    // Equal to the place at rest, so the bar had already moved when the list's last scroll call
    // came.
    EXPECT_EQ(scrolled->underTabs, 20 + 32);
}

TEST_F(Phone, TheSideBarOpensFromTheLastTab) {
    const auto tabs = showTabs();
    const auto &slide = tabs->enableSidebarGesture(make<Noted<NRaBaseViewController>>("S", diary));
    tabs->resetSidebarGestureEnabled();
    // On the first tab a swipe to the left still turns the page; the side bar gets it only where
    // no further page follows.
    hand.drag({300, 300}, {20, 300});
    settle();
    EXPECT_TRUE(b->isFront() && !slide.isOpen());
    tabs->scrollToTabId(2);
    diary.clear();
    hand.press({300, 300});
    hand.moveTo({100, 300});
    // A lost finger must undo everything: the side bar is closed, the canvas is back and c scrolls
    // again.
    hand.loseFingers();
    settle();
    EXPECT_TRUE(!slide.isOpen() && tabs->canvasView()->transform().isIdentity() &&
                c->tableView()->scrollEnabled());
    diary.clear();
    hand.drag({300, 300}, {150, 300});
    EXPECT_EQ(happened(), "S+ S*");
    // A strip of 42 points of the page stays in sight, and the tap at x = 20 falls on it and
    // closes the side bar.
    EXPECT_EQ(tabs->canvasView()->frame().right(), 42);
    hand.tap({20, 300});
    EXPECT_EQ(happened(), "S- S.");
    hand.drag({300, 300}, {150, 300});
    settle();
    hand.drag({100, 300}, {300, 300});
    settle();
    EXPECT_TRUE(!slide.isOpen() && c->isFront());
}

TEST_F(Phone, ThePlayerComesFromItsBar) {
    show(a);
    diary.clear();
    hand.tap({250, 540});
    EXPECT_EQ(happened(), "");
    // Held for 400, the bar opens the queue and not the player, so P has no entry.
    hand.press({100, 540});
    hand.wait(400);
    hand.lift();
    EXPECT_EQ(happened(), "queue");
    const auto loseFling = [&](QPointF from, QPointF to) {
        hand.press(from);
        hand.moveTo(to, 80);
        hand.loseFingers();
        settle();
    };
    // The player was pulled nearly all the way up, but as the finger is lost it goes away again
    // and is no longer held as shown.
    loseFling({100, 540}, {100, 100});
    EXPECT_FALSE(a->shownMusicPlayer());
    EXPECT_EQ(happened(), "P+ P- P.");
    hand.tap({100, 540});
    EXPECT_EQ(happened(), "A- P+ A. P*");
    const auto player = a->shownMusicPlayer();
    ASSERT_TRUE(player && a->canRotate());
    // 200 points down are too few to close the player; a is told that it comes and goes, and P
    // writes nothing.
    hand.drag({100, 100}, {100, 300});
    EXPECT_EQ(happened(), "A+ A- A.");
    EXPECT_EQ(player->view()->frame(), window->bounds());
    loseFling({100, 100}, {100, 500});
    EXPECT_EQ(player->view()->frame(), window->bounds());
    diary.clear();
    // The screen opens over the player, so closing it leads back to the player and a hears nothing
    // of either.
    player->push(b);
    EXPECT_EQ(happened(), "P- B+ P. B*");
    b->closeMyself();
    EXPECT_EQ(happened(), "B- P+ B. P*");
    // 350 points down close the player, where 200 did not.
    hand.drag({100, 100}, {100, 450});
    EXPECT_EQ(happened(), "A+ P- P. A*");
    hand.fling({100, 540}, {100, 400});
    settle();
    EXPECT_TRUE(player->isFront());
    player->slideOut();
    settle();
    EXPECT_FALSE(player->isFront() || player->view()->window());
}

TEST_F(Phone, EscapeLeavesATextThenThePlayerThenThePage) {
    showThree();
    const auto field = c->contentView()->add<UITextField>({10, 100, 200, 30});
    field->becomeFirstResponder();
    // The text takes the first key for itself, so no screen moves.
    hand.key(Qt::Key_Escape);
    EXPECT_FALSE(field->isFirstResponder());
    EXPECT_EQ(happened(), "");
    c->showMusicPlayer();
    settle();
    diary.clear();
    // One layer goes with each key: the player, then c, then b. At the root the key has no effect.
    const char *left[] = {"C+ P- P. C*", "C- B+ C. B*", "B- A+ B. A*", ""};
    for (const char *change : left) {
        hand.key(Qt::Key_Escape);
        EXPECT_EQ(happened(), change);
    }
}

TEST_F(Phone, OneScreenIsShownInTheEndWhicheverWaysCross) {
    const auto escape = [&] { hand.key(Qt::Key_Escape); };
    const auto openPlayer = [&] { hand.tap({100, 540}); };
    const auto leavePlayer = [&] {
        openPlayer();
        settle();
        escape();
    };
    const auto openAnother = [&] { stack()->topViewController()->push(list("D")); };
    const struct {
        std::function<void()> first, then;
        const char *shown;
    } cases[] = {{escape, escape, "A"},
                 {escape, [&] { stack()->popToRootViewController(); }, "A"},
                 {escape, [&] { b->showMusicPlayer(); }, "P"},
                 {leavePlayer, escape, "B"},
                 {leavePlayer, openAnother, "D"},
                 {openPlayer, openAnother, "D"},
                 {openAnother, escape, "C"}};
    // Each pair of ways is tried with the second at once, amid the slide of the first, and later
    // still.
    for (const auto &one : cases)
        for (const int pause : {0, 100, 300}) {
            // The lambdas read the members through this when they are called, so they get the
            // lists of their own round.
            a = list("A"), b = list("B"), c = list("C");
            showThree();
            one.first();
            hand.wait(pause);
            one.then();
            settle();
            // Keeps the latest entry of each screen. "C+ C* C- C." leaves "C.", which the filter
            // drops; a screen whose last entry ends in "*" counts as shown, and there must be just
            // one.
            QMap<QString, QString> last;
            for (const auto &entry : diary)
                last[entry.chopped(1)] = entry;
            EXPECT_THAT(last.values().filter("*"), ElementsAre(one.shown + QString("*")))
                << &one - cases << " after " << pause << ": " << diary.join(' ').toStdString();
            window->setRootViewController(nullptr);
        }
}

TEST_F(Phone, NoScreenHasArrivedWhileAnotherStillSlidesAboveIt) {
    const auto d = list("D");
    const struct {
        std::function<void()> first, then;
        const char *there;
    } cases[] = {{[&] { c->closeMyself(); }, [&] { b->closeMyself(); }, "A*"},
                 {[&] { a->push(d); }, [&] { d->showMusicPlayer(); }, "P*"}};
    showThree();
    // The second pair starts where the first ends, with a alone on the stack. The diary runs on,
    // as the two look for different entries.
    for (const auto &one : cases) {
        one.first();
        hand.wait(200);
        // The second slide begins 200 after the first, so at the check it is still under way
        // although the first has ended.
        one.then();
        hand.wait(200); // the first slide is over
        EXPECT_FALSE(diary.contains(one.there)) << diary.join(' ').toStdString();
        settle();
        EXPECT_TRUE(diary.contains(one.there)) << diary.join(' ').toStdString();
    }
}

TEST_F(Phone, AScreenIsLightBeforeItIsInFrontAlsoAfterTwoQuickWaysBack) {
    // Looks at one point near the left edge, where a shade left over from the slide would show.
    const auto light = [this] { return hand.picture().pixelColor(4, 300).lightness(); };
    showThree();
    hand.key(Qt::Key_Escape);
    hand.wait(200);
    hand.key(Qt::Key_Escape);
    hand.wait(330);
    // Taken shortly before the end of the second way back. If the shade were dropped only at rest,
    // the lightness would jump by more than 10.
    const int before = light();
    settle();
    EXPECT_NEAR(light(), before, 10);
}

// Fingers, keys and calls in any order. At each rest the top is in its place, and all know what one sees.
void Phone::goAnyWay() {
    // The seed is fixed, so each run draws the same numbers and the step printed with a failure
    // can be reached again.
    std::mt19937 random(7);
    const QSizeF size = window->bounds().size();
    const auto below = [&](double length) { return random() % static_cast<unsigned>(length); };
    const auto point = [&] {
        // About one point in four is 28 above the lower edge. On the phone that is 568 - 28 = 540,
        // the height at which the player's bar is tapped elsewhere.
        return QPointF(below(size.width()), random() % 4 ? below(size.height()) : size.height() - 28);
    };
    showTabs();
    QMap<QString, QChar> last;
    for (int step = 0; step < 900; ++step) {
        const auto screens = stack()->viewControllers();
        // Five of the twelve cases end in a wait of up to 399, so that steps fall into slides at
        // many moments; the others follow at once.
        switch (random() % 12) {
        case 0:
        case 1:
            screens.back()->push(list(QString("X%1").arg(step)));
            break;
        case 2:
            // May pick any screen, also the root, which has to stay.
            stack()->popViewController(*screens[random() % screens.size()], random() % 2);
            break;
        case 3:
            random() % 4 ? stack()->popViewControllerAnimated(true) : stack()->popToRootViewController();
            break;
        case 4:
            // The finger stays down, so that later steps meet it; only case 5 or the next rest
            // takes it away.
            hand.press(point());
            hand.moveTo(point(), 40);
            break;
        case 5:
            random() % 2 ? hand.lift() : hand.loseFingers();
            break;
        case 6:
            hand.tap(point());
            break;
        case 7:
        case 8:
            hand.key(Qt::Key_Escape);
            [[fallthrough]];
        default:
            hand.wait(static_cast<int>(random() % 400));
        }
        // Only every tenth step is a rest. The movements in between pile up on each other.
        if (step % 10 != 0)
            continue;
        // A finger still down could hold a screen away from its place, so it goes before the wait.
        hand.lift();
        settle();
        const auto top = std::dynamic_pointer_cast<NBaseFrameController>(stack()->topViewController());
        ASSERT_EQ(top->view()->frame(), top->view()->superview()->bounds()) << step;
        // Touches must be let in again after the slides, and the uppermost view must have faded in
        // fully.
        ASSERT_TRUE(stack()->view()->userInteractionEnabled() && top->view()->subviews().back()->alpha() == 1)
            << step;
        ASSERT_EQ(top->navigationBar()->navigationItem()->title(), top->headerTitle()) << step;
        const auto player = top->shownMusicPlayer();
        for (const auto &screen : stack()->viewControllers())
            ASSERT_EQ(screen->isShown(), screen == top && !player) << step;
        for (const auto &page : {a, b, c})
            ASSERT_EQ(page->isShown(), page->isFront() && !player) << step;
        ASSERT_TRUE(!player || player->isShown()) << step;

        // The map lives through all the steps, so a screen that left long ago must still have "."
        // as its last sign.
        for (const auto &entry : std::exchange(diary, {}))
            last[entry.chopped(1)] = entry.back();
        const auto tabs = std::dynamic_pointer_cast<Tabs>(top);
        // Tabs keep no diary; what one sees of them is their current page.
        const auto seen = tabs ? std::dynamic_pointer_cast<List>(tabs->currentViewController()) : top;
        ASSERT_THAT(last.keys('*'), ElementsAre(player ? "P" : seen->headerTitle())) << step;
        // A screen left at "+" or "-" was told of a change that never ended.
        ASSERT_THAT(last.keys('+') + last.keys('-'), IsEmpty()) << step;
    }
}

TEST_F(Phone, AnyOrderOfHandsAndCallsEndsWithTheTopInPlace) {
    goAnyWay();
}

TEST_F(Pad, AnyOrderOfHandsAndCallsEndsWithTheTopInPlace) {
    goAnyWay();
}

TEST_F(Pad, TheTopBarIsThatOfTheScreenInFront) {
    showTabs();
    const auto first = list("D");
    // a is a page within the tabs; its push still puts the new screen on the stack around them.
    a->push(first);
    push(list("E"));
    hand.save("pad-pushed");
    EXPECT_EQ(title(), "E");
    stack()->popViewControllerAnimated(true);
    settle();
    first->setHeaderTitle("Renamed");
    // A new skin must show the title as it was last set, not the one from the description.
    Notices::kNotificationSkinChanged.post();
    EXPECT_EQ(title(), "Renamed");
    EXPECT_FALSE(first->headerView() || first->footerView());
    // The free area reaches the right edge both ways, 208 + 816 = 1024 and 120 + 648 = 768, and
    // leaves 76 at the foot: 768 - 692 and 1024 - 948.
    EXPECT_EQ(first->canvasView()->convertRect(first->freeArea(), nullptr), QRectF(208, 64, 816, 628));
    window->turnTo(Orientation::Portrait);
    settle();
    EXPECT_EQ(first->canvasView()->convertRect(first->freeArea(), nullptr), QRectF(120, 64, 648, 884));
    first->closeMyself();
    settle();
    hand.save("pad-tabs");
    EXPECT_EQ(title(), "Tabs");
    // Only the tabs are left, and a root has no arrow back.
    EXPECT_THAT(ControllerUtility::splitViewController()->topBar()->leftButtons(), IsEmpty());
    EXPECT_EQ(hand.middleOf(*hand.find<UITableViewCell>("A0")), QPointF(88 + 340, 64 + 32 + 8 + 22));
}

TEST_F(Pad, TheBackArrowClosesTheScreenThatStillSlidesIn) {
    showTabs();
    push(list("D"));
    stack()->topViewController()->push(list("E"));
    hand.wait(100);
    for (int tap = 0; tap < 2; ++tap) { // a double click is one way back
        hand.tap(*ControllerUtility::splitViewController()->topBar()->leftButtons().at(0));
        hand.wait(100);
    }
    settle();
    EXPECT_EQ(title(), "D");
    // The tabs and D remain: the first tap closed E before it had arrived, and the second must not
    // close D.
    EXPECT_THAT(stack()->viewControllers(), SizeIs(2));
}

TEST_F(Pad, ASwipeRightAfterTheWayBackLeavesTheRootInPlace) {
    showTabs();
    push(list("D"));
    hand.key(Qt::Key_Escape);
    hand.wait(50);
    // D is still on its way out, so this swipe must not take hold of the root that comes up
    // beneath.
    hand.fling({300, 300}, {900, 300});
    settle();
    EXPECT_THAT(stack()->viewControllers(), SizeIs(1));
    EXPECT_EQ(stack()->topViewController()->view()->frame().topLeft(), QPointF());
}

TEST_F(Pad, ATabThatIsTappedWhileItsScreenComesBackBringsItsButtons) {
    const auto tabs = showTabs();
    // The tabs start on b, so that the button of a gets into the bar only by the tap during the
    // slide.
    tabs->scrollToTabId(1);
    a->setHeaderRightImage(UIImage::named("btn_back"));
    push(list("D"));
    hand.key(Qt::Key_Escape);
    hand.wait(200);
    hand.tap("Tab 0");
    settle();
    EXPECT_EQ(title(), "Tabs");
    EXPECT_THAT(tabs->navigationItem()->rightButtonItems(), SizeIs(1));
}

TEST_F(Pad, AnOnlineListOpensTheScreenOfItsKind) {
    auto &screens = sharedScreens();
    // Gives a factory that takes any argument and opens a list of that name, so the title tells
    // which factory was chosen.
    const auto named = [this](const char *name) { return [this, name](const auto &) { return list(name); }; };
    screens.onlineSongs = named("songs");
    screens.plaza = named("plaza");
    screens.radio = named("radio");
    screens.songListGrid = named("grid");
    screens.songListCategories = named("categories");
    screens.singers = named("singers");
    screens.musicVideos = named("videos");
    screens.timeline = [this](const Timeline &timeline) {
        return list(QString("timeline %1").arg(timeline.exposedContentType));
    };
    show(a);
    const struct {
        int type, style;
        const char *title;
    } cases[] = {{0, 2, "songs"},      {5, 7, "plaza"},   {4, 5, "radio"},  {7, 5, "grid"},
                 {7, 4, "categories"}, {7, 7, "singers"}, {0, 6, "videos"}, {8, 11, "timeline 3"},
                 {9, 5, "timeline 2"}, {8, 5, "A"}};
    for (const auto &one : cases) {
        const auto online = std::make_shared<OnlineListInfoModel>();
        online->type = one.type;
        online->style = one.style;
        ControllerUtility::pushOnlineMusicController(a.get(), online, "poster");
        settle();
        EXPECT_EQ(title(), one.title);
        stack()->popViewControllerAnimated(false);
    }
    ControllerUtility::pushTimeLineFrom(a.get());
    EXPECT_THAT(askedOfThePad, ElementsAre("log-in"));
}

} // namespace
