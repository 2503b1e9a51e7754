#include "library/lists/ListManager.h"
#include "platform/core/ManualClock.h"
#include "platform/core/UserDefaults.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/window/UIWindow.h"
#include "screen-framework/PageGuideController.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/SidebarSlide.h"
#include "screen-framework/TabBarFrameController.h"
#include "shell/app/Floors.h"
#include "shell/frames/FrameSettings.h"
#include "shell/frames/NMainFrameController.h"
#include "shell/frames/NRaNavigationController.h"
#include "shell/frames/NSplitViewController.h"
#include "support/ManySongs.h"
#include "support/TemporaryHome.h"

#include <QApplication>
#include <benchmark/benchmark.h>
#include <ctime>

// The frames of the slides in the real root screens, with 50,000 songs, at two pixels a point. All figures
// are the main thread's processor time: "start" is the work of the tap, "mean" and "worst" are of the frames
// after it, as the median of all rounds. Qt blends large translucent areas on other threads, which is not
// counted.

namespace {

double threadMilliseconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

void startOffscreenApplication() {
    static int count = 1;
    static char name[] = "benchmark";
    static char *arguments[] = {name, nullptr};
    if (qApp)
        return;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_SCALE_FACTOR", "2");
    qputenv("ORVAN_AUDIO", "silent");
    new QApplication(count, arguments);
}

// They have no files, so the folder passes for one whose disk isn't mounted.
void addSongsWithoutFiles() {
    UserDefaults::setValue(QStringLiteral("DocumentsDisk"), 0);
    ListManager::sharedListManager().addNewMediaItems(manySongs());
}

class RunningFrames {
public:
    explicit RunningFrames(Idiom idiom) {
        joinFloors(idiom);
        addSongsWithoutFiles();
        window_ = make<UIWindow>(idiom == Idiom::Pad ? QRectF(0, 0, 1024, 768) : QRectF(0, 0, 320, 568));
        window_->makeKeyAndVisible();
        if (idiom == Idiom::Pad) {
            window_->setRootViewController(make<NSplitViewController>());
        } else {
            markGuideAsSeen(GuideFlag::SideBar);
            std::ignore = PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun);
            window_->setRootViewController(make<NRaNavigationController>(make<NMainFrameController>()));
        }
        rest();
    }
    ~RunningFrames() { window_->setRootViewController(nullptr); }

    static NBaseNavigationController &stack() {
        return *ControllerUtility::currentActiveNavigationController();
    }
    static TabBarFrameController &home() {
        return static_cast<TabBarFrameController &>(*stack().rootViewController());
    }
    void tap(const UIView &view) {
        const auto middle = view.convertPoint(view.bounds().center(), nullptr);
        window_->touches().began(middle);
        window_->touches().ended(middle);
    }

    void rest() {
        for (int round = 0; round < 5; ++round) {
            RunLoop::settle();
            nextFrame(Milliseconds(200));
        }
    }

    void measure(const std::function<void()> &action) {
        constexpr int Frames = 22; // of the longest slide
        const double begin = threadMilliseconds();
        action();
        starts_.push_back(threadMilliseconds() - begin);
        double sum = 0;
        double worst = 0;
        for (int frame = 0; frame < Frames; ++frame) {
            const double before = threadMilliseconds();
            nextFrame(Milliseconds(16));
            const double spent = threadMilliseconds() - before;
            sum += spent;
            worst = std::max(worst, spent);
        }
        means_.push_back(sum / Frames);
        worsts_.push_back(worst);
        rest();
    }

    void report(benchmark::State &state) {
        const auto median = [](std::vector<double> values) {
            std::ranges::sort(values);
            return values[values.size() / 2];
        };
        state.counters["start_ms"] = median(starts_);
        state.counters["mean_ms"] = median(means_);
        state.counters["worst_ms"] = median(worsts_);
    }

private:
    void nextFrame(Milliseconds later) {
        clock_.advance(later);
        QCoreApplication::processEvents();
    }

    const bool started_ = (startOffscreenApplication(), true);
    TemporaryHome home_;
    ManualClock clock_;
    std::shared_ptr<UIWindow> window_;
    std::vector<double> starts_, means_, worsts_;
};

void pushSongs() {
    RunningFrames::home().push(sharedScreens().localMusic());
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
    const auto &home = RunningFrames::home();
    for (auto _ : state)
        frames.measure([&] { frames.tap(*home.tabBar()->tabButtons()[home.curTabIdx() == 0 ? 1 : 0]); });
    frames.report(state);
}

void toggleSideBar(benchmark::State &state) {
    RunningFrames frames(Idiom::Phone);
    for (auto _ : state)
        frames.measure([] { RunningFrames::home().sidebarSlide()->toggle(); });
    frames.report(state);
}

constexpr int SlideRounds = 7;
BENCHMARK_CAPTURE(push, pad, Idiom::Pad)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(pop, pad, Idiom::Pad)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeTab, pad, Idiom::Pad)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(push, phone, Idiom::Phone)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(pop, phone, Idiom::Phone)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeTab, phone, Idiom::Phone)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);
BENCHMARK(toggleSideBar)->Iterations(SlideRounds)->Unit(benchmark::kMillisecond);

} // namespace
