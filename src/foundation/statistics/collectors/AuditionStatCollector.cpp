#include "foundation/statistics/collectors/AuditionStatCollector.h"

void AuditionStatCollector::beginWithListTitle(const QString &listTitle, int songId) {
    begin("listen_info", "listen", listTitle, songId);
    set("songid", songId);
    for (const char *key : {"song_time", "file_size", "play_time", "play_control", "is_buffer"})
        set(key, 0);
}

void AuditionStatCollector::timeBeginInterval(double secondsSince2001) {
    begin_ = static_cast<Moment>(secondsSince2001 * 1000);
}

void AuditionStatCollector::timeDnsDoneInterval() {
    const bool again = first_.httpHeaderReceived != 0;
    setTimeSince(again ? first_.httpHeaderReceived : begin_, again ? "dnsdone_time2" : "dnsDone_time");
    (again ? second_ : first_).dnsDone = now();
}

void AuditionStatCollector::timeConnectDoneInterval() {
    const bool again = second_.dnsDone != 0;
    auto &connection = again ? second_ : first_;
    setTimeSince(connection.dnsDone, again ? "connetdone_time2" : "connetdone_time");
    connection.connectDone = now();
}

void AuditionStatCollector::timeHttpHeaderReceivedInterval() {
    const bool again = second_.connectDone != 0;
    auto &connection = again ? second_ : first_;
    setTimeSince(connection.connectDone, again ? "httpheader_received_time2" : "httpheader_received_time");
    connection.httpHeaderReceived = now();
}

void AuditionStatCollector::timeResponseInterval() {
    response_ = now();
    setTimeSince(begin_, "respone_time");
}

void AuditionStatCollector::timeLoadingInterval() {
    setTimeSince(response_ != 0 ? response_ : begin_, "loading_time");
}

void AuditionStatCollector::timeBufferingInterval() {
    setTimeSince(response_ != 0 ? response_ : begin_, "buffer_time");
}

void AuditionStatCollector::commit() {
    set("buffer_count", bufferCount_);
    SessionStatCollector::commit();
}

void AuditionStatCollector::clearStatus() {
    SessionStatCollector::clearStatus();
    bufferCount_ = 0;
    begin_ = 0;
    response_ = 0;
    first_ = {};
    second_ = {};
}
