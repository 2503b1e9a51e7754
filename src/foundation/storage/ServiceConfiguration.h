#pragma once

#include <QString>

// Where the online services are, and the keys that they share with this program: lines of "name = value" in
// the file services.conf of the application's home, else in the one that comes with the program. There all
// are empty. What has no address is not asked.
namespace ServiceConfiguration {

[[nodiscard]] QString value(const QString &name); // "" when it isn't set
// A service's own line; else, for one of the music service's hosts, "online.host"; else "all.host". It has no
// "/" at its end.
[[nodiscard]] QString host(const QString &name);
void setValue(const QString &name, const QString &value); // in memory only, for tests

} // namespace ServiceConfiguration
