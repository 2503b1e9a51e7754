#include "decoders/aac/MainPredictor.h"

#include <algorithm>

namespace decoders::aac {

MainPredictor::MainPredictor() noexcept {
    reset(0, FrameLength);
}

void MainPredictor::reset(int first, int end, int step) noexcept {
    for (int i = first; i < end; i += step) {
        m_value0[i] = m_value1[i] = 0;
        m_correlation0[i] = m_correlation1[i] = 0;
        m_energy0[i] = m_energy1[i] = 1;
    }
}

void MainPredictor::process(const ChannelStream &channel, const RateTables &rate,
                            Samples &spectrum) noexcept {
    constexpr float Attenuation = 61.0f / 64;
    constexpr float Memory = 29.0f / 32;
    constexpr int ResetGroups = 30;
    if (channel.window.isShort()) {
        reset(0, FrameLength);
        return;
    }

    const auto &prediction = channel.prediction;
    for (int band = 0; band < rate.predictedCount; ++band) {
        const bool isUsed = prediction.present && prediction.used[band];
        for (int i = rate.longBands.start[band]; i < rate.longBands.start[band + 1]; ++i) {
            const float gain0 = m_energy0[i] > 1 ? Attenuation * m_correlation0[i] / m_energy0[i] : 0;
            const float gain1 = m_energy1[i] > 1 ? Attenuation * m_correlation1[i] / m_energy1[i] : 0;
            const float predicted0 = gain0 * m_value0[i];
            const float predicted1 = gain1 * m_value1[i];
            if (isUsed)
                spectrum[i] += predicted0 + predicted1;

            const float error0 = spectrum[i];
            const float error1 = error0 - predicted0;
            m_energy0[i] = Memory * m_energy0[i] + (m_value0[i] * m_value0[i] + error0 * error0) / 2;
            m_energy1[i] = Memory * m_energy1[i] + (m_value1[i] * m_value1[i] + error1 * error1) / 2;
            m_correlation0[i] = Memory * m_correlation0[i] + m_value0[i] * error0;
            m_correlation1[i] = Memory * m_correlation1[i] + m_value1[i] * error1;
            m_value1[i] = Attenuation * (m_value0[i] - gain0 * error0);
            m_value0[i] = Attenuation * error0;
        }
    }

    if (prediction.present && prediction.resetGroup > 0)
        reset(prediction.resetGroup - 1, FrameLength, ResetGroups);
    channel.forEachBand([&](int index, int first, int count) {
        if (channel.books[index] == NoiseBook)
            reset(first, first + count);
    });
}

} // namespace decoders::aac
