/*
 * Takes a request from any thread to the network's thread and its results back to the main thread.
 * begin checks the address and the rules, then makes a transfer, whose send opens an exchange. The
 * exchange reports to answerComes; readHead judges the answer, and take keeps the body in memory
 * or writes it to the download. exchangeEnds, fail and end lead to tell, where live is swapped to
 * false so that only the first end counts. A request that is fed by an IncomingFile has no
 * transfer and stays on the main thread.
 */
#include "platform/net/HttpTransfer.h"

#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpNetwork.h"
#include "platform/net/HttpRules.h"
#include "platform/net/Inflate.h"
#include "platform/net/WebAddress.h"

#include <QLocale>
#include <QThread>
#include <algorithm>

namespace {

constexpr qint64 LargestInMemory = 32 << 20;
constexpr qint64 EnoughToRecognize = 256;

// By value: a callback may put another in its place while it runs.
void call(const HttpRequest::Callback callback, HttpRequest &request) {
    if (callback)
        callback(request);
}

// With the country: some servers know "zh-CN", but no "zh".
QByteArray acceptedLanguages() {
    const auto name = QLocale::system().name().replace(u'_', u'-').toLatin1();
    return (name == "C" ? "" : name + ", ") + "en, *";
}

} // namespace

void HttpTransfer::begin(const Request &request, const Ended &ended) {
    request->state_->begun = RunLoop::now();
    if (!isWebAddress(request->url))
        return tell(request,
                    {.error = HttpError::InvalidUrl, .errorText = QStringLiteral("Not a web address")},
                    ended);
    // A null text lets the request pass; one that is empty but not null refuses it.
    if (const auto &rule = httpRules().refusal)
        if (const auto refusal = rule(*request); !refusal.isNull())
            return tell(request, {.error = HttpError::Refused, .errorText = refusal}, ended);

    RunLoop::onMain({Unowned,
                     [request] {
                         if (request->state_->live)
                             call(request->started, *request);
                     }});
    // The request may be cancelled before this runs, so live is asked again. The transfer owns
    // itself: end, abort or the finish of the thread deletes it.
    HttpNetwork::run([request, ended](HttpConnections &connections) {
        if (request->state_->live)
            (new HttpTransfer(connections, request, ended))->send();
    });
}

void HttpTransfer::receive(const Request &request, const std::shared_ptr<IncomingFile> &file) {
    request->state_->incoming = file;
    request->state_->begun = request->state_->lastByte = RunLoop::now();
    watch(request);
    // A shared pointer here could make a ring, since the request's state holds the file.
    const auto hear = [request = request.get()](const HttpRequest::Answer &answer) {
        auto &state = *request->state_;
        const bool isFirst = state.answer.status == 0;
        state.lastByte = RunLoop::now();
        state.answer = answer;
        if (std::max(answer.contentLength, answer.bytesRead) > request->mostBytes)
            state.answer.error = HttpError::TooLarge;
        // fileSize is -1 until the last answer, so 0 or more marks the end.
        if (state.answer.error != HttpError::None || answer.fileSize >= 0)
            tell(request->shared_from_this(), state.answer, [](HttpRequest &) {});
        else
            call(isFirst ? request->headersReceived : request->bytesReceived, *request);
    };
    file->writeTo(request->temporaryFile, {std::weak_ptr(request), hear});
}

void receive(const std::shared_ptr<HttpRequest> &request, const std::shared_ptr<IncomingFile> &file) {
    HttpTransfer::receive(request, file);
}

// The destructor gives up the exchange. After end the pointer is null, and this does nothing.
void HttpTransfer::abort(const Request &request) {
    HttpNetwork::run([request](HttpConnections &) { delete request->state_->transfer; });
}

HttpTransfer::HttpTransfer(HttpConnections &connections, Request request, Ended ended)
    : connections_(connections),
      request_(std::move(request)),
      state_(*request_->state_),
      ended_(std::move(ended)) {
    state_.transfer = this;
    // With the application the thread ends, and before its connections go, so must everything that uses them.
    connect(QThread::currentThread(), &QThread::finished, this, [this] { delete this; });
    if (!request_->destination.isEmpty())
        download_.emplace(request_->destination, request_->temporaryFile);
}

HttpTransfer::~HttpTransfer() {
    state_.transfer = nullptr;
    leaveExchange();
}

// Runs once more when the download wants to ask again, so all that was read from the former answer
// is set back here.
void HttpTransfer::send() {
    static const auto program =
        "Orvan/" + Bundle::information().value(QStringLiteral("CFBundleShortVersionString")).toByteArray();
    static const auto languages = acceptedLanguages();
    const bool posts = request_->method.isEmpty() && !request_->body.isEmpty();
    HttpQuestion question{
        .url = request_->url,
        .method = posts                        ? "POST"
                  : request_->method.isEmpty() ? "GET"
                                               : request_->method,
        .headers = {{"User-Agent", program}, {"Accept-Language", languages}, {"Accept-Encoding", "gzip"}},
        .body = request_->body,
        .mayGoOnInTheClear = download_.has_value()}; // songs play from there too
    if (question.method == "POST")
        question.headers["Content-Type"] = "application/x-www-form-urlencoded";
    // After the defaults, so that the request's own values replace them.
    question.headers.insert(request_->headers);
    if (download_)
        download_->ask(question);

    answer_ = {};
    arrived_.clear();
    headIsRead_ = false;
    state_.lastByte = RunLoop::now();
    RunLoop::onMain({Unowned, [request = request_] { watch(request); }});
    exchange_ = new HttpExchange(connections_, question, *this);
    exchange_->begin();
}

// The pointer is swapped out first, so the destructor can follow end without giving up the same
// exchange twice.
void HttpTransfer::leaveExchange() {
    if (auto *exchange = std::exchange(exchange_, nullptr))
        exchange->giveUp();
    if (download_)
        download_->pause();
}

void HttpTransfer::bodyMoves() {
    state_.lastByte = RunLoop::now();
}

bool HttpTransfer::isShorterThanAFile() const {
    return std::max<qint64>(exchange_->answer().length().value_or(0), arrived_.size()) < request_->leastBytes;
}

// Judges status and headers once for each exchange, before any of the body is taken. On false the
// transfer has ended, was cancelled or already has a new exchange, so callers must stop at once.
bool HttpTransfer::readHead() {
    const auto &answer = exchange_->answer();
    headIsRead_ = true;
    bringsFile_ = false;
    answer_.status = answer.status();
    answer_.headers = answer.headers();
    answer_.url = exchange_->url();
    answer_.contentLength = answer.length().value_or(0);
    if (download_) {
        if (!state_.live)
            return false;
        // This comes before download_->begin, so that an error page can't displace what an earlier
        // request left in the temporary file.
        if (answer.status() == 200 && (isShorterThanAFile() || request_->isErrorPage(arrived_))) {
            fail(HttpError::NotDownloaded, QStringLiteral("Something else has come in the file's place"));
            return false;
        }
        const auto use = download_->begin(answer);
        if (!state_.live) { // its disk was slow
            download_->discardIfEmpty();
            return false;
        }
        answer_.partialSize = download_->partialSize();
        bringsFile_ = use == HttpDownload::Answer::File;
        if (use == HttpDownload::Answer::AskAgain) {
            leaveExchange();
            send();
            return false;
        }
        if (use == HttpDownload::Answer::Failed) {
            fail(HttpError::File, download_->errorText());
            return false;
        }
    }
    // answer_.body is still empty in this copy. Later calls bring only the count of bytes; the
    // body itself reaches the request with tell.
    RunLoop::onMain({Unowned, [request = request_, answer = answer_] {
                         if (!request->state_->live)
                             return;
                         request->state_->answer = answer;
                         call(request->headersReceived, *request);
                     }});
    return true;
}

void HttpTransfer::answerComes(const QByteArray &body) {
    state_.lastByte = RunLoop::now();
    arrived_ += body;
    // With leastBytes 10000 and a length of 50000, 256 bytes are enough to judge by; without a
    // length, 10000 must arrive first. With leastBytes 0 nothing is held back.
    const bool isRecognizable =
        !isShorterThanAFile() && arrived_.size() >= std::min(request_->leastBytes, EnoughToRecognize);
    if (headIsRead_ || exchange_->answer().status() != 200 || isRecognizable)
        take();
}

bool HttpTransfer::take() {
    if (!headIsRead_ && !readHead())
        return false;
    const QByteArray body = std::exchange(arrived_, {});
    answer_.bytesRead += body.size();
    state_.bytesRead = answer_.bytesRead;
    // What the temporary file held before counts too: with mostBytes 100 and 30 held, 70 more may
    // come.
    const qint64 most = bringsFile_ ? request_->mostBytes - answer_.partialSize
                                    : std::min(request_->mostBytes, LargestInMemory);
    // The announced length counts as well, so an answer that is too large fails with its first
    // bytes. An empty body passes, whatever length the headers name.
    if (!body.isEmpty() && std::max(answer_.contentLength, answer_.bytesRead) > most) {
        answer_.body = {};
        if (bringsFile_)
            download_->discard();
        fail(HttpError::TooLarge, QStringLiteral("The answer is too large"));
        return false;
    }
    if (!bringsFile_) {
        answer_.body += body;
    } else if (!download_->write(body)) {
        fail(HttpError::File, download_->errorText());
        return false;
    }
    // One pending call serves many pieces. It clears the flag before it reads bytesRead, so bytes
    // that come after the clearing post another call and none go untold.
    if (!body.isEmpty() && !state_.tellsBytes.exchange(true))
        RunLoop::onMain({Unowned, [request = request_] {
                             auto &state = *request->state_;
                             state.tellsBytes = false;
                             if (!state.live)
                                 return;
                             state.answer.bytesRead = state.bytesRead;
                             call(request->bytesReceived, *request);
                         }});
    return true;
}

void HttpTransfer::exchangeEnds(const QString &problem) {
    if (exchange_->isHeldByProxy())
        answer_.status = ProxyWantsLogIn; // as where it answers in the server's place
    if (!problem.isNull())
        return fail(HttpError::Connection, problem);
    // A body that is empty, or was too short for answerComes to judge, is judged now that no more
    // will come.
    if (!headIsRead_ && !take())
        return;
    if (!download_)
        return unpackBody() ? end() : fail(HttpError::Connection, QStringLiteral("The answer is damaged"));
    if (!bringsFile_)
        return fail(answer_.status == 401 ? HttpError::AuthenticationNeeded : HttpError::NotDownloaded,
                    QStringLiteral("Status %1").arg(answer_.status));

    // A cancelled request doesn't get its file put in place; abort deletes the transfer.
    if (!state_.live)
        return;
    if (download_->finish())
        end();
    else
        fail(HttpError::File, download_->errorText());
}

// What the server has compressed only for the way.
bool HttpTransfer::unpackBody() {
    const auto packing = headerIn(answer_.headers, "Content-Encoding").toLower();
    if (answer_.body.isEmpty() || !(packing.endsWith("gzip") || packing == "deflate"))
        return true;
    // A body that would unpack to more than mostBytes counts as damaged too; it is then left
    // empty, with bytesRead 0.
    const auto whole = inflated(answer_.body, request_->mostBytes);
    answer_.body = whole.value_or(QByteArray());
    answer_.bytesRead = answer_.body.size();
    return whole.has_value();
}

// Bytes don't restart the timer, they only set lastByte; when it fires, the rest is worked out
// anew. With 20 s allowed and the last byte 5 s ago, it waits another 15 s. The timer holds the
// request weakly, so it doesn't keep it alive.
void HttpTransfer::watch(const Request &request) {
    auto &state = *request->state_;
    if (!state.live)
        return;
    const auto left = request->timeOut - (RunLoop::now() - state.lastByte.load());
    if (left > Milliseconds(0)) {
        state.timeOut = RunLoop::after(left, [weak = std::weak_ptr(request)] {
            if (const auto alive = weak.lock())
                watch(alive);
        });
        return;
    }
    // There is no transfer to end here, so tell is called directly; its forgetCallbacks then lets
    // go of the file.
    if (state.incoming) {
        state.answer.error = HttpError::TimedOut;
        return tell(request, state.answer, [](HttpRequest &) {});
    }
    HttpNetwork::run([request](HttpConnections &) {
        if (auto *transfer = request->state_->transfer)
            transfer->timeOut();
    });
}

void HttpTransfer::timeOut() {
    fail(HttpError::TimedOut, QStringLiteral("The request timed out"));
}

void HttpTransfer::fail(HttpError error, const QString &text) {
    answer_.error = error;
    answer_.errorText = text;
    end();
}

// Clearing transfer first keeps a later abort or time-out from reaching this object. It goes by
// deleteLater, because the exchange may still be calling into it. The size is asked once
// leaveExchange has paused the download.
void HttpTransfer::end() {
    state_.transfer = nullptr;
    leaveExchange();
    if (download_)
        answer_.fileSize = download_->size();
    tell(request_, answer_, ended_);
    deleteLater();
}

void HttpTransfer::tell(const Request &request, const HttpRequest::Answer &answer, const Ended &ended) {
    RunLoop::onMain({Unowned,
                     [request, answer, ended] {
                         auto &state = *request->state_;
                         if (!state.live.exchange(false))
                             return;
                         state.answer = answer;
                         state.finished = answer.error == HttpError::None;
                         // Copied before forgetCallbacks clears it. The queue is left before the
                         // callbacks run, and ended comes last, so that startSynchronous waits
                         // until they are done.
                         const auto callback = state.finished ? request->finished : request->failed;
                         request->forgetCallbacks();
                         if (state.leaveQueue)
                             state.leaveQueue();
                         if (const auto &rule = httpRules().finished; rule && state.finished)
                             rule(*request,
                                  static_cast<double>((RunLoop::now() - state.begun).count()) / 1000,
                                  request->body.size() + answer.bytesRead);
                         call(callback, *request);
                         ended(*request);
                     }});
}
