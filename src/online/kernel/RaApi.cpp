/*
 * Sets a call's cache type together with the matching shared cache; writing kernel.cacheType alone
 * would leave the former cache in use.
 */
#include "online/kernel/RaApi.h"

#include "online/kernel/RaApiCache.h"

void RaApi::setApiCacheType(int type) {
    kernel.cacheType = type;
    apiCache_ = RaApiCacheFactory::shared().cacheWithType(type);
}
