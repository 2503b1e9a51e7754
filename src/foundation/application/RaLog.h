#pragma once

#include "foundation/base/RaBaseSingleton.h"

#include <QFile>

// The day's log file, which the user may send along with a report. Its headers show each start of the program
// and each return to it. Any thread may write.
class RaLog : public RaBaseSingleton<RaLog> {
    friend RaBaseSingleton;

public:
    ~RaLog() override;

    QString fileName() const; // with its path
    void logToFile(const QString &message);

private:
    RaLog();
    void initLogFile(); // the file of today, with a header
    void write(const QString &text);

    int reopening_ = -1;      // a task of the scheduler
    mutable std::mutex lock_; // guards what follows
    QFile logFile_;
    bool canWrite_ = true;
};
