#pragma once

#include <QByteArrayView>
#include <QString>

namespace library {

// Old tags name no character set: by rule they are Latin, yet many hold Chinese or UTF-8.
[[nodiscard]] QString legacyText(QByteArrayView bytes);

// Makes the tag library read such tags this way. Once, before the first file is opened.
void readLegacyTextInTags();

} // namespace library
