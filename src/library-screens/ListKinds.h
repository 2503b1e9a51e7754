#pragma once

#include "library/lists/ListTypeNormal.h"

// What the screens tell lists apart by.
namespace ListKinds {

[[nodiscard]] bool isFavorites(const ListTypeNormal &list); // the device's, or those of the user
[[nodiscard]] bool isOwn(const ListTypeNormal &list);       // made by the user
[[nodiscard]] bool isFolder(const ListTypeNormal &list);    // Documents too

// Artists, albums, folders and lists are numbered each by themselves, so an equal id says nothing.
[[nodiscard]] bool areSame(const ListTypeNormal &one, const ListTypeNormal &other);

[[nodiscard]] QString titleOf(const ListTypeNormal &list);
[[nodiscard]] QString folderPathOf(const ListTypeNormal &folder);

} // namespace ListKinds
