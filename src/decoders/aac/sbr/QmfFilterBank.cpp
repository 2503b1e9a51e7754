#include "decoders/aac/sbr/QmfFilterBank.h"

#include "decoders/Float4.h"
#include "decoders/aac/sbr/QmfWindow.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace decoders::aac {

namespace {

// The analysis takes every second number, the latest sample having the first.
constexpr auto AnalysisWindow = [] {
    std::array<float, 320> window{};
    for (int i = 0; i < 320; ++i)
        window[i] = qmfWindow(2 * (319 - i));
    return window;
}();

// A row for each slot's age.
constexpr auto SynthesisWindow = [] {
    std::array<std::array<float, QmfBands>, 10> window{};
    for (int i = 0; i < 640; ++i)
        window[i / QmfBands][i % QmfBands] = qmfWindow(i);
    return window;
}();

// The transforms' middle lies between two samples, the standard's bands have theirs 3/4 of a sample later.
struct Rotation {
    Rotation() {
        for (int band = 0; band < CoreBands; ++band) {
            const double angle = 3 * std::numbers::pi * (band + 0.5) / 128;
            real[band] = static_cast<float>(2 * std::cos(angle));
            imaginary[band] = static_cast<float>(2 * std::sin(angle));
        }
    }
    std::array<float, CoreBands> real, imaginary;
};

} // namespace

// A sine transform is the cosine transform of the reversed input with every second sign turned. That and the
// mirror images in the modulation leave two cosine transforms for each slot, here and in the synthesis.
void QmfAnalysis::run(const float *samples, QmfSlot *slots) noexcept {
    static const Rotation rotation;
    constexpr int Half = QmfBands / 2;
    std::copy_n(samples, FrameLength, samples_.begin() + Earlier);
    for (int slot = 0; slot < FrameSlots; ++slot) {
        const float *from = &samples_[slot * CoreBands];
        std::array<float, QmfBands> sums;
        for (int i = 0; i < QmfBands; i += 4) {
            Float4 sum{};
            for (int part = i; part < WindowLength; part += QmfBands)
                sum += loadFloat4(&from[part]) * loadFloat4(&AnalysisWindow[part]);
            store(&sums[i], sum);
        }
        std::array<float, Half> cosines, sines;
        for (int i = 0; i < Half; ++i) {
            cosines[i] = sums[QmfBands - 1 - i] - sums[i];
            sines[i] = sums[Half + i] + sums[Half - 1 - i];
        }
        transform_.transform(cosines.data(), cosines.data());
        transform_.transform(sines.data(), sines.data());
        for (int band = 1; band < CoreBands; band += 2)
            sines[band] = -sines[band];
        auto &to = slots[slot];
        for (int band = 0; band < CoreBands; ++band) {
            to.real[band] = cosines[band] * rotation.real[band] + sines[band] * rotation.imaginary[band];
            to.imaginary[band] = sines[band] * rotation.real[band] - cosines[band] * rotation.imaginary[band];
        }
    }
    std::copy_n(samples_.end() - Earlier, Earlier, samples_.begin());
}

void QmfSynthesis::run(const QmfSlot *slots, float *samples) noexcept {
    for (int slot = 0; slot < FrameSlots; ++slot) {
        std::array<float, QmfBands> cosines, sines;
        std::reverse_copy(slots[slot].imaginary.begin(), slots[slot].imaginary.end(), sines.begin());
        transform_.transform(slots[slot].real.data(), cosines.data());
        transform_.transform(sines.data(), sines.data());
        for (int i = 1; i < QmfBands; i += 2)
            sines[i] = -sines[i];
        auto &values = history_[Earlier + slot];
        for (int i = 0; i < QmfBands; ++i) {
            values[i] = sines[i] - cosines[i];
            values[2 * QmfBands - 1 - i] = sines[i] + cosines[i];
        }

        // Slots give the first and the second half of their values in turns.
        for (int i = 0; i < QmfBands; i += 4, samples += 4) {
            Float4 sum{};
            for (int age = 0; age <= Earlier; ++age)
                sum += loadFloat4(&history_[Earlier + slot - age][age % 2 * QmfBands + i]) *
                       loadFloat4(&SynthesisWindow[age][i]);
            store(samples, sum);
        }
    }
    std::copy_n(history_.end() - Earlier, Earlier, history_.begin());
}

} // namespace decoders::aac
