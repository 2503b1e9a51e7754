/*
 * Tests the engine's scheduler, its buffer pool and its spectrum. Workers write their names into a
 * shared log, so the order of turns can be read from it once the loop has ended. The pool tests
 * fill a pool, give buffers back and ask again; the spectrum test looks for the highest bin of a
 * known sine.
 */
#include "engine/control/Spectrum.h"
#include "engine/core/CRaActive.h"
#include "engine/pipeline/CRaMediaBuffer.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <numbers>
#include <thread>

using testing::ElementsAre;

namespace {

// Notes its turns; the last one ends the loop.
class Worker final : public CRaActive {
public:
    // Adds itself to the current scheduler, so one must be installed before. The log is held by
    // reference and has to outlive the worker.
    Worker(std::vector<char> &turnLog, char ownName, int ownPriority = 0)
        : CRaActive(ownPriority), log_(turnLog), name_(ownName) {
        EXPECT_TRUE(CRaActiveScheduler::Add(*this));
    }

private:
    void Run() override {
        log_.push_back(name_);
        if (name_ == '.')
            CRaActiveScheduler::Current()->Stop();
    }
    std::vector<char> &log_;
    const char name_;
};

} // namespace

TEST(Scheduler, givesTurnsByPriorityAndThenInTheOrderOfAsking) {
    CRaActiveScheduler scheduler;
    scheduler.Install();
    std::vector<char> log;
    Worker a(log, 'a');
    Worker b(log, 'b');
    Worker cancelled(log, 'c');
    Worker urgent(log, 'u', 1);
    Worker late(log, 'l');
    // With the lowest priority it comes after 'l' even if both delays have run out before the loop
    // starts.
    Worker last(log, '.', -1);
    EXPECT_FALSE(CRaActiveScheduler::Add(a));
    late.SetActiveAfter(std::chrono::milliseconds(1));
    last.SetActiveAfter(std::chrono::milliseconds(2));
    // Joined before Start(), so the requests are in when the first turn is given. The second one
    // for b neither adds a turn nor moves b behind a.
    std::thread([&] {
        b.SetActive();
        cancelled.SetActive();
        a.SetActive();
        b.SetActive();
        urgent.SetActive();
    }).join();
    cancelled.Cancel();
    EXPECT_FALSE(cancelled.IsActive());
    scheduler.Start();
    EXPECT_THAT(log, ElementsAre('u', 'b', 'a', 'l', '.'));
}

TEST(BufferPool, reusesItsMemoryAndTellsWhoWaitsForIt) {
    struct Requester final : IAsyncMediaBufferRequester {
        void BufferReleased() override { ++calls; }
        int calls = 0;
    } requester;
    // Exactly 8 * 81920 bytes, so after eight buffers not even one byte is left.
    CRaMediaBufferAlloc pool(655360, false);
    std::vector<Ref<CRaMediaBuffer>> buffers;
    for (int i = 0; i < 8; ++i) {
        buffers.push_back(pool.Get(81920, &requester));
        ASSERT_TRUE(buffers.back());
    }
    EXPECT_FALSE(pool.Get(1, &requester));
    for (const std::size_t i : {4U, 3U, 5U}) // neighbours on either side
        buffers[i].reset();
    EXPECT_EQ(requester.calls, 3);
    // Fits only if the three freed neighbours have become one piece again, in whatever order they
    // were released.
    const auto large = pool.Get(3 * 81920, &requester);
    EXPECT_TRUE(large);
    EXPECT_FALSE(pool.Get(1));
}

TEST(BufferPool, growsForALargeFrameOnceAllOfItIsFree) {
    CRaMediaBufferAlloc pool(16384, true);
    auto buffer = pool.Get(100);
    // The small buffer is still out, so the pool can't be replaced by a larger one yet.
    EXPECT_FALSE(pool.Get(20000));
    buffer.reset();
    buffer = pool.Get(20000);
    ASSERT_TRUE(buffer);
    EXPECT_EQ(buffer->Size(), 20000U);
}

TEST(Spectrum, showsASineAtItsFrequency) {
    std::vector<std::int16_t> wave(2048);
    std::vector<std::int16_t> spectrum(512);
    engine::computeSpectrum(spectrum, wave);
    EXPECT_THAT(spectrum, testing::Each(0));
    for (const int bin : {1, 40, 200}) {
        for (std::size_t i = 0; i < wave.size(); ++i) {
            // i / 2 gives both channels of a frame the same value, and bin is the number of cycles
            // in 512 frames.
            const double angle = 2 * std::numbers::pi * bin * static_cast<double>(i / 2) / 512;
            wave[i] = static_cast<std::int16_t>(32767 * std::sin(angle));
        }
        engine::computeSpectrum(spectrum, wave);
        EXPECT_EQ(std::ranges::max_element(spectrum) - spectrum.begin(), bin);
    }
}
