#include <QTemporaryDir>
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
