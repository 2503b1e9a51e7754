#include "engine/pipeline/CRaDemuxElement.h"

#include "engine/core/RRaMsgQueue.h"
#include "engine/core/Trace.h"

#include <utility>

namespace {

using namespace std::chrono_literals;

// A source that yields nothing for so long is damaged beyond this point.
constexpr int mostUnusableFrames = 500;
// No format has frames near this size: a larger one comes from damaged data.
constexpr std::int64_t largestFrame = 32 << 20;
constexpr auto networkRetry = 50ms;
// A jump to the very end means the next song.
constexpr engine::MediaTime endOfSong = 1s;

} // namespace

CRaDemuxElement::CRaDemuxElement(IRaElementObserver &elementObserver, RRaMsgQueue &playerEvents,
                                 CRaInputPort &next)
    : observer(elementObserver), events(playerEvents), proxy(*this, playerEvents), output(*this, next) {
    CRaActiveScheduler::Add(*this);
}

RaResult CRaDemuxElement::AddDataSource(const std::string &source) {
    engine::trace("CRaDemuxElement::AddDataSource");
    RaResult result = proxy.Open(source, this);
    if (result == RaKErrNone)
        result = proxy.Parse();
    if (result == RaKErrNone && proxy.MediaInfo().streams.empty())
        result = RaKErrNoStream;
    if (result == RaKErrNone) {
        // A file is read at two places in turn, so each gets a reader; a download is one for both.
        const bool shared = proxy.ReaderId() == RaReaderId::Http;
        if (shared || !reader || reader->ReaderId() != proxy.ReaderId()) {
            auto fitting = shared ? proxy.Reader() : CreateDataReader(proxy.ReaderId(), events);
            const std::lock_guard guard(readerLock);
            reader = std::move(fitting);
        }
        result = reader ? reader->Open(source) : RaKErrAccessFailed;
    }
    if (result == RaKErrNone) {
        output.CreatePool(MediaType().iFourCC);
        duration = proxy.MediaDuration().count();
        size = reader->Size();
        nextFrame = 0;
        unusableFrames = 0;
        ended = false;
        proxy.StartFrameIndexBuilding();
    }
    engine::trace("CRaDemuxElement::AddDataSource return: %d", static_cast<int>(result));
    return result;
}

void CRaDemuxElement::DropDataSource() {
    Cancel();
    ended = true;
    duration = 0;
    size = 0;
    if (reader)
        reader->Close();
    proxy.Close();
    events.Flush(); // what it still had to say concerns nobody any more
}

RaNetworkError CRaDemuxElement::NetworkError() const {
    return proxy.Reader() ? proxy.Reader()->NetworkError() : RaNetworkError();
}

void CRaDemuxElement::Seek(engine::MediaTime time) {
    unusableFrames = 0;
    ended = false;
    const engine::MediaTime length = proxy.MediaDuration();
    const bool atEnd = time > 0s && length > 0s && time + endOfSong >= length;
    if (atEnd || proxy.Seek(time, nextFrame) == RaKErrEof)
        end(RaKErrNone);
    else
        SetActive();
}

std::int64_t CRaDemuxElement::BufferedSize() const {
    const std::lock_guard guard(readerLock);
    return reader ? reader->BufferedSize() : 0;
}

bool CRaDemuxElement::IsNetworkSource() const {
    const std::lock_guard guard(readerLock);
    return reader && reader->ReaderId() == RaReaderId::Http;
}

void CRaDemuxElement::Run() {
    if (ended)
        return;
    RaFrameInfo frame;
    const RaResult result = proxy.GetFrameInfo(nextFrame, frame);
    if (result == RaKErrNone || result == RaKErrEof)
        deliverFrame(frame, result == RaKErrEof);
    else if (IsNetworkSource() &&
             (result == RaKErrBuffering || result == RaKErrNoData || result == RaKErrCancelled))
        SetActiveAfter(networkRetry);
    else
        skipFrame();
}

void CRaDemuxElement::deliverFrame(const RaFrameInfo &frame, bool last) {
    if (frame.size <= 0 || frame.size > largestFrame) {
        if (last)
            end(RaKErrNone);
        else
            skipFrame();
        return;
    }
    Ref<CRaMediaBuffer> buffer = output.GetBuffer(static_cast<std::size_t>(frame.size));
    if (!buffer)
        return;
    const std::int64_t read = reader->ReadFrameData(buffer->Data(), frame.position);
    if (read != frame.size) {
        if (IsNetworkSource()) {
            SetActiveAfter(networkRetry);
        } else {
            // A file that is shorter than its headers say just ends; one that can't be read any more failed.
            const bool shorter = read >= 0 || read == static_cast<std::int64_t>(RaKErrOverflow);
            end(shorter ? RaKErrNone : RaKErrAccessFailed);
        }
        return;
    }
    unusableFrames = 0;
    ++nextFrame;
    buffer->SetTime(frame.start, frame.end);
    buffer->SetFlags(frame.flags);
    buffer->SetEndOfStream(last);
    output.Deliver(std::move(buffer));
    if (last)
        end(RaKErrNone);
    else
        SetActive();
}

void CRaDemuxElement::skipFrame() {
    ++nextFrame;
    if (++unusableFrames < mostUnusableFrames)
        SetActive();
    else
        end(RaKErrDecodingFailed);
}

void CRaDemuxElement::end(RaResult reason) {
    ended = true;
    output.SetEndOfStream(reason);
}

void CRaDemuxElement::OnFrameIndexDone() {
    duration = proxy.MediaDuration().count();
    observer.ElementNotify(IRaElementObserver::Notice::DurationFinal);
}
