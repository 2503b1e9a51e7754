#pragma once

#include <functional>

class QNetworkAccessManager;

// The thread on which all requests do their network I/O. It lives as long as the application.
namespace HttpNetwork {

void run(const std::function<void(QNetworkAccessManager &)> &work);

} // namespace HttpNetwork
