#pragma once

#include <QString>

// Texts by service and account, kept outside the application's home: they survive its removal. Secrets lie in
// the desktop's secret service, else in a file that only the user can read.
namespace Keychain {

enum class Status { Found, NotFound, Failed };
struct Answer {
    Status status = Status::NotFound;
    QString text = {};
};

// A locked service asks the user for a password and answers only then, which may take a minute: that is no
// wait for the main thread. So what is no secret lies always in the file. A call that gives up has failed;
// Failed says nothing of whether there is an entry.
enum class Kind { Secret, NoSecret };

Answer read(const QString &service, const QString &account, Kind kind = Kind::Secret);
bool write(const QString &service, const QString &account, const QString &text, Kind kind = Kind::Secret);
bool remove(const QString &service, const QString &account); // a secret; true when there was none

// Keeps them in this file alone, for tests; an empty path goes back to the user's own.
void useFile(const QString &path);

} // namespace Keychain
