/*
 * Makes names fit for a file system and tests those that are given. Length counts in bytes of
 * UTF-8, while refused characters are replaced one UTF-16 unit at a time, so that replacing keeps
 * the name's length in units.
 */
#include "platform/core/FileNames.h"

#include <QFile>
#include <QTextBoundaryFinder>
#include <algorithm>

namespace {

bool isOftenRefused(QChar letter) {
    return letter.unicode() < u' ' || QStringView(u"\\*|:?\"<>").contains(letter);
}

} // namespace

QString fileNameThatFits(const QString &name, const QString &ending) {
    // With the ending ".flac", 5 bytes, the name itself may take 252 - 5 = 247.
    constexpr qsizetype MostBytes = 255 - 3;
    const auto room = MostBytes - ending.toUtf8().size();
    if (name.toUtf8().size() <= room)
        return name + ending;
    // Between what the reader takes for characters, which may be several code points.
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, name);
    // Stays at the last boundary that still fits; the finder gives -1 after the end.
    qsizetype end = 0;
    while (finder.toNextBoundary() > 0 && QStringView(name).left(finder.position()).toUtf8().size() <= room)
        end = finder.position();
    return name.left(end) + ending;
}

bool isFileName(const QString &name) {
    return !name.isEmpty() && name != u"." && name != u".." && !name.contains(u'/') &&
           !name.contains(QChar::Null);
}

bool isHiddenName(const QString &name) {
    return name.startsWith(u'.') && !name.startsWith(u"..");
}

QString fileNameForAnyDisk(QString name) {
    std::replace_if(name.begin(), name.end(), isOftenRefused, u'_');
    return name;
}

QString fileNameForDiskOf(const QString &folder, const QString &name) {
    QString refused = name;
    refused.removeIf([](QChar letter) { return !isOftenRefused(letter); });
    if (refused.isEmpty())
        return name;
    // Nobody but the disk itself can tell.
    QFile probe(folder + QStringLiteral("/.name-") + refused);
    // The probe for "a:b?" is ".name-:?". Any failure to create it, also in a read-only folder,
    // leads to the replaced name.
    if (probe.open(QIODevice::WriteOnly) && probe.remove())
        return name;
    return fileNameForAnyDisk(name);
}
