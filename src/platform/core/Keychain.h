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

// A locked service answers only once the user has typed a password, which may take a minute: that is no wait
// for the main thread. A call that gives up has failed; Failed says nothing of whether there is an entry.
enum class Wait { Briefly, ForTheUser };

Answer read(const QString &service, const QString &account, Wait wait = Wait::Briefly);
bool write(const QString &service, const QString &account, const QString &text, Wait wait = Wait::ForTheUser);
bool remove(const QString &service, const QString &account); // true when there was none; waits for the user

// Keeps them in this file alone, for tests; an empty path goes back to the user's own.
void useFile(const QString &path);

} // namespace Keychain
