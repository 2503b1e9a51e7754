#pragma once

#include "platform/core/FileNames.h"

#include <QString>
#include <algorithm>

// The stem, or the stem with the lowest number from 1 on that makes a name which isn't taken.
template <class IsTaken>
[[nodiscard]] QString firstFreeName(const QString &stem, IsTaken isTaken) {
    QString name = stem;
    for (int number = 1; isTaken(name); ++number)
        name = stem + QString::number(number);
    return name;
}

// A file can have the name just as it is, and is not hidden by it.
[[nodiscard]] inline bool isPlainFileName(const QString &name, qsizetype mostBytes = 255) {
    const auto isControl = [](QChar letter) { return letter.category() == QChar::Other_Control; };
    return isFileName(name) && !isHiddenName(name) && name.toUtf8().size() <= mostBytes &&
           std::ranges::none_of(name, isControl);
}
