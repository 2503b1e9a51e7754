#pragma once

#include <QString>

// Short texts that the desktop shows for a while, whatever window is in front. Without a desktop nothing
// happens. Main thread.
namespace LocalNotice {

// In place of the one with the same key.
void show(const QString &text, const QString &key);
void withdraw(const QString &key);
void withdrawAll();

} // namespace LocalNotice
