/*
 * Reads a local file through a window of 64 KiB kept in memory. Open notes the size once, and Read
 * bounds itself by that size, so bytes appended later stay out of reach until the file is opened
 * again. GrowthSinceOpen compares the file with the same size to tell whether it is still being
 * written.
 */
#include "engine/readers/CRaFileReader.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>

namespace {
constexpr std::size_t WindowBytes = 65536;
constexpr std::chrono::seconds LongestPause(10); // of somebody who copies a file

// Nobody gets a lease on a file that another program may write. One who opens it in this very moment has the
// holder told by a signal, which must be one that does nothing.
bool isOpenForWriting(int file) {
    // Set before the lease is asked for, since the default signal, SIGIO, would end the process.
    if (fcntl(file, F_SETSIG, SIGURG) != 0)
        return false;
    const bool isRefused = fcntl(file, F_SETLEASE, F_RDLCK) != 0;
    // Kept before the unlock below can change errno. Only EAGAIN means a conflicting open; a file
    // system without leases fails otherwise and counts as not being written.
    const int reason = errno;
    if (!isRefused)
        fcntl(file, F_SETLEASE, F_UNLCK);
    return isRefused && reason == EAGAIN;
}

} // namespace

bool CRaFileReader::FileExists(const std::string &path) {
    std::error_code error; // of no interest: what can't be looked at isn't there
    return std::filesystem::is_regular_file(path, error);
}

RaResult CRaFileReader::Open(const std::string &path) {
    Close();
    std::error_code error;
    const auto bytes = std::filesystem::file_size(path, error);
    if (error)
        return RaKErrAccessFailed;
    file_.reset(std::fopen(path.c_str(), "rbe")); // no program that is started meanwhile keeps it open
    if (!file_)
        return RaKErrAccessFailed;
    // Has to come before the first read of the stream.
    std::setvbuf(file_.get(), nullptr, _IONBF, 0); // the window does that
    size_ = static_cast<std::int64_t>(bytes);
    return RaKErrNone;
}

void CRaFileReader::Close() {
    Cancel();
    file_.reset();
    size_ = 0;
    window_.clear();
}

IRaDataReader::Growth CRaFileReader::GrowthSinceOpen() const {
    struct stat present = {};
    if (!file_ || fstat(fileno(file_.get()), &present) != 0)
        return Growth::None;
    if (present.st_size > size_)
        return Growth::Seen;
    // A change 4 seconds ago passes and one 11 seconds ago doesn't, so old files are never asked
    // for a lease.
    const auto now = std::chrono::system_clock::to_time_t(std::chrono::system_clock::now());
    const bool isNew = std::abs(now - present.st_mtime) <= LongestPause.count();
    return isNew && isOpenForWriting(fileno(file_.get())) ? Growth::Likely : Growth::None;
}

std::int64_t CRaFileReader::Read(std::span<std::uint8_t> destination, std::int64_t offset) {
    if (offset < 0 || offset >= size_)
        return static_cast<std::int64_t>(RaKErrOverflow);
    const auto length =
        static_cast<std::size_t>(std::min<std::int64_t>(std::ssize(destination), size_ - offset));
    if (length > WindowBytes)
        return readAt(destination.first(length), offset);
    // A piece that isn't wholly in the window loads a new one from its own offset: with bytes 0 to
    // 65535 held, 4 bytes at 65534 end at 65538 and move the start to 65534.
    if (offset < windowStart_ ||
        offset + static_cast<std::int64_t>(length) > windowStart_ + std::ssize(window_)) {
        window_.resize(WindowBytes);
        const auto loaded = readAt(window_, offset);
        // A failed load leaves the window empty, so no stale bytes can be taken for those at the
        // new start.
        window_.resize(static_cast<std::size_t>(std::max<std::int64_t>(loaded, 0)));
        windowStart_ = offset;
        if (window_.empty())
            return static_cast<std::int64_t>(RaKErrNoData);
    }
    const auto held = std::span(window_).subspan(static_cast<std::size_t>(offset - windowStart_));
    const auto copied = std::min(length, held.size());
    std::copy_n(held.begin(), copied, destination.begin());
    return static_cast<std::int64_t>(copied);
}

std::int64_t CRaFileReader::readAt(std::span<std::uint8_t> destination, std::int64_t offset) {
    if (std::fseek(file_.get(), static_cast<long>(offset), SEEK_SET) != 0)
        return static_cast<std::int64_t>(RaKErrAccessFailed);
    const auto bytes = std::fread(destination.data(), 1, destination.size(), file_.get());
    return bytes == 0 ? static_cast<std::int64_t>(RaKErrNoData) : static_cast<std::int64_t>(bytes);
}
