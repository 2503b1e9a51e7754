/*
 * Helpers that tell lists apart by kind, compare them, and turn a stored name into a title or a
 * path on disk.
 */
#include "library-screens/ListKinds.h"

#include "platform/core/Bundle.h"
#include "platform/core/Home.h"

namespace ListKinds {

bool isFavorites(const ListTypeNormal &list) {
    return isListOfFavorites(list);
}

bool isOwn(const ListTypeNormal &list) {
    return list.kind == ListKind::Normal && !isFavorites(list);
}

bool isFolder(const ListTypeNormal &list) {
    return list.kind == ListKind::Folder || list.kind == ListKind::DocumentsFolder;
}

bool areSame(const ListTypeNormal &one, const ListTypeNormal &other) {
    return one.listid == other.listid && (one.kind == other.kind || (isFavorites(one) && isFavorites(other)));
}

QString titleOf(const ListTypeNormal &list) {
    // A folder is stored under its path, so just the last part becomes the title:
    // "/Documents/Rock" gives "Rock". A name that comes out empty is shown as unknown.
    const auto name =
        list.kind == ListKind::Folder ? list.listName.section(u'/', -1) : list.listName.trimmed();
    return name.isEmpty() ? Bundle::text("Unknown") : name;
}

QString folderPathOf(const ListTypeNormal &folder) {
    return folder.kind == ListKind::DocumentsFolder ? Home::documents() : Home::path() + folder.listName;
}

} // namespace ListKinds
