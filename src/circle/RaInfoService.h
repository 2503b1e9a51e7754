#pragma once

#include <QVariant>

// What is kept of the music circle for the user who is logged in. Main thread.
namespace RaInfoService {

// The kept messages, the latest first and each once: records of "msg_id" and "timestamp". They are
// on the disk at once; while nobody is logged in there are none.
void insertFavourite(const QVariantMap &message);
[[nodiscard]] QVariantList favourites();

} // namespace RaInfoService
