#pragma once

#include "downloads/RequestInfo.h"
#include "foundation/statistics/collectors/DownloadStatCollector.h"

// Turns the changes of the user's own downloads into the statistic of each.
class DownloadStatistics {
public:
    void follow(const RequestInfo &task);

private:
    void commit(const RequestInfo &task, DownloadStatCollector::Status status);

    DownloadStatCollector collector_;
    QString running_; // its identity: what becomes of the tasks that wait says nothing of it
    bool hasResponded_ = false;
};
