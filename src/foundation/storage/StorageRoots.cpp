#include "foundation/storage/StorageRoots.h"

#include "platform/core/Home.h"

QString dataFolderPath() {
    return Home::library() + QStringLiteral("/ORVAN");
}
