#pragma once

#include <QByteArray>
#include <QString>

// Percent-escapes everything but letters, digits and "-._~".
[[nodiscard]] QString stringWithUrlFormat(const QString &text);

// The MD5 digest of the UTF-8 text as 32 upper-case hexadecimal digits; a null text for an empty one.
[[nodiscard]] QString stringWithMD5Encryption(const QString &text);

// "_" in place of each character that some file system refuses: / \ * | : ? " < >
[[nodiscard]] QString stringWithLegalFilePathFormat(const QString &text);

// "first - second", or the one that isn't empty.
[[nodiscard]] QString connectString(const QString &first, const QString &second);

[[nodiscard]] QString truncateByMaxLength(const QString &text, qsizetype length);

// Names from outside are cut to that where they are read: no real one is longer, and whatever sorts, stores
// and draws them would take its time.
inline constexpr qsizetype LongestName = 500;

// The last path component without its extension.
[[nodiscard]] QString fileNameWithNoExtension(const QString &path);

// Downloaded files begin with their online song's id and "_"; 0 when the name has none.
[[nodiscard]] int onlineSongIdBeginOfFileName(const QString &name);

// Standard Base64. With a line length, a line feed follows the group that reaches it.
[[nodiscard]] QString base64EncodedString(const QByteArray &bytes, int lineLength = 0);
