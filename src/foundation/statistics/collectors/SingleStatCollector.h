#pragma once

#include <QString>

// Counts what happens once each time, by where in the program it was (the module) and what it came from or
// concerned (the origin). The other collectors know these names for their own module.
namespace SingleStatCollector {

// What some events tell beside their names; left out when 0 or empty.
struct Details {
    int optValue = 0;
    int optValue2 = 0;
    QString message = {};
    QString message2 = {};
};

void showPage(const QString &origin, const QString &module, const Details &details = {});
void requestListenSongFromOrigin(const QString &origin, const QString &module, const Details &details = {});
void requestCollectPostFromOrigin(const QString &origin, const QString &module, const Details &details = {});
void collectIssueForStartup();

void collect(const QString &module, const QString &type, const QString &origin, const Details &details = {});

// Events and pages that always have the same names: each call counts one.
struct Event {
    const char *module;
    const char *type;
    const char *origin;
    int optValue = 0;

    void operator()() const { collect(module, type, origin, {.optValue = optValue}); }
};
struct Page {
    const char *module;
    const char *origin;

    void operator()() const { showPage(origin, module); }
};

} // namespace SingleStatCollector
