#pragma once

#include <QByteArrayList>

// In bytes. A text of just that size may end within a character.
inline constexpr qsizetype RoomInOldTags = 30;

// In which character set texts most likely are that don't say it, such as the names in an old song's tags.
// They all come from one hand; what else is known may let a set expect.
[[nodiscard]] QByteArray likeliestCharacterSet(const QByteArrayList &texts, const QByteArray &expected = {});
