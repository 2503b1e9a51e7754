#pragma once

#include "engine/http/Connection.h"

// TLS for the engine's connections. The server's certificate must be valid, made for the host, and issued by
// somebody whom this machine trusts.
[[nodiscard]] std::unique_ptr<engine::Connection> openSecureConnection(int socket, const std::string &host,
                                                                       std::chrono::milliseconds longestWait);
