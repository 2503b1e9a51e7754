#include "foundation/cipher/Aes.h"
#include "foundation/cipher/RC4.h"
#include "foundation/storage/ServiceConfiguration.h"

#include <gmock/gmock.h>

namespace {

// The examples of the published standard: the key is 0, 1, 2, ...
TEST(Aes, EnciphersAsTheStandardDoes) {
    const std::pair<int, const char *> cases[] = {{128, "69c4e0d86a7b0430d8cdb78070b4c55a"},
                                                  {192, "dda97ca4864cdfe06eaf70a0ec0d7191"},
                                                  {256, "8ea2b7ca516745bfeafc49904b496089"}};
    AesBlock plain;
    std::array<std::uint8_t, 32> key;
    for (std::uint8_t i = 0; i < 32; ++i) {
        key[i] = i;
        plain[i % 16] = static_cast<std::uint8_t>(0x11 * (i % 16));
    }
    for (const auto &[size, expected] : cases) {
        AesRoundKeys keys;
        const int rounds = aesKeySetupEncrypt(keys, key.data(), size);
        EXPECT_EQ(rounds, size / 32 + 6);
        const auto block = aesEncryptBlock(keys, rounds, plain);
        EXPECT_EQ(QByteArray(reinterpret_cast<const char *>(block.data()), 16).toHex(), expected);
        EXPECT_EQ(aesKeySetupDecrypt(keys, key.data(), size), rounds);
        EXPECT_EQ(aesDecryptBlock(keys, rounds, block), plain);
    }
    AesRoundKeys keys;
    EXPECT_EQ(aesKeySetupEncrypt(keys, key.data(), 64) + aesKeySetupDecrypt(keys, key.data(), 512), 0);
}

TEST(Aes, EnciphersDataInBlocks) {
    const QByteArray text("twenty bytes of text");
    const auto enciphered = AESEncryptWithPassphrase(text, QString(40, u'a'));
    EXPECT_EQ(enciphered.size(), 32);
    EXPECT_EQ(AESDecryptWithPassphrase(enciphered, QString(32, u'a') + u'b'), text + QByteArray(12, ' '));
    EXPECT_EQ(AESDecryptWithPassphrase(enciphered.left(20), QString(32, u'a')), text.left(16));
    EXPECT_EQ(AESEncryptWithPassphrase(text.left(16), {}).size(), 16);
    EXPECT_TRUE(AESEncryptWithPassphrase({}, "a").isEmpty());
}

TEST(Rc4, DeciphersHexadecimalText) {
    EXPECT_TRUE(RC4::decrypt("BBF316E8").isNull()); // no key
    ServiceConfiguration::setValue("online.key", "4b6579");
    EXPECT_EQ(RC4::decrypt("BBF316E8D940AF0AD3"), "Plaintext");
    EXPECT_EQ(RC4::decrypt("bbf316e8d940af0ad3f"), "Plaintext");
    EXPECT_TRUE(RC4::decrypt("00000000").isNull());
    EXPECT_TRUE(RC4::decrypt({}).isNull());
    EXPECT_EQ(RC4::decrypt("1"), "");
    EXPECT_EQ(RC4::convertHexChar(' '), 48);
    ServiceConfiguration::setValue("online.key", {});
}

} // namespace
