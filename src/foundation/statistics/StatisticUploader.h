#pragma once

#include "foundation/statistics/StatisticEvent.h"

#include <functional>
#include <vector>

// Uploads events to the configured statistics service.
namespace StatisticUploader {

bool hasService();

// Tells on the main thread whether the service took them.
void postStatistEvents(const std::vector<StatisticEventPtr> &events, const std::function<void(bool)> &ended);

} // namespace StatisticUploader
