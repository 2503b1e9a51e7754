#pragma once

#include "foundation/statistics/collectors/SessionStatCollector.h"

// One song that is listened to as it arrives from the network.
class AuditionStatCollector : public SessionStatCollector {
public:
    void beginWithListTitle(const QString &listTitle, int songId);
    void timeBeginInterval(double secondsSince2001);

    // These moments are now, in this order. A song may take a second connection after the first.
    void timeDnsDoneInterval();
    void timeConnectDoneInterval();
    void timeHttpHeaderReceivedInterval();
    void timeResponseInterval();
    void timeLoadingInterval();
    void timeBufferingInterval();
    void increaseBufferCount() { ++bufferCount_; }

    void setAuditionUrl(const QString &url) { set("url", url); }
    void setDuration(int duration) { set("song_time", duration); }
    void setFileSize(qint64 bytes) { set("file_size", bytes); }
    void setBufferedSize(qint64 bytes) { set("buffer_size", bytes); }
    void setHasBuffered(bool buffered) { set("is_buffer", buffered ? 1 : 0); }
    void setPlayTime(int time) { set("play_time", time); }
    void setPlayControl(int control) { set("play_control", control); }
    void setPlayCompletedTime(int time) { set("time", time); }

    void commit() override;

protected:
    void clearStatus() override;

private:
    struct Connection {
        Moment dnsDone = 0;
        Moment connectDone = 0;
        Moment httpHeaderReceived = 0;
    };

    int bufferCount_ = 0;
    Moment begin_ = 0;
    Moment response_ = 0;
    Connection first_;
    Connection second_;
};
