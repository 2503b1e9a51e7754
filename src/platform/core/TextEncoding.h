#pragma once

#include <QByteArray>
#include <QString>

// Bytes in a character set by its usual name ("gbk", "ISO-8859-1"); null when the name is unknown. What
// isn't text in it shows as U+FFFD.
[[nodiscard]] QString decodedText(const QByteArray &bytes, const QByteArray &characterSet);

// The text of a file that names no character set: Unicode, also with a stray byte; an East Asian set, if the
// detector is sure of it; GB 18030; the detector's best guess; Latin-1. Unicode without a byte-order mark is
// known by the file's first character, if that is given. Null when the bytes are no text.
[[nodiscard]] QString plainText(const QByteArray &bytes, char16_t firstCharacter = 0);
