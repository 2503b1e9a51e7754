#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// The sound, of two channels, that a server was given ahead. What takes the place of a part of it fades over
// from the old sound, so that nothing clicks.
class SoundAhead {
public:
    void keep(std::size_t frames); // at most so many can be taken back
    void takeBack(std::size_t frames);
    void add(std::span<std::int16_t> stereo);

private:
    std::vector<std::int16_t> samples_; // a ring buffer
    std::size_t next_ = 0;
    int fade_ = 0;   // so many samples are mixed with those in their place ...
    int fading_ = 0; // ... and so many of them are still to come
};
