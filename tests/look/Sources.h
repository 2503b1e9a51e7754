#pragma once

#include <QDirIterator>
#include <QMap>
#include <QRegularExpression>

// For tests that hold the names in the code against the tables that must have them.

inline QString contentOf(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

inline QStringList captures(const QString &text, const QString &pattern) {
    QStringList found;
    for (const auto &match : QRegularExpression(pattern).globalMatch(text))
        found += match.captured(1);
    return found;
}

// The whole texts in quotation marks between the brackets of those calls, also on both sides of a "?".
inline QStringList literalsGivenTo(const QString &calls, const QString &code) {
    QStringList found;
    for (const auto &arguments : captures(code, "(?:" + calls + R"()(\((?:[^()]++|(?1))*\)))"))
        if (!arguments.contains(u'+') && !arguments.contains(u'%'))
            found +=
                captures(QString(arguments).remove(QRegularExpression(R"re(\["\w*"\])re")), // keys of tables
                         R"re("([^"]*)")re");
    return found;
}

// The code of each file, without its comments.
inline QMap<QString, QString> sourcesByName() {
    QMap<QString, QString> sources;
    for (QDirIterator file(SOURCES, {"*.cpp", "*.h"}, QDir::Files, QDirIterator::Subdirectories);
         file.hasNext();) {
        const auto path = file.next();
        sources[QDir(SOURCES).relativeFilePath(path)] =
            contentOf(path).remove(QRegularExpression(R"((?<!:)//.*)"));
    }
    return sources;
}
