/*
 * Runs one source at a time through a chain of demultiplexer, decoder and sink, and keeps its
 * status from Opening to Closed. Commands arrive through HandleMsg, while the elements report the
 * end, errors and lack of data through the observer methods. Other threads announce sources and
 * stops and leave wishes ahead of the messages; open, start and setStatus compare source numbers,
 * so that an old song can't disturb a newer one. order_ covers status and flags and is held while
 * events go out, wishesLock_ covers position and range, and whoever needs both takes order_ first.
 */
#include "engine/control/CRaPlayControl.h"

#include "engine/core/Trace.h"
#include "engine/http/CRaHttpClient.h"

#include <algorithm>
#include <utility>

using enum RaPlayStatus;
using Event = RaPlayerEventCode;
using namespace std::chrono_literals;

// Built from the end of the chain: the decoder is given the sink's input and the demultiplexer the
// decoder's. So the order of these members in the class has to stay.
CRaPlayControl::CRaPlayControl(IRaMediaPlayerObserver &playerObserver, RRaMsgQueue &playerEvents,
                               std::unique_ptr<AudioOutput> output)
    : observer_(playerObserver),
      sink_(*this, std::move(output)),
      decoder_(sink_.Input()),
      demultiplexer_(*this, playerEvents, decoder_.Input()) {}

CRaPlayControl::~CRaPlayControl() {
    // Makes tell hold back the PlayClosed that close would send, so the observer hears nothing
    // during destruction.
    closing_ = true;
    close();
    sink_.Sink().Close(); // before the memory of its buffers goes
}

void CRaPlayControl::AnnounceSource(std::uint32_t number) {
    {
        const std::lock_guard guard(order_);
        const std::lock_guard wishesGuard(wishesLock_);
        // What was asked of the song before mustn't carry over. Positions, ranges and pauses that
        // come from here on are kept for the new one.
        wishes_ = {};
        startPaused_ = false;
        // The play thread may still be busy with the old song, but setStatus ignores that one's
        // changes once newestSource_ has moved on.
        status_ = Opening;
        newestSource_ = number;
    }
    demultiplexer_.Abort(); // the one before may still wait for its server
}

bool CRaPlayControl::AnnounceStop() {
    {
        const std::lock_guard guard(order_);
        if (status_ == Closed)
            return false;
        // Makes isWanted refuse whatever waits to be opened, until stopNewestSource clears it.
        closing_ = true;
    }
    demultiplexer_.Abort();
    return true;
}

bool CRaPlayControl::SetStartPaused(bool paused) {
    const std::lock_guard guard(order_);
    if (status_ != Opening && status_ != Prepared)
        return false;
    startPaused_ = paused;
    // The observer hears of it at once, though nothing plays yet; start tells it again when the
    // song begins. The number is the newest one, as source_ may still be that of the song before.
    if (!closing_) {
        observer_.PlayerNotifdEdaru(
            {.code = paused ? Event::PlayPaused : Event::PlayStarted, .source = newestSource_});
    }
    return true;
}

bool CRaPlayControl::SetStartPosition(std::int64_t position) {
    const std::lock_guard guard(order_);
    const std::lock_guard wishesGuard(wishesLock_);
    // Status and wish are handled under one lock, so the song can't become Prepared between them:
    // either open finds the wish, or the caller learns that it must send a message.
    if (status_ == Opening)
        wishes_.startPosition = position;
    return status_ == Opening;
}

bool CRaPlayControl::SetStartRange(std::int64_t start, std::int64_t end) {
    const std::lock_guard guard(order_);
    const std::lock_guard wishesGuard(wishesLock_);
    if (status_ == Opening) {
        wishes_.rangeStart = start;
        wishes_.rangeEnd = end;
    }
    return status_ == Opening;
}

std::int64_t CRaPlayControl::GetPosition() const {
    const std::lock_guard guard(wishesLock_);
    // While opening, the sink may still stand in the old song, so the wish counts, even when it is
    // 0. Later a wish above 0 counts until start has gone there.
    return status_ == Opening || wishes_.startPosition > 0 ? wishes_.startPosition : playedPosition();
}

std::int64_t CRaPlayControl::playedPosition() const {
    // With a range from 60000 and the sink at 75000 it is 15000; a sink still before the range
    // gives 0.
    return std::max<std::int64_t>(engine::toMilliseconds(Sink().GetPosition()) - wishes_.rangeStart, 0);
}

std::int64_t CRaPlayControl::Duration() const {
    if (status_ == Opening || status_ == Closed)
        return 0;
    const std::lock_guard guard(wishesLock_);
    // A range from 60000 to 90000 lasts 30000, whatever the length of the file.
    return wishes_.rangeEnd > 0 ? wishes_.rangeEnd - wishes_.rangeStart
                                : engine::toMilliseconds(demultiplexer_.Duration());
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

    case RaMsgCode::StartDataCached:
        tell({.code = Event::StartDataCached});
        break;
    case RaMsgCode::DownloadStarted:
        tell({.code = Event::DownloadStarted});
        break;
    case RaMsgCode::CacheCompleted:
        // Before the song has begun the address is kept, and start tells it after PlayStarted or
        // PlayPaused.
        if (status_ == Playing || status_ == Paused)
            tell({.code = Event::CacheCompleted, .text = message.text});
        else
            completeCache_ = message.text;
        break;
    case RaMsgCode::BufferingDone:
        endBuffering();
        break;
    }
}

void CRaPlayControl::open(const RaMsg &message) {
    const auto number = static_cast<std::uint32_t>(message.first);
    demultiplexer_.AllowAgain(); // before the question whether anybody wants it: they abort after announcing
    if (!isWanted(number))
        return;
    // Closed before source_ changes, so that PlayClosed still carries the old song's number.
    if (opened_)
        close();
    source_ = number;
    completeCache_.clear();
    setStatus(Opening);
    const RaResult result = buildPipeline(message.text);
    engine::trace("CRaPlayControl::Open return %d", static_cast<int>(result));
    opened_ = result == RaKErrNone;
    if (opened_) {
        // Has to come before applyPlayRange: from here on a range arrives as a message, so none
        // can be left as a wish after the wishes were read.
        setStatus(Prepared);
        applyPlayRange();
        tell({.code = Event::PrepareFinished});
        demultiplexer_.SetActive(); // so that sound is there when it shall start
    } else {
        // Put together before the data source is dropped, since failure asks the demultiplexer for
        // its network error.
        RaPlayerEvent reason = failure(result);
        demultiplexer_.DropDataSource();
        setStatus(Closed);
        // tell is silenced by a stop, but not by a newer source, whose announcement may itself
        // have aborted this one.
        if (isWanted(number))
            tell(std::move(reason));
    }
}

bool CRaPlayControl::isWanted(std::uint32_t number) {
    const std::lock_guard guard(order_);
    return number == newestSource_ && !closing_;
}

// The media type travels down the chain: the demultiplexer's sets up the decoder, and the
// decoder's the sink. The first error skips the remaining steps and is returned.
RaResult CRaPlayControl::buildPipeline(const std::string &address) {
    if (address.empty())
        return RaKErrBadName;
    RaResult result = demultiplexer_.AddDataSource(address);
    if (result == RaKErrNone && !CRaPluginManager::IsSupported(demultiplexer_.MediaType().iFourCC))
        result = RaKErrNotSupported;
    if (result == RaKErrNone)
        result = decoder_.SetMediaType(demultiplexer_.MediaType());
    if (result == RaKErrNone)
        result = sink_.SetMediaType(decoder_.MediaType());
    return result;
}

void CRaPlayControl::start() {
    if (status_ != Prepared)
        return;
    std::int64_t position = 0;
    std::int64_t rangeStart = 0;
    {
        const std::lock_guard guard(wishesLock_);
        position = wishes_.startPosition;
        rangeStart = wishes_.rangeStart;
    }
    // A wish of 5000 in a range from 60000 leads to 65000 in the file. The wish is cleared after
    // the seek, so that GetPosition doesn't show the place before it in the meantime.
    if (position > 0) {
        seek(rangeStart + position);
        const std::lock_guard guard(wishesLock_);
        wishes_.startPosition = 0;
    }

    bool paused = false;
    {
        // Reading startPaused_ and leaving Prepared are one step: a pause from another thread is
        // either seen here or refused by SetStartPaused and sent as a message. setStatus would
        // take the same lock again, so status_ is set directly.
        const std::lock_guard guard(order_);
        if (source_ != newestSource_)
            return; // the next one is being opened already
        paused = startPaused_;
        status_ = paused ? Paused : Playing;
    }
    if (paused)
        tell({.code = Event::PlayPaused});
    else if (startClock())
        tell({.code = Event::PlayStarted});
    else
        return;
    // ElementNotify keeps DurationChanged back until the song has begun, so a length that was
    // final earlier is told now.
    if (demultiplexer_.IsFrameIndexDone())
        tell({.code = Event::DurationChanged});
    if (!completeCache_.empty())
        tell({.code = Event::CacheCompleted, .text = std::exchange(completeCache_, {})});
}

void CRaPlayControl::pause() {
    if (status_ == Playing) {
        sink_.Sink().Pause();
        setStatus(Paused);
        tell({.code = Event::PlayPaused});
    }
}

void CRaPlayControl::resume() {
    // The clock comes first: when it can't start, EndOfStream has closed the song already, and
    // Playing mustn't overwrite that.
    if (status_ == Paused && startClock()) {
        setStatus(Playing);
        tell({.code = Event::PlayStarted});
    }
}

bool CRaPlayControl::startClock() {
    buffering_ = false;
    silentSince_.reset();
    const RaResult result = sink_.Sink().Start();
    if (result != RaKErrNone)
        EndOfStream(result);
    return result == RaKErrNone;
}

void CRaPlayControl::stopNewestSource() {
    {
        const std::lock_guard guard(order_);
        // Lets events out again, beginning with the PlayClosed and PlayStopped of this very stop.
        closing_ = false;
    }
    source_ = newestSource_; // it may not have come to be opened
    stop({.code = Event::PlayStopped});
}

void CRaPlayControl::stop(RaPlayerEvent lastEvent) {
    // Set before the events go out, so that an observer who asks for the status then finds the
    // song over.
    setStatus(Closed);
    if (opened_)
        close();
    tell(std::move(lastEvent));
}

void CRaPlayControl::close() {
    // Position and downloaded bytes are read while the sink and the data source still have them.
    std::int64_t position = 0;
    {
        const std::lock_guard guard(wishesLock_);
        position = playedPosition();
    }
    const std::int64_t downloaded = demultiplexer_.BufferedSize();
    sink_.Stop();
    decoder_.Close();
    demultiplexer_.DropDataSource();
    opened_ = false;
    tell({.code = Event::PlayClosed, .first = position, .second = downloaded});
}

void CRaPlayControl::setPosition(std::int64_t position) {
    if (status_ == Opening || status_ == Closed)
        return; // the song that was meant is over
    std::int64_t rangeStart = 0;
    {
        const std::lock_guard guard(wishesLock_);
        // Prepared at 5000 and then given a range from 60000, the song is first moved to 60000,
        // and start goes on to 65000. Once it has begun, the seek below is enough and the wish is
        // cleared.
        wishes_.startPosition = status_ == Prepared ? position : 0; // also in a range that is set later
        rangeStart = wishes_.rangeStart;
    }
    seek(rangeStart + position);
}

void CRaPlayControl::setPlayRange(std::int64_t start, std::int64_t end) {
    if (status_ == Opening || status_ == Closed)
        return;
    {
        const std::lock_guard guard(wishesLock_);
        wishes_.rangeStart = start;
        wishes_.rangeEnd = end;
    }
    applyPlayRange();
}

void CRaPlayControl::applyPlayRange() {
    Wishes range;
    {
        const std::lock_guard guard(wishesLock_);
        // Copied, since applyRangeEnd takes the same lock itself.
        range = wishes_;
    }
    if (range.rangeEnd > 0) {
        applyRangeEnd();
        seek(range.rangeStart);
    }
}

void CRaPlayControl::applyRangeEnd() {
    std::chrono::milliseconds end{};
    {
        const std::lock_guard guard(wishesLock_);
        end = std::chrono::milliseconds(wishes_.rangeEnd);
    }
    // Lengths are told in whole seconds, and a song's last one isn't whole.
    const engine::MediaTime length = demultiplexer_.Duration();
    // In a file of 200.4 s an end at 200 s counts as the end of the file, so the last 0.4 s are
    // heard, while an end at 199 s cuts there. With an unknown length the end is taken as given,
    // until DurationFinal has it judged anew.
    const bool isEndOfFile = end == 0ms || (length > 0s && end + 1s > length);
    sink_.SetRangeEnd(isEndOfFile ? std::nullopt : std::optional<engine::MediaTime>(end));
}

void CRaPlayControl::seek(std::int64_t time) {
    // The old sound goes first, or it would play on for seconds.
    const std::chrono::milliseconds wanted(std::max<std::int64_t>(time, 0));
    // Silence before the jump doesn't count towards the listener's patience.
    silentSince_.reset();
    decoder_.Stop();
    sink_.SetPosition(wanted);
    demultiplexer_.Seek(wanted);
    endBuffering(); // what plays there may have come long ago
}

void CRaPlayControl::endBuffering() {
    // The flag is cleared in any status, but a song that was paused meanwhile stays still until
    // resume starts the clock.
    if (std::exchange(buffering_, false) && status_ == Playing) {
        tell({.code = Event::BufferingDone});
        startClock();
    }
}

void CRaPlayControl::EndOfStream(RaResult reason) {
    // Read before stop, which drops the data source. Without an error the song has played to its
    // end; otherwise the last event is PlayException.
    const auto stated = engine::toMilliseconds(demultiplexer_.StatedDuration());
    stop(reason == RaKErrNone ? RaPlayerEvent{.code = Event::PlayCompleted, .first = stated}
                              : failure(reason));
}

// Where the network has failed too, that is the reason.
RaPlayerEvent CRaPlayControl::failure(RaResult reason) const {
    const RaNetworkError network = demultiplexer_.NetworkError();
    // A decoder's error becomes RaKErrConnectionTimedOut when the network is failing but hasn't
    // given up, and the network's own result when that is final. RaKErrResumeFailed stays as it
    // is. Detail and server go along in each case.
    if (network.result != RaKErrNone && reason != RaKErrResumeFailed)
        reason = network.isFinal ? network.result : RaKErrConnectionTimedOut;
    return {Event::PlayException, static_cast<std::int64_t>(reason), network.detail, network.server};
}

void CRaPlayControl::ElementNotify(Notice notice) {
    switch (notice) {
    case Notice::DurationFinal:
        applyRangeEnd();
        if (status_ == Playing || status_ == Paused)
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
    case Notice::ServerMissed:
        if (status_ == Opening || isSilent())
            tell({.code = Event::ServerMissed});
        break;
    case Notice::DataMissing:
        waitForNetwork();
        break;
    }
}

// The song waits where it is heard: whether and how it goes on is the application's decision.
void CRaPlayControl::ElementException(RaResult error) {
    if (status_ == Playing) {
        sink_.Sink().Pause();
        setStatus(Paused);
    } else if (status_ != Paused) {
        return; // it hasn't begun, and will end with this error
    }
    // An interrupted source is named; other errors go out as RaKErrNone.
    const auto warning = static_cast<std::int64_t>(error == RaKErrSourceInterrupted ? error : RaKErrNone);
    tell({.code = Event::SourceWarning, .first = warning, .second = warning});
}

void CRaPlayControl::pauseForBuffering() {
    // While there is sound left, more may come in time.
    if (status_ == Playing && !buffering_ && !sink_.Sink().HasSound()) {
        // status_ stays Playing, and this flag alone says that the clock stands. The position is
        // told in whole seconds: 83500 becomes 83.
        buffering_ = true;
        tell({.code = Event::BufferingStarted, .first = GetPosition() / 1000});
        sink_.Sink().Pause();
    }
}

bool CRaPlayControl::isSilent() const {
    return status_ == Playing && (buffering_ || !sink_.Sink().HasSound());
}

// Nobody listens to silence for ever. A song that is paused, or still sounds, is kept.
void CRaPlayControl::waitForNetwork() {
    // Called at each DataMissing. The first one in silence notes the time, later ones compare with
    // it, and sound in between makes the count begin anew.
    const auto now = std::chrono::steady_clock::now();
    if (!isSilent()) {
        silentSince_.reset();
    } else if (!silentSince_) {
        silentSince_ = now;
    } else if (now - *silentSince_ >= httpPatience.listener) {
        demultiplexer_.GiveUp();
        startClock(); // for the little that has come meanwhile
    }
}

void CRaPlayControl::setStatus(RaPlayStatus newStatus) {
    const std::lock_guard guard(order_);
    // With source_ at 4 and 5 already announced, a change for 4 is dropped, or it would overwrite
    // the Opening of 5.
    if (source_ == newestSource_)
        status_ = newStatus;
}

void CRaPlayControl::tell(RaPlayerEvent event) {
    const std::lock_guard guard(order_);
    // An event that comes while closing_ is set is dropped, not kept for later. The observer runs
    // with order_ held, so a Pause or Stop called from there would wait for its own lock.
    if (!closing_) {
        event.source = source_;
        observer_.PlayerNotifdEdaru(event);
    }
}
