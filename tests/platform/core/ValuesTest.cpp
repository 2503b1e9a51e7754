/*
 * Checks how loose input becomes typed values: a QVariant read as an integer, a real, a boolean or
 * a text, and raw bytes decoded by a named or a detected character set. Tables hold the cases, and
 * input that gives nothing shows as zero, false or a null text.
 */
#include "platform/core/Values.h"
#include "platform/core/TextEncoding.h"

#include <QDateTime>
#include <gmock/gmock.h>

namespace {

TEST(Values, AreReadWhateverTheirType) {
    struct Case {
        QVariant value;
        qlonglong integer;
        double real;
        bool boolean;
        QString text;
    };
    // Text yields the number it begins with, so "12px" is 12 and "yes" is 0, though "yes" is still
    // true. An integer beyond the range stops at the largest qlonglong, as for 1e300.
    const Case cases[] = {
        {"12px", 12, 12, true, "12px"},
        {"-1http://a", -1, -1, true, "-1http://a"},
        {" +7.5", 7, 7.5, true, " +7.5"},
        {"yes", 0, 0, true, "yes"},
        {"0", 0, 0, false, "0"},
        {"", 0, 0, false, ""},
        {"99999999999999999999", std::numeric_limits<qlonglong>::max(), 1e20, true, "99999999999999999999"},
        {2.9, 2, 2.9, true, "2.9"},
        {1e300, std::numeric_limits<qlonglong>::max(), 1e300, true, "1e+300"},
        {true, 1, 1, true, "1"},
        {5000000000LL, 5000000000LL, 5e9, true, "5000000000"},
        {QVariant(), 0, 0, false, {}},
        {QVariantList{1}, 0, 0, false, {}},
    };
    for (const auto &[value, integer, real, boolean, text] : cases) {
        SCOPED_TRACE(text.toStdString());
        EXPECT_EQ(Values::integer(value), integer);
        EXPECT_EQ(Values::real(value), real);
        EXPECT_EQ(Values::boolean(value), boolean);
        EXPECT_EQ(Values::text(value), text);
    }
    // A null QString is absent, but "" is a value, as are 0 and an empty map.
    EXPECT_TRUE(Values::isAbsent(QVariant::fromValue(nullptr)) && Values::isAbsent(QString()));
    EXPECT_FALSE(Values::isAbsent("") || Values::isAbsent(0) || Values::isAbsent(QVariantMap()));
}

TEST(TextEncoding, ReadsCharacterSetsByName) {
    EXPECT_EQ(decodedText("\xc4\xe3\x81\x30\x89\x37", "GB18030"), QStringLiteral("你Þ"));
    EXPECT_EQ(decodedText("", "gbk"), "");
    // A null QString equals "" in a comparison, so an unknown set has to be told from an empty
    // text by isNull().
    EXPECT_TRUE(decodedText("a", "no such set").isNull());
    // The literal is split because a "b" right after \xff would be read as another hex digit.
    EXPECT_EQ(decodedText("a\xff"
                          "b",
                          "utf-8"),
              QStringLiteral("a\ufffdb"));
}

TEST(TextEncoding, TellsTheCharacterSetOfAPlainText) {
    const std::pair<const char *, const char *> texts[] = {
        {"e6999ae9a38ee590b9e4baae20e8b7afe7", "晚风吹亮 路\ufffd"}, // cut off within a character
        {"cdedb7e7b4b5", "晚风吹"},
        {"b1dfadb7a7e2b8f4bf4fa440b7f8a440b7f8a76aab47", "晚風把路燈一盞一盞吹亮"},
        {"975b95e982ea82cc959782aa8a5882f094b282af82c4", "夕暮れの風が街を抜けて"},
        {"4c6520736f697220616c6c756d65206c65732066656eea74726573", "Le soir allume les fenêtres"},
        {"fffe5b005a66", "[晚"},
        {"5b005a66", "[晚"},
        {"", ""},
    };
    for (const auto &[bytes, text] : texts)
        EXPECT_EQ(plainText(QByteArray::fromHex(bytes), u'['), text) << bytes;
    // The length is given because the zero byte would otherwise end the data after six bytes.
    EXPECT_TRUE(plainText(QByteArray("GIF89a\0\1", 8)).isNull());
}

} // namespace
