/*
 * Measures the painting of a window into an image in memory, for a table that scrolls and for a
 * screen that slides over another. Each benchmark builds its window, changes it in the loop and
 * asks Frames for the next picture, which first moves a manual clock on by a fixed step. Songs
 * supplies the rows for the tables of both.
 */
#include "platform/core/ManualClock.h"
#include "platform/ui/drawing/ViewPainter.h"
#include "platform/ui/scrolling/UITableView.h"
#include "platform/ui/window/UIWindow.h"
#include "support/OffscreenApplication.h"

#include <QPainter>
#include <QWidget>
#include <benchmark/benchmark.h>

// What one frame costs on a pad: 1024 × 768 points at two pixels a point.

namespace {

constexpr QRectF Screen(0, 0, 1024, 768);

class Frames {
public:
    // The image has 2048 × 1536 pixels, but its ratio of 2 lets the painter work in points. The
    // window is held by reference and must outlive this object.
    explicit Frames(UIWindow &window) : window_(window) {
        canvas_.setDevicePixelRatio(2);
        canvas_.fill(Qt::white);
    }

    // One sixtieth of a second later, the whole window painted anew.
    void next() {
        clock.advance(Milliseconds(17));
        QPainter painter(&canvas_);
        ViewPainter(painter).paint(window_);
    }

    ManualClock clock;

private:
    UIWindow &window_;
    QImage canvas_{Screen.size().toSize() * 2, QImage::Format_RGB32};
};

struct Songs : UITableViewDelegate {
    std::vector<UIImage> covers;
    Songs() {
        for (int i = 0; i < 20; ++i) {
            QImage cover(88, 88, QImage::Format_RGB32);
            // The hues run from 0 to 19 × 18 = 342, within the 0 to 359 that HSV allows, so each
            // cover has its own colour.
            cover.fill(QColor::fromHsv(i * 18, 160, 200));
            covers.emplace_back(cover, 2);
        }
    }
    int numberOfRows(UITableView &, int) override { return 100'000; }
    CellPtr cellForRow(UITableView &table, IndexPath path) override {
        // A cell from the table may still show another row, so the picture and both texts are set
        // anew each time. A new cell is made only when none can be reused.
        auto cell = table.dequeue("song");
        if (!cell)
            cell = make<UITableViewCell>({}, UITableViewCell::Subtitle, "song");
        cell->imageView().setImage(covers[static_cast<std::size_t>(path.row) % covers.size()]);
        cell->textLabel().setText(QString("第 %1 首歌 Song number %1").arg(path.row));
        cell->detailTextLabel().setText(QString("歌手 Artist %1 - 专辑 Album").arg(path.row % 700));
        return cell;
    }
};

void scrollTable(benchmark::State &state) {
    startOffscreenApplication(1);
    const auto songs = std::make_shared<Songs>();
    const auto window = make<UIWindow>(Screen);
    const auto table = make<UITableView>(Screen);
    table->setDelegate(songs);
    window->addSubview(table);
    window->makeKeyAndVisible();
    Frames frames(*window);
    double offset = 0;
    for (auto _ : state) {
        // Moved before painting: the first frame shows offset 31, the tenth 310.
        table->setContentOffset({0, offset += 31});
        frames.next();
    }
}
BENCHMARK(scrollTable)->Unit(benchmark::kMillisecond);

void pushScreen(benchmark::State &state) {
    startOffscreenApplication(1);
    const auto songs = std::make_shared<Songs>();
    const auto window = make<UIWindow>(Screen);
    std::vector<std::shared_ptr<UITableView>> screens;
    for (int i = 0; i < 2; ++i) {
        const auto &table = screens.emplace_back(make<UITableView>(Screen));
        table->setDelegate(songs);
        window->addSubview(table);
    }
    window->makeKeyAndVisible();
    Frames frames(*window);
    bool there = false;
    for (auto _ : state) {
        // The direction turns only when the last slide is over. At 17 ms a frame, 0.35 seconds
        // take about 21 frames, so the loop goes back and forth for as long as it runs.
        if (!screens[1]->isTravelling()) {
            there = !there;
            UIView::animate(0.35, [&] {
                // When there is true, the upper screen leaves to the right and the lower one grows
                // to full size and opacity. Otherwise the upper one comes back, and the lower one
                // shrinks to 0.9 and fades to half.
                screens[1]->setFrame(there ? Screen.translated(1024, 0) : Screen);
                screens[0]->setAlpha(there ? 1 : 0.5);
                screens[0]->setTransform(there ? QTransform() : QTransform::fromScale(0.9, 0.9));
            });
        }
        frames.next();
    }
}
BENCHMARK(pushScreen)->Unit(benchmark::kMillisecond);

} // namespace
