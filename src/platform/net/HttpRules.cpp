#include "platform/net/HttpRules.h"

HttpRules &httpRules() {
    static HttpRules rules;
    return rules;
}
