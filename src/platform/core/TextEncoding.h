#pragma once

#include <QByteArray>
#include <QString>

// Bytes in a character set by its usual name ("gbk", "ISO-8859-1"); null when the name is unknown. What
// isn't text in it shows as U+FFFD.
[[nodiscard]] QString decodedText(const QByteArray &bytes, const QByteArray &characterSet);

// The likeliest character set of a text that names none; empty when there is no telling.
[[nodiscard]] QByteArray detectedCharacterSet(const QByteArray &bytes);
