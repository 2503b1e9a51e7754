#include "engine/parsers/CRaMediaInfoProxy.h"

#include "engine/core/Trace.h"
#include "engine/parsers/CRaAACParser.h"
#include "engine/parsers/CRaALACParser.h"
#include "engine/parsers/CRaAPEParser.h"
#include "engine/parsers/CRaFLACParser.h"
#include "engine/parsers/CRaMP3Parser.h"
#include "engine/parsers/CRaMP4Parser.h"
#include "engine/parsers/CRaWAVParser.h"
#include "engine/parsers/SourceFormat.h"

using namespace engine;

namespace {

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
    default:
        return nullptr;
    }
}

} // namespace

CRaMediaInfoProxy::CRaMediaInfoProxy(IRaFrameIndexBuildingObserver &indexObserver, RRaMsgQueue &playerEvents)
    : observer(indexObserver), events(playerEvents) {}

CRaMediaInfoProxy::~CRaMediaInfoProxy() {
    Close();
}

RaResult CRaMediaInfoProxy::Open(const std::string &source, IRaHttpConnectionObserver *connection) {
    Close();
    const auto wanted = ReaderFor(source);
    if (ReaderId() != wanted) {
        auto fitting = CreateDataReader(wanted, events);
        const std::lock_guard guard(readerLock);
        reader = std::move(fitting);
    }
    auto result = aborted ? RaKErrCancelled : RaKErrAccessFailed;
    if (reader && !aborted) {
        reader->SetHttpConnectionObserver(connection);
        result = reader->Open(source);
    }
    if (result == RaKErrNone) {
        const auto format = FormatOf(*reader, source);
        const bool playable = wanted != RaReaderId::Http || canBeStreamed(format);
        parser = playable ? parserFor(format, *reader, *this) : nullptr;
        result = parser ? RaKErrNone : playable ? RaKErrNotSupported : RaKErrNetworkFormat;
    }
    trace("CRaMediaInfoProxy::Open return: %d", static_cast<int>(result));
    return result;
}

RaResult CRaMediaInfoProxy::Parse() {
    if (!parser)
        return RaKErrNotReady;
    auto result = parser->Parse(mediaInfo);
    if (result == RaKErrMpegInWave) {
        mediaInfo = {};
        parser = parserFor(SourceFormat::Mp3, *reader, *this);
        result = parser ? parser->Parse(mediaInfo) : RaKErrNotSupported;
    }
    if (result != RaKErrNone) {
        parser.reset();
        mediaInfo = {};
        return result;
    }
    reader->ParseDoneHook();
    return RaKErrNone;
}

void CRaMediaInfoProxy::Close() {
    parser.reset();
    mediaInfo = {};
    if (reader)
        reader->Close(); // kept: the next source is often of the same kind
}

void CRaMediaInfoProxy::Abort() {
    const std::lock_guard guard(readerLock);
    aborted = true;
    if (reader)
        reader->Abort();
}

RaReaderId CRaMediaInfoProxy::ReaderId() const {
    return reader ? reader->ReaderId() : RaReaderId::None;
}

MediaTime CRaMediaInfoProxy::MediaDuration() const {
    return parser ? parser->MediaDuration() : MediaTime::zero();
}

RaResult CRaMediaInfoProxy::GetFrameInfo(std::int64_t frame, RaFrameInfo &info) {
    return parser ? parser->GetFrameInfo(frame, info) : RaKErrNotReady;
}

RaResult CRaMediaInfoProxy::Seek(MediaTime time, std::int64_t &frame) {
    return parser ? parser->Seek(time, frame) : RaKErrNotReady;
}

void CRaMediaInfoProxy::StartFrameIndexBuilding() {
    if (parser)
        parser->StartFrameIndexBuilding();
}

bool CRaMediaInfoProxy::IsFrameIndexDone() const {
    return !parser || parser->IsFrameIndexDone();
}

void CRaMediaInfoProxy::FrameIndexDone() {
    observer.OnFrameIndexDone();
}
