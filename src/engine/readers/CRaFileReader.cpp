#include "engine/readers/CRaFileReader.h"

#include <algorithm>
#include <filesystem>

namespace {
constexpr std::size_t WindowBytes = 65536;
}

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

std::int64_t CRaFileReader::Read(std::span<std::uint8_t> destination, std::int64_t offset) {
    if (offset < 0 || offset >= size_)
        return static_cast<std::int64_t>(RaKErrOverflow);
    const auto length =
        static_cast<std::size_t>(std::min<std::int64_t>(std::ssize(destination), size_ - offset));
    if (length > WindowBytes)
        return readAt(destination.first(length), offset);
    if (offset < windowStart_ ||
        offset + static_cast<std::int64_t>(length) > windowStart_ + std::ssize(window_)) {
        window_.resize(WindowBytes);
        const auto loaded = readAt(window_, offset);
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
