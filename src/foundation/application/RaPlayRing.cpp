#include "foundation/application/RaPlayRing.h"

#include "foundation/FoundationServices.h"
#include "platform/core/Bundle.h"

bool RaPlayRing::playWithName(const QString &name, const QString &type) {
    return playWithPath(Bundle::pathForResource(name, type));
}

bool RaPlayRing::playWithPath(const QString &path) {
    return !path.isNull() && foundationServices().playSound(path);
}
