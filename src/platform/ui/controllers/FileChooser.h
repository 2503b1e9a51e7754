#pragma once

#include "platform/core/Deferred.h"

#include <QString>

// The desktop's own dialogue for files; where it offers none, Qt's. It reports once: a path, or an empty one
// when the user cancels.
namespace FileChooser {

void choosePicture(const Deferred<const QString &> &finished);
void chooseFolder(const QString &title, const QString &present, const Deferred<const QString &> &finished);

// Answers in place of the dialogue until an empty one is given; for tests.
void pretend(std::function<QString(bool wantsFolder)> choose);

} // namespace FileChooser
