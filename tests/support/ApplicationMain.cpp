#include <gmock/gmock.h>

#ifdef QT_WIDGETS_LIB
#include <QApplication>
using QtApplication = QApplication;
#else
#include <QCoreApplication>
using QtApplication = QCoreApplication;
#endif

int main(int argc, char **argv) {
    const QtApplication application(argc, argv);
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
