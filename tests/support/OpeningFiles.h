#pragma once

#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

// For one source of a test program: it hears of each file that the program opens, by way of Qt too, and
// answers 0 or the error that a disk would give.
inline std::atomic<int (*)(const char *path, int flags)> beforeOpening = nullptr;

extern "C" int open64(const char *path, int flags, ...) {
    mode_t mode = 0;
    if (flags & (O_CREAT | O_TMPFILE)) {
        va_list rest;
        va_start(rest, flags);
        mode = va_arg(rest, mode_t);
        va_end(rest);
    }
    const auto hear = beforeOpening.load();
    if (const int error = hear ? hear(path, flags) : 0) {
        errno = error;
        return -1;
    }
    return static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}
