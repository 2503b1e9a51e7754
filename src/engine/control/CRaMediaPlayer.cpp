/*
 * Turns calls from other threads into messages for a play thread that it starts and joins, and
 * answers questions from the play control's shared state. While a source is being opened, a pause,
 * position or range is left with the play control as a wish; a message follows when that is
 * refused. SendMsg serves where the caller must find the effect done on return, PostMsg where it
 * needn't wait. Sources and stops are announced before their message, so that a busy play thread
 * can give up early.
 */
#include "engine/control/CRaMediaPlayer.h"

#include "engine/control/Spectrum.h"

#include <algorithm>
#include <future>
#include <utility>

using enum RaPlayStatus;

Ref<IRaMediaPlayer> CreateMediaPlayer(IRaMediaPlayerObserver &observer,
                                      const AudioOutputFactory &createOutput) {
    return makeRef<CRaMediaPlayer>(observer, createOutput);
}

CRaMediaPlayer::CRaMediaPlayer(IRaMediaPlayerObserver &observer, const AudioOutputFactory &createOutput) {
    // The constructor waits until the play control exists and both queues are bound. By then
    // createOutput has been used, but the observer is kept by reference and must outlive the
    // thread.
    std::promise<CRaPlayControl *> ready;
    playThread_ = std::thread([&, this] {
        CRaActiveScheduler scheduler;
        scheduler.Install();
        CRaPlayControl playControl(observer, sourceEvents_, createOutput());
        commands_.Bind(playControl);
        sourceEvents_.Bind(playControl);
        ready.set_value(&playControl);
        scheduler.Start();
        // The queues outlive the play control, which is destroyed as this function ends, so they
        // let go of it first.
        commands_.Unbind();
        sourceEvents_.Unbind();
    });
    control_ = ready.get_future().get();
}

CRaMediaPlayer::~CRaMediaPlayer() {
    control_->AnnounceStop(); // or it might wait for a server
    commands_.SendMsg({RaMsgCode::Quit});
    playThread_.join();
}

void CRaMediaPlayer::SetDataSource(const std::string &address, std::uint32_t number) {
    commands_.PostMsg(announce(address, number));
}

void CRaMediaPlayer::SetDataSourceSync(const std::string &address, std::uint32_t number) {
    commands_.SendMsg(announce(address, number));
}

RaMsg CRaMediaPlayer::announce(const std::string &address, std::uint32_t number) {
    {
        const std::lock_guard guard(sourceLock_);
        dataSource_ = address;
    }
    control_->AnnounceSource(number);
    return {.code = RaMsgCode::Open, .first = number, .text = address};
}

std::string CRaMediaPlayer::GetDataSource() const {
    const std::lock_guard guard(sourceLock_);
    return dataSource_;
}

// RaKErrNone means that the command was handled, not that sound came: a start that fails is told
// by PlayException.
RaResult CRaMediaPlayer::Play() {
    switch (GetPlayStatus()) {
    case Prepared:
        commands_.SendMsg({RaMsgCode::Play});
        return RaKErrNone;
    case Playing:
    case Paused:
        return RaKErrAccessFailed;
    default:
        return RaKErrNotReady;
    }
}

void CRaMediaPlayer::Pause() {
    if (!control_->SetStartPaused(true))
        commands_.PostMsg({RaMsgCode::Pause});
}

void CRaMediaPlayer::Resume() {
    if (!control_->SetStartPaused(false))
        commands_.PostMsg({RaMsgCode::Resume});
}

void CRaMediaPlayer::Stop() {
    if (control_->AnnounceStop()) {
        commands_.Flush();
        commands_.SendMsg({RaMsgCode::Stop});
    }
}

// GetPosition answers with the wanted position while the message is under way, so it doesn't fall
// back to the old one. This is a count and not a flag, since two threads may seek at once and the
// first to finish mustn't end the other's wait.
void CRaMediaPlayer::SetPosition(std::int64_t position) {
    if (control_->SetStartPosition(position))
        return;
    requestedPosition_ = position;
    ++seeksUnderWay_;
    commands_.SendMsg({RaMsgCode::SetPosition, position});
    --seeksUnderWay_;
}

void CRaMediaPlayer::SetPlayRange(std::int64_t start, std::int64_t end) {
    // Sent, not posted: a Play or a SetPosition that follows must find the range set.
    if (!control_->SetStartRange(start, end))
        commands_.SendMsg({RaMsgCode::SetPlayRange, start, end});
}

std::int64_t CRaMediaPlayer::GetPosition() const {
    return seeksUnderWay_ > 0 ? requestedPosition_.load() : control_->GetPosition();
}

RaResult CRaMediaPlayer::BufferedPercent(int &percent) const {
    const RaPlayStatus status = GetPlayStatus();
    if (status == Opening || status == Closed)
        return RaKErrNotReady;
    if (!control_->Source().IsNetworkSource())
        return RaKErrNotSupported;
    const std::int64_t size = Size();
    // With 3000000 of 4000000 bytes it is 75. An unknown size gives 0, and on an error percent
    // stays as it was.
    percent = size > 0 ? static_cast<int>(BufferedSize() * 100 / size) : 0;
    return RaKErrNone;
}

RaResult CRaMediaPlayer::GetCurFreqAndWave(std::span<std::int16_t> spectrum, std::span<std::int16_t> wave,
                                           int sampleCount) const {
    // A negative count becomes 0 and is refused as too small, instead of wrapping to a huge one.
    // For 512 frames wave must hold 1024 samples, and spectrum, if wanted, 256 values.
    const auto frames = static_cast<std::size_t>(std::max(sampleCount, 0));
    if (frames < 256 || frames > 1024 || frames % 16 != 0 || wave.size() < 2 * frames ||
        (!spectrum.empty() && spectrum.size() < frames / 2))
        return RaKErrArgument;
    if (GetPlayStatus() != Playing)
        return RaKErrOverflow;
    std::as_const(*control_).Sink().GetWave(wave.first(2 * frames));
    if (!spectrum.empty())
        engine::computeSpectrum(spectrum.first(frames / 2), wave.first(2 * frames));
    return RaKErrNone;
}
