#pragma once

#include <QStringList>

class RequestInfo;

// The files of an online song, and which of them stay. Any thread.
namespace SongCopies {

// As the library knows them, without a look at their disk: who plays one that has gone goes on without it.
[[nodiscard]] QStringList of(int songId);

// Whether a file that has come for the task is a song, whole, and no shorter than the older copies that it
// would take the place of: those in the folders of downloads, and what has its place.
[[nodiscard]] bool isWhole(const QString &file, const RequestInfo &task, const QString &place);

// What the user has asked for takes the place of older copies. An offline copy gives way to them.
void keepOne(const QString &path, int songId, bool isUsersOwn);

} // namespace SongCopies
