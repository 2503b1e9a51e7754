#pragma once

#include "decoders/aac/RateTables.h"
#include "decoders/aac/SpectralCodes.h"
#include "decoders/aac/StreamFormat.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace decoders::aac {

constexpr int ShortLength = 128;
constexpr int MostWindows = 8;
constexpr int MostBands = 120; // of all window groups together

enum class WindowSequence : std::uint8_t { OnlyLong, LongStart, EightShort, LongStop };
enum class WindowShape : std::uint8_t { Sine, KaiserBessel };

struct WindowInfo {
    WindowSequence sequence = WindowSequence::OnlyLong;
    WindowShape shape = WindowShape::Sine;
    const BandTable *bands = nullptr;
    int bandCount = 0; // coded bands of each group
    int groupCount = 1;
    std::array<std::uint8_t, MostWindows> groupLength{1};

    [[nodiscard]] bool isShort() const noexcept { return sequence == WindowSequence::EightShort; }
    [[nodiscard]] int windowCount() const noexcept { return isShort() ? MostWindows : 1; }
};

struct MainPrediction {
    bool present = false;
    int resetGroup = 0; // 1 to 30, or 0 for none
    std::array<bool, 41> used{};
};

struct LongTermPrediction {
    bool present = false;
    int lag = 0;
    int coefficient = 0;
    std::array<bool, 40> used{};
};

struct ShapingFilter {
    int bandCount = 0; // counted down from where the filter before ended
    int order = 0;
    bool downwards = false;
    int resolution = 3; // bits of a coefficient
    std::array<std::int8_t, 31> coefficients{};
};
struct WindowShaping {
    int filterCount = 0;
    std::array<ShapingFilter, 3> filters;
};

// One channel as it stands in the stream. What belongs to a band is found at group * bandCount + band.
struct ChannelStream {
    WindowInfo window;
    MainPrediction prediction;
    LongTermPrediction longTermPrediction;
    std::array<std::uint8_t, MostBands> books;
    std::array<std::int16_t, MostBands> scales; // scale factor, intensity position or noise energy
    bool hasShaping = false;
    std::array<WindowShaping, MostWindows> shaping;
    std::array<std::int16_t, FrameLength> lines; // quantised; short windows follow one another

    // Calls visit(index, firstLine, lineCount) for each band of each window, `index` being where the band's
    // data stand.
    template <class Visit>
    void forEachBand(Visit visit) const {
        int windowStart = 0;
        for (int group = 0; group < window.groupCount; ++group) {
            for (int i = 0; i < window.groupLength[group]; ++i, windowStart += ShortLength) {
                for (int band = 0; band < window.bandCount; ++band) {
                    const int first = window.bands->start[band];
                    visit(group * window.bandCount + band, windowStart + first,
                          window.bands->start[band + 1] - first);
                }
            }
        }
    }
};

// A single channel or a pair.
struct ChannelElement {
    int firstChannel = 0;
    int channelCount = 0;
    bool commonWindow = false;
    // Which bands carry middle and side in place of left and right: those marked, or all.
    bool allMidSide = false;
    std::array<bool, MostBands> midSide{};
    std::vector<std::uint8_t> replicationData; // payload of the fill element behind it
};

// A whole raw data block, read but not yet turned into sound.
struct RawFrame {
    int channelCount = 0;
    std::vector<ChannelElement> elements;
    std::array<std::unique_ptr<ChannelStream>, MostChannels> channels; // made when first needed, and kept
};

} // namespace decoders::aac
