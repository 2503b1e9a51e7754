/*
 * Answers questions about files from memory alone, notes each path it doesn't know yet, and looks
 * all of those up on the disk when ask() is called.
 */
#include "library/database/DiskAnswers.h"

#include "foundation/files/Directories.h"
#include "library/database/ListDbOperator.h"

#include <QFileInfo>

namespace library {

const DiskAnswers::File &DiskAnswers::of(const QString &path) {
    static const File Unchanged;
    if (const auto known = known_.constFind(path); known != known_.cend())
        return *known;
    unknown_.append(path);
    return Unchanged;
}

bool DiskAnswers::isStill(const QString &path, qint64 size, qint64 modified) {
    const File &file = of(path);
    // A size below 0 stands for a file that is missing or not yet looked up; only the latter has
    // exists set.
    return file.size < 0 ? file.exists : file.size == size && file.modified == modified;
}

bool DiskAnswers::ask() {
    if (areEnough())
        return false;
    for (const QString &path : std::exchange(unknown_, {})) {
        const QFileInfo file(path);
        known_.insert(path, file.exists() ? File{true, false, file.size(), databaseTime(file.lastModified())}
                                          : File{false, ::isGone(path)});
    }
    return true;
}

} // namespace library
