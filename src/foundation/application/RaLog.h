#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Observation.h"

#include <QSet>

// The day's log file, which the user may send along with a report. Its headers show each start of the program
// and each return to it. The program's warnings stand between them, each one once. Any thread may write, and
// none waits for the disk.
class RaLog : public RaBaseSingleton<RaLog> {
    friend RaBaseSingleton;

public:
    ~RaLog() override;

    QString fileName() const; // with its path
    void logToFile(const QString &message);

private:
    RaLog();
    void initLogFile(); // the file of today, with a header
    bool isNew(const QString &warning);
    void write(const QString &text);

    const DispatchQueue writing_ = DispatchQueue::serial(QStringLiteral("log"));
    int reopening_ = -1;      // a task of the scheduler
    mutable std::mutex lock_; // guards what follows
    QString logFile_;
    QSet<QString> warnings_; // since the last header
    Observation observingWarnings_;
};
