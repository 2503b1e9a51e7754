#pragma once

#include <QByteArrayList>
#include <QStringList>

// Bytes in a character set by its usual name ("gbk", "ISO-8859-1"); null when the name is unknown. What
// isn't text in it shows as U+FFFD.
[[nodiscard]] QString decodedText(const QByteArray &bytes, const QByteArray &characterSet);

// The text of a file that names no character set: Unicode by its mark, or what it most likely is. Unicode
// without a byte-order mark is known by the file's first character, if that is given. Null when the bytes are
// no text.
[[nodiscard]] QString plainText(const QByteArray &bytes, char16_t firstCharacter = 0);

// The same for short texts that belong together, such as the names in a song's tags: all of them tell in
// which set each of them is. Old tags cut off what is longer than 30 bytes, and half a character is left out.
[[nodiscard]] QStringList plainTexts(const QByteArrayList &texts);
