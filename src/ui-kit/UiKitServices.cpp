/*
 * Gives the kit one shared set of hooks, kept by Singleton.
 */
#include "ui-kit/UiKitServices.h"

#include "platform/core/Singleton.h"

UiKitServices &uiKitServices() {
    return Singleton<UiKitServices>::get();
}
