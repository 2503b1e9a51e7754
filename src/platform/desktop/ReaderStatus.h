#pragma once

#include "platform/core/Observation.h"

// Whether a screen reader, or another program that follows what happens in windows, listens. Main thread.
namespace ReaderStatus {

// Lets readers in that are switched on later. Before the application is made.
void welcomeLateOnes();

// Each further reader is told of, too, whether it comes beside another or in its place.
[[nodiscard]] Observation watch(std::function<void(bool isOn)> changed);

// Whether one of them says what things are called. A magnifier or a keyboard on the screen only follows where
// the user is and writes.
bool isReaderOn();

} // namespace ReaderStatus
