#pragma once

#include <QByteArrayList>

// In which character set texts most likely are that don't say it, such as the names in an old song's tags.
// They all come from one hand; what else is known may let a set expect. A text of 30 bytes, the room in old
// tags, may end within a character.
[[nodiscard]] QByteArray likeliestCharacterSet(const QByteArrayList &texts, const QByteArray &expected = {});
