/*
 * Turns the spectral lines of a frame into samples and back, with windows that overlap by half.
 * synthesize transforms the lines, unfolds and windows them, adds the half that FilterBankState
 * kept from the last frame and keeps the new second half; short windows are first added up in one
 * long block. analyze runs the other way and leaves the state alone. A channel's frames have to
 * come in order with the same state, since its overlap and window shape belong to the frame
 * before.
 */
#include "decoders/aac/FilterBank.h"

#include <cmath>
#include <numbers>

namespace decoders::aac {

namespace {

constexpr int Half = FrameLength / 2;
constexpr int ShortHalf = ShortLength / 2;
// Where the short windows lie in the block of a long one.
constexpr int FirstShort = (FrameLength - ShortLength) / 2;

// The rising halves of the windows; a falling half is the same backwards.
struct Slopes {
    explicit Slopes(WindowShape shape) {
        const auto &rise = shape == WindowShape::Sine ? sineRise : kaiserBesselRise;
        rise(longRise.data(), FrameLength, 4);
        rise(shortRise.data(), ShortLength, 6);
        // This comes out as 448 zeros, the 128 values of the short rise and 448 ones.
        lateRise.fill(0);
        std::copy(shortRise.begin(), shortRise.end(), lateRise.begin() + FirstShort);
        std::fill(lateRise.begin() + FirstShort + ShortLength, lateRise.end(), 1.0f);
    }

    static void sineRise(float *values, int length, double /*alpha*/) {
        for (int i = 0; i < length; ++i)
            values[i] = static_cast<float>(std::sin(std::numbers::pi * (i + 0.5) / (2 * length)));
    }
    static void kaiserBesselRise(float *values, int length, double alpha) {
        const auto kaiser = [&](int i) {
            const double x = 2.0 * i / length - 1;
            return std::cyl_bessel_i(0, std::numbers::pi * alpha * std::sqrt(1 - x * x));
        };
        double total = 0;
        // One term more than the window has values. The terms are symmetric, so those up to i and
        // those up to length - 1 - i add up to the total. The squares of mirrored values thus add
        // up to 1, and overlapping halves restore the sound.
        for (int i = 0; i <= length; ++i)
            total += kaiser(i);
        double sum = 0;
        for (int i = 0; i < length; ++i) {
            sum += kaiser(i);
            values[i] = static_cast<float>(std::sqrt(sum / total));
        }
    }

    Samples longRise;
    std::array<float, ShortLength> shortRise;
    Samples lateRise; // a short one in the middle of a long half, as beside a frame of short windows
};

const Slopes &slopes(WindowShape shape) {
    // Built on first use and shared by all filter banks from then on.
    static const Slopes sine(WindowShape::Sine);
    static const Slopes kaiserBessel(WindowShape::KaiserBessel);
    return shape == WindowShape::Sine ? sine : kaiserBessel;
}

// The rising half overlaps the falling half of the frame before and has to match it, so it takes
// that frame's shape.
const Samples &rise(const WindowInfo &window, WindowShape previousShape) {
    const Slopes &shape = slopes(previousShape);
    return window.sequence == WindowSequence::LongStop ? shape.lateRise : shape.longRise;
}
const Samples &fall(const WindowInfo &window) {
    const Slopes &shape = slopes(window.shape);
    return window.sequence == WindowSequence::LongStart ? shape.lateRise : shape.longRise;
}

} // namespace

// The DCT-IV gives the middle of the IMDCT's block; the rest follows by symmetry.
void FilterBank::synthesize(const WindowInfo &window, Samples &spectrum, FilterBankState &state,
                            Samples &output) noexcept {
    if (window.isShort()) {
        synthesizeShort(window, spectrum, state, output);
    } else {
        long_.transform(spectrum.data(), spectrum.data());
        const auto &up = rise(window, state.shape);
        const auto &down = fall(window);
        const float *middle = spectrum.data() + Half;
        // The block's first half is mirrored with its sign changed: spectrum[512] goes to
        // output[0] and, negated, to output[1023].
        for (int i = 0; i < Half; ++i) {
            output[i] = state.overlap[i] + up[i] * middle[i];
            output[Half + i] = state.overlap[Half + i] - up[Half + i] * middle[Half - 1 - i];
        }
        for (int i = 0; i < Half; ++i) {
            state.overlap[i] = -down[FrameLength - 1 - i] * spectrum[Half - 1 - i];
            state.overlap[Half + i] = -down[Half - 1 - i] * spectrum[i];
        }
    }
    // Not earlier, as the rise above needs the last frame's shape.
    state.shape = window.shape;
}

void FilterBank::synthesizeShort(const WindowInfo &window, Samples &spectrum, FilterBankState &state,
                                 Samples &output) noexcept {
    std::array<float, 2 * FrameLength> block{};
    const auto &down = slopes(window.shape).shortRise;
    for (int i = 0; i < MostWindows; ++i) {
        const auto &up = slopes(i == 0 ? state.shape : window.shape).shortRise;
        float *values = spectrum.data() + i * ShortLength;
        short_.transform(values, values);
        // Each window is 256 long and begins 128 after the one before. The eight fill 448 to 1599,
        // and the rest of the block stays zero.
        float *to = block.data() + FirstShort + i * ShortLength;
        for (int j = 0; j < ShortHalf; ++j) {
            to[j] += up[j] * values[ShortHalf + j];
            to[ShortHalf + j] -= up[ShortHalf + j] * values[ShortLength - 1 - j];
            to[ShortLength + j] -= down[ShortLength - 1 - j] * values[ShortHalf - 1 - j];
            to[ShortLength + ShortHalf + j] -= down[ShortHalf - 1 - j] * values[j];
        }
    }
    for (int i = 0; i < FrameLength; ++i) {
        output[i] = state.overlap[i] + block[i];
        state.overlap[i] = block[FrameLength + i];
    }
}

void FilterBank::analyze(const WindowInfo &window, WindowShape previousShape,
                         std::array<float, 2 * FrameLength> &samples, Samples &spectrum) noexcept {
    const auto &up = rise(window, previousShape);
    const auto &down = fall(window);
    for (int i = 0; i < FrameLength; ++i) {
        samples[i] *= up[i];
        samples[FrameLength + i] *= down[FrameLength - 1 - i];
    }
    const float *second = samples.data() + FrameLength;
    // Folds 2048 windowed samples into 1024 values, the counterpart of the unfolding in
    // synthesize.
    for (int i = 0; i < Half; ++i) {
        spectrum[i] = -second[Half - 1 - i] - second[Half + i];
        spectrum[Half + i] = samples[i] - samples[FrameLength - 1 - i];
    }
    long_.transform(spectrum.data(), spectrum.data());
    // Transforming here and again in synthesize, each time with the scale 1/1024, leaves 512 /
    // (1024 * 1024) = 1/2048 of the folded samples. The factor makes up for that.
    for (float &line : spectrum)
        line *= 2 * FrameLength;
}

} // namespace decoders::aac
