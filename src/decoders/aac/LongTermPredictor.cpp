/*
 * Adds to a spectrum what earlier output lets one expect of it. The process method takes a lagged
 * stretch of history_, turns it into a spectrum with the filter bank and adds the marked bands,
 * while update moves history_ on by a frame. The lag counts in samples, so update has to follow
 * every frame, predicted or not.
 */
#include "decoders/aac/LongTermPredictor.h"

#include "decoders/aac/SpectralTools.h"

#include <algorithm>

namespace decoders::aac {

void LongTermPredictor::process(const ChannelStream &channel, WindowShape previousShape, int objectType,
                                FilterBank &filterBank, Samples &spectrum) noexcept {
    constexpr float Gains[] = {0.570829f, 0.696616f, 0.813004f, 0.911304f,
                               0.984900f, 1.067894f, 1.194601f, 1.369533f};
    const auto &prediction = channel.longTermPrediction;
    if (!prediction.present || channel.window.isShort())
        return;

    std::array<float, 2 * FrameLength> estimate{};
    // The lag counts back from the end of the finished frames. With frames of 1024, a lag of 100
    // starts at 1948 and finds 1124 values; the rest of the estimate stays zero.
    const int first = 2 * FrameLength - prediction.lag;
    const int count = std::min<int>(estimate.size(), static_cast<int>(history_.size()) - first);
    for (int i = 0; i < count; ++i)
        estimate[i] = Gains[prediction.coefficient] * history_[first + i];
    Samples predicted;
    filterBank.analyze(channel.window, previousShape, estimate, predicted);
    unshape(channel, objectType, predicted);

    const int predictedBands = static_cast<int>(prediction.used.size());
    for (int band = 0; band < std::min(channel.window.bandCount, predictedBands); ++band) {
        if (!prediction.used[band] || channel.books[band] == NoiseBook)
            continue;
        for (int i = channel.window.bands->start[band]; i < channel.window.bands->start[band + 1]; ++i)
            spectrum[i] += predicted[i];
    }
}

void LongTermPredictor::update(const Samples &output, const Samples &overlap) noexcept {
    // The older frame has to be dropped before the new output overwrites its successor.
    std::copy_n(history_.begin() + FrameLength, FrameLength, history_.begin());
    std::copy(output.begin(), output.end(), history_.begin() + FrameLength);
    std::copy(overlap.begin(), overlap.end(), history_.begin() + 2 * FrameLength);
}

} // namespace decoders::aac
