/*
 * Keeps a growing file and the count of its valid bytes. Write raises the count only when its
 * bytes are in place, and Read refuses to go beyond it, so that a reader on another thread doesn't
 * meet a half-written block. Both pass their position with the call and share no file offset.
 */
#include "engine/http/CRaHttpCacheFile.h"

#include <algorithm>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>
#include <utility>

RaResult CRaHttpCacheFile::Open(const std::string &path) {
    Close();
    if (path.empty()) {
        auto name = (std::filesystem::temp_directory_path() / "orvan-XXXXXX").string();
        // Unlinked at once, the file lives on until its descriptor is closed.
        file_ = ::mkostemp(name.data(), O_CLOEXEC);
        ::unlink(name.c_str());
    } else {
        file_ = ::open(path.c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC);
    }
    // O_NOFOLLOW refuses a symbolic link. unlink removes the link itself, and O_EXCL then insists
    // on a new file.
    if (file_ < 0 && !path.empty()) { // it isn't there, or isn't ours
        ::unlink(path.c_str());
        file_ = ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    }
    written_ = std::max<std::int64_t>(::lseek(file_, 0, SEEK_END), 0);
    return file_ < 0 ? RaKErrWriteFailed : RaKErrNone;
}

void CRaHttpCacheFile::Clear() {
    // Comes before the cut, so that a later Read is refused by the count.
    written_ = 0;
    (void)!::ftruncate(file_, 0); // else it is written over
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
    // After a failure the count stays, and the next Write covers the partial bytes.
    written_ += std::ssize(bytes);
    return true;
}

bool CRaHttpCacheFile::Read(std::span<std::uint8_t> destination, std::int64_t offset) const {
    // With 1000 bytes written, 100 from 950 are refused altogether.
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
