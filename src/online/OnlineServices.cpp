/*
 * Holds the one OnlineServices object that the whole application shares.
 */
#include "online/OnlineServices.h"

#include "platform/core/Singleton.h"

OnlineServices &onlineServices() {
    return Singleton<OnlineServices>::get();
}
