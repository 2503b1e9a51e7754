#include "platform/net/HttpTransfer.h"

#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpNetwork.h"
#include "platform/net/HttpRules.h"
#include "platform/net/PostedBody.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QThread>
#include <algorithm>

namespace {

constexpr int MostRedirects = 10;
constexpr int NotModified = 304;
constexpr qint64 MostBuffered = 1 << 20; // of what has come and isn't read yet
constexpr qint64 LargestBody = 32 << 20; // in memory: an answer may never end

// By value: a callback may put another in its place while it runs.
void call(const HttpRequest::Callback callback, HttpRequest &request) {
    if (callback)
        callback(request);
}

QNetworkReply *post(QNetworkAccessManager &manager, const QNetworkRequest &question, const QByteArray &body) {
    auto *posted = new PostedBody(body);
    auto *reply = manager.post(question, posted);
    posted->setParent(reply);
    return reply;
}

// Whether the server answered, though with a status that Qt takes for an error.
bool isStatus(QNetworkReply::NetworkError error) {
    if (error == QNetworkReply::ProtocolInvalidOperationError) // statuses 400 and 418
        return true;
    return error != QNetworkReply::ContentReSendError &&
           ((error > 200 && error < 300) || (error > 400 && error < 500));
}

} // namespace

void HttpTransfer::begin(const Request &request, const Ended &ended) {
    request->state_->begun = RunLoop::now();
    const auto &url = request->url;
    if (!url.isValid() || url.host().isEmpty() || (url.scheme() != u"http" && url.scheme() != u"https"))
        return tell(request,
                    {.error = HttpError::InvalidUrl, .errorText = QStringLiteral("Not a web address")},
                    ended);
    if (const auto &rule = httpRules().refusal)
        if (const auto refusal = rule(*request); !refusal.isNull())
            return tell(request, {.error = HttpError::Refused, .errorText = refusal}, ended);

    RunLoop::onMain({Unowned,
                     [request] {
                         if (request->state_->live)
                             call(request->started, *request);
                     }});
    HttpNetwork::run([request, ended](QNetworkAccessManager &manager) {
        if (request->state_->live)
            (new HttpTransfer(manager, request, ended))->send();
    });
}

void HttpTransfer::abort(const Request &request) {
    HttpNetwork::run([request](QNetworkAccessManager &) { delete request->state_->transfer; });
}

HttpTransfer::HttpTransfer(QNetworkAccessManager &manager, Request request, Ended ended)
    : manager_(manager),
      request_(std::move(request)),
      state_(*request_->state_),
      ended_(std::move(ended)),
      retries_(request_->retriesOnTimeOut) {
    state_.transfer = this;
    // With the application the thread ends, and before its manager goes, so must everything that uses it.
    connect(QThread::currentThread(), &QThread::finished, this, [this] { delete this; });
    if (!request_->destination.isEmpty())
        download_.emplace(request_->destination, request_->temporaryFile);
}

HttpTransfer::~HttpTransfer() {
    state_.transfer = nullptr;
    dropReply();
}

void HttpTransfer::send() {
    static const auto program =
        "Orvan/" + Bundle::information().value(QStringLiteral("CFBundleShortVersionString")).toByteArray();
    const auto &method = request_->method;
    const bool posts = method == "POST" || (method.isEmpty() && !request_->body.isEmpty());

    QNetworkRequest question(request_->url);
    question.setMaximumRedirectsAllowed(MostRedirects);
    question.setRawHeader("User-Agent", program);
    if (posts)
        question.setRawHeader("Content-Type", "application/x-www-form-urlencoded");
    for (auto header = request_->headers.begin(); header != request_->headers.end(); ++header)
        question.setRawHeader(header.key(), header.value());
    if (download_)
        download_->ask(question);

    answer_ = {};
    headersRead_ = false;
    state_.lastByte = RunLoop::now();
    RunLoop::onMain({Unowned, [request = request_] { watch(request); }});

    reply_ = posts                                 ? post(manager_, question, request_->body)
             : method.isEmpty() || method == "GET" ? manager_.get(question)
             : method == "HEAD"                    ? manager_.head(question)
                                : manager_.sendCustomRequest(question, method, request_->body);
    reply_->setReadBufferSize(MostBuffered);
    connect(reply_, &QNetworkReply::uploadProgress, this, [this] { state_.lastByte = RunLoop::now(); });
    connect(reply_, &QNetworkReply::readyRead, this, &HttpTransfer::readBytes);
    connect(reply_, &QNetworkReply::finished, this, &HttpTransfer::readEnd);
}

void HttpTransfer::dropReply() {
    if (auto *reply = std::exchange(reply_, nullptr)) {
        reply->disconnect(this);
        reply->abort();
        reply->deleteLater();
    }
    if (download_)
        download_->pause();
}

bool HttpTransfer::readHeaders() {
    headersRead_ = true;
    bringsFile_ = false;
    answer_.status = reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    answer_.headers = reply_->rawHeaderPairs();
    answer_.url = reply_->url();
    answer_.contentLength = reply_->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    if (download_) {
        const std::lock_guard guard(state_.files);
        if (!state_.live)
            return false;
        const auto use = download_->begin(*reply_);
        answer_.partialSize = download_->partialSize();
        bringsFile_ = use == HttpDownload::Answer::File;
        if (use == HttpDownload::Answer::AskAgain) {
            dropReply();
            send();
            return false;
        }
        if (use == HttpDownload::Answer::Failed) {
            fail(HttpError::File, download_->errorText());
            return false;
        }
    }
    RunLoop::onMain({Unowned, [request = request_, answer = answer_] {
                         if (!request->state_->live)
                             return;
                         request->state_->answer = answer;
                         call(request->headersReceived, *request);
                     }});
    return true;
}

bool HttpTransfer::readBytes() {
    if (!headersRead_ && !readHeaders())
        return false;
    const auto bytes = reply_->readAll();
    answer_.bytesRead += bytes.size();
    state_.bytesRead = answer_.bytesRead;
    state_.lastByte = RunLoop::now();
    if (!bringsFile_) {
        answer_.body += bytes;
        if (!bytes.isEmpty() && std::max(answer_.contentLength, answer_.bytesRead) > LargestBody) {
            answer_.body = {};
            fail(HttpError::Connection, QStringLiteral("The answer is too large"));
            return false;
        }
    } else if (!download_->write(bytes)) {
        fail(HttpError::File, download_->errorText());
        return false;
    }
    if (!bytes.isEmpty() && !state_.tellsBytes.exchange(true))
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

void HttpTransfer::readEnd() {
    const auto error = reply_->error();
    const auto errorText = reply_->errorString();
    const bool answered = error == QNetworkReply::NoError || isStatus(error);
    if (reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid() && !readBytes())
        return;
    if (!answered)
        return fail(HttpError::Connection, errorText);
    // Now and then Qt takes a connection that broke for the end of the answer. (These two tell the length of
    // a body that they don't bring.)
    const bool hasBody = request_->method != "HEAD" && answer_.status != NotModified;
    if (hasBody && answer_.bytesRead < answer_.contentLength)
        return fail(HttpError::Connection, QStringLiteral("The answer was cut off"));
    if (!download_)
        return end();
    if (!bringsFile_)
        return fail(answer_.status == 401 ? HttpError::AuthenticationNeeded : HttpError::NotDownloaded,
                    errorText);

    const std::lock_guard guard(state_.files);
    if (!state_.live)
        return;
    if (download_->finish())
        end();
    else
        fail(HttpError::File, download_->errorText());
}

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
    HttpNetwork::run([request](QNetworkAccessManager &) {
        if (auto *transfer = request->state_->transfer)
            transfer->timeOut();
    });
}

void HttpTransfer::timeOut() {
    dropReply();
    if (retries_-- > 0)
        send();
    else
        fail(HttpError::TimedOut, QStringLiteral("The request timed out"));
}

void HttpTransfer::fail(HttpError error, const QString &text) {
    answer_.error = error;
    answer_.errorText = text;
    end();
}

void HttpTransfer::end() {
    state_.transfer = nullptr;
    dropReply();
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
