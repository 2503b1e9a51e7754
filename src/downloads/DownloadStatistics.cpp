/*
 * Turns the state changes of a download into calls on a statistics collector. It follows one task
 * at a time, the last one started with a known origin, and commits its sizes and outcome at the
 * end.
 */
#include "downloads/DownloadStatistics.h"

void DownloadStatistics::follow(const RequestInfo &task) {
    using enum DownloadState;
    using Status = DownloadStatCollector::Status;
    if (task.state == Started && !task.downloadTaskFrom.isEmpty()) {
        running_ = task.requestInfoID();
        hasResponded_ = false;
        collector_.beginWithListTitle(task.downloadTaskFrom, task.songId());
        collector_.setFileName(task.title);
        collector_.setDownloadUrl(task.urlString);
    }
    // Once another task has started, later states of the earlier one are dropped here.
    if (task.requestInfoID() != running_)
        return;
    switch (task.state) {
    case Started:
        break;
    case Receiving:
        // Receiving can be reported more than once, but the response time is taken only at the
        // first after a start.
        if (!std::exchange(hasResponded_, true))
            collector_.timeResponseInterval();
        break;
    case Waiting:
    case Paused:
    case PausedForNetwork:
        collector_.suspend();
        break;
    case Finished:
        return commit(task, Status::Success);
    case Failed:
        return commit(task, Status::Failed);
    case Removed:
        return commit(task, Status::Deleted);
    }
}

void DownloadStatistics::commit(const RequestInfo &task, DownloadStatCollector::Status status) {
    collector_.setFileSize(task.fileSize);
    collector_.setDownloadDoneStatus(status);
    collector_.setDownloadFileSize(task.downloadedFileSize);
    collector_.commit();
}
