#pragma once

#include "engine/readers/CRaBaseDataReader.h"

#include <algorithm>

// A source whose bytes are in memory. Like a download, it may not have all of them yet.
class MemoryReader final : public CRaBaseDataReader {
public:
    // Starts with everything available; a test lowers available to play a download. The bytes
    // aren't copied and must outlive the reader.
    MemoryReader(std::span<const std::uint8_t> source, RaReaderId kind)
        : available(std::ssize(source)), bytes_(source), readerId_(kind) {}

    std::int64_t available;

    RaResult Open(const std::string &) override { return RaKErrNone; }
    void Close() override {}
    // Reads all or nothing of what lies within the source. With 100 bytes of which 60 are
    // available, 20 at offset 40 succeed, 20 at 50 give RaKErrBuffering and copy nothing. Once all
    // are available, 20 at 95 give 5.
    std::int64_t Read(std::span<std::uint8_t> destination, std::int64_t offset) override {
        if (offset < 0 || offset >= Size())
            return static_cast<std::int64_t>(RaKErrOverflow);
        const auto count = std::min(Size() - offset, std::ssize(destination));
        if (offset + count > available)
            return static_cast<std::int64_t>(RaKErrBuffering);
        std::copy_n(bytes_.begin() + offset, count, destination.begin());
        return count;
    }
    std::int64_t Size() const override { return std::ssize(bytes_); }
    RaReaderId ReaderId() const override { return readerId_; }

private:
    std::span<const std::uint8_t> bytes_;
    RaReaderId readerId_;
};
