#pragma once

#include "foundation/base/RaBaseSingleton.h"

#include <QVariantMap>
#include <mutex>

// The time and traffic of the program's requests. Each user has totals of their own, kept in the file
// "network.plist" while the log is enabled. Any thread may use it.
class RaNetWorkBenchmark : public RaBaseSingleton<RaNetWorkBenchmark> {
public:
    // Keeps the account over the end of the program: written each time the application goes into the
    // background, read again each time it returns.
    void enableLog(bool enabled);

    void onRequestFinished(const QString &url, double seconds, double bytes);
    void reset(); // the user's account begins anew

    qint64 requestCount() const;
    double totalSize() const;  // KB
    double totalTime() const;  // seconds
    QString benchmark() const; // the totals and the average speed, to be read by people

private:
    struct Account {
        QVariantList requests; // the latest
        qint64 count = 0;      // of all
        double kilobytes = 0;
        double seconds = 0;

        Account &operator+=(const Account &later);
    };
    static Account stored();
    void save();
    void load();

    int crantabSave_ = -1;
    int crantabLoad_ = -1;
    std::mutex file_;         // held while the file is read or written
    mutable std::mutex lock_; // guards what follows
    Account account_;
    Account unsaved_; // the part of it that the file doesn't have yet
};
