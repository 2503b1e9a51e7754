#pragma once

#include "platform/core/Deferred.h"

#include <QVariantMap>

// Who is logged in, as other threads and the next start of the program get to know it. An account belongs to
// its service: under another address in services.conf somebody else has the same number. What was there waits
// until that address is back, and no token goes to anybody who wasn't named when it was given.
namespace Session {

// Any thread.
[[nodiscard]] qint64 userId();                     // 0 when nobody is logged in
[[nodiscard]] int number();                        // another one after each log-in and log-out
[[nodiscard]] QString nameOf(qint64 userId);       // for what is kept of an account of this service
[[nodiscard]] QString folderOfUser(qint64 userId); // made when it is missing; ends with "/"

// The rest is RaUser's. A record lies in its user's folder, but its token in the keychain.
void setUserId(qint64 userId);
void renumber();
void wasAccepted(); // by the service, which is its own from then on; to be saved
void save(qint64 userId, QVariantMap record);
void end(qint64 userId);
[[nodiscard]] QString lastLoggedUserName();

// The stored session; empty without one. A keychain that waits to be unlocked doesn't hold the start up: its
// session comes late.
[[nodiscard]] QVariantMap load(const Deferred<QVariantMap> &late);

} // namespace Session
