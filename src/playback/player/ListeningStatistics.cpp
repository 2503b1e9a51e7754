#include "playback/player/ListeningStatistics.h"

using Event = RaPlayerEventCode;

void ListeningStatistics::opens(quint32 source, const Start &start) {
    opened_.insert_or_assign(source, start);
}

void ListeningStatistics::begin(const Start &start) {
    collector_.beginWithListTitle(start.listTitle, start.songId);
    collector_.timeBeginInterval(start.time);
    collector_.setAuditionUrl(start.url);
    collector_.setPlayControl(start.isForced);
    collector_.setHasBuffered(start.isBuffered);
    plays_ = false;
}

void ListeningStatistics::take(const RaMsgObject &event, const RaCompositeMusicPlayer &player) {
    if (const auto start = opened_.find(event.source); start != opened_.end()) {
        begin(start->second);
        opened_.erase(opened_.begin(), std::next(start));
    }

    const auto seconds = static_cast<int>(player.duration().count() / 1000);
    switch (event.iMsg) {
    case Event::DnsResolved:
        collector_.timeDnsDoneInterval();
        break;
    case Event::ServerConnected:
        collector_.timeConnectDoneInterval();
        break;
    case Event::HeaderReceived:
        collector_.timeHttpHeaderReceivedInterval();
        break;
    case Event::DownloadStarted:
        collector_.timeResponseInterval();
        break;
    case Event::PlayStarted:
        if (std::exchange(plays_, true))
            break; // it goes on after a pause
        collector_.timeLoadingInterval();
        collector_.setDuration(seconds);
        collector_.setFileSize(player.fileSize());
        break;
    case Event::BufferingStarted:
        collector_.increaseBufferCount();
        break;
    case Event::CacheCompleted:
        collector_.timeBufferingInterval();
        break;
    case Event::DurationChanged:
        collector_.setPlayCompletedTime(seconds);
        break;
    case Event::PlayClosed:
        collector_.setPlayTime(static_cast<int>(event.iError0));
        collector_.setBufferedSize(event.iError);
        collector_.commit();
        break;
    default:
        break;
    }
}
