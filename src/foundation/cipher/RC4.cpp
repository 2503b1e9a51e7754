/*
 * Reads pairs of hexadecimal digits as bytes, XORs each with the next byte of the key stream and
 * decodes the outcome as UTF-8. The key is fetched and the state built anew for each call, so
 * every text starts at the beginning of the stream.
 */
#include "foundation/cipher/RC4.h"

#include "foundation/storage/ServiceConfiguration.h"

#include <QStringDecoder>
#include <array>
#include <cstdint>
#include <numeric>

namespace {

using State = std::array<std::uint8_t, 256>;

// The key must not be empty, since its size is a divisor here; decrypt checks that first. The sum
// wraps at 256 by the cast.
State stateOf(const QByteArray &key) {
    State state;
    std::iota(state.begin(), state.end(), std::uint8_t(0));
    std::uint8_t j = 0;
    for (int i = 0; i < 256; ++i) {
        j = static_cast<std::uint8_t>(j + state[i] + key[i % key.size()]);
        std::swap(state[i], state[j]);
    }
    return state;
}

} // namespace

QString RC4::decrypt(const QString &text) {
    const auto key =
        QByteArray::fromHex(ServiceConfiguration::value(QStringLiteral("online.key")).toLatin1());
    if (text.isNull() || key.isEmpty())
        return {};
    auto state = stateOf(key);
    QByteArray bytes;
    std::uint8_t i = 0;
    std::uint8_t j = 0;
    // An odd digit at the end has no partner and is left out.
    for (qsizetype at = 0; at + 1 < text.size(); at += 2) {
        j = static_cast<std::uint8_t>(j + state[++i]);
        std::swap(state[i], state[j]);
        const auto stream = state[static_cast<std::uint8_t>(state[i] + state[j])];
        // The shift binds tighter than the XOR: "4a" gives 0x40 ^ 0x0a = 0x4a before the stream
        // byte is applied.
        bytes += static_cast<char>(convertHexChar(text[at].unicode()) << 4 ^
                                   convertHexChar(text[at + 1].unicode()) ^ stream);
    }
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString result = decoder(bytes);
    if (decoder.hasError())
        return {};
    // Null tells the caller of failure, so a result that decoded without error must not be null.
    return result.isNull() ? QStringLiteral("") : result;
}

int RC4::convertHexChar(char16_t character) {
    // The ranges are tested from the top down, as "a" lies above "A" and "A" above "0": "c" and
    // "C" both give 12.
    if (character >= u'a')
        return static_cast<std::int8_t>(character - u'a' + 10);
    if (character >= u'A')
        return character - u'A' + 10;
    return character >= u'0' ? character - u'0' : 48;
}
