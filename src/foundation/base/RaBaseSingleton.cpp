#include "foundation/base/RaBaseSingleton.h"

std::recursive_mutex &placeHolderIdentiferForSynchronization() {
    static auto *lock = new std::recursive_mutex; // singletons are still asked for while the program ends
    return *lock;
}
