#pragma once

#include <QString>
#include <QVariantMap>

// What comes with the program: resources, texts and what it says of itself.
namespace Bundle {

// The path of a resource, for QFile, QImage and the like; null when there is none. The type is the extension
// and may be empty when the name has it.
QString pathForResource(const QString &name, const QString &type = {}, const QString &folder = {});
// The same in the folder of the interface language.
QString pathForLocalizedResource(const QString &name, const QString &type = {});

// "zh-Hans" or "zh-Hant", decided once: the user default "AppleLanguages", else the desktop's language.
QString language();
void setLanguage(const QString &language); // for tests

// The text of the interface language, by its key or by the simplified text itself; a missing one shows what
// was asked for.
QString text(const QString &key);

// "CFBundleDisplayName", "CFBundleIdentifier", "CFBundleShortVersionString" and "CFBundleVersion", at least.
QVariantMap information();

} // namespace Bundle
