#include "platform/core/TextEncoding.h"

#include <QByteArrayList>
#include <QStringDecoder>
#include <algorithm>
#include <memory>
#include <unicode/ucnv.h>
#include <unicode/ucsdet.h>

QString decodedText(const QByteArray &bytes, const QByteArray &characterSet) {
    auto error = U_ZERO_ERROR;
    const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(
        characterSet.isEmpty() ? nullptr : ucnv_open(characterSet.constData(), &error), ucnv_close);
    if (!converter)
        return {};
    QString text(bytes.size() * 2 + 1, Qt::Uninitialized);
    const auto size = ucnv_toUChars(converter.get(), reinterpret_cast<UChar *>(text.data()),
                                    static_cast<int32_t>(text.size()), bytes.constData(),
                                    static_cast<int32_t>(bytes.size()), &error);
    if (U_FAILURE(error))
        return {};
    text.truncate(size);
    return text;
}

namespace {

struct Guess {
    QByteArray characterSet;
    int confidence = 0; // of 100
};

Guess likeliestSet(const QByteArray &bytes) {
    // Only the words beyond ASCII tell; English keywords around them would outvote them.
    QByteArray words;
    for (const QByteArray &word : QByteArray(bytes).replace('"', ' ').simplified().split(' '))
        if (std::any_of(word.begin(), word.end(), [](uchar byte) { return byte > 0x7f; }))
            words += word + ' ';
    auto error = U_ZERO_ERROR;
    const icu::LocalUCharsetDetectorPointer detector(ucsdet_open(&error));
    ucsdet_setText(detector.getAlias(), words.constData(), static_cast<int32_t>(words.size()), &error);
    const UCharsetMatch *match = ucsdet_detect(detector.getAlias(), &error);
    return match ? Guess{ucsdet_getName(match, &error), ucsdet_getConfidence(match, &error)} : Guess();
}

// Most texts in these are valid GB 18030 too, of other characters. Of them alone the detector is never sure
// by mistake, however short the text.
bool isSurelyEastAsian(const Guess &guess) {
    constexpr int Sure = 60;
    const QByteArrayList sets{"Big5", "Shift_JIS", "EUC-JP", "EUC-KR"};
    return guess.confidence >= Sure && sets.contains(guess.characterSet);
}

// As the accents of a Latin text do. Chinese letters are pairs of bytes beyond ASCII, but for the rarest.
bool mostStandAlone(const QByteArray &bytes) {
    const auto isHigh = [&](qsizetype index) {
        return index >= 0 && index < bytes.size() && static_cast<uchar>(bytes[index]) > 0x7f;
    };
    qsizetype high = 0, alone = 0;
    for (qsizetype index = 0; index < bytes.size(); ++index) {
        high += isHigh(index);
        alone += isHigh(index) && !isHigh(index - 1) && !isHigh(index + 1);
    }
    return 2 * alone > high;
}

} // namespace

QString plainText(const QByteArray &bytes, char16_t firstCharacter) {
    const auto marked = QStringConverter::encodingForData(bytes, firstCharacter);
    const QString unicode =
        QStringDecoder(marked.value_or(QStringConverter::Utf8), QStringDecoder::Flag::Stateless)(bytes);
    if (unicode.contains(QChar::Null))
        return {};
    const qsizetype damaged = unicode.count(QChar::ReplacementCharacter);
    const qsizetype intact =
        std::count_if(unicode.begin(), unicode.end(), [](QChar c) { return c.unicode() > 0x7f; }) - damaged;
    if (marked || intact >= 3 * damaged) // a stray byte doesn't make it another character set
        return unicode.isNull() ? QString("") : unicode;
    const auto guess = likeliestSet(bytes);
    const QString chinese =
        isSurelyEastAsian(guess) || mostStandAlone(bytes) ? QString() : decodedText(bytes, "gb18030");
    if (!chinese.isNull() && !chinese.contains(QChar::ReplacementCharacter))
        return chinese;
    constexpr int LeastConfidence = 20;
    const QString guessed =
        guess.confidence >= LeastConfidence ? decodedText(bytes, guess.characterSet) : QString();
    return guessed.isNull() ? QString::fromLatin1(bytes) : guessed;
}
