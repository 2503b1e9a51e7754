#pragma once

#include "platform/core/Observation.h"

// Whether a screen reader, or another program that follows what happens in windows, listens. Main thread.
namespace ReaderStatus {

// Lets readers in that are switched on later. Before the application is made.
void welcomeLateOnes();

// Another reader that takes the former's place is told of, too.
[[nodiscard]] Observation watch(std::function<void(bool isOn)> changed);

} // namespace ReaderStatus
