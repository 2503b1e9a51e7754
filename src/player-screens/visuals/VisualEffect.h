#pragma once

#include "platform/ui/views/SceneView.h"
#include "player-screens/visuals/BeatDetector.h"

// What is being heard: the newest frames, left and right interleaved, and their spectrum.
struct HeardSound {
    std::array<std::int16_t, 2 * BeatDetector::Frames> wave{};
    std::array<std::int16_t, BeatDetector::Frames / 2> spectrum{};
    bool isPlaying = false; // else these are the last ones that were
};

// A scene that follows the player's sound.
class VisualEffect : public Scene {
public:
    static constexpr unsigned Count = 7;
    // Fountain, waveform, eye candy, circle, comet, spectrum, air love.
    [[nodiscard]] static std::unique_ptr<VisualEffect>
    nodeWithBeatDetect(unsigned index, std::shared_ptr<BeatDetector> beatDetect);

    void updateViewSize(QSizeF size) override { size_ = size; }
    void update(double seconds) final;
    virtual void follow(const HeardSound &sound, double seconds) = 0;

protected:
    QSizeF size() const { return size_; }
    const BeatDetector &beatsOf(const HeardSound &sound); // once a frame

private:
    std::shared_ptr<BeatDetector> beatDetect_;
    HeardSound sound_;
    QSizeF size_;
};
