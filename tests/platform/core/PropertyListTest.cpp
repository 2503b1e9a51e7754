/*
 * Writes property lists as XML and as binary, reads them back and compares type as well as value.
 * sample() is the common expectation, held against two stored files and against its own encodings,
 * and same() does the strict comparison. The parameterised tests run once for each format. Input
 * that is damaged or nested too deeply has to give an invalid value, and a value without a form
 * has to give empty bytes.
 */
#include "platform/core/PropertyList.h"

#include <QDateTime>
#include <QPoint>
#include <QTimeZone>
#include <gmock/gmock.h>

namespace {

// The values sit at the edges of the formats. "big" is 9223372036854775809, too large for a signed
// 64-bit number, and "wide" needs more than 32 bits. "data" holds a zero byte, so its length is
// given. "long" has 20 entries of 300 characters: both counts are past the 14 that fit into the
// marker byte of a binary object, and 300 needs two bytes.
QVariantMap sample() {
    return {{"text", QStringLiteral("周杰伦 & <b>")},
            {"empty", ""},
            {"ascii", "On"},
            {"int", -5LL},
            {"big", (1ULL << 63) + 1},
            {"wide", 5000000000LL},
            {"real", 0.5},
            {"whole real", 3.0},
            {"yes", true},
            {"no", false},
            {"date", QDateTime(QDate(2015, 2, 2), QTime(5, 1, 3), QTimeZone::utc())},
            {"data", QByteArray("\0\1\xff", 3)},
            {"list", QVariantList{1LL, "1", 1.0, true, QVariantList()}},
            {"dictionary", QVariantMap{{"RepeatMode", "0"}, {"AuditionQuality", 0LL}}},
            {"long", QVariantList(20, QString(300, u'x'))}};
}

// Equal in type too, at any depth; a QVariant's own comparison takes 1 for 1.0.
bool same(const QVariant &a, const QVariant &b) {
    if (a.typeId() != b.typeId())
        return false;
    if (a.typeId() == QMetaType::QVariantList) {
        const auto left = a.toList();
        const auto right = b.toList();
        return std::equal(left.begin(), left.end(), right.begin(), right.end(), same);
    }
    if (a.typeId() == QMetaType::QVariantMap) {
        const auto left = a.toMap();
        const auto right = b.toMap();
        // Iterating a QVariantMap gives its values alone, so the keys need a comparison of their
        // own.
        return left.keys() == right.keys() &&
               std::equal(left.begin(), left.end(), right.begin(), right.end(), same);
    }
    return a == b;
}

class PropertyListFormats : public testing::TestWithParam<PropertyList::Format> {};

TEST(PropertyListFiles, OfOtherProgramsAreRead) {
    for (const char *name : {"types.plist", "types-binary.plist"})
        EXPECT_TRUE(same(PropertyList::read(QString::fromUtf8(SAMPLES "/") + name), sample())) << name;
}

TEST_P(PropertyListFormats, KeepEveryTypeApart) {
    EXPECT_TRUE(same(PropertyList::fromBytes(PropertyList::toBytes(sample(), GetParam())), sample()));
    // Narrow types come back wide: 7 and 7U as long long, 0.5F as a double, which holds 0.5
    // exactly. Entries with an invalid value or a null string are left out, unlike the empty
    // string in sample().
    const QVariantMap numbers{
        {"int", 7}, {"unsigned", 7U}, {"float", 0.5F}, {"missing", QVariant()}, {"null", QString()}};
    EXPECT_TRUE(same(PropertyList::fromBytes(PropertyList::toBytes(numbers, GetParam())),
                     QVariantMap{{"int", 7LL}, {"unsigned", 7LL}, {"float", 0.5}}));
}

TEST_P(PropertyListFormats, KeepAnyText) {
    QString text;
    // Leaves out the control characters that XML 1.0 can't hold.
    for (char16_t c = 1; c < 0x3000; ++c)
        if (c >= u' ' || c == u'\n' || c == u'\t' || c == u'\r')
            text += c;
    // The note sign takes two UTF-16 units. An XML reader turns a plain "\r\n" into "\n", so the
    // carriage return survives only if it is escaped, and "&amp;" must come back as these five
    // characters, not as "&".
    text += QStringLiteral("\U0001F3B5 \r\n ]]> &amp; ");
    // The text is key and value at once, as both have to be escaped. "blank" shows that a string
    // of mere spaces isn't trimmed.
    const QVariantMap map{{text, text}, {"blank", "  "}};
    EXPECT_EQ(PropertyList::fromBytes(PropertyList::toBytes(map, GetParam())), QVariant(map));
}

TEST_P(PropertyListFormats, RefuseWhatHasNoForm) {
    // A QPoint has no counterpart among the property list types, and one such value inside a list
    // makes the whole result empty.
    EXPECT_TRUE(PropertyList::toBytes(QVariantList{QVariant::fromValue(QPoint())}, GetParam()).isEmpty());
    QVariant deep = 1;
    for (int i = 0; i < 100'000; ++i)
        deep = QVariantList{deep};
    EXPECT_TRUE(PropertyList::toBytes(deep, GetParam()).isEmpty());
    while (deep.typeId() == QMetaType::QVariantList) // or its end would overflow the stack
        deep = QVariant(deep.toList().value(0));
}

INSTANTIATE_TEST_SUITE_P(Both, PropertyListFormats,
                         testing::Values(PropertyList::Format::Xml, PropertyList::Format::Binary));

TEST(PropertyListBytes, AreDamaged) {
    // Among the cases are a key without a value, a string in a key's place, missing end tags and
    // contents that don't fit their type. The last one has an entity made of other entities and an
    // element after the root.
    const char *const cases[] = {
        "",
        "bplist00",
        "<plist><dict><key>a</key></dict></plist>",
        "<plist><dict><string>a</string></dict></plist>",
        "<plist><dict><key>a</key><string>b</string>",
        "<plist><integer>12x</integer></plist>",
        "<plist><date>yesterday</date></plist>",
        "<plist><data>!</data></plist>",
        "<plist><song/></plist>",
        "<!DOCTYPE a [<!ENTITY b \"bb\"><!ENTITY c \"&b;&b;\">]><plist><string>&c;</string></plist><x/>",
    };
    for (const auto *bytes : cases)
        EXPECT_FALSE(PropertyList::fromBytes(bytes).isValid()) << bytes;
    // So many open arrays have to be refused before the reader's nesting uses up the stack.
    EXPECT_FALSE(PropertyList::fromBytes(QByteArray("<array>").repeated(100'000)).isValid());
}

} // namespace
