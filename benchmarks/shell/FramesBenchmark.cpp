#include "platform/ui/controls/UIButton.h"
#include "screen-framework/PlayerViews.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/SidebarSlide.h"
#include "screen-framework/TabBarFrameController.h"
#include "shell/frames/NSplitViewController.h"
#include "support/ManySongs.h"
#include "support/MeasuredApplication.h"
#include "themes/ThemeManage.h"

#include <array>
#include <benchmark/benchmark.h>
#include <numeric>

// The frames of the slides in the real root screens, with 50,000 songs, at two pixels a point. All figures
// are the main thread's processor time. Every round does the same, so each frame counts as its median over
// the rounds, which leaves out what else the machine does: "mean", "p90" and "worst" are of these medians.
// "start" is the work of the tap, and "first" the slowest frame of the first round, which loads and draws
// what the others find. Qt blends large translucent areas on other threads, which is not counted.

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
        const double begin = threadMilliseconds();
        action();
        starts_.push_back(threadMilliseconds() - begin);
        for (auto &frame : frames_) {
            const double before = threadMilliseconds();
            nextFrame();
            frame.push_back(threadMilliseconds() - before);
        }
        rest();
    }

    void report(benchmark::State &state) {
        std::vector<double> medians, first;
        for (const auto &frame : frames_) {
            medians.push_back(percentile(frame, 50));
            first.push_back(frame.front());
        }
        state.counters["start_ms"] = percentile(starts_, 50);
        state.counters["mean_ms"] = std::accumulate(medians.begin(), medians.end(), 0.0) / LongestSlide;
        state.counters["p90_ms"] = percentile(medians, 90);
        state.counters["worst_ms"] = std::ranges::max(medians);
        state.counters["first_ms"] = std::ranges::max(first);
    }

private:
    static constexpr int LongestSlide = 22;
    std::array<std::vector<double>, LongestSlide> frames_;
    std::vector<double> starts_;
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
