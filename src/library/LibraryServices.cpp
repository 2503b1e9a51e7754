#include "library/LibraryServices.h"

LibraryServices &libraryServices() {
    static LibraryServices services;
    return services;
}
