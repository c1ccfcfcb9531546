#include <gtest/gtest.h>

#include <QApplication>

#include "platform/graphics.h"

/// Tests with windows share one application, set up as the program does it.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    platform::PrepareGraphics();
    QApplication application(argc, argv);
    application.setQuitOnLastWindowClosed(false);
    return RUN_ALL_TESTS();
}
