#include "engine/control/CRaPlayControl.h"

#include "engine/core/Trace.h"

#include <algorithm>
#include <utility>

using enum RaPlayStatus;
using Event = RaPlayerEventCode;

CRaPlayControl::CRaPlayControl(IRaMediaPlayerObserver &playerObserver, RRaMsgQueue &playerEvents,
                               std::unique_ptr<AudioOutput> output)
    : observer(playerObserver),
      sink(*this, std::move(output)),
      decoder(sink.Input()),
      demultiplexer(*this, playerEvents, decoder.Input()) {}

CRaPlayControl::~CRaPlayControl() {
    closing = true;
    close();
    sink.Sink().Close(); // before the memory of its buffers goes
}

std::uint32_t CRaPlayControl::AnnounceSource() {
    std::uint32_t number = 0;
    {
        const std::lock_guard guard(order);
        const std::lock_guard wishesGuard(wishesLock);
        wishes = {};
        startPaused = false;
        status = Opening;
        number = ++newestSource;
    }
    demultiplexer.Abort(); // the one before may still wait for its server
    return number;
}

bool CRaPlayControl::AnnounceStop() {
    {
        const std::lock_guard guard(order);
        if (status == Closed)
            return false;
        closing = true;
    }
    demultiplexer.Abort();
    return true;
}

bool CRaPlayControl::SetStartPaused(bool paused) {
    const std::lock_guard guard(order);
    if (status != Opening && status != Prepared)
        return false;
    startPaused = paused;
    if (!closing) {
        observer.PlayerNotifdEdaru(
            {.code = paused ? Event::PlayPaused : Event::PlayStarted, .source = newestSource});
    }
    return true;
}

bool CRaPlayControl::SetStartPosition(std::int64_t position) {
    const std::lock_guard guard(order);
    const std::lock_guard wishesGuard(wishesLock);
    if (status == Opening)
        wishes.startPosition = position;
    return status == Opening;
}

bool CRaPlayControl::SetStartRange(std::int64_t start, std::int64_t end) {
    const std::lock_guard guard(order);
    const std::lock_guard wishesGuard(wishesLock);
    if (status == Opening) {
        wishes.rangeStart = start;
        wishes.rangeEnd = end;
    }
    return status == Opening;
}

std::int64_t CRaPlayControl::GetPosition() const {
    const std::lock_guard guard(wishesLock);
    return status == Opening || wishes.startPosition > 0 ? wishes.startPosition : playedPosition();
}

std::int64_t CRaPlayControl::playedPosition() const {
    return std::max<std::int64_t>(engine::toMilliseconds(Sink().GetPosition()) - wishes.rangeStart, 0);
}

std::int64_t CRaPlayControl::Duration() const {
    if (status == Opening || status == Closed)
        return 0;
    const std::lock_guard guard(wishesLock);
    return wishes.rangeEnd > 0 ? wishes.rangeEnd - wishes.rangeStart
                               : engine::toMilliseconds(demultiplexer.Duration());
}

void CRaPlayControl::HandleMsg(const RaMsg &message) {
    engine::trace("CRaPlayControl::HandleMsg %d", static_cast<int>(message.code));
    switch (message.code) {
    case RaMsgCode::Quit:
        CRaActiveScheduler::Current()->Stop();
        break;
    case RaMsgCode::Open:
        open(message);
        break;
    case RaMsgCode::Play:
        start();
        break;
    case RaMsgCode::Pause:
        pause();
        break;
    case RaMsgCode::Resume:
        resume();
        break;
    case RaMsgCode::Stop:
        stopNewestSource();
        break;
    case RaMsgCode::SetPosition:
        setPosition(message.first);
        break;
    case RaMsgCode::SetPlayRange:
        setPlayRange(message.first, message.second);
        break;
    case RaMsgCode::DownloadFailed:
        tell({.code = Event::PlayException,
              .first = message.first,
              .second = message.second,
              .text = message.text});
        break;
    case RaMsgCode::StartDataCached:
        tell({.code = Event::StartDataCached});
        break;
    case RaMsgCode::DownloadStarted:
        tell({.code = Event::DownloadStarted});
        break;
    case RaMsgCode::CacheCompleted:
        if (status == Playing || status == Paused)
            tell({.code = Event::CacheCompleted, .text = message.text});
        else
            completeCache = message.text;
        break;
    case RaMsgCode::BufferingDone:
        if (std::exchange(buffering, false) && status == Playing) {
            tell({.code = Event::BufferingDone});
            startClock();
        }
        break;
    }
}

void CRaPlayControl::open(const RaMsg &message) {
    const auto number = static_cast<std::uint32_t>(message.first);
    demultiplexer.AllowAgain(); // before the question whether anybody wants it: they abort after announcing
    if (!isWanted(number))
        return;
    if (opened)
        close();
    source = number;
    completeCache.clear();
    setStatus(Opening);
    const RaResult result = buildPipeline(message.text);
    engine::trace("CRaPlayControl::Open return %d", static_cast<int>(result));
    opened = result == RaKErrNone;
    if (opened) {
        setStatus(Prepared);
        applyPlayRange();
        tell({.code = Event::PrepareFinished});
        demultiplexer.SetActive(); // so that sound is there when it shall start
    } else {
        const RaNetworkError network = demultiplexer.NetworkError();
        demultiplexer.DropDataSource();
        setStatus(Closed);
        if (isWanted(number)) {
            const RaResult reason = network.result == RaKErrNone ? result : network.result;
            tell({Event::PlayException, static_cast<std::int64_t>(reason), network.detail, network.server});
        }
    }
}

bool CRaPlayControl::isWanted(std::uint32_t number) {
    const std::lock_guard guard(order);
    return number == newestSource && !closing;
}

RaResult CRaPlayControl::buildPipeline(const std::string &address) {
    if (address.empty())
        return RaKErrBadName;
    RaResult result = demultiplexer.AddDataSource(address);
    if (result == RaKErrNone && !CRaPluginManager::IsSupported(demultiplexer.MediaType().iFourCC))
        result = RaKErrNotSupported;
    if (result == RaKErrNone)
        result = decoder.SetMediaType(demultiplexer.MediaType());
    if (result == RaKErrNone)
        result = sink.SetMediaType(decoder.MediaType());
    return result;
}

void CRaPlayControl::start() {
    if (status != Prepared)
        return;
    std::int64_t position = 0;
    std::int64_t rangeStart = 0;
    {
        const std::lock_guard guard(wishesLock);
        position = wishes.startPosition;
        rangeStart = wishes.rangeStart;
    }
    if (position > 0) {
        seek(rangeStart + position);
        const std::lock_guard guard(wishesLock);
        wishes.startPosition = 0;
    }

    bool paused = false;
    {
        const std::lock_guard guard(order);
        if (source != newestSource)
            return; // the next one is being opened already
        paused = startPaused;
        status = paused ? Paused : Playing;
    }
    if (paused)
        tell({.code = Event::PlayPaused});
    else if (startClock())
        tell({.code = Event::PlayStarted});
    else
        return;
    if (demultiplexer.IsFrameIndexDone())
        tell({.code = Event::DurationChanged});
    if (!completeCache.empty())
        tell({.code = Event::CacheCompleted, .text = std::exchange(completeCache, {})});
}

void CRaPlayControl::pause() {
    if (status == Playing) {
        sink.Sink().Pause();
        setStatus(Paused);
        tell({.code = Event::PlayPaused});
    }
}

void CRaPlayControl::resume() {
    if (status == Paused && startClock()) {
        setStatus(Playing);
        tell({.code = Event::PlayStarted});
    }
}

bool CRaPlayControl::startClock() {
    buffering = false;
    const RaResult result = sink.Sink().Start();
    if (result != RaKErrNone)
        EndOfStream(result);
    return result == RaKErrNone;
}

void CRaPlayControl::stopNewestSource() {
    {
        const std::lock_guard guard(order);
        closing = false;
    }
    source = newestSource; // it may not have come to be opened
    stop({.code = Event::PlayStopped});
}

void CRaPlayControl::stop(RaPlayerEvent lastEvent) {
    setStatus(Closed);
    if (opened)
        close();
    tell(std::move(lastEvent));
}

void CRaPlayControl::close() {
    std::int64_t position = 0;
    {
        const std::lock_guard guard(wishesLock);
        position = playedPosition();
    }
    const std::int64_t downloaded = demultiplexer.BufferedSize();
    sink.Stop();
    decoder.Close();
    demultiplexer.DropDataSource();
    opened = false;
    tell({.code = Event::PlayClosed, .first = position, .second = downloaded});
}

void CRaPlayControl::setPosition(std::int64_t position) {
    if (status == Opening || status == Closed)
        return; // the song that was meant is over
    std::int64_t rangeStart = 0;
    {
        const std::lock_guard guard(wishesLock);
        wishes.startPosition = 0;
        rangeStart = wishes.rangeStart;
    }
    seek(rangeStart + position);
}

void CRaPlayControl::setPlayRange(std::int64_t start, std::int64_t end) {
    if (status == Opening || status == Closed)
        return;
    {
        const std::lock_guard guard(wishesLock);
        wishes.rangeStart = start;
        wishes.rangeEnd = end;
    }
    applyPlayRange();
}

void CRaPlayControl::applyPlayRange() {
    Wishes range;
    {
        const std::lock_guard guard(wishesLock);
        range = wishes;
    }
    if (range.rangeEnd > 0) {
        sink.SetRangeEnd(std::chrono::milliseconds(range.rangeEnd));
        seek(range.rangeStart);
    }
}

void CRaPlayControl::seek(std::int64_t time) {
    // The old sound goes first, or it would play on for seconds.
    const std::chrono::milliseconds wanted(std::max<std::int64_t>(time, 0));
    decoder.Stop();
    sink.SetPosition(wanted);
    demultiplexer.Seek(wanted);
}

void CRaPlayControl::EndOfStream(RaResult reason) {
    if (reason == RaKErrNone)
        stop({.code = Event::PlayCompleted});
    else
        stop({.code = Event::PlayException, .first = static_cast<std::int64_t>(reason)});
}

void CRaPlayControl::ElementNotify(Notice notice) {
    switch (notice) {
    case Notice::DurationFinal:
        if (status == Playing || status == Paused)
            tell({.code = Event::DurationChanged});
        break;
    case Notice::DnsResolved:
        tell({.code = Event::DnsResolved});
        break;
    case Notice::ServerConnected:
        tell({.code = Event::ServerConnected});
        break;
    case Notice::HeaderReceived:
        tell({.code = Event::HeaderReceived});
        break;
    case Notice::BufferingStarted:
        pauseForBuffering();
        break;
    }
}

void CRaPlayControl::pauseForBuffering() {
    // While there is sound left, more may come in time.
    if (status == Playing && !buffering && !sink.Sink().HasSound()) {
        buffering = true;
        tell({.code = Event::BufferingStarted, .first = GetPosition() / 1000});
        sink.Sink().Pause();
    }
}

void CRaPlayControl::setStatus(RaPlayStatus newStatus) {
    const std::lock_guard guard(order);
    if (source == newestSource)
        status = newStatus;
}

void CRaPlayControl::tell(RaPlayerEvent event) {
    const std::lock_guard guard(order);
    if (!closing) {
        event.source = source;
        observer.PlayerNotifdEdaru(event);
    }
}
