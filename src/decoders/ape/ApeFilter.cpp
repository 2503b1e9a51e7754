#include "decoders/ape/ApeFilter.h"

#include "decoders/Arithmetic.h"

#include <algorithm>
#include <cstdlib>

namespace {

// The histories move to the front only once for so many samples.
constexpr std::size_t Room = 512;

constexpr int signOf(std::int32_t value) {
    return (value > 0) - (value < 0);
}

} // namespace

ApeFilter::ApeFilter(int taps, int shift)
    : m_taps(taps),
      m_shift(shift),
      m_coefficients(static_cast<std::size_t>(taps)),
      m_samples(m_coefficients.size() + Room),
      m_steps(m_samples.size()),
      m_next(m_coefficients.size()) {}

void ApeFilter::restore(std::span<std::int32_t> values, int version) {
    switch (m_taps) {
    case 16:
        return restore<16>(values, version);
    case 32:
        return restore<32>(values, version);
    case 64:
        return restore<64>(values, version);
    case 256:
        return restore<256>(values, version);
    default:
        return restore<1280>(values, version);
    }
}

template <int Taps>
void ApeFilter::restore(std::span<std::int32_t> values, int version) {
    auto *const coefficients = m_coefficients.data();
    for (auto &value : values) {
        if (m_next == m_samples.size()) {
            std::copy_n(m_samples.end() - Taps, Taps, m_samples.begin());
            std::copy_n(m_steps.end() - Taps, Taps, m_steps.begin());
            m_next = Taps;
        }
        const auto *samples = &m_samples[m_next - Taps];
        auto *steps = &m_steps[m_next - Taps];

        // Sums of 16-bit products that wrap: the compiler makes vector code of these two lines.
        const int direction = -signOf(value);
        std::uint32_t sum = 1u << (m_shift - 1);
        for (int i = 0; i < Taps; ++i) {
            sum += static_cast<std::uint32_t>(coefficients[i] * samples[i]);
            coefficients[i] = static_cast<std::int16_t>(coefficients[i] + steps[i] * direction);
        }
        value = decoders::wrappingAdd(value, static_cast<std::int32_t>(sum) >> m_shift);

        m_samples[m_next] = decoders::saturate<std::int16_t>(value);
        if (version >= 3980) {
            steps[Taps] = adaptation(value);
            steps[Taps - 1] >>= 1;
            steps[Taps - 2] >>= 1;
            steps[Taps - 8] >>= 1;
        } else {
            steps[Taps] = static_cast<std::int16_t>(-4 * signOf(value));
            steps[Taps - 4] >>= 1;
            steps[Taps - 8] >>= 1;
        }
        ++m_next;
    }
}

// Samples that are loud for their surroundings tell more.
std::int16_t ApeFilter::adaptation(std::int32_t output) {
    const auto size = std::abs(std::int64_t{output});
    const std::int64_t mean = m_mean;
    const int weight = size > 3 * mean ? 32 : 3 * size > 4 * mean ? 16 : 8;
    m_mean = static_cast<std::int32_t>(mean + (size - mean) / 16);
    return static_cast<std::int16_t>(-weight * signOf(output));
}
