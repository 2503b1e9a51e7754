/*
 * Gives the whole program one shared set of request rules.
 */
#include "platform/net/HttpRules.h"

#include "platform/core/Singleton.h"

HttpRules &httpRules() {
    return Singleton<HttpRules>::get();
}
