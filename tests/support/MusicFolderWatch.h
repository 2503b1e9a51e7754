#pragma once

#include "platform/core/RunLoop.h"
#include "support/OpeningFiles.h"

#include <QStringList>
#include <cstring>
#include <dirent.h>
#include <dlfcn.h>
#include <sys/stat.h>

// For one source of a test program. Notes which songs and folders of the user the main thread looks at or
// changes while it lives. Their disk may be asleep, and the window would freeze until it answers.
class MusicFolderWatch {
public:
    MusicFolderWatch() {
        seen.clear();
        isWatching = true;
        beforeOpening = [](const char *path, int) {
            note(path);
            return 0;
        };
    }
    ~MusicFolderWatch() {
        beforeOpening = nullptr;
        isWatching = false;
    }
    MusicFolderWatch(const MusicFolderWatch &) = delete;
    MusicFolderWatch &operator=(const MusicFolderWatch &) = delete;

    [[nodiscard]] static QStringList looks() { return seen; }

    static void note(const char *path) {
        if (isWatching && path && std::strstr(path, "/Documents/") && RunLoop::isMain())
            seen.append(QString::fromUtf8(path));
    }

private:
    inline static std::atomic<bool> isWatching = false;
    inline static QStringList seen; // by the main thread alone
};

// In place of the system's, for Qt too.
extern "C" int statx(int folder, const char *path, int flags, unsigned wanted,
                     struct statx *status) noexcept {
    MusicFolderWatch::note(path);
    return static_cast<int>(syscall(SYS_statx, folder, path, flags, wanted, status));
}
extern "C" int access(const char *path, int mode) noexcept {
    MusicFolderWatch::note(path);
    return static_cast<int>(syscall(SYS_faccessat, AT_FDCWD, path, mode));
}
extern "C" int mkdir(const char *path, mode_t mode) noexcept {
    MusicFolderWatch::note(path);
    return static_cast<int>(syscall(SYS_mkdirat, AT_FDCWD, path, mode));
}
extern "C" int unlink(const char *path) noexcept {
    MusicFolderWatch::note(path);
    return static_cast<int>(syscall(SYS_unlinkat, AT_FDCWD, path, 0));
}
extern "C" int rename(const char *from, const char *to) noexcept {
    MusicFolderWatch::note(from);
    return static_cast<int>(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}
extern "C" DIR *opendir(const char *path) {
    static const auto real = reinterpret_cast<DIR *(*)(const char *)>(dlsym(RTLD_NEXT, "opendir"));
    MusicFolderWatch::note(path);
    return real(path);
}
