/*
 * Stands in for the media engine: calls from the player change a status and are noted as short
 * commands, while calls from the test decide how the song goes and send events to the observer.
 * The status is changed before an event is sent, so an observer that asks back finds the new
 * state.
 */
#include "FakeEngine.h"

#include <utility>

using enum RaPlayStatus;
using Event = RaPlayerEventCode;

void FakeEngine::tell(Event code, std::int64_t first, std::int64_t second, std::uint32_t source) {
    // Source 0 stands for the newest song; another number sends late news of an earlier one.
    observer_.PlayerNotifdEdaru({code, first, second, {}, source > 0 ? source : source_.load()});
}

void FakeEngine::isPrepared(std::int64_t duration) {
    status_ = Prepared;
    // A seek made during opening was kept in begin_ and takes effect here, once.
    position = begin_.exchange(0);
    duration_ = duration;
    tell(Event::PrepareFinished);
}

void FakeEngine::ends(std::int64_t statedLength) {
    status_ = Closed;
    tell(Event::PlayClosed, duration_);
    tell(Event::PlayCompleted, statedLength);
}

void FakeEngine::fails(RaResult error, std::int64_t at, int detail) {
    // A song that was still opening has not played, so no PlayClosed goes before its exception.
    if (status_.exchange(Closed) != Opening)
        tell(Event::PlayClosed, at);
    tell(Event::PlayException, std::int64_t(error), detail);
}

std::vector<std::string> FakeEngine::takeCommands() {
    const std::lock_guard guard(lock_);
    return std::exchange(commands_, {});
}

void FakeEngine::note(std::string command) {
    const std::lock_guard guard(lock_);
    commands_.push_back(std::move(command));
}

void FakeEngine::SetDataSource(const std::string &address, std::uint32_t number) {
    note("open " + address.substr(address.rfind('/') + 1));
    position = begin_ = 0;
    source_ = number;
    startPaused_ = false;
    status_ = Opening;
}

RaResult FakeEngine::Play() {
    note("play");
    if (status_ != Prepared)
        return RaKErrNotReady;
    status_ = startPaused_ ? Paused : Playing;
    tell(startPaused_ ? Event::PlayPaused : Event::PlayStarted);
    return RaKErrNone;
}

void FakeEngine::Pause() {
    if (status_ == Closed || status_ == Paused)
        return;
    note("pause");
    // Before Play() there is nothing to halt, so the wish is kept and Play() then goes straight to
    // Paused.
    if (status_ == Playing)
        status_ = Paused;
    else
        startPaused_ = true;
    tell(Event::PlayPaused);
}

void FakeEngine::Resume() {
    if (status_ == Closed || status_ == Playing)
        return;
    note("resume");
    if (status_ == Paused)
        status_ = Playing;
    else
        startPaused_ = false;
    tell(Event::PlayStarted);
}

void FakeEngine::Stop() {
    // The exchange lets a second Stop() pass without command or event.
    if (status_.exchange(Closed) == Closed)
        return;
    note("stop");
    tell(Event::PlayClosed, position);
    tell(Event::PlayStopped);
}
