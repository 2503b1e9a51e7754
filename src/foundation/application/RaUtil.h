#pragma once

#include <QMap>
#include <QString>

namespace RaUtil {

// "a=1; b = 2" as {a: 1, b: 2}. Blanks within a value stay; what has no key and value is dropped, and the
// later of two equal keys wins.
[[nodiscard]] QMap<QString, QString> dictionaryWithMessage(const QString &message, QChar groupSeparator,
                                                           QChar kvSeparator);

[[nodiscard]] QString GetAppVersion();
// Whether this program is at least as new as a version such as "V1.2.7".
[[nodiscard]] bool versionIsEqualOrNewerTo(const QString &version);

// A folder, or an empty file when there is none.
void ensurePathExistAt(const QString &path, bool isDirectory);

} // namespace RaUtil
