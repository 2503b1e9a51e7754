/*
 * Runs all tests with a QApplication alive around them, which Qt's windows and events need.
 */
#include <QApplication>
#include <gmock/gmock.h>

int main(int argc, char **argv) {
    const QApplication application(argc, argv);
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
