/*
 * Gathers figures for each song in a map entry that lives from opens() until PlayClosed commits
 * and erases it. opens() fills in what is known beforehand, then take() finds the entry by the
 * event's source number and marks the stage that was reached. Events of a source without an entry
 * are dropped, so opens() has to come before the first event that shall count.
 */
#include "playback/player/ListeningStatistics.h"

#include "foundation/text/Dates.h"
#include "platform/core/RunLoop.h"

using Event = RaPlayerEventCode;

void ListeningStatistics::opens(quint32 source, const Start &start) {
    AuditionStatCollector &collector = listens_[source].collector;
    collector.beginWithListTitle(start.listTitle, start.songId);
    collector.timeBeginInterval(static_cast<double>(millisecondsSince2001(RunLoop::date())) / 1000);
    collector.setAuditionUrl(start.url);
    collector.setPlayControl(start.isForced);
    collector.setHasBuffered(start.isBuffered);
}

void ListeningStatistics::take(const RaMsgObject &event, const RaCompositeMusicPlayer &player) {
    // Sources are numbered upwards. When source 5 reports PrepareFinished, entries 3 and 4 go
    // without a commit, while lower_bound spares 5 itself.
    if (event.iMsg == Event::PrepareFinished)
        listens_.erase(listens_.begin(), listens_.lower_bound(event.source)); // what never came
    const auto listen = listens_.find(event.source);
    if (listen == listens_.end())
        return;

    auto &[collector, plays] = listen->second;
    // Whole seconds, cut off: 215900 ms gives 215.
    const auto seconds = static_cast<int>(player.duration().count() / 1000);
    switch (event.iMsg) {
    case Event::DnsResolved:
        collector.timeDnsDoneInterval();
        break;
    case Event::ServerConnected:
        collector.timeConnectDoneInterval();
        break;
    case Event::HeaderReceived:
        collector.timeHttpHeaderReceivedInterval();
        break;
    case Event::DownloadStarted:
        collector.timeResponseInterval();
        break;
    case Event::PlayStarted:
        // The first PlayStarted finds false and leaves true behind, so loading time, duration and
        // size are taken once per entry.
        if (std::exchange(plays, true))
            break; // it goes on after a pause
        collector.timeLoadingInterval();
        collector.setDuration(seconds);
        collector.setFileSize(player.fileSize());
        break;
    case Event::BufferingStarted:
        collector.increaseBufferCount();
        break;
    case Event::CacheCompleted:
        collector.timeBufferingInterval();
        break;
    case Event::DurationChanged:
        collector.setPlayCompletedTime(seconds);
        break;
    case Event::PlayClosed:
        collector.setPlayTime(static_cast<int>(event.iError0));
        collector.setBufferedSize(event.iError);
        collector.commit();
        // The collector is a reference into this entry, so the commit has to come before the
        // erase.
        listens_.erase(listen);
        break;
    default:
        break;
    }
}
