#include "engine/http/CRaHttpCacheFile.h"

#include <fcntl.h>
#include <filesystem>
#include <unistd.h>
#include <utility>

RaResult CRaHttpCacheFile::Open(const std::string &path) {
    Close();
    // A new file, not the old one emptied: somebody may still be reading that.
    auto name = path.empty() ? (std::filesystem::temp_directory_path() / "orvan-XXXXXX").string() : path;
    if (path.empty()) {
        file_ = ::mkostemp(name.data(), O_CLOEXEC);
        ::unlink(name.c_str());
    } else {
        ::unlink(name.c_str());
        file_ = ::open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    }
    return file_ < 0 ? RaKErrWriteFailed : RaKErrNone;
}

void CRaHttpCacheFile::Close() {
    if (const int closed = std::exchange(file_, -1); closed >= 0)
        ::close(closed);
    written_ = 0;
}

bool CRaHttpCacheFile::Write(std::span<const std::uint8_t> bytes) {
    std::size_t done = 0;
    while (done < bytes.size()) {
        const auto count = ::pwrite(file_, bytes.data() + done, bytes.size() - done,
                                    written_ + static_cast<std::int64_t>(done));
        if (count <= 0)
            return false;
        done += static_cast<std::size_t>(count);
    }
    written_ += std::ssize(bytes);
    return true;
}

bool CRaHttpCacheFile::Read(std::span<std::uint8_t> destination, std::int64_t offset) const {
    if (offset < 0 || offset + std::ssize(destination) > written_)
        return false;
    while (!destination.empty()) {
        const auto count = ::pread(file_, destination.data(), destination.size(), offset);
        if (count <= 0)
            return false;
        destination = destination.subspan(static_cast<std::size_t>(count));
        offset += count;
    }
    return true;
}
