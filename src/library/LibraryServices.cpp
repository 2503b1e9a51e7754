/*
 * Hands out the one LibraryServices object that all callers share.
 */
#include "library/LibraryServices.h"

#include "platform/core/Singleton.h"

LibraryServices &libraryServices() {
    return Singleton<LibraryServices>::get();
}
