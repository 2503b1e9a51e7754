#pragma once

#include <QStringList>

// The pattern with its values in place of each "%@" and "%d", in order. A value is never a pattern itself.
[[nodiscard]] inline QString stringWithFormat(QString pattern, const QStringList &values) {
    qsizetype at = 0;
    for (const QString &value : values) {
        while (at < pattern.size() && pattern.mid(at, 2) != u"%@" && pattern.mid(at, 2) != u"%d")
            ++at;
        if (at == pattern.size())
            break;
        pattern.replace(at, 2, value);
        at += value.size();
    }
    return pattern;
}
