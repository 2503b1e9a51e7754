#pragma once

#include <functional>

class HttpConnections;

// The thread on which all requests do their network I/O. It lives as long as the application.
namespace HttpNetwork {

void run(const std::function<void(HttpConnections &)> &work);

} // namespace HttpNetwork
