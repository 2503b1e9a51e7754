#pragma once

#include "platform/core/Observation.h"

#include <QUrl>
#include <functional>

enum class NetworkStatus { NotReachable, ReachableViaWWAN, ReachableViaWiFi };

// How the machine reaches the internet. A metered connection counts as cellular, any other as Wi-Fi.
namespace Reachability {

// Until then the network is taken to be there, and free.
void followMachine();

NetworkStatus status();
// Told on the main thread of each change.
[[nodiscard]] Observation observe(std::function<void(NetworkStatus)> changed);

// How often it has changed. A connection from before may lead nowhere, without a word. Any thread.
unsigned changes();

// Whether a request to there has any chance: without the internet, this machine and its neighbours have.
bool reaches(const QUrl &url);

// The address by which other machines of the local network reach this one; null without one.
QString localAddress();

// Another status for everything that asks, until the next call; for tests.
void pretend(NetworkStatus status, bool hasNeighbours = false);

} // namespace Reachability
