#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <span>

class PCM;

// Beat detection: how loud bass, mid and treble are now against the last second or two. A value is near 1 for
// a steady sound, higher on a beat, and falls to 0 in silence. The samples' buffer and FFT are projectM's.
class BeatDetector {
public:
    static constexpr int Frames = 512;

    BeatDetector();
    ~BeatDetector();

    // Once for each frame of the picture: the newest sound, left and right interleaved.
    void detect(std::span<const std::int16_t, 2 * Frames> wave);

    [[nodiscard]] double bass() const { return bands_[0].value; }
    [[nodiscard]] double mid() const { return bands_[1].value; }
    [[nodiscard]] double treble() const { return bands_[2].value; }
    [[nodiscard]] double loudest() const { return std::max({bass(), mid(), treble()}); }

private:
    struct Band {
        double average = 0;
        double value = 0;
    };

    std::unique_ptr<PCM> pcm_;
    std::array<Band, 3> bands_;
    int heard_ = 0; // frames that have gone into the averages
};
