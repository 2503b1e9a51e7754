#pragma once

#include "platform/core/Observation.h"

// Whether the desktop's screen reader, or another program that reads windows, is on. Main thread.
namespace ReaderStatus {

// Lets readers in that are switched on later. Before the application is made.
void welcomeLateOnes();

[[nodiscard]] Observation watch(std::function<void(bool isOn)> changed);

} // namespace ReaderStatus
