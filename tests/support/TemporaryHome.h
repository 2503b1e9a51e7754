#pragma once

#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Singleton.h"

#include <QTemporaryDir>

// A fresh application for as long as it lives: an empty home, and no singleton, hook or service address left
// from before. Members of a fixture that use any of them come after it.
class TemporaryHome {
public:
    TemporaryHome() {
        restart();
        Home::setPath(folder_.path());
    }
    ~TemporaryHome() { restart(); }

    // As if the program had ended and begun again: only what is on the disk remains.
    static void restart() {
        RunLoop::settle(); // files are still being written
        Singletons::releaseAll();
        RunLoop::settle();
    }

    QString path(const QString &name = {}) const { return folder_.filePath(name); }

private:
    QTemporaryDir folder_;
};
