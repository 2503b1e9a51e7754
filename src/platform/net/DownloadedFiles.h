#pragma once

#include "platform/core/Deferred.h"

#include <QString>

// What becomes of the files of downloads, on the thread that writes them: each step comes after what their
// requests did before, and nobody waits for the disk.
namespace DownloadedFiles {

void remove(const QString &path);
// Another program may still write there for a moment: what is in the file goes on without it.
void detach(const QString &path);
// Answers the place, which may be taken: then an older file gives way, in one step, or the new one gets the
// first free name that the function has for 2, 3 and so on. Null when it can't be moved.
void move(const QString &from, const QString &to, Deferred<const QString &> moved);
void moveToFreePlace(const QString &from, const QString &to, std::function<QString(int number)> otherPlace,
                     Deferred<const QString &> moved);

// Whoever is told of a move may still give the place back to the older file, or to none. Until then that one
// waits beside it, under its name plus this.
void takeBack(const QString &place);
inline constexpr QStringView OlderEnding = u"old";
// Where it still waits at the start of the program. On some disks the new one may not have got there.
void endMoveOfKilledProgram(const QString &place);

} // namespace DownloadedFiles
