#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace effects {

// A lock-free triple buffer: hands the newest settings from one thread to another. Neither ever waits.
template <typename Letter>
class Mailbox {
public:
    void post(const Letter &letter) {
        letters_[writing_] = letter;
        writing_ = waiting_.exchange(writing_ | Fresh, std::memory_order_acq_rel) & ~Fresh;
    }

    // What was posted last, if it wasn't taken yet. Valid until the next call.
    const Letter *take() noexcept {
        if ((waiting_.load(std::memory_order_relaxed) & Fresh) == 0)
            return nullptr;
        reading_ = waiting_.exchange(reading_, std::memory_order_acq_rel) & ~Fresh;
        return &letters_[reading_];
    }

private:
    static constexpr std::uint8_t Fresh = 4;
    std::array<Letter, 3> letters_{};
    std::uint8_t writing_ = 0;
    std::uint8_t reading_ = 1;
    std::atomic<std::uint8_t> waiting_ = 2;
};

} // namespace effects
