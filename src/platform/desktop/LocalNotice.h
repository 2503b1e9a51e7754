#pragma once

#include <QString>

// Short texts that the desktop shows for a while, whatever window is in front. Without a desktop nothing
// happens. Main thread.
namespace LocalNotice {

// Whether the desktop has a service that shows them.
[[nodiscard]] bool isAvailable();

// In place of the one with the same key.
void show(const QString &text, const QString &key);
void withdraw(const QString &key);
void withdrawAll();

} // namespace LocalNotice
