/*
 * Feeds the pipeline with one compressed frame for each turn on the play thread. A turn asks the
 * proxy where the frame nextFrame_ lies, reads it through reader_ into a buffer of the output port
 * and hands it on. Then the element asks for another turn, waits for more data, skips the frame or
 * ends the stream. Adding a source only prepares it: Seek has to follow, since that clears ended_
 * in any case and asks for the first turn.
 */
#include "engine/pipeline/CRaDemuxElement.h"

#include "engine/core/RRaMsgQueue.h"
#include "engine/core/Trace.h"

#include <utility>

namespace {

using namespace std::chrono_literals;

// A source that yields nothing for so long is damaged beyond this point.
constexpr int MostUnusableFrames = 500;
// No format has frames near this size: a larger one comes from damaged data.
constexpr std::int64_t LargestFrame = 32 << 20;
constexpr auto NetworkRetry = 50ms;
// A jump to the very end means the next song.
constexpr engine::MediaTime EndOfSong = 1s;

} // namespace

CRaDemuxElement::CRaDemuxElement(IRaElementObserver &elementObserver, RRaMsgQueue &playerEvents,
                                 CRaInputPort &next)
    : observer_(elementObserver), events_(playerEvents), proxy_(*this, playerEvents), output_(*this, next) {
    CRaActiveScheduler::Add(*this);
}

RaResult CRaDemuxElement::AddDataSource(const std::string &source) {
    engine::trace("CRaDemuxElement::AddDataSource");
    const RaResult result = open(source);
    if (result == RaKErrNone) {
        // The pool comes after the check of the result because MediaType() reads the first stream,
        // and only a successful open() has made sure that there is one.
        output_.CreatePool(MediaType().iFourCC);
        source_ = source;
        // These start anew here and not in open(), which isStillCopied() also calls, to go on with
        // the same frame.
        nextFrame_ = 0;
        unusableFrames_ = 0;
        ended_ = false;
        proxy_.StartFrameIndexBuilding();
    }
    engine::trace("CRaDemuxElement::AddDataSource return: %d", static_cast<int>(result));
    return result;
}

RaResult CRaDemuxElement::open(const std::string &source) {
    RaResult result = proxy_.Open(source, this);
    if (result == RaKErrNone)
        result = proxy_.Parse();
    if (result == RaKErrNone && proxy_.MediaInfo().streams.empty())
        result = RaKErrNoStream;
    if (result == RaKErrNone) {
        // A file is read at two places in turn, so each gets a reader; a download is one for both.
        const bool shared = proxy_.ReaderId() == RaReaderId::Http;
        if (shared || !reader_ || reader_->ReaderId() != proxy_.ReaderId()) {
            // Made before the lock is taken, so that threads asking for the buffered size wait
            // only while the pointer changes.
            auto fitting = shared ? proxy_.Reader() : CreateDataReader(proxy_.ReaderId(), events_);
            const std::lock_guard guard(readerLock_);
            reader_ = std::move(fitting);
        }
        result = reader_ ? reader_->Open(source) : RaKErrAccessFailed;
    }
    if (result == RaKErrNone) {
        // Copies for other threads, which read these atomics without touching the proxy or the
        // reader.
        duration_ = proxy_.MediaDuration().count();
        size_ = reader_->Size();
    }
    return result;
}

void CRaDemuxElement::DropDataSource() {
    Cancel();
    // A buffer that comes back later may still ask for a turn; with this set, Run() does nothing.
    ended_ = true;
    duration_ = 0;
    size_ = 0;
    if (reader_)
        reader_->Close();
    proxy_.Close();
    events_.Flush(); // what it still had to say concerns nobody any more
}

RaNetworkError CRaDemuxElement::NetworkError() const {
    return proxy_.Reader() ? proxy_.Reader()->NetworkError() : RaNetworkError();
}

void CRaDemuxElement::Seek(engine::MediaTime time) {
    unusableFrames_ = 0;
    ended_ = false;
    // A file that has grown is opened again first, so that the jump is measured against its new
    // length. If that fails, the jump is tried all the same.
    if (proxy_.Reader() && proxy_.Reader()->GrowthSinceOpen() == IRaDataReader::Growth::Seen)
        (void)isStillCopied();
    const RaResult result = proxy_.Seek(time, nextFrame_);
    // Until the frames of a file are counted, its length is an estimate, which ends nothing.
    const bool isLengthKnown = IsNetworkSource() || proxy_.IsFrameIndexDone();
    const engine::MediaTime length = isLengthKnown ? proxy_.MediaDuration() : 0s;
    // With a known length of 200 s, a jump to 199 s ends the song, while one to 198.9 s still
    // plays. A jump to 0 never counts as the end, so a song shorter than a second can be played.
    const bool atEnd = time > 0s && length > 0s && time + EndOfSong >= length;
    if (atEnd || result == RaKErrEof)
        end(RaKErrNone);
    else
        SetActive();
}

void CRaDemuxElement::GiveUp() {
    Cancel();
    end(RaKErrConnectionTimedOut);
}

std::int64_t CRaDemuxElement::BufferedSize() const {
    // Held during the call too, or open() could let go of the reader while another thread asks it.
    const std::lock_guard guard(readerLock_);
    return reader_ ? reader_->BufferedSize() : 0;
}

bool CRaDemuxElement::IsNetworkSource() const {
    const std::lock_guard guard(readerLock_);
    return reader_ && reader_->ReaderId() == RaReaderId::Http;
}

void CRaDemuxElement::Run() {
    if (ended_)
        return;
    RaFrameInfo frame;
    const RaResult result = proxy_.GetFrameInfo(nextFrame_, frame);
    // Asked before the last frame is delivered: while the file may still grow, nextFrame_ stays
    // and a later turn tries the same frame again.
    if (result == RaKErrEof && isStillCopied())
        return;
    // The end may arrive together with a last frame. deliverFrame() tells by the size whether
    // there is one.
    if (result == RaKErrNone || result == RaKErrEof)
        deliverFrame(frame, result == RaKErrEof);
    else if (IsNetworkSource() &&
             (result == RaKErrBuffering || result == RaKErrNoData || result == RaKErrCancelled))
        waitForData();
    else
        skipFrame();
}

void CRaDemuxElement::deliverFrame(const RaFrameInfo &frame, bool last) {
    if (frame.size <= 0 || frame.size > LargestFrame) {
        if (last)
            end(RaKErrNone);
        else
            skipFrame();
        return;
    }
    Ref<CRaMediaBuffer> buffer = output_.GetBuffer(static_cast<std::size_t>(frame.size));
    // Nothing has been counted yet, so the turn that follows a returned buffer starts again with
    // this frame.
    if (!buffer)
        return;
    const std::int64_t read = reader_->ReadFrameData(buffer->Data(), frame.position);
    // From the media library a short read is taken as the last frame: if 300 of 417 bytes come,
    // the buffer is cut to 300 and the stream ends behind it. From other readers the same read is
    // a failure.
    if (read > 0 && read < frame.size && reader_->ReaderId() == RaReaderId::MediaLibrary) {
        buffer->Truncate(static_cast<std::size_t>(read));
        last = true;
    } else if (read != frame.size) {
        // A negative count is itself the error code; a count that is merely too small becomes
        // RaKErrEof.
        readFailed(read >= 0 ? RaKErrEof : static_cast<RaResult>(read));
        return;
    }
    unusableFrames_ = 0;
    // Moves on only after a successful read, so that waiting for the network or for a copied file
    // loses no frame.
    ++nextFrame_;
    buffer->SetTime(frame.start, frame.end);
    buffer->SetFlags(frame.flags);
    buffer->SetEndOfStream(last);
    output_.Deliver(std::move(buffer));
    if (last)
        end(RaKErrNone);
    else
        SetActive();
}

void CRaDemuxElement::readFailed(RaResult error) {
    // On a network every failed read counts as missing data at first; waitForData() ends the
    // stream if the error is final.
    if (IsNetworkSource()) {
        waitForData();
    } else if (error == RaKErrEof || error == RaKErrOverflow) {
        end(RaKErrNone); // a source that is shorter than its headers say just ends
    } else if (reader_->ReaderId() != RaReaderId::MediaLibrary) {
        end(RaKErrAccessFailed);
    } else {
        end(error);
        // The reason given to end() travels behind the frames already delivered, whereas this call
        // reaches the observer at once.
        if (error == RaKErrSourceInterrupted || error == RaKErrAccessFailed)
            observer_.ElementException(error);
    }
}

void CRaDemuxElement::waitForData() {
    if (const RaNetworkError error = reader_->NetworkError(); error.isFinal)
        return end(error.result);
    // The next turn asks for the same frame again, so the notice below is repeated with each retry
    // that finds nothing.
    SetActiveAfter(NetworkRetry);
    observer_.ElementNotify(IRaElementObserver::Notice::DataMissing);
}

// A song that somebody is just copying to its place goes on where it seemed to end, with the same frame: that
// one may have been cut off, too.
bool CRaDemuxElement::isStillCopied() {
    constexpr auto UntilMoreIsThere = 200ms;
    switch (proxy_.Reader()->GrowthSinceOpen()) {
    case IRaDataReader::Growth::None:
        return false;
    case IRaDataReader::Growth::Likely:
        SetActiveAfter(UntilMoreIsThere);
        return true;
    case IRaDataReader::Growth::Seen:
        // Parsing the file anew takes in what was added. nextFrame_ is left alone, and the turn
        // asked for below reads that frame from the new state.
        if (open(source_) != RaKErrNone)
            return false;
        proxy_.StartFrameIndexBuilding();
        if (proxy_.IsFrameIndexDone())
            OnFrameIndexDone();
        SetActive();
    }
    return true;
}

void CRaDemuxElement::skipFrame() {
    ++nextFrame_;
    // 499 bad frames in a row are passed over and the 500th ends the stream. One good frame sets
    // the count back to 0.
    if (++unusableFrames_ < MostUnusableFrames)
        SetActive();
    else
        end(RaKErrDecodingFailed);
}

// Frames that still wait in the next port are taken first, since the port reports its end only
// when it is empty.
void CRaDemuxElement::end(RaResult reason) {
    ended_ = true;
    output_.SetEndOfStream(reason);
}

void CRaDemuxElement::OnFrameIndexDone() {
    // Stored before the notice, so that an observer that asks for the duration in response gets
    // the final one.
    duration_ = proxy_.MediaDuration().count();
    observer_.ElementNotify(IRaElementObserver::Notice::DurationFinal);
}
