#pragma once

#include "engine/core/RaResult.h"

#include <atomic>
#include <cstdint>
#include <span>
#include <string>

// Where a download is kept: a file that only grows at its end. One thread writes, others may read what is
// there already.
class CRaHttpCacheFile {
public:
    ~CRaHttpCacheFile() { Close(); }

    // Goes on after what is there, for this user's eyes only. Without a path it is gone when it is closed.
    [[nodiscard]] RaResult Open(const std::string &path);
    void Clear();
    void Close();

    [[nodiscard]] bool Write(std::span<const std::uint8_t> bytes); // all of them, or none count
    [[nodiscard]] std::int64_t WrittenSize() const { return written_; }
    // False unless all of it is there.
    [[nodiscard]] bool Read(std::span<std::uint8_t> destination, std::int64_t offset) const;

private:
    int file_ = -1;
    std::atomic<std::int64_t> written_ = 0;
};
