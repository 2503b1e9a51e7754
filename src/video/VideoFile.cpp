/*
 * Downloads a video into temporary files and reads from the parts that have come. Each request
 * writes a file of its own, recorded as a stretch, in which a byte has the same position as in the
 * video. The reader says with want what it needs next, and ask starts a request there unless the
 * running one will soon arrive at it. Growth is told through grown_, after which the reader looks
 * again; failures lead to tryAgain or, for good, to fail.
 */
#include "video/VideoFile.h"

#include "platform/core/Bundle.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"
#include "platform/net/Reachability.h"

#include <QDir>

namespace {
constexpr qint64 WorthWaitingFor = 512 * 1024; // bytes that come sooner than another request's answer
constexpr qint64 LargestVideo = INT32_MAX;
constexpr int MostFailures = 3;
constexpr int MostRefusals = 20; // in five minutes

QString videoFolder() {
    return Home::caches() + "/Video";
}
} // namespace

VideoFile::VideoFile(const QUrl &url, Deferred<> grown, Deferred<const QString &> failed)
    : url_(url), grown_(std::move(grown)), failed_(std::move(failed)), folder_(videoFolder()) {
    removeLeftovers();
    QDir().mkpath(folder_);
}

// There is one video at a time.
void VideoFile::removeLeftovers() {
    QDir(videoFolder()).removeRecursively();
}

VideoFile::~VideoFile() {
    // The request is stopped before the folder that it writes to is deleted.
    if (request_)
        request_->cancel();
    QDir(folder_).removeRecursively();
}

qint64 VideoFile::firstMissing(qint64 from) const {
    // The stretches aren't sorted, so the search repeats until a pass changes nothing. With 500 to
    // 900 listed before 0 to 500, a search from 100 reaches 500 in the first pass and 900 in the
    // second.
    for (bool further = true; std::exchange(further, false);)
        for (const Stretch &stretch : stretches_)
            if (stretch.begin <= from && from < stretch.end) {
                from = stretch.end;
                further = true;
            }
    return from;
}

std::vector<std::uint8_t> VideoFile::read(qint64 position, qint64 count) {
    if (!has(position, count))
        return {};
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(count));
    for (const Stretch &stretch : stretches_) {
        // The wanted bytes may be spread over several stretches, and each gives the part that it
        // overlaps.
        const qint64 from = std::max(position, stretch.begin), to = std::min(position + count, stretch.end);
        if (from < to && stretch.file->seek(from))
            stretch.file->read(reinterpret_cast<char *>(bytes.data()) + (from - position), to - from);
    }
    return bytes;
}

void VideoFile::want(qint64 position) {
    const qint64 missing = firstMissing(position);
    if (hasFailed_ || retry_.isActive() || (size_ && missing >= *size_))
        return;
    if (request_) {
        // The running request writes the last stretch. If that has reached 1,000,000, a wish for
        // 1,200,000 waits for it, but one for 5,000,000 or for something before the stretch starts
        // a new request. A server without ranges is left to send everything.
        const qint64 ahead = missing - stretches_.back().end;
        if (!takesRanges_ || (ahead >= 0 && ahead < WorthWaitingFor))
            return;
        request_->cancel();
    }
    ask(takesRanges_ ? missing : 0);
}

// A download asks for what its temporary file lacks.
void VideoFile::ask(qint64 position) {
    if (isPatient_ && !Reachability::reaches(url_))
        return tryAgain();
    // Stretches that got no bytes go, together with their files.
    std::erase_if(stretches_, [](const Stretch &old) { return old.end == old.begin && old.file->remove(); });
    auto file = std::make_unique<QFile>(folder_ + u'/' + QString::number(++requests_));
    // The file is made as long as the part it skips, which keeps positions equal to those in the
    // video.
    if (!file->open(QFile::ReadWrite | QFile::Unbuffered) || !file->resize(position))
        return fail(file->errorString());
    request_ = HttpRequest::create(url_);
    request_->temporaryFile = file->fileName();
    request_->destination = file->fileName() + ".whole";
    request_->mostBytes = LargestVideo;
    // Added before the start, since the handlers below take the last stretch for that of the
    // running request.
    stretches_.push_back({position, position, std::move(file)});

    request_->headersReceived = {lifetime_, [this](HttpRequest &request) { headersCame(request); }};
    request_->bytesReceived = {lifetime_, [this](HttpRequest &) {
                                   measure();
                                   grown_();
                               }};
    request_->finished = {lifetime_,
                          [this](HttpRequest &) {
                              measure();
                              request_.reset();
                              if (!size_ || stretches_.back().end < *size_)
                                  size_ = stretches_.back().end; // there is no more, whatever was promised
                              grown_();
                          }};
    request_->failed = {lifetime_, [this](HttpRequest &request) { requestFailed(request); }};
    if (!request_->start())
        fail(Bundle::text("Network not available"));
}

void VideoFile::headersCame(const HttpRequest &request) {
    const auto &answer = request.answer();
    if (answer.status != 200 && answer.status != 206)
        return;
    const QByteArray type = request.header("Content-Type");
    // The type of an earlier answer is remembered, to tell a web page that comes in its place from
    // the video.
    if (!isPatient_) {
        type_ = type;
    } else if (type != type_ && type.startsWith("text/html")) { // a network that wants a log-in
        std::exchange(request_, nullptr)->cancel();
        return tryAgain();
    }
    Stretch &stretch = stretches_.back();
    // The server began somewhere else than asked, so the stretch is counted from 0 and later
    // requests begin there too.
    if (answer.partialSize != stretch.begin) {
        takesRanges_ = false;
        stretch.begin = stretch.end = 0;
    }
    if (answer.contentLength <= 0)
        return;
    // An answer from 1,000,000 with 4,000,000 bytes to come means a video of 5,000,000.
    const qint64 size = answer.partialSize + answer.contentLength;
    if (std::exchange(size_, size).value_or(size) != size) // it is another file now
        fail(Bundle::text("Item cannot be played"));
}

void VideoFile::measure() {
    Stretch &stretch = stretches_.back();
    stretch.end = std::max(stretch.begin, stretch.file->size());
}

void VideoFile::requestFailed(const HttpRequest &request) {
    measure();
    // Keeps the request alive, since answer refers into it, while request_ is already empty and a
    // new one can be started.
    const auto kept = std::exchange(request_, nullptr);
    constexpr int Refusal = 400, ServerError = 500;
    const auto &answer = request.answer();
    // What stands before the server may refuse in its place, but not for ever.
    const bool mayBeAway = answer.error == HttpError::TimedOut || answer.status >= ServerError ||
                           (answer.status >= Refusal && failures_ < MostRefusals);
    if (isPatient_ && mayBeAway)
        return tryAgain();
    switch (answer.error) {
    case HttpError::Connection:
        return tryAgain();
    case HttpError::TimedOut:
        return fail(Bundle::text("Network not available"));
    case HttpError::Refused:
    case HttpError::File:
        return fail(answer.errorText);
    default:
        return fail(Bundle::text("Item cannot be played"));
    }
}

void VideoFile::tryAgain() {
    const qint64 reached = stretches_.back().end;
    // Only failures without progress add up. Two at 1000 bytes count 1 and 2; if the next comes at
    // 5000, the count is 1 again.
    failures_ = std::exchange(failedAt_, reached) < reached ? 1 : failures_ + 1;
    if (!isPatient_ && failures_ >= MostFailures)
        return fail(Bundle::text("Network not available"));
    // While this timer runs, want does nothing, so the pause holds even if the reader keeps
    // asking.
    if (isPatient_ && failures_ > 1) // after 1, 2, 4, 8 and then each 16 seconds
        retry_ = RunLoop::after(std::chrono::seconds(1 << std::min(failures_ - 2, 4)), [this] { grown_(); });
    else
        grown_(); // the reader says again what it wants
}

void VideoFile::fail(const QString &reason) {
    hasFailed_ = true;
    if (request_)
        std::exchange(request_, nullptr)->cancel();
    // Told in a later turn, so that the method that failed has returned before the listener acts;
    // hasFailed_ already keeps want from asking again.
    RunLoop::onMain({lifetime_, [this, reason] { failed_(reason); }});
}
