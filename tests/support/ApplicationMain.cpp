#include <QTemporaryDir>
#include <gmock/gmock.h>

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
    const QtApplication application(argc, argv);
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
