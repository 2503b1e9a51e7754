#pragma once

#include "foundation/statistics/StatisticEvent.h"

#include <functional>
#include <vector>

// The way to the statistics service of the configuration.
namespace StatisticUploader {

bool hasService();

// Tells on the main thread whether the service took them.
void postStatistEvents(const std::vector<StatisticEventPtr> &events, const std::function<void(bool)> &ended);

} // namespace StatisticUploader
