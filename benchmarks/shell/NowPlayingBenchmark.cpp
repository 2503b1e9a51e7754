#include "lyrics/screens/LyricView.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/now-playing/MusicPlayerController.h"
#include "player-screens/now-playing/MusicPlayerPortraitView.h"
#include "player-screens/now-playing/PageView.h"
#include "support/MeasuredApplication.h"
#include "support/SongWithLyric.h"

#include <QTimer>
#include <benchmark/benchmark.h>

// The share of one core that the whole application takes while it plays an MP3 with a cover and a lyric, in
// real time, on a lying pad at two pixels a point. It should stay below 5 %, and minimised at that of the
// sound alone. The part of the main thread is what the screens cost.

namespace {

enum class Sight { MainPage, LyricPage, Minimised, Paused };

void runFor(int seconds) {
    QEventLoop loop;
    QTimer::singleShot(1000 * seconds, &loop, &QEventLoop::quit);
    loop.exec();
}

void measureShareOfCore(benchmark::State &state) {
    constexpr int Seconds = 10;
    runFor(2);
    const auto before = std::clock();
    const double mainThreadBefore = threadMilliseconds();
    for (auto _ : state)
        runFor(Seconds);
    state.counters["percent_of_core"] =
        100.0 * static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC / Seconds;
    state.counters["main_thread_percent"] = (threadMilliseconds() - mainThreadBefore) / 10 / Seconds;
}

AuMusicPlayer &playSongWithLyric() {
    auto &player = AuMusicPlayer::shared();
    const auto song = songWithLyric();
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    runFor(1);
    player.seek(30);
    return player;
}

void soundAlone(benchmark::State &state) {
    startOffscreenApplication();
    const TemporaryHome home;
    const auto &player = playSongWithLyric();
    measureShareOfCore(state);
    if (player.playbackStatus() != PlaybackStatus::Playing)
        state.SkipWithError("the song has not played");
}

void nowPlaying(benchmark::State &state, Sight sight) {
    MeasuredApplication application;
    application.open();
    application.hand.reset(); // its clock stood still
    ControllerUtility::splitViewController()->showMusicPlayer();
    auto &player = playSongWithLyric();
    const auto &lyricPage = MusicPlayerController::sharedMusicPlayerController()->portraitView().lyricView();
    if (sight != Sight::MainPage)
        dynamic_cast<UIScrollView &>(*lyricPage->superview()).setContentOffset(lyricPage->frame().topLeft());
    if (sight == Sight::Minimised)
        application.window().surface().showMinimized();
    if (sight == Sight::Paused)
        player.pause();
    measureShareOfCore(state);
    if ((player.playbackStatus() == PlaybackStatus::Playing) == (sight == Sight::Paused) ||
        !lyricPage->lyricShow()->lyricData())
        state.SkipWithError("the song has not played with its lyric");
}

BENCHMARK(soundAlone)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(nowPlaying, mainPage, Sight::MainPage)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(nowPlaying, lyricPage, Sight::LyricPage)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(nowPlaying, minimised, Sight::Minimised)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(nowPlaying, paused, Sight::Paused)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace
