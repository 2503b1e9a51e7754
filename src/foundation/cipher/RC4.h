#pragma once

#include <QString>

// Deciphers the replies that the online service sends in RC4, as hexadecimal text, with the key of the
// service configuration.
namespace RC4 {

// Null for a null text, without a key, and when the result is no UTF-8 text.
[[nodiscard]] QString decrypt(const QString &text);

// The digit's value; 48 for what comes before "0".
[[nodiscard]] int convertHexChar(char16_t character);

} // namespace RC4
