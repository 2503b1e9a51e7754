/*
 * Gives every caller the same set of services, kept by Singleton.
 */
#include "foundation/FoundationServices.h"

#include "platform/core/Singleton.h"

FoundationServices &foundationServices() {
    return Singleton<FoundationServices>::get();
}
