/*
 * Widens stereo sound and mixes the result with the plain sound. A block is split into sum and
 * difference, filtered, joined again, given a delayed echo and evened out in tone. Then it is
 * blended with an untouched copy, limited, and lifted where it is quiet. Configure() picks filters
 * by sample rate and derives the mixing gains from the strength, and it has to come before
 * Process().
 */
#include "effects/bundle/Virtualizer.h"

#include "effects/dsp/SampleRate.h"

#include <algorithm>

using effects::BiquadCoefficients;
using effects::Frame;

namespace {

// Takes filter coefficients as whole numbers, where 32768 stands for 1 and 16384 for 0.5.
constexpr BiquadCoefficients in15Bits(int b0, int b1, int b2, int a1, int a2) {
    constexpr double One = 1 << 15;
    return {b0 / One, b1 / One, b2 / One, a1 / One, a2 / One};
}
// For coefficients too large for the finer scale: here 16384 stands for 1, and in13Bits() below
// takes 8192 for 1.
constexpr BiquadCoefficients in14Bits(int b0, int b1, int b2, int a1, int a2) {
    return in15Bits(2 * b0, 2 * b1, 2 * b2, 2 * a1, 2 * a2);
}
constexpr BiquadCoefficients in13Bits(int b0, int b1, int b2, int a1, int a2) {
    return in14Bits(2 * b0, 2 * b1, 2 * b2, 2 * a1, 2 * a2);
}

// What belongs to each of the sample rates that the effects know.
struct Design {
    BiquadCoefficients middle;
    BiquadCoefficients side;
    BiquadCoefficients echo;
    // In frames. It must not exceed 512, the size of `echo_`, because the write position runs up
    // to it.
    std::size_t echoLength;
    BiquadCoefficients tone;
};
// Looked up by sampleRateIndex(), so the rows must stay in the order of effects::SampleRates.
constexpr std::array<Design, effects::SampleRates.size()> Designs = {{
    {.middle = in15Bits(7462, -7049, 0, -30209, 0),
     .side = in15Bits(20036, -12463, -7573, -20397, -4285),
     .echo = in15Bits(21865, -21865, 0, -21895, 0),
     .echoLength = 93,
     .tone = in14Bits(20698, -9859, -4599, -7797, -6687)},
    {.middle = in15Bits(7564, -7260, 0, -30902, 0),
     .side = in15Bits(18264, -12828, -5436, -28856, 1062),
     .echo = in15Bits(22926, -22926, 0, -24546, 0),
     .echoLength = 128,
     .tone = in14Bits(18041, 2278, -14163, 402, -14892)},
    {.middle = in15Bits(7534, -7256, 0, -31051, 0),
     .side = in15Bits(18298, -12852, -5446, -29247, 1077),
     .echo = in15Bits(23165, -23165, 0, -25144, 0),
     .echoLength = 139,
     .tone = in14Bits(20917, -16671, -723, -11954, -3351)},
    {.middle = in15Bits(7558, -7348, 0, -31475, 0),
     .side = in14Bits(8187, -5825, -2362, -17216, 2361),
     .echo = in15Bits(23864, -23864, 0, -26892, 0),
     .echoLength = 186,
     .tone = in14Bits(20998, -17627, -678, -11882, -3676)},
    {.middle = in15Bits(7496, -7344, 0, -31826, 0),
     .side = in14Bits(7211, -4278, -2933, -18297, 2990),
     .echo = in15Bits(16921, 0, -16921, -16991, -9535),
     .echoLength = 256,
     .tone = in14Bits(22751, -21394, 654, -11788, -3985)},
    {.middle = in15Bits(7550, -7409, 0, -31902, 0),
     .side = in14Bits(6796, -4705, -2090, -20147, 4623),
     .echo = in15Bits(15714, 0, -15714, -20898, -6518),
     .echoLength = 279,
     .tone = in14Bits(23099, -23863, 2481, -13176, -2683)},
    {.middle = in15Bits(7484, -7380, 0, -32117, 0),
     .side = in14Bits(5973, -3397, -2576, -20877, 5120),
     .echo = in15Bits(12463, 0, -12463, -31158, 1610),
     .echoLength = 372,
     .tone = in14Bits(25575, -30765, 6386, -14867, -1155)},
    {.middle = in15Bits(7654, -7577, 0, -32294, 0),
     .side = in14Bits(4662, -4242, -420, -25760, 9640),
     .echo = in14Bits(4872, 0, -4872, -19668, 4203),
     .echoLength = 512,
     .tone = in13Bits(13304, -18602, 5643, -9152, 1067)},
    {.middle = in15Bits(7682, -7611, 0, -32333, 0),
     .side = in14Bits(4466, -4374, -93, -26495, 10329),
     .echo = in14Bits(4566, 0, -4566, -20562, 4970),
     .echoLength = 512,
     .tone = in13Bits(13445, -19372, 6225, -9558, 1459)},
}};

// How the widened and the plain sound are mixed, so that every strength is about as loud as the next.
constexpr double WidenedGain = 27779.0 / 32768;
constexpr double PlainGain = 6840.0 / 32768;
constexpr double MakeUpGain = 8;
// Runs in a straight line from about 1.41 at strength 0 down to 1 at full strength.
constexpr double compensation(double strength) {
    return (5786 + (4096 - 5786) * strength) / 4096;
}

// Lifts quiet sound and leaves the loudest that the limiter lets through where it is.
Frame lifted(Frame frame, double amount) {
    // At the threshold the bracket is 0 and nothing changes. At half the threshold with an amount
    // of 0.5, the frame grows by a factor of 1.25.
    return frame + (frame - frame * effects::magnitude(frame) / LimiterPair::StandardThreshold) * amount;
}

} // namespace

void Virtualizer::Configure(int sampleRate, double strength, bool limiting) {
    // Ahead of the early return, because limiting can change while rate and strength stay the
    // same.
    limiter_.setLimiting(limiting);
    if (sampleRate == sampleRate_ && strength == strength_)
        return;
    const double widened = WidenedGain * strength * compensation(strength);
    // At strength 0 this is about 0.25, which together with the 0.5 and the MakeUpGain of 8 in
    // Process() brings the plain sound out at its own level. At full strength it is 0.
    const double plain = PlainGain * WidenedGain * (1 - strength) * compensation(strength);
    const double lift = widened * 28400 / 32768;
    if (sampleRate == sampleRate_) {
        // Glides over a tenth of a second, as next() is called once per frame.
        widened_.moveTo(widened, sampleRate / 10);
        plain_.moveTo(plain, sampleRate / 10);
        lift_.moveTo(lift, sampleRate / 10);
    } else {
        // The rate must be one that sampleRateIndex() knows. BundleEffect::setSampleRate() refuses
        // the others.
        const auto &design = Designs[effects::sampleRateIndex(sampleRate).value()];
        middleAndSide_.set(design.middle, design.side);
        echoFilter_.set(design.echo);
        echoLength_ = design.echoLength;
        tone_.set(design.tone);
        widened_.jumpTo(widened);
        plain_.jumpTo(plain);
        lift_.jumpTo(lift);
        // Needed for more than silence: with a shorter echo, an old `echoPlace_` could already lie
        // past the new length, and the test for equality in addEcho() would not bring it back.
        Reset();
    }
    sampleRate_ = sampleRate;
    strength_ = strength;
}

void Virtualizer::addEcho(std::span<Frame> frames) {
    effects::Block echo;
    const std::span source(echo.data(), frames.size());
    std::ranges::copy(frames, source.begin());
    // Only the copy is filtered. It goes into the delay line, while the frames themselves keep
    // their direct sound.
    echoFilter_.Process(source);

    // The echo is added to one channel and subtracted from the other, which sets the two apart.
    constexpr Frame Crosswise = {1, -1};
    for (std::size_t i = 0; i < frames.size(); ++i) {
        // Read before it is overwritten: the slot still holds the filtered frame from
        // `echoLength_` frames ago.
        frames[i] = (frames[i] + echo_[echoPlace_] * Crosswise) * 0.5;
        echo_[echoPlace_] = source[i];
        if (++echoPlace_ == echoLength_)
            echoPlace_ = 0;
    }
}

void Virtualizer::Process(std::span<Frame> frames) {
    // Kept for the mix below, since the steps in between work in place.
    effects::Block plain;
    std::ranges::copy(frames, plain.begin());

    for (auto &frame : frames)
        frame = Frame{frame[0] + frame[1], frame[0] - frame[1]} * 0.25;
    middleAndSide_.Process(frames);
    for (auto &frame : frames)
        frame = Frame{frame[0] + frame[1], frame[0] - frame[1]};

    addEcho(frames);
    tone_.Process(frames);

    for (std::size_t i = 0; i < frames.size(); ++i)
        frames[i] = (frames[i] * widened_.next() + plain[i] * 0.5 * plain_.next()) * MakeUpGain;
    // Comes before the lift, whose curve is built around the limiter's threshold.
    limiter_.Process(frames);

    for (auto &frame : frames)
        frame = lifted(effects::clipped(frame), lift_.next());
}

// Clears the sound held in filters, echo and limiter. Filter designs and gains stay, so processing
// can go on without Configure().
void Virtualizer::Reset() {
    middleAndSide_.Reset();
    echoFilter_.Reset();
    tone_.Reset();
    echo_ = {};
    echoPlace_ = 0;
    limiter_.Reset();
}
