#include "foundation/FoundationServices.h"

FoundationServices &foundationServices() {
    static FoundationServices services;
    return services;
}
