#include <QTemporaryDir>
#include <cstdarg>
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <sched.h>
#include <sys/mount.h>

#ifdef QT_WIDGETS_LIB
#include <QApplication>
using QtApplication = QApplication;
#else
#include <QCoreApplication>
using QtApplication = QCoreApplication;
#endif

#ifdef __SANITIZE_THREAD__
// QProcess begins a program in the memory of this one. The thread sanitizer would then take this one for the
// new one, and lose sight of the main thread's locks.
extern "C" int clone(int (*begin)(void *), void *stack, int flags, void *argument, ...) noexcept {
    va_list rest;
    va_start(rest, argument);
    auto *const parent = va_arg(rest, void *);
    va_end(rest);
    static const auto original = reinterpret_cast<decltype(&clone)>(dlsym(RTLD_NEXT, "clone"));
    return original(begin, stack, flags & ~(CLONE_VM | CLONE_VFORK), argument, parent);
}
#endif

int main(int argc, char **argv) {
    // What the tests delete stays out of the user's trash.
    const QTemporaryDir userData;
    qputenv("XDG_DATA_HOME", QFile::encodeName(userData.path()));
    // Each disk that another test puts in would have the music looked through again.
    if (unshare(CLONE_NEWNS) == 0)
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr);
    const QtApplication application(argc, argv);
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
