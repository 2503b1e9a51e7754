#pragma once

#include "decoders/Dct4.h"
#include "decoders/aac/RawFrame.h"

namespace decoders::aac {

using Samples = std::array<float, FrameLength>;

// What one channel carries from frame to frame.
struct FilterBankState {
    Samples overlap{}; // second half of the last frame's windowed block
    WindowShape shape = WindowShape::Sine;
};

// The IMDCT with windowing and overlap-add: from the spectral lines of a frame to its 1024 samples, and the
// MDCT back.
class FilterBank {
public:
    // `spectrum` serves as working space.
    void synthesize(const WindowInfo &window, Samples &spectrum, FilterBankState &state,
                    Samples &output) noexcept;

    // The spectrum that 2048 samples would have in a frame with this long window.
    void analyze(const WindowInfo &window, WindowShape previousShape,
                 std::array<float, 2 * FrameLength> &samples, Samples &spectrum) noexcept;

private:
    void synthesizeShort(const WindowInfo &window, Samples &spectrum, FilterBankState &state,
                         Samples &output) noexcept;

    Dct4 long_{FrameLength, 1.0f / FrameLength};
    Dct4 short_{ShortLength, 1.0f / ShortLength};
};

} // namespace decoders::aac
