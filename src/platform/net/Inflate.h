#pragma once

#include <QByteArray>
#include <optional>

// What was compressed as gzip; nothing when it is damaged or would be larger.
[[nodiscard]] std::optional<QByteArray> inflated(const QByteArray &gzip, qint64 mostBytes);
