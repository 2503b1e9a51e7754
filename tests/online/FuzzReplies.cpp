/*
 * Feeds arbitrary bytes to the readers of service replies, for a fuzzer to find input that breaks
 * them. Text that parses as JSON is announced as the reply to many types of request and then read
 * as songs, posters and new songs. A broken rule ends in abort(), which the fuzzer reports
 * together with the input.
 */
#include "HeardAnswers.h"
#include "library/records/MediaItem.h"
#include "online/OnlineAnnouncer.h"
#include "online/kernel/ParseDataFromWeb.h"
#include "platform/core/Home.h"
#include "stand-in/Hostile.h"
#include "support/Fuzz.h"

#include <QTemporaryDir>

const char *const FuzzSamples = "reply";

namespace {

void readAsEveryType(const ReplyEntry &reply) {
    using enum RequestType;
    HeardAnswers heard;
    for (const RequestType type :
         {Plaza, SubLists, SingerList, RadioList, RadioSongs, ChannelList, SongSearch, AlbumSearch, UrlList,
          UrlLists, Suggestions, HotWords, IndexList, Splash, MVList, ListSongs}) {
        OnlineAnnouncer().didGetReply(
            {.requestType = type, .onlinelist = std::make_shared<OnlineListInfoModel>()}, reply);
        // take() also empties the lines, so the count is for this type alone; silence is as wrong
        // as two answers.
        if (heard.take().size() != 1)
            std::abort();
    }
    for (const ReplyEntry &entry : reply.entries("data")) {
        OnlineMusicInfoModel song;
        song.parseFromData(entry);
        const MediaItem record(song, false);
        for (const auto &file : song.url_info)
            if (file.sizeBytes() < 0)
                std::abort();
    }
    std::ignore = ParseDataFromWeb::dataForPoster(reply.values());
    std::ignore = ParseDataFromWeb::dataForMoreNewSongs(reply.values());
}

} // namespace

// Whatever a service replies, each request gets one answer. A damaged text is rarely still JSON, so one that
// is has its values spoiled in several ways too.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    // Static, because the fuzzer calls this function over and over in one process.
    static const QTemporaryDir home;
    Home::setPath(home.path());
    const QByteArray text(reinterpret_cast<const char *>(data), static_cast<qsizetype>(size));
    const auto reply = ReplyEntry::fromJson(text);
    if (!reply)
        return 0;
    readAsEveryType(*reply);
    // The seed comes from the text itself, so the same input is spoiled in the same eight ways and
    // a crash can be repeated.
    for (unsigned way = 0; way < 8; ++way)
        if (const auto spoiled = ReplyEntry::fromJson(stand_in::hostile(text, qChecksum(text) + way)))
            readAsEveryType(*spoiled);
    return 0;
}
