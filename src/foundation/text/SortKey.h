#pragma once

#include <QString>

// The key that the library sorts, groups and searches names by: the initials of the name's Latin reading, the
// reading itself and the name ("zjl zhou jie lun 周杰伦"), so a name is found by any of the three.
// An empty name has an empty key.
[[nodiscard]] QString transformToPinchedPinyin(const QString &name);
