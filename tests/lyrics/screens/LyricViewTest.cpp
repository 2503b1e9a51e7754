/*
 * Sets exact playing times on a lyric view, without a player, and checks where its rows stand, how
 * they are coloured and how much of them is sung. show() parses a text into lyric data and gives
 * it to the view; each setCurPlayingTime then decides the layout for that millisecond. Most tests
 * use letters of even width, so positions can be worked out by hand, while the last ones compare
 * finished pictures drawn with real fonts.
 */
#include "lyrics/screens/LyricView.h"
#include "lyrics/screens/LyricLineView.h"
#include "support/EvenLetters.h"
#include "support/Hand.h"
#include "support/TemporaryHome.h"

#include <QPainter>
#include <gmock/gmock.h>

namespace {

using testing::UnorderedElementsAre;

class LyricViewTest : public testing::Test {
protected:
    LyricViewTest() { window->makeKeyAndVisible(); }

    // The lyric belongs to a song of one minute. With trc set, the numbers in angle brackets are
    // the milliseconds that each part of a line takes.
    void show(const QString &text, bool trc = false) {
        const auto lyric = std::make_shared<LyricData>();
        lyric->parseText(text, trc, 60'000);
        view->setLyricData(lyric);
    }
    // Throws when there is no such row.
    LyricLineView &line(const QString &text) {
        const auto found = hand.find<LyricLineView>(text);
        return found ? *found : throw std::out_of_range(text.toStdString());
    }
    // A row's frame reaches beyond its letters by a margin on each side. This gives the place of
    // the letters themselves, in the coordinates of the view.
    QPointF origin(const QString &text) {
        return line(text).frame().topLeft() + QPointF(LyricLineView::Margin, LyricLineView::Margin);
    }
    QStringList rows() {
        QStringList all;
        for (const auto &one : hand.findAll<LyricLineView>())
            all += one->readableText();
        return all;
    }

    const TemporaryHome home;
    const std::shared_ptr<UIWindow> window = make<UIWindow>(QRectF(0, 0, 320, 300));
    const std::shared_ptr<LyricView> view = window->add<LyricView>({0, 40, 200, 200});
    Hand hand{*window};
};

// Rows are 26 points apart, and one that begins stands at 106.
class EvenLyricView : public LyricViewTest {
protected:
    EvenLyricView() { show("[00:02]one\n[00:06]two\n[00:10]three\n[00:10.4]four\n[00:20]five"); }

    // Constructed before the constructor body runs, so the letters are already even when show()
    // lays out the rows. Each is 10 points wide: "five" takes 40.
    const EvenLetters letters;
};

TEST_F(EvenLyricView, RowsGlideAndColoursFade) {
    // With slow scrolling a row moves all the time: "one" begins at 2000, so at 1000 it is half a
    // row short of its place, 106 + 13 = 119. Otherwise a row is only half way when it begins and
    // arrives later: "two" 500 ms after 6000, but "three" already after 200, half of the 400 ms
    // until "four".
    const struct {
        bool slow;
        int time;
        const char *row;
        double y;
    } cases[] = {{true, 0, "one", 132},    {true, 1000, "one", 119},     {true, 6000, "two", 106},
                 {true, 8000, "two", 93},  {false, 6000, "two", 119},    {false, 6500, "two", 106},
                 {false, 9000, "two", 93}, {false, 10'200, "three", 106}};
    for (const auto &one : cases) {
        view->setSlowScroll(one.slow);
        view->setCurPlayingTime(one.time);
        EXPECT_EQ(origin(one.row).y(), one.y) << one.time;
    }
    view->setCurPlayingTime(6250);
    // 250 ms after "two" begins it has a quarter of the lit colour, and "one" has lost as much.
    EXPECT_NEAR(line("two").color().blueF(), 0.25, 0.01);
    EXPECT_NEAR(line("one").color().blueF(), 0.75, 0.01);

    view->setFading(false);
    // Without fading the colour changes exactly at the start of a line. Before the first line no
    // row is lit, and a time beyond the song keeps the last one.
    for (const auto &[time, lit] : {std::pair{5999, "one"}, {6000, "two"}, {1999, ""}, {70'000, "five"}}) {
        view->setCurPlayingTime(time);
        for (const auto &text : rows())
            EXPECT_EQ(line(text).color() == Qt::blue, text == lit) << time;
    }
    // "five" is 40 wide in a view of 200, which leaves 160 points: none, half or all of them stand
    // to its left.
    for (const auto &[alignment, x] :
         {std::pair{Alignment::Left, 0}, {Alignment::Center, 80}, {Alignment::Right, 160}}) {
        view->setAlignment(alignment);
        EXPECT_EQ(origin("five").x(), x);
    }
}

TEST_F(EvenLyricView, KaraokeRunsThroughTheRowsOfALine) {
    view->setKalaOK(true);
    view->setCurPlayingTime(8000);
    // Without times for single words, the singing is spread evenly over the line: 2000 of 4000 ms
    // is half of 30 points.
    EXPECT_EQ(line("two").sungWidth(), 15);
    // At 270 points the line breaks into two rows. The first is sung by 3000; at 4000 half of the
    // last 2000 ms is over, hence 65 of the 130 points in the second.
    show("[00:01]<1000>first half <1000>of <2000>the long line", true);
    view->setCurPlayingTime(4000);
    EXPECT_EQ(line("first half of").sungWidth(), 130);
    EXPECT_EQ(line("the long line").sungWidth(), 65);

    view->setFrame({0, 40, 300, 200});
    view->setFontSize(20, 24);
    // In a wider view the line fits on one row: 14 letters with the space make 140 points, and the
    // 65 from before are added.
    EXPECT_EQ(line("first half of the long line").sungWidth(), 205);
}

TEST_F(EvenLyricView, ADragSeeksAndHoldsThePlayPositionOff) {
    std::vector<int> seeks;
    view->guageValueChangedByDragLyric = {Unowned, [&](int time) { seeks.push_back(time); }};
    view->setCurPlayingTime(2000);
    view->onTouchEventDragBegin({0, 100});
    view->onTouchEventDraging({0, 100 - 1.5 * 26});
    // Playback goes on during the drag, but the rows have to stay where the finger has put them.
    view->setCurPlayingTime(2100);
    EXPECT_EQ(origin("one").y(), 106 - 1.5 * 26);
    // These two jumps lead beyond the first and the last row and do not count. The drag still
    // stands 1.5 rows after "one", half way between "two" at 6000 and "three" at 10,000, so it
    // seeks to 8000. Ending twice seeks once.
    view->onTouchEventDraging({0, 200});
    view->onTouchEventDraging({0, -900});
    view->onTouchEventDragEnd(true);
    view->onTouchEventDragEnd(true);
    EXPECT_EQ(seeks, std::vector{8000});

    view->onTouchEventDragBegin({0, 100});
    view->onTouchEventDraging({0, 200});
    view->setCurPlayingTime(8100);
    // A drag ended with false seeks nowhere, and the view goes on with the time it was given
    // meanwhile.
    view->onTouchEventDragEnd(false);
    EXPECT_EQ(view->curPlayingTime(), 8100);
    EXPECT_EQ(seeks, std::vector{8000});
}

TEST_F(EvenLyricView, TheSingleModeShowsTheCurrentRowAndThePromptNone) {
    view->setCurPlayingTime(6500);
    view->setLyricDisplayMode(LyricDisplayMode::Single);
    // At 6500 the change of rows is half done, so the former row is still there at half strength.
    EXPECT_THAT(rows(), UnorderedElementsAre("one", "two"));
    EXPECT_NEAR(line("one").color().alphaF(), 0.5, 0.01);
    view->setDisplayPrompt(true);
    // The prompt needs both the switch and a lyric without timed lines; a text without time tags
    // yields no rows.
    EXPECT_FALSE(hand.sees("暂无歌词"));
    show("Only words");
    EXPECT_TRUE(hand.sees("暂无歌词"));
    EXPECT_TRUE(rows().isEmpty());
}

TEST_F(EvenLyricView, AShadowFadesWithItsLetters) {
    const LyricView::Style style{.color = Qt::white, .shadow = Qt::black};
    view->setStyles(style, style);
    view->setLyricDisplayMode(LyricDisplayMode::Single);
    // Returns the strongest alpha in the drawn row. The picture starts transparent, so only
    // letters and shadow count, and 32-bit pixels leave no gap between lines, so one range covers
    // them all.
    const auto strongestPixelAt = [&](int time) {
        view->setCurPlayingTime(time);
        auto &row = line("two");
        QImage pixels(row.bounds().size().toSize(), QImage::Format_ARGB32_Premultiplied);
        pixels.fill(Qt::transparent);
        QPainter painter(&pixels);
        row.drawRect(painter, row.bounds());
        const auto *const first = reinterpret_cast<const QRgb *>(pixels.constBits());
        return qAlpha(*std::max_element(first, first + pixels.width() * pixels.height()));
    };
    // 50 ms into the fade the letters have about 5 percent of their strength. A shadow drawn at
    // full strength would show far above this limit.
    EXPECT_LT(strongestPixelAt(6050), 50);
    EXPECT_GT(strongestPixelAt(8000), 200);
}

TEST_F(EvenLyricView, MtvLinesTakeTurnsSlideAndCountDown) {
    view->setLyricDisplayMode(LyricDisplayMode::Mtv);
    // The line that has ended is replaced while the other is being sung: "three" comes 500 ms
    // after "two" begins. The last change comes after 200 ms, since "three" lasts only 400.
    for (const auto &[time, upper, lower] : {std::tuple{0, "one", "two"},
                                             {6499, "one", "two"},
                                             {6500, "three", "two"},
                                             {10'199, "three", "two"},
                                             {10'200, "three", "four"}}) {
        view->setCurPlayingTime(time);
        EXPECT_THAT(rows(), UnorderedElementsAre(upper, lower)) << time;
        EXPECT_EQ(origin(upper), QPointF(6, 6));
        EXPECT_EQ(origin(lower), QPointF(194 - line(lower).textSize().width(), 174));
    }

    const QString wide(40, u'a');
    show("[00:00]<4000>" + wide + "\n[00:16]<500>b", true);
    // The line is 400 wide and sung at 100 points a second. At 1400 its sung edge is at 146 and
    // nothing slides yet; at 2000 it has slid by 59, which holds the edge at 147. Near the end it
    // stops with its last letter at 194, the right margin.
    for (const auto &[time, x] : {std::pair{1400, 6}, {2000, 6 - 59}, {3900, 194 - 400}}) {
        view->setCurPlayingTime(time);
        EXPECT_EQ(origin(wide).x(), x);
    }
    // One mark stands for each second begun before "b" at 16,000: with 4200 ms left there are
    // five, with 3999 four, with 1 one. With exactly 5000 left there are none yet, and the row is
    // empty.
    for (const auto &[time, marks] : {std::pair{11'000, 0}, {11'800, 5}, {12'001, 4}, {15'999, 1}}) {
        view->setCurPlayingTime(time);
        EXPECT_THAT(rows(), UnorderedElementsAre(QString(marks, u'●'), "b"));
    }

    show("[00:03]\n[00:20]<500>b", true);
    view->setCurPlayingTime(1000);
    EXPECT_THAT(rows(), UnorderedElementsAre("", "b")) << "nothing is counted down to yet";
}

TEST_F(EvenLyricView, NoFrameIsMadeWhileNothingMovesOrNobodySeesIt) {
    view->setSlowScroll(false);
    view->setCurPlayingTime(12'000);
    hand.wait(500);
    int frames = 0;
    Composer composer(*window, [&](const QRegion &) { ++frames; });
    // "four" has come to rest and "five" is not due yet, so new times alone must not cause a
    // frame. The first round is left out of the count, as it may still draw what came before.
    for (int time = 12'000; time < 19'000; time += 500) {
        view->setCurPlayingTime(time);
        composer.makeFrame();
        if (time == 12'000)
            frames = 0;
    }
    EXPECT_EQ(frames, 0);
    view->setCurPlayingTime(20'100);
    composer.makeFrame();
    EXPECT_EQ(frames, 1);

    const auto &five = line("five");
    const auto before = five.frame();
    // At x = 400 the view lies outside the window, which is 320 wide, so a new time does not move
    // its rows. At 20,100 "five" was still gliding, so its frame is out of date until scrolling by
    // the user brings the rows up to date.
    view->setFrame({400, 40, 200, 200});
    view->setCurPlayingTime(25'000);
    EXPECT_EQ(five.frame(), before);
    view->setUserScrollingView(true);
    EXPECT_NE(five.frame(), before);
}

TEST_F(LyricViewTest, ExpectedRowsAreDrawnAheadAndOthersForgotten) {
    const LyricRowLook plain{"Thaw", systemFont(16)};
    const LyricRowLook glowing{"Thaw", systemFont(16), {}, Qt::red};
    LyricRowPrefetcher prefetcher;
    prefetcher.expect({plain, glowing}, 1);
    // Replaces the earlier expectation before the loop has run: the plain look is dropped, and the
    // glowing one must match a direct drawing for 2, not for 1.
    prefetcher.expect({glowing}, 2);
    RunLoop::settle();
    EXPECT_TRUE(prefetcher.images(plain).letters.isNull());
    EXPECT_EQ(prefetcher.images(glowing).back.pixels(), LyricRowImages::draw(glowing, 2).back.pixels());
}

TEST_F(LyricViewTest, StripsOfKaraokeAddUpToTheWholePictureInEachMode) {
    const auto ground = make<UIView>(window->bounds());
    ground->setBackground(QColor(30, 44, 66));
    window->insertSubview(ground, 0);
    view->setStyles({systemFont(16), {220, 225, 230}, Qt::black},
                    {systemFont(19), {255, 205, 70}, Qt::black, {255, 150, 0}});
    view->setKalaOK(true);
    const QString text =
        "[00:01]<900>晚风把路灯一盏一盏吹亮\n[00:02]<900>The kettle hums a quarter tone flat\n"
        "[00:04]<1500>如果明天的雨下得<1500>比今天更长一些<2000>就把没说完的话都折成纸船\n"
        "[00:09]<2000>If the ferry is late and the harbour is dark <2000>I will stand on the wall with a "
        "bicycle light\n"
        "[00:24]<900>顺着河水漂到你身旁";
    for (const auto &[mode, name, height] : {std::tuple{LyricDisplayMode::Normal, "normal", 260},
                                             {LyricDisplayMode::Mtv, "mtv", 76},
                                             {LyricDisplayMode::Single, "single", 76}}) {
        view->setFrame(QRectF(10, 30, 300, height));
        view->setLyricDisplayMode(mode);
        view->setMtvStroke(true);
        // The times stop inside the first part of the third line, inside the second part of the
        // fourth, and in the long pause before the last, where the Mtv mode counts down.
        for (const int end : {5400, 12'300, 20'500}) {
            show(text, true);
            // Thirteen small steps lead up to the end, so the sung part grows piece by piece
            // instead of being drawn at once.
            for (int time = end - 1200; time <= end; time += 100) {
                view->setCurPlayingTime(time);
                RunLoop::settle(); // the coming rows are drawn in the background
                hand.wait(20);
            }
            const auto inStrips = hand.picture();
            hand.save(QString("lyric-%1-%2").arg(name).arg(end));
            // A fresh lyric has nothing drawn to build on, so this picture is made in one go. The
            // two must agree in each pixel; a seam or a strip painted twice would show here.
            show(text, true);
            view->setCurPlayingTime(end);
            EXPECT_TRUE(hand.picture() == inStrips) << name << end;
        }
    }
}

} // namespace
