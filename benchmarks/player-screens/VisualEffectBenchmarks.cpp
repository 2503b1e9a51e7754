#include "platform/core/ManualClock.h"
#include "platform/ui/window/UIWindow.h"
#include "support/DanceMusic.h"
#include "support/OffscreenApplication.h"

#include <benchmark/benchmark.h>

namespace {

// An effect that hears a recording, so that the frames can come as fast as they are made.
class EffectWithMusic : public Scene {
public:
    explicit EffectWithMusic(unsigned index)
        : effect_(VisualEffect::nodeWithBeatDetect(index, std::make_shared<BeatDetector>())) {
        for (int frame = 0; frame < 125; ++frame)
            music_.push_back(danceMusicAt(0.016 * frame));
    }
    void updateViewSize(QSizeF size) override { effect_->updateViewSize(size); }
    void update(double seconds) override { effect_->follow(music_[frame_++ % music_.size()], seconds); }
    void draw(SceneCanvas &canvas) const override { effect_->draw(canvas); }
    bool isSoft() const override { return effect_->isSoft(); }

private:
    std::unique_ptr<VisualEffect> effect_;
    std::vector<HeardSound> music_;
    std::size_t frame_ = 0;
};

// A frame from the sound to the pixels of a lying pad's whole window, at two pixels a point.
void visualEffectFrame(benchmark::State &state) {
    startOffscreenApplication();
    ManualClock clock;
    const auto window = make<UIWindow>(QRectF(0, 0, 1024, 768));
    const auto view = window->add<SceneView>(window->bounds());
    view->setScene(std::make_unique<EffectWithMusic>(static_cast<unsigned>(state.range(0))));
    view->resume();
    window->makeKeyAndVisible();
    const auto frame = [&] {
        const double before = threadMilliseconds();
        clock.advance(Milliseconds(16));
        QCoreApplication::processEvents();
        return threadMilliseconds() - before;
    };
    for (int first = 0; first < 250; ++first) // until as many particles end as begin
        frame();
    std::vector<double> costs;
    for (auto _ : state)
        costs.push_back(frame());
    state.counters["p99_ms"] = percentile(costs, 99);
}
BENCHMARK(visualEffectFrame)
    ->DenseRange(0, VisualEffect::Count - 1)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->Iterations(400);

} // namespace
