/*
 * Opens a source with a fitting reader, chooses a parser for it and passes the player's questions
 * on to that parser. Open makes the parser and has to come before Parse. Without a parser, as
 * after Close or a failed Parse, the questions are answered with RaKErrNotReady or a zero
 * duration. Abort shares a lock with the exchange of readers, so it can come from another thread
 * while a source is being opened.
 */
#include "engine/parsers/CRaMediaInfoProxy.h"

#include "engine/core/Trace.h"
#include "engine/parsers/CRaAACParser.h"
#include "engine/parsers/CRaALACParser.h"
#include "engine/parsers/CRaAPEParser.h"
#include "engine/parsers/CRaExtAudioFileParser.h"
#include "engine/parsers/CRaFLACParser.h"
#include "engine/parsers/CRaMP3Parser.h"
#include "engine/parsers/CRaMP4Parser.h"
#include "engine/parsers/CRaWAVParser.h"
#include "engine/parsers/CRaWMAParser.h"
#include "engine/parsers/SourceFormat.h"

using namespace engine;

namespace {

// The parsers that take an observer report to the proxy, which passes the news on in
// FrameIndexDone. An unlisted format gives null, which createParser turns into RaKErrNotSupported.
std::unique_ptr<IRaMediaParser> parserFor(SourceFormat format, IRaDataReader &reader,
                                          IRaMediaParserObserver &observer) {
    switch (format) {
    case SourceFormat::Aac:
        return std::make_unique<CRaAACParser>(reader, observer);
    case SourceFormat::Alac:
        return std::make_unique<CRaALACParser>(reader);
    case SourceFormat::Ape:
        return std::make_unique<CRaAPEParser>(reader);
    case SourceFormat::Flac:
        return std::make_unique<CRaFLACParser>(reader);
    case SourceFormat::Mp4:
        return std::make_unique<CRaMP4Parser>(reader);
    case SourceFormat::Mp3:
        return std::make_unique<CRaMP3Parser>(reader, observer);
    case SourceFormat::Wav:
        return std::make_unique<CRaWAVParser>(reader);
    case SourceFormat::Wma:
        return std::make_unique<CRaWMAParser>(reader, observer);
    default:
        return nullptr;
    }
}

} // namespace

CRaMediaInfoProxy::CRaMediaInfoProxy(IRaFrameIndexBuildingObserver &indexObserver, RRaMsgQueue &playerEvents)
    : observer_(indexObserver), events_(playerEvents) {}

CRaMediaInfoProxy::~CRaMediaInfoProxy() {
    Close();
}

RaResult CRaMediaInfoProxy::Open(const std::string &source, IRaHttpConnectionObserver *connection) {
    Close();
    auto result = openReader(ReaderFor(source, connection != nullptr), source, connection);
    // What the system's audio file reader can't open gets a second try with the reader that
    // ReaderFor names without the hint about a connection.
    if (result != RaKErrNone && ReaderId() == RaReaderId::SystemAudioFile)
        result = openReader(ReaderFor(source), source, connection);
    if (result == RaKErrNone)
        result = createParser(source);
    trace("CRaMediaInfoProxy::Open return: %d", static_cast<int>(result));
    return result;
}

RaResult CRaMediaInfoProxy::openReader(RaReaderId kind, const std::string &source,
                                       IRaHttpConnectionObserver *connection) {
    // A reader of the same kind is used again, so a new one is made just when the kind changes.
    if (ReaderId() != kind) {
        auto fitting = CreateDataReader(kind, events_);
        // The new reader is made outside the lock, which covers the exchange alone. Abort
        // therefore meets either the old reader or the new one.
        const std::lock_guard guard(readerLock_);
        reader_ = std::move(fitting);
    }
    // An Abort that came before the exchange reached the old reader at best; the flag stops the
    // new one before it opens.
    if (aborted_ || !reader_)
        return aborted_ ? RaKErrCancelled : RaKErrAccessFailed;
    reader_->SetHttpConnectionObserver(connection);
    return reader_->Open(source);
}

RaResult CRaMediaInfoProxy::createParser(const std::string &source) {
    // A PCM reader delivers decoded sound, so there is no file format to detect and its parser
    // needs nothing but the reader's format.
    if (const auto *const pcm = dynamic_cast<const CRaPcmReader *>(reader_.get())) {
        parser_ = ReaderId() == RaReaderId::MediaLibrary ? std::make_unique<CRaIPodLibraryParser>(*pcm)
                                                         : std::make_unique<CRaExtAudioFileParser>(*pcm);
        return RaKErrNone;
    }
    const auto format = FormatOf(*reader_, source);
    // Refused before a parser is made, as a format may need parts of the file that a stream can't
    // deliver in time.
    if (ReaderId() == RaReaderId::Http && !canBeStreamed(format))
        return RaKErrNetworkFormat;
    parser_ = parserFor(format, *reader_, *this);
    return parser_ ? RaKErrNone : RaKErrNotSupported;
}

RaResult CRaMediaInfoProxy::Parse() {
    if (!parser_)
        return RaKErrNotReady;
    auto result = parser_->Parse(mediaInfo_);
    // The wave file turned out to hold MPEG audio. The same reader is parsed again as MP3, with
    // mediaInfo_ emptied first so that nothing of the first attempt stays in it.
    if (result == RaKErrMpegInWave) {
        mediaInfo_ = {};
        parser_ = parserFor(SourceFormat::Mp3, *reader_, *this);
        result = parser_ ? parser_->Parse(mediaInfo_) : RaKErrNotSupported;
    }
    if (result != RaKErrNone) {
        // Without the parser, later calls get RaKErrNotReady instead of answers from a half-parsed
        // source.
        parser_.reset();
        mediaInfo_ = {};
        return result;
    }
    reader_->ParseDoneHook();
    return RaKErrNone;
}

void CRaMediaInfoProxy::Close() {
    // Goes before the reader is closed, since parsers work on a reference to it.
    parser_.reset();
    mediaInfo_ = {};
    if (reader_)
        reader_->Close(); // kept: the next source is often of the same kind
}

void CRaMediaInfoProxy::Abort() {
    const std::lock_guard guard(readerLock_);
    // Set even if there is no reader yet, so that an Open under way still ends in openReader.
    aborted_ = true;
    if (reader_)
        reader_->Abort();
}

RaReaderId CRaMediaInfoProxy::ReaderId() const {
    return reader_ ? reader_->ReaderId() : RaReaderId::None;
}

MediaTime CRaMediaInfoProxy::MediaDuration() const {
    return parser_ ? parser_->MediaDuration() : MediaTime::zero();
}

MediaTime CRaMediaInfoProxy::StatedDuration() const {
    return parser_ ? parser_->StatedDuration() : MediaTime::zero();
}

RaResult CRaMediaInfoProxy::GetFrameInfo(std::int64_t frame, RaFrameInfo &info) {
    return parser_ ? parser_->GetFrameInfo(frame, info) : RaKErrNotReady;
}

RaResult CRaMediaInfoProxy::Seek(MediaTime time, std::int64_t &frame) {
    return parser_ ? parser_->Seek(time, frame) : RaKErrNotReady;
}

void CRaMediaInfoProxy::StartFrameIndexBuilding() {
    if (parser_)
        parser_->StartFrameIndexBuilding();
}

bool CRaMediaInfoProxy::IsFrameIndexDone() const {
    // Without a parser no index is being built, so there is nothing to wait for.
    return !parser_ || parser_->IsFrameIndexDone();
}

void CRaMediaInfoProxy::FrameIndexDone() {
    observer_.OnFrameIndexDone();
}
