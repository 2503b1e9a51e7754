#include "lyrics/screens/LyricView.h"
#include "pictures/PictureManager.h"
#include "platform/core/ManualClock.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/window/UIWindow.h"
#include "support/OffscreenApplication.h"
#include "support/SongWithCover.h"
#include "support/TemporaryHome.h"

#include <QBuffer>
#include <benchmark/benchmark.h>

// On an upright pad at two pixels a point. The CPU column is the main thread's.

namespace {

QImage photograph(QSize size) {
    QImage pixels(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            pixels.setPixel(x, y, qRgb(x / 12, y / 12, (x ^ y) % 64));
    return pixels;
}

LyricDataPtr longLyric() {
    QString text;
    for (int line = 0; line < 120; ++line) {
        text += QString::asprintf("\n[00:%d]", 4 * line);
        // No character comes twice, so none is in the glyph cache when its line comes into sight.
        for (int word = 0; word < 15; ++word)
            text += QString("<260>") + QChar(0x4E00 + 7 * (15 * line + word));
    }
    const auto lyric = std::make_shared<LyricData>();
    lyric->parseText(text, true, 480'000);
    return lyric;
}

// A frame from the new play position to the window's pixels:
// scrolling, karaoke, shadow and glow over a picture.
void lyricFrame(benchmark::State &state, LyricDisplayMode mode, double height) {
    startOffscreenApplication();
    const TemporaryHome home;
    ManualClock clock;
    const auto window = make<UIWindow>(QRectF(0, 0, 768, 1024));
    window->add<UIImageView>(window->bounds(), UIImage(photograph({1536, 2048}), 2));
    const auto view = window->add<LyricView>({34, 120, 700, height});
    view->setStyles({systemFont(22), Qt::white, Qt::black}, {systemFont(26), Qt::yellow, Qt::black, Qt::red});
    view->setKalaOK(true);
    view->setMtvStroke(true);
    view->setLyricDisplayMode(mode);
    view->setLyricData(longLyric());
    window->makeKeyAndVisible();
    int time = 60'000;
    const auto frame = [&] {
        const double before = threadMilliseconds();
        view->setCurPlayingTime(time += 17);
        clock.advance(Milliseconds(17));
        QCoreApplication::processEvents();
        return threadMilliseconds() - before;
    };
    for (int first = 0; first < 300; ++first) // they paint the whole window and fill the glyph cache
        frame();
    std::vector<double> costs;
    for (auto _ : state)
        costs.push_back(frame());
    state.counters["p99_ms"] = percentile(costs, 99);
    state.counters["worst_ms"] = costs.back();
    time += 200'000; // every row in sight is new
    state.counters["seek_ms"] = frame();
}
BENCHMARK_CAPTURE(lyricFrame, normal, LyricDisplayMode::Normal, 720)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1500);
BENCHMARK_CAPTURE(lyricFrame, mtv, LyricDisplayMode::Mtv, 100)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1500);

// From the song to its cover of 3000 × 3000 pixels at the size of the page.
void largeCover(benchmark::State &state) {
    startOffscreenApplication();
    const TemporaryHome home;
    QBuffer jpeg;
    photograph({3000, 3000}).save(&jpeg, "JPEG");
    const auto song = songWithCover({"Thaw"}, jpeg.data());
    auto &manager = PictureManager::sharedPictureManager();
    for (auto _ : state) {
        manager.imageCaches().covers.clear();
        manager.loadImage(PictureMarker::Embedded, song, {1000, 1000}, [](UIImage) {});
        RunLoop::settle();
    }
}
BENCHMARK(largeCover)->Unit(benchmark::kMillisecond)->Iterations(10);

} // namespace
