#include "platform/core/TextEncoding.h"

#include <memory>
#include <unicode/ucnv.h>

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
