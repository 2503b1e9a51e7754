#pragma once

#include <QByteArray>
#include <optional>

// What was compressed as gzip or "deflate"; nothing when it is damaged or would be larger.
[[nodiscard]] std::optional<QByteArray> inflated(const QByteArray &packed, qint64 mostBytes);
