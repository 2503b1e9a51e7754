#include "platform/core/TextEncoding.h"

#include <QList>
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

QByteArray detectedCharacterSet(const QByteArray &bytes) {
    // Only the words beyond ASCII tell; English keywords around them would outvote them.
    QByteArray words;
    for (const QByteArray &word : QByteArray(bytes).replace('"', ' ').simplified().split(' '))
        if (std::any_of(word.begin(), word.end(), [](uchar byte) { return byte > 0x7f; }))
            words += word + ' ';
    auto error = U_ZERO_ERROR;
    const icu::LocalUCharsetDetectorPointer detector(ucsdet_open(&error));
    ucsdet_setText(detector.getAlias(), words.constData(), static_cast<int32_t>(words.size()), &error);
    const UCharsetMatch *match = ucsdet_detect(detector.getAlias(), &error);
    constexpr int LeastConfidence = 20; // of 100
    return match && ucsdet_getConfidence(match, &error) >= LeastConfidence ? ucsdet_getName(match, &error)
                                                                           : "";
}
