#include "platform/ui/controls/UIButton.h"
#include "screen-framework/PlayerViews.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/SidebarSlide.h"
#include "screen-framework/TabBarFrameController.h"
#include "shell/frames/NSplitViewController.h"
#include "support/ManySongs.h"
#include "support/MeasuredApplication.h"
#include "themes/ThemeManage.h"

#include <benchmark/benchmark.h>

// The frames of the slides in the real root screens, with 50,000 songs, at two pixels a point. All figures
// are the main thread's processor time: "start" is the work of the tap, as the median of all rounds; "p50"
// and "p99" are of all frames after it; "worst" is the slowest frame of a round, as their median, and "first"
// that of the first round, which draws and loads what the others find. Qt blends large translucent areas on
// other threads, which is not counted.

namespace {

class RunningFrames : public MeasuredApplication<> {
public:
    explicit RunningFrames(Idiom idiom) {
        addManySongs();
        open(idiom);
    }

    static TabBarFrameController &firstScreen() {
        return static_cast<TabBarFrameController &>(*stack().rootViewController());
    }
    void tap(const UIView &view) {
        hand->press(Hand::middleOf(view));
        hand->lift();
    }

    void measure(const std::function<void()> &action) {
        constexpr int Frames = 22; // of the longest slide
        const double begin = threadMilliseconds();
        action();
        starts_.push_back(threadMilliseconds() - begin);
        double worst = 0;
        for (int frame = 0; frame < Frames; ++frame) {
            const double before = threadMilliseconds();
            nextFrame();
            frames_.push_back(threadMilliseconds() - before);
            worst = std::max(worst, frames_.back());
        }
        worsts_.push_back(worst);
        rest();
    }

    void report(benchmark::State &state) {
        state.counters["start_ms"] = percentile(starts_, 50);
        state.counters["p50_ms"] = percentile(frames_, 50);
        state.counters["p99_ms"] = percentile(frames_, 99);
        state.counters["worst_ms"] = percentile(worsts_, 50);
        state.counters["first_ms"] = worsts_.front();
    }

private:
    std::vector<double> starts_, frames_, worsts_;
};

void pushSongs() {
    RunningFrames::firstScreen().push(sharedScreens().localMusic());
}

void popSongs() {
    RunningFrames::stack().popViewControllerAnimated(true);
}

void push(benchmark::State &state, Idiom idiom) {
    RunningFrames frames(idiom);
    for (auto _ : state) {
        frames.measure(pushSongs);
        popSongs();
        frames.rest();
    }
    frames.report(state);
}

void pop(benchmark::State &state, Idiom idiom) {
    RunningFrames frames(idiom);
    for (auto _ : state) {
        pushSongs();
        frames.rest();
        frames.measure(popSongs);
    }
    frames.report(state);
}

void changeTab(benchmark::State &state, Idiom idiom) {
    RunningFrames frames(idiom);
    const auto &home = RunningFrames::firstScreen();
    for (auto _ : state)
        frames.measure([&] { frames.tap(*home.tabBar()->tabButtons()[home.curTabIdx() == 0 ? 1 : 0]); });
    frames.report(state);
}

void toggleSideBar(benchmark::State &state) {
    RunningFrames frames(Idiom::Phone);
    for (auto _ : state)
        frames.measure([] { RunningFrames::firstScreen().sidebarSlide()->toggle(); });
    frames.report(state);
}

void slidePlayerIn(benchmark::State &state) {
    RunningFrames frames(Idiom::Pad);
    auto &split = static_cast<NSplitViewController &>(*ControllerUtility::splitViewController());
    for (auto _ : state) {
        frames.measure([&] { split.showMusicPlayer(); });
        split.hideMusicPlayer();
        frames.rest();
    }
    frames.report(state);
}

// From the choice to the first frame in the new skin, after the now-playing screen has been seen. The CPU
// column is that of all threads.
void changeSkin(benchmark::State &state, Idiom idiom) {
    RunningFrames frames(idiom);
    ControllerUtility::musicPlayerController()->view();
    bool isNight = false;
    for (auto _ : state) {
        bool isDone = false;
        ThemeManage::shared().replaceThemeWithThemeName((isNight = !isNight) ? "Night" : "Day",
                                                        SkinType::BuiltIn,
                                                        {Unowned, [&](bool) { isDone = true; }});
        RunLoop::runUntil([&] { return isDone; });
        frames.nextFrame();
        state.PauseTiming();
        frames.rest();
        state.ResumeTiming();
    }
}

constexpr int SlideRounds = 7;
BENCHMARK_CAPTURE(push, pad, Idiom::Pad)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(pop, pad, Idiom::Pad)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeTab, pad, Idiom::Pad)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(push, phone, Idiom::Phone)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(pop, phone, Idiom::Phone)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeTab, phone, Idiom::Phone)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK(slidePlayerIn)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK(toggleSideBar)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeSkin, pad, Idiom::Pad)
    ->Iterations(6)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(changeSkin, phone, Idiom::Phone)
    ->Iterations(6)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime();

} // namespace
