/*
 * Enciphers and deciphers 16-byte blocks with tables worked out at compile time. A key setup
 * expands the key into four words for each round and four more to start with, and transform then
 * runs the rounds for either direction. Deciphering needs the keys from aesKeySetupDecrypt, in
 * reverse order and partly mixed, so the two kinds of round keys can't be exchanged. The
 * pass-phrase functions set up the keys once and treat each block alone.
 */
#include "foundation/cipher/Aes.h"

#include <algorithm>
#include <bit>

namespace {

using Bytes = std::array<std::uint8_t, 256>;

// Multiplication by x in GF(2^8).
constexpr std::uint8_t twice(std::uint8_t a) {
    // When the top bit is shifted out, the field's polynomial is subtracted by XOR: 0x80 gives
    // 0x100 ^ 0x1b = 0x11b, which the cast cuts to 0x1b.
    return static_cast<std::uint8_t>(a << 1 ^ (a >> 7) * 0x1b);
}

// Adds up, by XOR, the doublings of a that the bits of b select: 5 times 3 is 5 ^ 10 = 15.
constexpr std::uint8_t product(std::uint8_t a, std::uint8_t b) {
    std::uint8_t result = 0;
    for (; b != 0; b >>= 1, a = twice(a))
        if (b & 1)
            result ^= a;
    return result;
}

// The S-box: each byte's inverse in the field, then the affine map.
// 3 generates the field, and 0xf6 is its inverse.
constexpr Bytes Substitutes = [] {
    Bytes table{};
    std::uint8_t power = 1;
    std::uint8_t inverse = 1;
    do {
        // power runs through the powers of 3 while inverse runs through those of 0xf6, so the two
        // stay inverse to each other. After 255 steps power is 1 again and each non-zero byte has
        // had its turn; 1 itself comes last and gets 0x1f ^ 0x63 = 0x7c.
        power = product(power, 3);
        inverse = product(inverse, 0xf6);
        table[power] = static_cast<std::uint8_t>(inverse ^ std::rotl(inverse, 1) ^ std::rotl(inverse, 2) ^
                                                 std::rotl(inverse, 3) ^ std::rotl(inverse, 4) ^ 0x63);
    } while (power != 1);
    // Zero has no inverse and the loop never reaches it, so its entry is the affine constant
    // alone.
    table[0] = 0x63;
    return table;
}();
constexpr Bytes Originals = [] {
    Bytes table{};
    for (int i = 0; i < 256; ++i)
        table[Substitutes[i]] = static_cast<std::uint8_t>(i);
    return table;
}();

// The T-table: what one byte adds to a column in MixColumns; the other rows are rotations of it.
using Words = std::array<std::uint32_t, 256>;
// The first factor ends up in the top byte, which is row 0: with the factors 2, 1, 1, 3 the entry
// for 1 is 0x02010103.
constexpr Words mixture(std::array<std::uint8_t, 4> factors) {
    Words table{};
    for (int i = 0; i < 256; ++i)
        for (const auto factor : factors)
            table[i] = table[i] << 8 | product(static_cast<std::uint8_t>(i), factor);
    return table;
}
constexpr Words Mixed = mixture({2, 1, 1, 3});
constexpr Words Unmixed = mixture({14, 9, 13, 11});

// Row 0 is the top byte: row 1 of 0x11223344 is 0x22.
constexpr std::uint8_t byteOf(std::uint32_t word, int row) {
    return static_cast<std::uint8_t>(word >> (24 - 8 * row));
}

std::uint32_t substituted(std::uint32_t word, const Bytes &table) {
    std::uint32_t result = 0;
    for (int row = 0; row < 4; ++row)
        result = result << 8 | table[byteOf(word, row)];
    return result;
}

std::uint32_t mixedColumn(std::uint32_t word, const Words &table) {
    std::uint32_t result = 0;
    for (int row = 0; row < 4; ++row)
        result ^= std::rotr(table[byteOf(word, row)], 8 * row);
    return result;
}

// Both directions are the same but for their tables and for which way the rows turn.
AesBlock transform(const AesRoundKeys &keys, int rounds, const AesBlock &input, const Bytes &bytes,
                   const Words &words, int turn) {
    // Each word is one column of the state, with the first input byte on top.
    std::array<std::uint32_t, 4> state{};
    for (int i = 0; i < 16; ++i)
        state[i / 4] = state[i / 4] << 8 | input[i];
    for (int column = 0; column < 4; ++column)
        state[column] ^= keys[column];
    for (int round = 1; round <= rounds; ++round) {
        // Each new column takes bytes from all four old ones, so the old state must stay intact
        // during the round.
        const auto last = state;
        for (int column = 0; column < 4; ++column) {
            std::uint32_t turned = 0;
            for (int row = 0; row < 4; ++row)
                turned = turned << 8 | bytes[byteOf(last[(column + turn * row) & 3], row)];
            // The last round leaves out the mixing. In the index above, & 3 wraps both ways: for
            // column 0 and row 1, a turn of 1 reads column 1, and a turn of -1 reads column 3.
            state[column] = (round < rounds ? mixedColumn(turned, words) : turned) ^ keys[4 * round + column];
        }
    }
    AesBlock output;
    for (int i = 0; i < 16; ++i)
        output[i] = byteOf(state[i / 4], i % 4);
    return output;
}

std::array<std::uint8_t, 32> keyOf(const QString &passphrase) {
    std::array<std::uint8_t, 32> key{};
    // The cut counts UTF-8 bytes, not characters; a shorter phrase leaves the rest of the key
    // zero.
    const auto text = passphrase.toUtf8().left(32);
    std::copy(text.begin(), text.end(), key.begin());
    return key;
}

template <typename Cipher>
QByteArray eachBlock(const QByteArray &data, const Cipher &cipher) {
    QByteArray result;
    result.reserve(data.size());
    for (qsizetype at = 0; at + 16 <= data.size(); at += 16) {
        AesBlock block;
        std::copy_n(data.begin() + at, 16, block.begin());
        block = cipher(block);
        result.append(reinterpret_cast<const char *>(block.data()), 16);
    }
    return result;
}

} // namespace

int aesKeySetupEncrypt(AesRoundKeys &roundKeys, const std::uint8_t *key, int size) {
    if (size != 128 && size != 192 && size != 256)
        return 0;
    const int words = size / 32;
    // 128 bits make 4 words, 10 rounds and 44 round-key words; 256 bits make 8 words, 14 rounds
    // and 60, which just fills the array.
    const int rounds = words + 6;
    for (int i = 0; i < words; ++i)
        roundKeys[i] = static_cast<std::uint32_t>(key[4 * i] << 24 | key[4 * i + 1] << 16 |
                                                  key[4 * i + 2] << 8 | key[4 * i + 3]);
    std::uint8_t constant = 1;
    for (int i = words; i < 4 * (rounds + 1); ++i) {
        auto word = roundKeys[i - 1];
        if (i % words == 0) {
            word = substituted(std::rotl(word, 8), Substitutes) ^ static_cast<std::uint32_t>(constant) << 24;
            // The constant doubles once per key length, not with each word.
            constant = twice(constant);
        } else if (words > 6 && i % words == 4) {
            // Only 256-bit keys get this extra substitution, halfway through each group of 8
            // words.
            word = substituted(word, Substitutes);
        }
        roundKeys[i] = roundKeys[i - words] ^ word;
    }
    return rounds;
}

int aesKeySetupDecrypt(AesRoundKeys &roundKeys, const std::uint8_t *key, int size) {
    AesRoundKeys forward{};
    const int rounds = aesKeySetupEncrypt(forward, key, size);
    // Without the test for rounds > 0, a refused key size would still run the pass for round 0;
    // this way roundKeys stays untouched.
    for (int round = 0; round <= rounds && rounds > 0; ++round)
        for (int column = 0; column < 4; ++column) {
            const auto word = forward[4 * (rounds - round) + column];
            // transform mixes a column before it adds the key, so the inner keys must be mixed too
            // for the sum to come out right. The first and last keys are added without mixing and
            // stay plain.
            roundKeys[4 * round + column] = round > 0 && round < rounds ? mixedColumn(word, Unmixed) : word;
        }
    return rounds;
}

AesBlock aesEncryptBlock(const AesRoundKeys &roundKeys, int rounds, const AesBlock &input) {
    return transform(roundKeys, rounds, input, Substitutes, Mixed, 1);
}

AesBlock aesDecryptBlock(const AesRoundKeys &roundKeys, int rounds, const AesBlock &input) {
    return transform(roundKeys, rounds, input, Originals, Unmixed, -1);
}

QByteArray AESEncryptWithPassphrase(const QByteArray &data, const QString &passphrase) {
    AesRoundKeys keys;
    const int rounds = aesKeySetupEncrypt(keys, keyOf(passphrase).data(), 256);
    // 20 bytes get 12 blanks. The outer remainder keeps whole blocks as they are: 32 bytes get
    // none, not 16.
    const auto whole = data + QByteArray((16 - data.size() % 16) % 16, ' ');
    return eachBlock(whole, [&](const AesBlock &block) { return aesEncryptBlock(keys, rounds, block); });
}

QByteArray AESDecryptWithPassphrase(const QByteArray &data, const QString &passphrase) {
    AesRoundKeys keys;
    const int rounds = aesKeySetupDecrypt(keys, keyOf(passphrase).data(), 256);
    return eachBlock(data, [&](const AesBlock &block) { return aesDecryptBlock(keys, rounds, block); });
}
