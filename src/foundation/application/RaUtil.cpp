/*
 * Small helpers for splitting messages, comparing the program's version and creating paths.
 */
#include "foundation/application/RaUtil.h"

#include "foundation/files/RaFileManager.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/Bundle.h"

#include <QVersionNumber>

QMap<QString, QString> RaUtil::dictionaryWithMessage(const QString &message, QChar groupSeparator,
                                                     QChar kvSeparator) {
    QMap<QString, QString> dictionary;
    for (const auto &group : message.split(groupSeparator)) {
        // Only the first separator divides a group: with "=", "a=b=c" gives the key "a" and the
        // value "b=c". A group without one gives -1 and is skipped.
        const auto middle = group.indexOf(kvSeparator);
        if (middle >= 0)
            dictionary.insert(group.left(middle).trimmed(), group.mid(middle + 1).trimmed());
    }
    return dictionary;
}

QString RaUtil::GetAppVersion() {
    return Bundle::information().value(QStringLiteral("CFBundleShortVersionString")).toString();
}

bool RaUtil::versionIsEqualOrNewerTo(const QString &version) {
    const auto number = [](QString text) {
        // "V1.2.7" becomes 1.2.7. Segments are compared as numbers, so 1.10 is newer than 1.9, and
        // 1.2 counts as older than 1.2.0.
        return QVersionNumber::fromString(text.remove(QChar(u'v'), Qt::CaseInsensitive).trimmed());
    };
    return number(GetAppVersion()) >= number(version);
}

void RaUtil::ensurePathExistAt(const QString &path, bool isDirectory) {
    if (isDirectory)
        ensureDirectoryExists(path);
    else
        RaFileManager::createFileAtFilepath(path);
}
