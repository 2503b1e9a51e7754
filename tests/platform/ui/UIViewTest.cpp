#include "platform/ui/UIView.h"
#include "platform/core/ManualClock.h"
#include "platform/ui/UIWindow.h"

#include <QPainter>
#include <QWidget>
#include <gtest/gtest.h>

namespace {

class DrawnView : public UIView {
public:
    void drawRect(QPainter &painter, const QRectF &dirty) override {
        drawn.push_back(dirty);
        painter.fillRect(dirty, Qt::red);
    }
    std::vector<QRectF> drawn;
};

} // namespace

TEST(UIView, AutoresizingSharesTheDifferenceBySize) {
    struct Case {
        Flexibles flexibles;
        QRectF before, after;
    };
    const Case cases[] = {
        {{}, {10, 10, 20, 20}, {10, 10, 20, 20}},
        {Flexible::LeftMargin, {10, 10, 20, 20}, {110, 10, 20, 20}},
        {Flexible::Width | Flexible::Height, {10, 10, 20, 20}, {10, 10, 120, 70}},
        {Flexible::LeftMargin | Flexible::RightMargin, {10, 0, 80, 20}, {60, 0, 80, 20}},
        {Flexible::Width, {0, 0, 0, 20}, {0, 0, 100, 20}},
    };
    for (const auto &one : cases) {
        const auto parent = make<UIView>({0, 0, 100, 50});
        const auto child = make<UIView>(one.before);
        child->setAutoresizing(one.flexibles);
        parent->addSubview(child);
        parent->setFrame({0, 0, 200, 100});
        EXPECT_EQ(child->frame(), one.after) << int(one.flexibles);
    }
}

TEST(UIView, FrameIsTheBoxAroundTheTransformedView) {
    const auto view = make<UIView>({0.1, 0.7, 100, 50});
    EXPECT_EQ(view->frame(), QRectF(0.1, 0.7, 100, 50));
    view->setFrame({0, 0, 100, 50});
    view->setTransform(QTransform::fromScale(0.5, 0.5));
    EXPECT_EQ(view->frame(), QRectF(25, 12.5, 50, 25));
    view->setFrame({0, 0, 100, 50});
    EXPECT_EQ(view->bounds().size(), QSizeF(200, 100));
    EXPECT_EQ(view->frame(), QRectF(0, 0, 100, 50));
}

TEST(UIView, OnlyThePictureTravels) {
    ManualClock clock;
    const auto window = make<UIWindow>({0, 0, 200, 100});
    const auto view = make<UIView>({0, 0, 10, 10});
    view->setBackground(QColor(Qt::white));
    window->addSubview(view);
    window->makeKeyAndVisible();

    int done = 0;
    UIView::animate(
        0.3,
        [&] {
            view->setFrame({100, 0, 10, 10});
        },
        [&](bool finished) { done += finished ? 1 : 100; });
    EXPECT_EQ(view->frame().x(), 100);
    EXPECT_TRUE(view->isTravelling());
    clock.advance(Milliseconds(150));
    const auto halfWay = window->surface().grab().toImage();
    EXPECT_EQ(halfWay.pixelColor(55, 5), QColor(Qt::white));
    EXPECT_EQ(halfWay.pixelColor(105, 5), QColor(Qt::black));
    EXPECT_EQ(done, 0);
    clock.advance(Milliseconds(150));
    EXPECT_EQ(done, 1);
    EXPECT_EQ(window->surface().grab().toImage().pixelColor(105, 5), QColor(Qt::white));
}

TEST(UIView, DrawsOnlyWhatIsMarked) {
    ManualClock clock;
    const auto window = make<UIWindow>({0, 0, 200, 100});
    const auto view = make<DrawnView>({0, 0, 100, 100});
    window->addSubview(view);
    window->makeKeyAndVisible();
    clock.advance(Milliseconds(50));
    ASSERT_EQ(view->drawn.size(), 1u);
    view->setNeedsDisplay({0, 0, 10, 10});
    view->setNeedsDisplay({20, 0, 10, 10});
    view->setCenter({100, 50});
    clock.advance(Milliseconds(50));
    ASSERT_EQ(view->drawn.size(), 2u);
    EXPECT_EQ(view->drawn.back(), QRectF(0, 0, 30, 10));
}
