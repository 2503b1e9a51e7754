/*
 * Searches the service for lyrics, downloads one and stores it beside a record of the choice. A
 * search without title and artist is automatic: it uses the song's own and goes on to download the
 * first result, while other searches hand their results to the delegate. Both steps go through
 * fetch(), which allows one request at a time and cancels the one before. automaticFor_ holds the
 * song while an automatic request is under way.
 */
#include "lyrics/LyricFetcher.h"

#include "foundation/statistics/collectors/LyricPicStatCollector.h"
#include "foundation/storage/UnsavedChange.h"
#include "lyrics/LyricParser.h"
#include "lyrics/LyricUtils.h"
#include "online/ServiceAddress.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpFetch.h"

#include <QFileInfo>

namespace {

constexpr std::chrono::seconds TimeOut{30};

using Body = std::optional<QByteArray>;

QUrl searchUrl(const QString &title, const QString &artist, const QString &fileName, int seconds) {
    return ServiceAddress::url(Service::Lyrics, "/search",
                               Query()
                                   .add("title", title)
                                   .add("artist", artist)
                                   .add("filename", fileName)
                                   .add("multi", 1)
                                   .add("mediatype", QString())
                                   .add("duration", seconds)
                                   .add("bitrate", QString())
                                   .add("srate", QString())
                                   .add("trc", 1)
                                   .add("raw", 2)
                                   .addCommonParameters());
}

QUrl downloadUrl(const LyricCloudItem &item) {
    if (!item.lyricID)
        return {};
    return ServiceAddress::url(Service::Lyrics, "/down",
                               Query()
                                   .add("lrcid", *item.lyricID)
                                   .add("code", item.teaCode())
                                   .add("trc", item.trc)
                                   .addCommonParameters());
}

// A reply can be something else than a lyric, so at least one timed line with text is required.
bool isLyric(const QByteArray &bytes, bool trc) {
    const auto lines = LyricParser::parse(LyricParser::decode(bytes), trc).items;
    return std::ranges::any_of(lines, [](const auto &line) { return !line.text.isEmpty(); });
}

} // namespace

void LyricFetcher::searchLyric(const QString &title, const QString &artist, const QString &fileName,
                               const MediaItemPtr &song) {
    const bool automatic = title.isEmpty() && artist.isEmpty();
    // An automatic search or download for this song is already running and is left to finish.
    if (automatic && song == automaticFor_)
        return;
    // Done before the title is checked, so that a song without one still ends the request before
    // it.
    cancelRequest();
    const auto &wantedTitle = automatic ? song->title() : title;
    if (wantedTitle.isEmpty())
        return;
    const auto url = searchUrl(wantedTitle, automatic ? song->artist() : artist, fileName, song->duration());
    fetch(url, automatic ? song : nullptr, [=, this](const Body &reply) {
        // No value means that the request failed; an empty list means that a reply came without
        // usable results.
        const auto results = reply ? std::optional(LyricCloudItem::parse(*reply)) : std::nullopt;
        const bool found = results && !results->isEmpty();
        // A reply without results isn't counted, neither as a success nor as a failure.
        if (found || !reply)
            LyricPicStatCollector::searchLyricSucceed(found, song->artist(), song->title());
        if (found && automatic)
            download(0, *results, song, true);
        else
            delegate_.lyricSearchFinished(song, results);
    });
}

void LyricFetcher::download(int row, const QList<LyricCloudItem> &results, const MediaItemPtr &song,
                            bool automatic) {
    // A row out of range gives a default item, which has no ID and so an empty URL.
    const auto item = results.value(row);
    fetch(downloadUrl(item), automatic ? song : nullptr, [=, this](const Body &lyric) {
        const auto path = LyricUtils::downloadedLyricFilePath(*song, item.trc);
        LyricUtils::ensureLyricPath();
        // The order of the tests keeps a failed or unusable reply from replacing a file that is
        // already there.
        const bool stored = lyric && isLyric(*lyric, item.trc) && writeAtomically(path, *lyric);
        LyricPicStatCollector::downloadLyricSucceed(stored, song->artist(), song->title(),
                                                    static_cast<int>(item.lyricID.value_or(0)));
        // The steps that follow a stored download: record the choice, remove other downloads of
        // the song, then tell the delegate. An automatic choice has the time 0, one by the user
        // the present time.
        const auto keep = [=, this](const QStringList &passedOver) {
            const qint64 chosenAt = automatic ? 0 : RunLoop::date().toMSecsSinceEpoch();
            // Failing to record matters to the user when files of their own were passed over, so
            // it is reported just then.
            if (!LyricUtils::cacheCloudItems({results, row, passedOver, chosenAt}, song->identifier()) &&
                !passedOver.isEmpty())
                tellOfUnsavedChange();
            // Runs after the new file has been written, so the song isn't left without a download.
            for (const auto &old : LyricUtils::downloadedLyricFiles(*song))
                if (old != path)
                    QFile::remove(old);
            delegate_.lyricDownloadFinished(song, path);
        };
        if (!stored)
            return delegate_.lyricDownloadFinished(song, {});
        if (automatic) // a file that has turned up meanwhile is the user's choice
            return keep({});
        // The song is copied before the work is handed to the queue, so the lookup there doesn't
        // use the shared item.
        const auto namesOfOwn = [copy = std::make_shared<const MediaItem>(*song)] {
            QStringList names;
            for (const auto &own : LyricUtils::ownLyricFiles(*copy))
                names += QFileInfo(own).fileName();
            return names;
        };
        // Uses the same waiting_ as fetch(), which cancelRequest() replaces; by now the request
        // itself is over.
        DispatchQueue::global().async(namesOfOwn, {waiting_, keep});
    });
}

void LyricFetcher::fetch(const QUrl &url, const MediaItemPtr &automaticFor,
                         std::function<void(const Body &)> answered) {
    cancelRequest();
    // Set after cancelRequest(), which clears it.
    automaticFor_ = automaticFor;
    const auto finished = [this, answered = std::move(answered)](const Body &body) {
        // Cleared before the answer is passed on, since that may start the automatic download,
        // which sets it anew. Clearing it afterwards would wipe out the new value.
        automaticFor_ = nullptr;
        answered(body);
    };
    request_ = fetchSmallBody(url, TimeOut, LyricParser::LargestFile, {waiting_, finished});
}

void LyricFetcher::cancelRequest() {
    waiting_ = {};
    automaticFor_ = nullptr;
    // The member is emptied before cancel() is called, so anything that comes back here meanwhile
    // finds no request to cancel twice.
    if (const auto request = std::exchange(request_, {}))
        request->cancel();
}
