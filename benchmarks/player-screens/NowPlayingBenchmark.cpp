/*
 * Plays a generated song in the real player screens and measures the processor time that this
 * takes over ten seconds. The audio and lyric files are written into a temporary home, playback
 * starts, the wanted sight is brought up, and only after a pause does the counting begin. The
 * event loop runs through all the waits, so timers and painting go on. At the end the position and
 * the lyric are checked, since a silent failure would look cheap.
 */
#include "library/lists/ListManager.h"
#include "lyrics/screens/LyricView.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/JoinPlayerScreens.h"
#include "player-screens/now-playing/MusicPlayerController.h"
#include "player-screens/now-playing/MusicPlayerPortraitView.h"
#include "player-screens/now-playing/PageView.h"
#include "screen-framework/MusicPlayerSlide.h"
#include "screen-framework/SharedScreens.h"
#include "support/OffscreenApplication.h"
#include "support/SongWithCover.h"
#include "support/TemporaryHome.h"

#include <QBuffer>
#include <QTimer>
#include <benchmark/benchmark.h>

// The share of one core that the whole program takes while it plays an MP3 with a cover and a lyric, in real
// time, on a lying pad at two pixels a point. It should stay below 5 %.

namespace {

enum class Sight { MainPage, LyricPage, Minimised };

MediaItemPtr songWithLyric() {
    QImage pixels(1000, 1000, QImage::Format_RGB32);
    pixels.fill(Qt::darkCyan);
    QBuffer cover;
    pixels.save(&cover, "JPEG");
    const auto path = songWithCover({"Thaw"}, cover.data())->absoluteUrl().toLocalFile();
    auto tagged = contentsOf(path);
    // Finds where the sound begins, by 64 bytes that lie 200 bytes into it. If they are found at
    // 50,200, the file is cut at 50,000: the tags and the cover stay, and another sound is put
    // behind them 30 times.
    tagged.truncate(tagged.indexOf(testSound().mid(200, 64)) - 200);
    writeFile(path, tagged + testSound("mp3-128-joint.mp3").repeated(30));

    QString lyric;
    for (int line = 0; line < 40; ++line) {
        lyric += QString::asprintf("\n[00:%d]", 4 * line);
        // Steps of 7 from U+4E00 give 480 different Chinese characters, so no glyph comes twice.
        for (int word = 0; word < 12; ++word)
            lyric += QChar(0x4E00 + 7 * (12 * line + word));
    }
    writeFile(Home::documents() + "/Thaw.lrc", lyric.toUtf8());
    return ConcreteMediaItem::concreteMediaItemWithFilePath(path, {});
}

void runFor(int seconds) {
    // A plain sleep would hold up the events of this thread, and with them the work that is to be
    // measured.
    QEventLoop loop;
    QTimer::singleShot(1000 * seconds, &loop, &QEventLoop::quit);
    loop.exec();
}

void nowPlaying(benchmark::State &state, Sight sight) {
    constexpr int Seconds = 10;
    startOffscreenApplication();
    qputenv("ORVAN_AUDIO", "silent");
    const TemporaryHome home;
    ListManager::shared().ensureDBExecutable();
    joinPlayerScreens();
    const auto window = make<UIWindow>(QRectF(0, 0, 1024, 768));
    const auto root = make<UIViewController>();
    window->setRootViewController(root);
    window->makeKeyAndVisible();
    const auto bar = sharedScreens().padPlayerBar({0, 692, 1024, 76}, {});
    const auto slide = make<MusicPlayerSlide>(root, bar);

    auto &player = AuMusicPlayer::shared();
    const auto song = songWithLyric();
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    slide->showMusicPlayer();
    runFor(1);
    player.seek(30);
    const auto &lyricPage = MusicPlayerController::sharedMusicPlayerController()->portraitView().lyricView();
    // Scrolls the pager to the place of the lyric page. The minimised sight passes here too, so it
    // is the lyric page that is open when the program resigns.
    if (sight != Sight::MainPage)
        dynamic_cast<UIScrollView &>(*lyricPage->superview()).setContentOffset(lyricPage->frame().topLeft());
    if (sight == Sight::Minimised)
        Notices::WillResignActive.post();
    // Lets the work of the seek and the change of page die down before counting.
    runFor(2);

    // Processor time of all threads of the process, not time on the wall: 0.5 seconds used in 10
    // make 5 %. Dividing by one stretch is right only because each sight is registered with a
    // single iteration.
    const auto before = std::clock();
    for (auto _ : state)
        runFor(Seconds);
    state.counters["percent_of_core"] =
        100.0 * static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC / Seconds;
    // The song was set to second 30 before the count, so after ten more seconds of playing it must
    // have reached 40.
    if (player.currentTime() < 30 + Seconds || !lyricPage->lyricShow()->lyricData())
        state.SkipWithError("the song has not played with its lyric");
    window->setRootViewController(nullptr);
}
BENCHMARK_CAPTURE(nowPlaying, mainPage, Sight::MainPage)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(nowPlaying, lyricPage, Sight::LyricPage)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(nowPlaying, minimised, Sight::Minimised)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace
