/*
 * Gives access to the one shared record, which callers can change in place.
 */
#include "foundation/device/DeviceFacts.h"

#include "platform/core/Singleton.h"

DeviceFacts &deviceFacts() {
    return Singleton<DeviceFacts>::get();
}
