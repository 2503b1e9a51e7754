/*
 * Resolves a name to a path and passes it to the foundation services for playing; a null path
 * gives false before they are asked.
 */
#include "foundation/application/RaPlayRing.h"

#include "foundation/FoundationServices.h"
#include "platform/core/Bundle.h"

bool RaPlayRing::playWithName(const QString &name, const QString &type) {
    const auto path = Bundle::pathForResource(name, type);
    return playWithPath(path.isNull() ? Bundle::pathForResource(name, QStringLiteral("wav")) : path);
}

bool RaPlayRing::playWithPath(const QString &path) {
    return !path.isNull() && foundationServices().playSound(path);
}
