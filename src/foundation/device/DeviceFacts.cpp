#include "foundation/device/DeviceFacts.h"

DeviceFacts &deviceFacts() {
    static DeviceFacts facts;
    return facts;
}
