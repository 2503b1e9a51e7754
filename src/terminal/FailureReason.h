#pragma once

#include "engine/core/RaResult.h"

#include <QString>

// Why a song can't be played, for its user. The address is a path or a URL; the status code is what a server
// answered, or another HttpErrorDetail.
[[nodiscard]] QString failureReason(RaResult error, int statusCode, const QString &address);
