#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace effects {

// Hands the newest settings from one thread to another. Neither ever waits.
template <typename Letter>
class Mailbox {
public:
    void post(const Letter &letter) {
        m_letters[m_writing] = letter;
        m_writing = m_waiting.exchange(m_writing | fresh, std::memory_order_acq_rel) & ~fresh;
    }

    // What was posted last, if it wasn't taken yet. Valid until the next call.
    const Letter *take() noexcept {
        if ((m_waiting.load(std::memory_order_relaxed) & fresh) == 0)
            return nullptr;
        m_reading = m_waiting.exchange(m_reading, std::memory_order_acq_rel) & ~fresh;
        return &m_letters[m_reading];
    }

private:
    static constexpr std::uint8_t fresh = 4;
    std::array<Letter, 3> m_letters{};
    std::uint8_t m_writing = 0;
    std::uint8_t m_reading = 1;
    std::atomic<std::uint8_t> m_waiting = 2;
};

} // namespace effects
