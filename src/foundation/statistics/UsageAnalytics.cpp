#include "foundation/statistics/UsageAnalytics.h"

UsageAnalytics &usageAnalytics() {
    static auto *analytics = new UsageAnalytics; // counts while the program ends, too
    return *analytics;
}
