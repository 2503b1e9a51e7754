#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <cstdint>

// The AES block cipher. A round-key array serves keys of 128, 192 and 256 bits.
using AesRoundKeys = std::array<std::uint32_t, 60>;
using AesBlock = std::array<std::uint8_t, 16>;

// These answer the number of rounds; 0 for any other size of key, in bits.
int aesKeySetupEncrypt(AesRoundKeys &roundKeys, const std::uint8_t *key, int size);
int aesKeySetupDecrypt(AesRoundKeys &roundKeys, const std::uint8_t *key, int size);

[[nodiscard]] AesBlock aesEncryptBlock(const AesRoundKeys &roundKeys, int rounds, const AesBlock &input);
[[nodiscard]] AesBlock aesDecryptBlock(const AesRoundKeys &roundKeys, int rounds, const AesBlock &input);

// ECB mode, with the first 32 bytes of the pass phrase as the key. This is how files of the
// service are kept; it is too weak for secrets of our own. The last block is padded with blanks, which
// stay when it is deciphered; of damaged data, what follows the last whole block is dropped.
[[nodiscard]] QByteArray AESEncryptWithPassphrase(const QByteArray &data, const QString &passphrase);
[[nodiscard]] QByteArray AESDecryptWithPassphrase(const QByteArray &data, const QString &passphrase);
