#include "platform/core/FileNames.h"

#include <QTextBoundaryFinder>

QString fileNameThatFits(const QString &name, const QString &ending) {
    constexpr qsizetype MostBytes = 255 - 3;
    const auto room = MostBytes - ending.toUtf8().size();
    if (name.toUtf8().size() <= room)
        return name + ending;
    // Between what the reader takes for characters, which may be several code points.
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, name);
    qsizetype end = 0;
    while (finder.toNextBoundary() > 0 && QStringView(name).left(finder.position()).toUtf8().size() <= room)
        end = finder.position();
    return name.left(end) + ending;
}

bool isFileName(const QString &name) {
    return !name.isEmpty() && name != u"." && name != u".." && !name.contains(u'/') &&
           !name.contains(QChar::Null);
}
