/*
 * Creates the engine's player, sets what the engine needs from the application, and stands between
 * the two threads: commands go down to the engine, its events are taken over to the main thread
 * and posted there. longPaused_ is shared by both sides. Event handling and the timer set it, and
 * resume() or a new source uses it up, which is why it is atomic.
 */
#include "playback/proxy/RaMediaPlayerProxy.h"

#include "engine/core/EngineSettings.h"
#include "engine/readers/PcmSource.h"
#include "library/LibraryServices.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"
#include "platform/streams/ServerConnection.h"

using Event = RaPlayerEventCode;
using namespace std::chrono_literals;

// lifetime_ is declared before engine_, so it exists already when the engine is given its
// observer.
RaMediaPlayerProxy::RaMediaPlayerProxy(const EngineFactory &createEngine) : engine_(createEngine(*this)) {
    constexpr int PreferredSampleRate = 48000;
    HighestOutputSampleRate = PreferredSampleRate;
    WmaTablesPath.set(Home::path().toStdString() + "/wma-tables.txt");
    engine::Connections.set(createServerConnection);
    engine::MediaLibrarySources.set([](const std::string &address) {
        return libraryServices().deviceMediaLibrary->openSound(QUrl(QString::fromStdString(address)));
    });
    routes_ = AudioSession::sharedInstance().observeRoute([](RouteChangeReason reason) {
        if (reason == RouteChangeReason::OldDeviceUnavailable)
            OutputRouteLost = true; // until somebody wants to hear it aloud
    });
}

void RaMediaPlayerProxy::playWithUrl(const QString &address, quint32 source) {
    // The mark belongs to the former source. Left standing, it would cause a needless seek at the
    // next resume().
    longPaused_ = false;
    engine_->SetDataSource(address.toStdString(), source);
}

void RaMediaPlayerProxy::start() {
    OutputRouteLost = false;
    engine_->Play();
}

void RaMediaPlayerProxy::resume() {
    // Read and cleared in one step, so one long pause leads to one seek. The seek goes to where
    // the song stands already, for its effect on the source and not to move.
    if (longPaused_.exchange(false))
        engine_->SetPosition(engine_->GetPosition());
    OutputRouteLost = false;
    engine_->Resume();
}

void RaMediaPlayerProxy::setPlayRange(Milliseconds start, Milliseconds end) {
    if (start < end)
        engine_->SetPlayRange(start.count(), end.count());
}

void RaMediaPlayerProxy::PlayerNotifdEdaru(const RaPlayerEvent &event) {
    // The block runs later, when the event behind the reference may be gone, so its values are
    // copied.
    const RaMsgObject message{event.code, event.first, event.second, event.source};
    RunLoop::onMain({lifetime_, [this, message] { notifyProcess(message); }});
}

void RaMediaPlayerProxy::notifyProcess(RaMsgObject event) {
    // An interrupted source is only marked for resume() and the warning is posted as it came. Any
    // other warning goes out as a PlayException.
    if (event.iMsg == Event::SourceWarning) {
        if (event.iError == static_cast<int>(RaKErrSourceInterrupted))
            longPaused_ = true;
        else
            event = {Event::PlayException, 0, static_cast<int>(RaKErrNotSupported), event.source};
    }
    // Each event starts the 100 seconds anew. They run out only in a quiet time, and then the
    // status decides: Paused sets the mark, any other clears it.
    powerDownCountDown_ =
        RunLoop::after(100s, [this] { longPaused_ = engine_->GetPlayStatus() == RaPlayStatus::Paused; });
    Notices::PlayerNotifdEdaru.post(event);
}
