/*
 * Turns tag bytes of unnamed encoding into text: strict UTF-8 first, then GB18030 if the byte
 * pairs look Chinese, else Latin-1. legacyText decides this for one text; the handlers pass
 * TagLib's bytes through it, and readLegacyTextInTags installs them for the whole process.
 */
#include "library/tags/LegacyText.h"

#include "platform/core/TextEncoding.h"

#include <QStringDecoder>
#include <taglib/id3v1tag.h>
#include <taglib/id3v2tag.h>
#include <taglib/infotag.h>

namespace library {

namespace {

// Judges by two-byte pairs; a byte below 0x80 outside a pair stands alone. One impossible pair
// rules Chinese out, as does a lead byte at the very end, whose missing partner reads as 0: E9 at
// the end of "Café" stays Latin. C4 E3 alone is one certain pair and so Chinese, but beside a
// Latin letter two such pairs are needed.
bool isChinese(QByteArrayView bytes) {
    const auto at = [&](qsizetype index) {
        return index < bytes.size() ? static_cast<uchar>(bytes[index]) : 0;
    };
    int certain = 0; // pairs that hardly ever stand in a Latin text
    bool hasLatinLetters = false;
    for (qsizetype index = 0; index < bytes.size(); ++index) {
        const int first = at(index);
        if (first < 0x80) {
            hasLatinLetters |= std::isalpha(first) != 0;
            continue;
        }
        const int second = at(++index);
        if (first == 0x80 || second < 0x40 || second == 0x7F)
            return false;
        certain += first < 0xA0 || second > 0xA0;
    }
    return certain > 1 || (certain == 1 && !hasLatinLetters);
}

TagLib::String tagText(const TagLib::ByteVector &data) {
    const QByteArrayView bytes(data.data(), static_cast<qsizetype>(data.size()));
    const QByteArray text =
        legacyText(bytes.first(std::find(bytes.begin(), bytes.end(), '\0') - bytes.begin())).toUtf8();
    return {text.constData(), TagLib::String::UTF8};
}

struct ShortTagText : TagLib::ID3v1::StringHandler {
    TagLib::String parse(const TagLib::ByteVector &data) const override {
        return tagText(data).stripWhiteSpace();
    }
};

struct FrameText : TagLib::ID3v2::Latin1StringHandler {
    TagLib::String parse(const TagLib::ByteVector &data) const override { return tagText(data); }
};

struct ChunkText : TagLib::RIFF::Info::StringHandler {
    TagLib::String parse(const TagLib::ByteVector &data) const override { return tagText(data); }
};

} // namespace

QString legacyText(QByteArrayView bytes) {
    // Stateless makes a sequence cut off at the end an error; otherwise the decoder would wait for
    // the rest.
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(bytes);
    if (!utf8.hasError())
        return text;
    return isChinese(bytes) ? decodedText(bytes.toByteArray(), "gb18030") : QString::fromLatin1(bytes);
}

void readLegacyTextInTags() {
    // TagLib keeps only the pointers, so the handlers are static and outlive the files.
    static const bool done = [] {
        static const ShortTagText shortTagText;
        static const FrameText frameText;
        static const ChunkText chunkText;
        TagLib::ID3v1::Tag::setStringHandler(&shortTagText);
        TagLib::ID3v2::Tag::setLatin1StringHandler(&frameText);
        TagLib::RIFF::Info::Tag::setStringHandler(&chunkText);
        return true;
    }();
    Q_UNUSED(done);
}

} // namespace library
