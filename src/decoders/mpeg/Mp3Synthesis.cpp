#include "decoders/mpeg/Mp3Synthesis.h"

#include "decoders/Float4.h"
#include "decoders/mpeg/Dct32.h"
#include "decoders/mpeg/SynthesisWindow.h"

#include <algorithm>

using namespace decoders;

namespace {

constexpr auto EarlierSlots = Mp3SynthState::EarlierSlots;

// The window in the order in which the history is read: 32 coefficients for each slot, the latest first.
constexpr auto Window = [] {
    std::array<SubbandSlot, EarlierSlots + 1> window{};
    for (std::size_t i = 0; i < 512; ++i)
        window[i / Subbands].bands[i % Subbands] = synthesisWindow(static_cast<int>(i));
    return window;
}();

// The 64 values of a slot are the 32 of its DCT, some of them mirrored or with their sign
// turned: ISO/IEC 11172-3, 2.4.3.2.2.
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

void addToHistory(const SubbandSlot *slots, std::size_t count, Mp3SynthState &state) {
    // Four slots at once. Where they don't come out even, the last turn does some again.
    for (std::size_t next = 0; next < count; next += 4) {
        const auto first = std::min(next, count - 4);
        std::array<Float4, Subbands> x;
        for (std::size_t at = 0; at < x.size(); at += 4) {
            for (std::size_t slot = 0; slot < 4; ++slot)
                x[at + slot] = loadFloat4(&slots[first + slot].bands[at]);
            transpose(x[at], x[at + 1], x[at + 2], x[at + 3]);
        }
        mp3Dct32(x);
        auto values = unfold(x);
        for (std::size_t at = 0; at < values.size(); at += 4) {
            transpose(values[at], values[at + 1], values[at + 2], values[at + 3]);
            for (std::size_t slot = 0; slot < 4; ++slot)
                store(&state.history[EarlierSlots + first + slot].values[at], values[at + slot]);
        }
    }
}

// All frames have a multiple of six slots: those share one load of the window.
constexpr std::size_t Together = 6;

// Four neighbouring samples of each of the slots.
std::array<Float4, Together> applyWindow(const Mp3SynthState &state, std::size_t firstSlot, std::size_t at) {
    std::array<Float4, Together> sums{};
    for (std::size_t age = 0; age < Window.size(); ++age) {
        const Float4 window = loadFloat4(&Window[age].bands[at]);
        const auto *slots = &state.history[EarlierSlots + firstSlot - age];
        const auto from = age % 2 == 0 ? at : Subbands + at;
        for (std::size_t slot = 0; slot < Together; ++slot)
            sums[slot] += window * loadFloat4(&slots[slot].values[from]);
    }
    return sums;
}

} // namespace

void mp3Synthesize(const SubbandFrame &subbands, std::array<Mp3SynthState, 2> &states, int channels,
                   int slots, std::int16_t *samples) noexcept {
    const auto count = static_cast<std::size_t>(slots);
    for (std::size_t channel = 0; channel < static_cast<std::size_t>(channels); ++channel)
        addToHistory(subbands[channel].data(), count, states[channel]);

    for (std::size_t first = 0; first < count; first += Together) {
        for (std::size_t at = 0; at < Subbands; at += 4) {
            const auto place = first * Subbands + at;
            const auto left = applyWindow(states[0], first, at);
            if (channels == 1) {
                for (std::size_t slot = 0; slot < Together; ++slot)
                    store(samples + place + slot * Subbands, toShorts(left[slot]));
                continue;
            }
            const auto right = applyWindow(states[1], first, at);
            for (std::size_t slot = 0; slot < Together; ++slot)
                store(samples + 2 * (place + slot * Subbands),
                      __builtin_shufflevector(toShorts(left[slot]), toShorts(right[slot]), 0, 4, 1, 5, 2, 6,
                                              3, 7));
        }
    }
    for (auto &state : states)
        std::copy_n(state.history.begin() + slots, EarlierSlots, state.history.begin());
}
