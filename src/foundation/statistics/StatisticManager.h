#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "foundation/statistics/StatisticCommitPolicy.h"
#include "foundation/statistics/StatisticEvent.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Observation.h"

#include <mutex>
#include <vector>

// Keeps the statistics until their service has them. They outlive the process in the file "stat"; what is on
// its way to the service is not in it, so nothing is ever sent twice. Any thread may use it.
class StatisticManager : public RaBaseSingleton<StatisticManager> {
public:
    static StatisticManager &sharedManager() { return shared(); }
    StatisticManager();

    // The event is the manager's from now on. It may set off an upload.
    void addEvent(const StatisticEventPtr &event);

    // Also when the application goes into the background and when it ends.
    void archiveEvents();
    bool commitRunning() const;

private:
    using Events = std::vector<StatisticEventPtr>;

    void loadEventCollectionFromFile();
    void keep(const StatisticEventPtr &event);
    void commit();
    void uploadEnded(bool success);

    const DispatchQueue queue_ = DispatchQueue::serial(QStringLiteral("statistics"));
    std::mutex file_; // held while writing, so that the newest events are written last

    mutable std::mutex lock_; // guards what follows
    Events pending_;          // in the order of their arrival
    Events posting_;          // handed to the service, which has not answered yet
    StatisticCommitPolicy commitPolicy_;
    bool needArchive_ = false;

    std::vector<Observation> notices_;
    const Lifetime lifetime_;
};
