#pragma once

#include "engine/AudioOutput.h"

#include <atomic>
#include <mutex>
#include <thread>
#include <vector>

// Stands in for the machine's sound: takes what the player gives as fast as it comes and keeps it. The
// AllocationWatch counts meanwhile.
class Speaker {
public:
    // An output of this speaker, for the player.
    [[nodiscard]] AudioOutputFactory factory();

    std::vector<std::int16_t> heard() const; // two channels
    // What is heard of such samples: one channel comes from both sides.
    static std::vector<std::int16_t> stereo(const std::vector<std::int16_t> &samples, int channels);
    // At most so many samples of the old sound are heard after a pause, a jump or a stop: it fades out.
    static constexpr std::size_t Fade = 1024;
    void forget();
    [[nodiscard]] AudioFormat format() const;

    std::atomic<bool> broken = false;          // it can't be started
    std::atomic<std::size_t> limit = SIZE_MAX; // takes a block only while it has fewer samples
    std::atomic<std::size_t> softSamples = 0;  // taken before the full volume was reached

private:
    class Output;
    std::atomic<std::size_t> taken_ = 0;
    std::mutex taking_;       // held while a block is on its way, which is then forgotten too; before lock_
    mutable std::mutex lock_; // guards what is below
    std::vector<std::int16_t> samples_;
    bool isLoud_ = false;
    AudioFormat current_;
};
