/*
 * Turns bytes into text, with ICU for the conversion and likeliestCharacterSet() for the guess.
 * plainText() looks for Unicode first and guesses only when there is no mark; plainTexts() guesses
 * once for all texts together, then for each of them with that result at hand. Guessed texts go
 * through decodedText(), where bytes that don't fit become a visible mark instead of ending the
 * conversion.
 */
#include "platform/core/TextEncoding.h"

#include "platform/core/CharacterSets.h"

#include <QStringDecoder>
#include <memory>
#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>

namespace {

// ICU calls this with the error already set. Clearing it lets the conversion go on behind the
// mark.
void U_CALLCONV markAsDamaged(const void *, UConverterToUnicodeArgs *converter, const char *, int32_t,
                              UConverterCallbackReason reason, UErrorCode *error) {
    if (reason > UCNV_IRREGULAR)
        return; // it is only being closed
    *error = U_ZERO_ERROR;
    constexpr UChar Mark = QChar::ReplacementCharacter;
    ucnv_cbToUWriteUChars(converter, &Mark, 1, 0, error);
}

} // namespace

QString decodedText(const QByteArray &bytes, const QByteArray &characterSet) {
    auto error = U_ZERO_ERROR;
    const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(
        characterSet.isEmpty() ? nullptr : ucnv_open(characterSet.constData(), &error), ucnv_close);
    if (!converter)
        return {};
    ucnv_setToUCallBack(converter.get(), markAsDamaged, nullptr, nullptr, nullptr, &error);
    // Two units for each byte, and one for the closing zero that ICU adds: 3 bytes get room for 7.
    QString text(bytes.size() * 2 + 1, Qt::Uninitialized);
    const auto size = ucnv_toUChars(converter.get(), reinterpret_cast<UChar *>(text.data()),
                                    static_cast<int32_t>(text.size()), bytes.constData(),
                                    static_cast<int32_t>(bytes.size()), &error);
    if (U_FAILURE(error))
        return {};
    text.truncate(size);
    return text;
}

QString plainText(const QByteArray &bytes, char16_t firstCharacter) {
    const auto marked = QStringConverter::encodingForData(bytes, firstCharacter);
    const QString unicode =
        QStringDecoder(marked.value_or(QStringConverter::Utf8), QStringDecoder::Flag::Stateless)(bytes);
    // A zero character means binary data, or UTF-16 that nothing gave away; neither is worth a
    // guess.
    if (unicode.contains(QChar::Null))
        return {};
    // A file that holds only a byte-order mark is an empty text, and null would say that it is
    // none.
    if (marked)
        return unicode.isNull() ? QString("") : unicode;
    return decodedText(bytes, likeliestCharacterSet({bytes}));
}

QStringList plainTexts(const QByteArrayList &texts) {
    const auto setOfAll = likeliestCharacterSet(texts);
    QStringList decoded;
    for (const QByteArray &bytes : texts) { // other programs may have changed some of them
        QString text = decodedText(bytes, likeliestCharacterSet({bytes}, setOfAll));
        // In GBK, one ASCII letter and 14 characters of two bytes fill 29 bytes, so the 30th is
        // half a character and decodes to a mark.
        if (bytes.size() == RoomInOldTags && text.endsWith(QChar::ReplacementCharacter))
            text.chop(1);
        decoded.append(text);
    }
    return decoded;
}
