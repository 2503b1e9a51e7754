/*
 * Defines statx, access and opendir in the program itself, so that calls bound to these names pass
 * through here, and notes the paths before handing the calls on. A hook does the same for files
 * being opened. The list is shared by all watches and emptied by the next one's constructor.
 */
#include "shell/tour/MusicFolderWatch.h"

#include "platform/core/RunLoop.h"
#include "support/OpeningFiles.h"

#include <atomic>
#include <cstring>
#include <dirent.h>
#include <dlfcn.h>
#include <sys/stat.h>

namespace {

// Atomic because the functions below run on whatever thread calls them.
std::atomic<bool> isWatching = false;
QStringList seen; // by the main thread alone

void note(const char *path) {
    // Other threads are turned away before the list is touched, which is why it needs no lock.
    if (isWatching && path && std::strstr(path, "/Documents/") && RunLoop::isMain())
        seen.append(QString::fromUtf8(path));
}

} // namespace

// In place of the system's, for Qt too.
extern "C" int statx(int folder, const char *path, int flags, unsigned wanted,
                     struct statx *status) noexcept {
    note(path);
    return static_cast<int>(syscall(SYS_statx, folder, path, flags, wanted, status));
}
extern "C" int access(const char *path, int mode) noexcept {
    note(path);
    return static_cast<int>(syscall(SYS_faccessat, AT_FDCWD, path, mode));
}
extern "C" DIR *opendir(const char *path) {
    // RTLD_NEXT finds the next definition after this one; a plain call would end up here again.
    static const auto real = reinterpret_cast<DIR *(*)(const char *)>(dlsym(RTLD_NEXT, "opendir"));
    note(path);
    return real(path);
}

MusicFolderWatch::MusicFolderWatch() {
    seen.clear();
    isWatching = true;
    beforeOpening = [](const char *path, int) {
        note(path);
        return 0;
    };
}

MusicFolderWatch::~MusicFolderWatch() {
    beforeOpening = nullptr;
    isWatching = false;
}

QStringList MusicFolderWatch::looks() {
    return seen;
}
