#include "decoders/mpeg/MpegSynthesis.h"

#include "decoders/Float4.h"
#include "decoders/mpeg/Dct32.h"
#include "decoders/mpeg/SynthesisWindow.h"

#include <algorithm>

using namespace decoders;

namespace {

constexpr std::size_t Subbands = 32;

// The window in the order in which the history is read: 32 coefficients for each slot, the latest first.
constexpr auto Window = [] {
    std::array<SubbandSlot, 16> window{};
    for (std::size_t i = 0; i < 512; ++i)
        window[i / 32].bands[i % 32] = synthesisWindow(static_cast<int>(i));
    return window;
}();

// The 64 values that a slot puts in are the 32 of its cosine transform, some of them mirrored or with their
// sign turned: ISO/IEC 11172-3, 2.4.3.2.2.
template <class Value>
std::array<Value, 64> unfold(const std::array<Value, Subbands> &x) {
    std::array<Value, 64> values;
    for (std::size_t i = 0; i < 16; ++i) {
        values[i] = x[16 + i];
        values[16 + i] = i == 0 ? Value{} : -x[32 - i];
        values[32 + i] = -x[16 - i];
        values[48 + i] = -x[i];
    }
    return values;
}

} // namespace

void MpegSynthesis::run(SubbandSlot *slots, int count) noexcept {
    // Four slots at once. Where they don't come out even, the last turn does some again.
    for (int next = 0; next < count; next += 4) {
        const int first = std::min(next, count - 4);
        std::array<Float4, Subbands> x;
        for (std::size_t at = 0; at < Subbands; at += 4) {
            for (std::size_t slot = 0; slot < 4; ++slot)
                x[at + slot] = loadFloat4(&slots[static_cast<std::size_t>(first) + slot].bands[at]);
            transpose(x[at], x[at + 1], x[at + 2], x[at + 3]);
        }
        mp3Dct32(x);
        auto values = unfold(x);
        Turned *turned = &m_history[EarlierSlots + static_cast<std::size_t>(first)];
        for (std::size_t at = 0; at < values.size(); at += 4) {
            transpose(values[at], values[at + 1], values[at + 2], values[at + 3]);
            for (std::size_t slot = 0; slot < 4; ++slot)
                store(&turned[slot].values[at], values[at + slot]);
        }
    }

    // All frames have a multiple of six slots: those share a look at the window.
    constexpr std::size_t Together = 6;
    for (std::size_t first = 0; first < static_cast<std::size_t>(count); first += Together) {
        for (std::size_t at = 0; at < Subbands; at += 4) {
            std::array<Float4, Together> sums{};
            for (std::size_t age = 0; age < Window.size(); ++age) {
                const Float4 window = loadFloat4(&Window[age].bands[at]);
                const Turned *turned = &m_history[EarlierSlots + first - age];
                const auto from = at + (age % 2 == 0 ? 0 : Subbands);
                for (std::size_t slot = 0; slot < Together; ++slot)
                    sums[slot] += window * loadFloat4(&turned[slot].values[from]);
            }
            for (std::size_t slot = 0; slot < Together; ++slot)
                store(&slots[first + slot].bands[at], sums[slot]);
        }
    }
    std::copy_n(m_history.begin() + count, EarlierSlots, m_history.begin());
}

void writeSamples(const SubbandFrame &sound, int channels, int slots, std::int16_t *samples) noexcept {
    for (std::size_t slot = 0; slot < static_cast<std::size_t>(slots); ++slot) {
        const auto &left = sound[0][slot].bands, &right = sound[1][slot].bands;
        for (std::size_t i = 0; i < Subbands; i += 4) {
            const auto first = toShorts(loadFloat4(&left[i]));
            if (channels == 1) {
                store(samples, first);
                samples += 4;
            } else {
                const auto second = toShorts(loadFloat4(&right[i]));
                store(samples, __builtin_shufflevector(first, second, 0, 4, 1, 5, 2, 6, 3, 7));
                samples += 8;
            }
        }
    }
}
