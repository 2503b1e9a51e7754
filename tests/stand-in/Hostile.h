#pragma once

#include <QByteArray>

namespace stand_in {

// The answer as a service that means harm would give it, always the same for one seed. JSON stays JSON and
// keeps its "code", so that the reader goes on; other bytes are overwritten here and there.
[[nodiscard]] QByteArray hostile(const QByteArray &answer, unsigned seed);

} // namespace stand_in
