/*
 * Checks that views, controllers and deferred callbacks cope with each other's end and with
 * changes at awkward moments. One controller fills a table and a collection from the same list of
 * names, and a hook lets a test change that list while a cell is being fetched. Closing the screen
 * drops the window's and the fixture's hold on the controller, after which owned callbacks must
 * fall silent and cells left behind must still work. The last tests cover turning, anchor points
 * and misuse that ends the program.
 */
#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/scrolling/UICollectionView.h"
#include "platform/ui/scrolling/UITableView.h"
#include "support/Hand.h"

#include <QRegularExpression>
#include <gmock/gmock.h>
#include <thread>

namespace {

using testing::ElementsAre;

class Tile : public UICollectionReusableView {
public:
    void init() override {
        UICollectionReusableView::init();
        title = add<UILabel>({0, 0, 50, 20}, systemFont(12), Qt::black, Alignment::Center);
    }
    std::shared_ptr<UILabel> title;
};

// Adds nothing to the cell, but gives dequeue and find a type of its own to ask for.
class Row : public UITableViewCell {};

// A screen with a table above a collection, both of its names.
class Names : public UIViewController, public UITableViewDelegate, public UICollectionViewDelegate {
public:
    void viewDidLoad() override {
        table = view()->add<UITableView>({0, 0, 320, 240});
        // Passed on weakly, so the table the controller holds doesn't hold the controller in
        // return.
        table->setDelegate(weak(this));
        tiles =
            view()->add<UICollectionView>({0, 240, 320, 240}, std::make_shared<UICollectionViewFlowLayout>());
        tiles->setDelegate(weak(this));
    }
    int numberOfRows(UITableView &, int) override { return static_cast<int>(names.size()); }
    CellPtr cellForRow(UITableView &, IndexPath path) override {
        const auto row = table->dequeue<Row>();
        row->textLabel().setText(names.at(path.row));
        // Runs with the cell filled but not yet handed over, the moment at which a reload is most
        // awkward for the table.
        whileFetching("row");
        return row;
    }
    void didSelect(UITableView &, IndexPath path) override { chosen.append(names.at(path.row)); }
    int numberOfItems(UICollectionView &, int) override { return static_cast<int>(names.size()); }
    ItemPtr cellForItem(UICollectionView &, IndexPath path) override {
        const auto tile = tiles->dequeue<Tile>();
        // An index beyond the names is reported as a failure, while value() gives an empty string
        // for it, so the test can go on. The capitals tell a tile's text from a row's.
        EXPECT_LT(path.row, names.size());
        tile->title->setText(names.value(path.row).toUpper());
        whileFetching("tile");
        return tile;
    }

    QStringList names{"Anna", "Ben", "Cleo"};
    QStringList chosen;
    std::function<void(const QString &kind)> whileFetching = [](const QString &) {};
    std::shared_ptr<UITableView> table;
    std::shared_ptr<UICollectionView> tiles;
};

class Screens : public testing::Test {
protected:
    Screens() {
        window->setRootViewController(screen);
        window->makeKeyAndVisible();
    }
    // The window lets go first, then the fixture, and running what is pending lets the work
    // already queued drop its hold as well.
    void close() {
        window->setRootViewController(nullptr);
        screen.reset();
        RunLoop::runPending();
    }
    // Keeps texts that begin with a capital letter from A to Z.
    QStringList names() { return hand.texts().filter(QRegularExpression("^[A-Z]")); }

    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 320, 480});
    Hand hand{*window};
    std::shared_ptr<Names> screen = make<Names>();
};

TEST_F(Screens, ThatAreGoneHearNothingOfTheirDeferredWork) {
    int heard = 0;
    const Owner owner = weak(screen.get());
    UIView::animate(
        1, [&] { screen->table->setAlpha(0); }, {owner, [&](bool) { ++heard; }});
    screen->tiles->addAnimation("turn", {.kind = LayerAnimation::Rotation,
                                         .values = {0, 1},
                                         .duration = 1,
                                         .stopped = {owner, [&](bool) { ++heard; }}});
    // Four callbacks with the same owner are now waiting. Exactly one gets through while the
    // screen closes, and none later.
    RunLoop::onMain({owner, [&] { ++heard; }});
    RunLoop::whenIdle({owner, [&] { ++heard; }});
    close();
    EXPECT_EQ(heard, 1) << "it lived to the end of its turn";
    // Two seconds outlast both animations of one second, whose ends would be heard by now.
    hand.wait(2000);
    EXPECT_EQ(heard, 1);
}

TEST_F(Screens, MayReloadWhileACellIsFetched) {
    for (const QString kind : {"tile", "row"}) {
        screen->names = {"Anna", "Ben", "Cleo"};
        screen->whileFetching = [&](const QString &fetched) {
            // The reload below fetches cells again and so comes back here. The single name left
            // stops it from reloading without end.
            if (fetched != kind || screen->names.size() == 1)
                return;
            screen->names = {"Dora"};
            screen->table->reloadData();
            screen->tiles->reloadData();
        };
        screen->table->reloadData();
        screen->tiles->reloadData();
        hand.wait(100);
        EXPECT_THAT(names(), ElementsAre("Dora", "DORA"));
    }
}

TEST_F(Screens, MayLeaveACellBehind) {
    // These pointers keep the two cells alive beyond their table, collection and delegate. Layout
    // and a tap must then do without those.
    const std::vector<ViewPtr> cells{hand.find<Row>("Ben"), hand.find<Tile>("BEN")};
    close();
    for (const auto &cell : cells) {
        window->addSubview(cell);
        cell->setFrame({0, 100, 200, 50});
        cell->layoutIfNeeded();
        hand.tap(*cell);
    }
    EXPECT_THAT(names(), ElementsAre("Ben", "BEN"));
}

TEST_F(Screens, ShowAHeaderAboveTheirRowsAndReloadSingleOnes) {
    const auto ben = hand.middleOf(*hand.find("Ben"));
    screen->table->setHeaderView(
        make<UILabel>({0, 0, 320, 44}, systemFont(17), Qt::black, Alignment::Left, "Head"));
    EXPECT_TRUE(hand.sees("Head"));
    // The header pushes the rows down by 44, so where Ben was there is now Anna.
    hand.tap(ben);
    screen->names = {"Ada", "Bob", "Cy"};
    // Just row 1 is fetched again. Rows 0 and 2 still show Anna and Cleo, but a tap on Cleo looks
    // up row 2 in the new names and notes "Cy".
    screen->table->reloadRows({{0, 1}}, UITableView::Fade);
    hand.wait(500);
    hand.tap("Cleo");
    EXPECT_THAT(screen->chosen, ElementsAre("Anna", "Cy"));
    EXPECT_TRUE(hand.sees("Anna") && hand.sees("Bob") && !hand.sees("Ben"));
    screen->table->setHeaderView(nullptr);
    EXPECT_EQ(hand.middleOf(*hand.find("Bob")), ben);
    EXPECT_FALSE(hand.sees("Head"));
}

TEST_F(Screens, TurnWithTheWindowAndViewsAboutTheirAnchor) {
    window->turnTo(Orientation::LandscapeLeft);
    EXPECT_EQ(screen->view()->bounds().size(), QSizeF(480, 320));

    const auto needle = screen->view()->add<UIView>({100, 100, 40, 10});
    // The view's position stays at its former middle, 120, 105, and the anchor is laid on it. The
    // middle of the left edge is now there, so the frame runs from x 120.
    needle->setAnchorPoint({0, 0.5});
    EXPECT_EQ(needle->frame(), QRectF(120, 100, 40, 10));
    // A quarter turn about 120, 105 lets the 40 points run downwards and the 10 lie across, 5 to
    // each side: x from 115, y from 105.
    needle->setTransform(QTransform().rotate(90));
    EXPECT_EQ(needle->frame(), QRectF(115, 105, 10, 40));
}

TEST(MisuseDeathTest, OfViewsEndsTheProgram) {
    // Runs the test program anew for each death test instead of just forking, which matters in a
    // process that may have other threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // No shared pointer owns the object while its constructor runs, so a weak one can't be had
    // yet. Such set-up belongs in init(), as Tile does it.
    struct Hasty : UIButton {
        Hasty() {
            addTarget(
                weak(this), [](UIControl &) {});
        }
    };
    EXPECT_DEATH(make<Hasty>({}), "use init");
    const auto label = make<UILabel>({});
    EXPECT_DEATH(std::thread([&] { label->setText("late"); }).join(), "outside the main thread");
}

} // namespace
