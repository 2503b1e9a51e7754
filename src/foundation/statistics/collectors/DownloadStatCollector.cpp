#include "foundation/statistics/collectors/DownloadStatCollector.h"

#include "foundation/base/NilSafeCollections.h"
#include "foundation/statistics/UsageAnalytics.h"

#include <array>

void DownloadStatCollector::beginWithListTitle(const QString &listTitle, int songId) {
    begin("download", "song", listTitle, songId);
    set("fileid", songId);
    begin_ = now();
}

void DownloadStatCollector::timeResponseInterval() {
    setTimeSince(begin_, "response_time");
}

void DownloadStatCollector::setDownloadDoneStatus(Status status) {
    constexpr std::array Names = {"success", "failed", "deleted"};
    set("downstatus", Names.at(static_cast<std::size_t>(status)));
}

void DownloadStatCollector::commit() {
    if (!isRunning())
        return;
    usageAnalytics().record("download_song",
                            dictionaryWithPairs({{"origin", value("origin")},
                                                 {"downstatus", value("downstatus")},
                                                 {"__ct__", value("response_time")}}),
                            cost());
    accumulateCost();
    SessionStatCollector::commit();
}

void DownloadStatCollector::suspend() {
    accumulateCost();
    SessionStatCollector::suspend();
}

void DownloadStatCollector::clearStatus() {
    SessionStatCollector::clearStatus();
    begin_ = 0;
}

int DownloadStatCollector::cost() const {
    return static_cast<int>(now() - begin_);
}

void DownloadStatCollector::accumulateCost() {
    accumulate("download_time", cost());
    accumulate("cutoff_count", 0); // each begin counts anew
}
