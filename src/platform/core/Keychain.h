#pragma once

#include <QString>

// Secrets by service and account, kept outside the application's home: they survive its removal. They lie in
// the desktop's secret service, else in a file that only the user can read. Calls wait for the answer.
namespace Keychain {

enum class Status { Found, NotFound, Failed };
struct Answer {
    Status status = Status::NotFound;
    QString text = {};
};

Answer read(const QString &service, const QString &account);
bool write(const QString &service, const QString &account, const QString &text);
bool remove(const QString &service, const QString &account); // true when there was none

// Keeps them in this file alone, for tests; an empty path goes back to the user's own.
void useFile(const QString &path);

} // namespace Keychain
