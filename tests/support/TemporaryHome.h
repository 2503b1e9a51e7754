#pragma once

#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"

#include <QTemporaryDir>

// An empty application home for as long as it lives; members of a fixture that use the home come after it.
class TemporaryHome {
public:
    TemporaryHome() { Home::setPath(folder_.path()); }
    ~TemporaryHome() { RunLoop::settle(); } // files are still being written there

    QString path(const QString &name) const { return folder_.filePath(name); }

private:
    QTemporaryDir folder_;
};
