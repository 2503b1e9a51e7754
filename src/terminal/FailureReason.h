#pragma once

#include "engine/core/RaResult.h"

#include <QString>

// Why a song can't be played, for its user. The address is a path or a URL.
[[nodiscard]] QString failureReason(RaResult error, const QString &address);
