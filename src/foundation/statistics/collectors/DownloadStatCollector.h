#pragma once

#include "foundation/statistics/collectors/SessionStatCollector.h"

// One download of a song. A paused one goes on with the next begin for the same song.
class DownloadStatCollector : public SessionStatCollector {
public:
    void beginWithListTitle(const QString &listTitle, int songId);
    void timeResponseInterval(); // the first bytes are there

    void setFileName(const QString &name) { set("filename", name); }
    void setDownloadUrl(const QString &url) { set("url", url); }
    void setFileSize(qint64 bytes) { set("filesize", bytes); }
    void setDownloadFileSize(qint64 bytes) { set("down_file_size", bytes); }
    enum class Status { Success = 0, Failed = 1, Deleted = 2 };
    void setDownloadDoneStatus(Status status);

    void commit() override;
    void suspend() override;

protected:
    void clearStatus() override;

private:
    int cost() const; // milliseconds since the begin
    void accumulateCost();

    Moment begin_ = 0;
};
