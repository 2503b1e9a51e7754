/*
 * Ends the program when weak() finds an object without shared owner.
 */
#include "platform/core/Deferred.h"

#include <QtGlobal>

void failWithoutSharedOwner() {
    qFatal("weak(this) of an object that no shared pointer holds: use init(), not the constructor");
}
