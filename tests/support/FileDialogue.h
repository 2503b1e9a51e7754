#pragma once

#include "platform/ui/window/UIWindow.h"
#include "support/ActiveWindow.h"

#include <QFileDialog>
#include <QLineEdit>
#include <gtest/gtest.h>

// The user chooses that file or folder in the dialogue that is open; without a path he cancels.
inline void answerFileDialogue(UIWindow &window, const QString &path) {
    auto *chooser = window.surface().findChild<QFileDialog *>();
    ASSERT_TRUE(chooser);
    if (path.isEmpty()) {
        chooser->reject();
    } else {
        chooser->findChild<QLineEdit *>()->setText(path);
        static_cast<QDialog *>(chooser)->accept();
    }
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    activate(window.surface());
}
