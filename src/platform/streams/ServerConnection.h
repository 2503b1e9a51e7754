#pragma once

#include "engine/http/Connection.h"

// The engine's connections to servers: they go the way that all others of this program go.
[[nodiscard]] std::unique_ptr<engine::Connection> createServerConnection();
