/*
 * Takes one question through connecting, sending, redirects and reading, and tells the listener.
 * begin() sets up the route and an answer reader, then uses a kept connection or has HttpDialer
 * open one; send() writes the question and receive() feeds the reader. A redirect goes back to
 * begin() with a changed question. Both ways out, end() and giveUp(), release the connection
 * through leaveSocket().
 */
#include "platform/net/HttpExchange.h"

#include "platform/net/HttpConnections.h"
#include "platform/net/HttpDialer.h"
#include "platform/net/WebAddress.h"

#include <QNetworkCookie>
#include <QSslSocket>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

namespace {

constexpr int MostRedirects = 10;

bool isRedirect(int status) {
    return (status >= 301 && status <= 303) || status == 307 || status == 308;
}

} // namespace

HttpExchange::HttpExchange(HttpConnections &connections, HttpQuestion question, Listener &listener)
    : connections_(connections), question_(std::move(question)), listener_(&listener) {}

void HttpExchange::begin() {
    route_.emplace(question_.url);
    answer_.emplace(question_.method);

    // A server may close a kept connection just when the next question leaves: then it is asked again.
    const bool mayAskTwice = question_.method == "GET" || question_.method == "HEAD";
    if (auto *kept = mayAskTwice ? connections_.take(route_->server) : nullptr) {
        isKept_ = true;
        use(kept);
        return send();
    }
    connectToServer();
}

void HttpExchange::connectToServer() {
    const auto done = [this](QTcpSocket *socket, const HttpDialer::Problem &problem) {
        // The dialer is calling us just now, but deletes itself later. With dialer_ null,
        // leaveSocket() won't give it up again.
        std::exchange(dialer_, nullptr)->giveUp();
        isHeldByProxy_ = problem.error == QAbstractSocket::ProxyAuthenticationRequiredError;
        if (!socket)
            return end(problem.text);
        use(socket);
        auto *secure = qobject_cast<QSslSocket *>(socket);
        if (!secure)
            return send();
        connect(secure, &QSslSocket::encrypted, this, &HttpExchange::send);
        // The dialer may have connected to a bare address, while the certificate names the host.
        secure->setPeerVerifyName(route_->server.host(QUrl::FullyEncoded));
        secure->startClientEncryption();
    };
    dialer_ = new HttpDialer(*route_, done, this);
    dialer_->begin();
}

void HttpExchange::use(QTcpSocket *socket) {
    socket_ = socket;
    socket->setParent(this);
    hasCloseNotice_ = false;
    const auto moves = [this] {
        if (!question_.body.isEmpty())
            listener_->bodyMoves();
    };
    if (auto *secure = qobject_cast<QSslSocket *>(socket)) {
        // What has been encrypted and sent on counts here, not what the socket took for
        // encryption.
        connect(secure, &QSslSocket::encryptedBytesWritten, this, moves);
        connect(secure, &QSslSocket::alertReceived, this, [this](QSsl::AlertLevel, QSsl::AlertType type) {
            hasCloseNotice_ |= type == QSsl::AlertType::CloseNotify;
        });
    } else {
        connect(socket, &QTcpSocket::bytesWritten, this, moves);
    }
    connect(socket, &QTcpSocket::readyRead, this, &HttpExchange::receive);
    // After what is being done with the socket just now.
    const auto ends = [this, socket] {
        // Closing can raise both signals, and a queued call may come after the socket was left or
        // replaced.
        if (socket == socket_)
            connectionEnds();
    };
    connect(socket, &QTcpSocket::disconnected, this, ends, Qt::QueuedConnection);
    connect(socket, &QTcpSocket::errorOccurred, this, ends, Qt::QueuedConnection);
}

void HttpExchange::leaveSocket() {
    if (auto *dialer = std::exchange(dialer_, nullptr))
        dialer->giveUp();
    if (const int descriptor = std::exchange(descriptor_, -1); descriptor >= 0)
        ::close(descriptor);
    auto *socket = std::exchange(socket_, nullptr);
    if (!socket)
        return;
    // Neither abort() nor a later user of the socket may reach this exchange.
    socket->disconnect(this);
    // A server can answer before it has read the whole question. The unsent rest would run into
    // the next one, so such a connection isn't kept.
    if (answer_->isComplete() && answer_->keepsConnection() && socket->bytesToWrite() == 0)
        return connections_.keep(route_->server, socket);
    socket->abort();
    socket->deleteLater();
}

void HttpExchange::send() {
    const auto &url = question_.url;
    const auto host = url.adjusted(QUrl::RemoveUserInfo).authority(QUrl::FullyEncoded).toLatin1();
    auto target = url.adjusted(QUrl::NormalizePathSegments).path(QUrl::FullyEncoded).toLatin1();
    if (target.isEmpty())
        target = "/";
    if (url.hasQuery())
        target += '?' + url.query(QUrl::FullyEncoded).toLatin1();
    if (route_->asksProxy)
        target.prepend("http://" + host);

    // A copy, so that credentials and cookies added here aren't carried along to the target of a
    // redirect.
    auto headers = question_.headers;
    headers["Host"] = host;
    headers["Connection"] = "keep-alive";
    if (!url.userName().isEmpty())
        headers["Authorization"] = httpCredentials(url.userName(), url.password());
    if (const auto authorization = route_->proxyAuthorization(); !authorization.isEmpty())
        headers["Proxy-Authorization"] = authorization;
    QByteArrayList cookies;
    for (const auto &cookie : connections_.cookies.cookiesForUrl(url))
        cookies.append(cookie.toRawForm(QNetworkCookie::NameAndValueOnly));
    if (!cookies.isEmpty())
        headers["Cookie"] = cookies.join("; ");
    // A POST without a body says 0, or the server could wait for one.
    if (!question_.body.isEmpty() || question_.method == "POST")
        headers["Content-Length"] = QByteArray::number(question_.body.size());

    QByteArray text = question_.method + ' ' + target + " HTTP/1.1\r\n";
    for (const auto &[name, value] : headers.asKeyValueRange())
        text += name + ": " + value + "\r\n";
    socket_->write(text + "\r\n" + question_.body);
}

void HttpExchange::receive() {
    // connectionEnds() also calls this, when the socket may be closed already.
    const auto bytes = socket_->isReadable() ? socket_->readAll() : QByteArray();
    if (bytes.isEmpty())
        return;
    isKept_ = false;
    // Cookies and redirects are handled once, with the bytes that complete the head.
    const bool isNew = !answer_->hasHead();
    const auto body = answer_->read(bytes);
    if (answer_->isDamaged())
        return end(QStringLiteral("The answer is damaged"));
    if (!answer_->hasHead())
        return;
    if (isNew) {
        keepCookies();
        // By now the exchange has either begun anew or ended, so nothing here may go on with the
        // old answer.
        if (followsRedirect())
            return;
    }
    // Taken while the socket is open, since wasClosedInOrder() needs it after Qt has closed its
    // own.
    if (answer_->endsWithConnection() && descriptor_ < 0)
        descriptor_ = ::fcntl(static_cast<int>(socket_->socketDescriptor()), F_DUPFD_CLOEXEC, 0);
    listener_->answerComes(body);
    // The listener may have given up during the call.
    if (listener_ && answer_->isComplete())
        end({});
}

void HttpExchange::keepCookies() {
    for (const auto &[name, value] : answer_->headers())
        if (name.compare("Set-Cookie", Qt::CaseInsensitive) == 0)
            connections_.cookies.setCookiesFromUrl(QNetworkCookie::parseCookies(value), question_.url);
}

bool HttpExchange::followsRedirect() {
    const auto location = headerIn(answer_->headers(), "Location");
    const int status = answer_->status();
    if (!isRedirect(status) || location.isEmpty())
        return false;
    // The location may be relative to the address just asked.
    const auto target = question_.url.resolved(QUrl::fromEncoded(location));
    const bool losesSecrecy =
        question_.url.scheme() == u"https" && target.scheme() != u"https" && !question_.mayGoOnInTheClear;
    // Ten redirects are followed, the eleventh ends the exchange.
    if (++redirects_ > MostRedirects || losesSecrecy || !isWebAddress(target)) {
        end(QStringLiteral("The server sends us nowhere"));
        return true;
    }
    // After 301, 302 and 303 the question goes on as a GET without its body; 307 and 308 repeat it
    // as it was. HEAD stays HEAD.
    if (status < 307 && question_.method != "HEAD") {
        question_.method = "GET";
        question_.headers.remove("Content-Type");
        question_.body.clear();
    }
    // Before begin() replaces route_ and answer_, which decide whether and for which server the
    // connection is kept.
    leaveSocket();
    question_.url = target;
    begin();
    return true;
}

void HttpExchange::connectionEnds() {
    const auto *const ended = socket_;
    // Read first, as receive() may let go of the socket.
    const auto problem = socket_->errorString();
    receive(); // what is left
    // The remaining bytes completed the answer, damaged it or led elsewhere.
    if (socket_ != ended)
        return;
    // Not a byte came over the kept connection, so the question goes out once more. The new
    // connection isn't marked as kept, so this happens once for each address.
    if (std::exchange(isKept_, false)) {
        leaveSocket();
        return connectToServer();
    }
    end(answer_->endsWithConnection() && wasClosedInOrder() ? QString() : problem);
}

// Whether the server has said all, as far as its connection tells. Qt takes one that was reset for closed.
bool HttpExchange::wasClosedInOrder() const {
    if (route_->server.scheme() == u"https")
        return hasCloseNotice_;
    pollfd connection{.fd = descriptor_, .events = 0, .revents = 0};
    // Without requested events poll() reports only errors and hang-ups. 0 means that the server
    // just stopped sending; a reset shows up as an error.
    return ::poll(&connection, 1, 0) == 0;
}

void HttpExchange::giveUp() {
    // First, so that nothing below can reach the listener. Deletion waits because the listener may
    // call this from answerComes().
    listener_ = nullptr;
    leaveSocket();
    deleteLater();
}

void HttpExchange::end(const QString &problem) {
    // The answer stays readable for the listener; only the connection goes.
    leaveSocket();
    std::exchange(listener_, nullptr)->exchangeEnds(problem);
}
