/*
 * Carries one browser request from the socket's bytes to a single answer. Queued reads of small
 * blocks gather the head first, then count the body and pass it to the multipart reader, which
 * calls back with the files it finds. Once the announced length has arrived, a GET gets a page
 * from the document root and a POST the outcome of its upload. Answering sets a flag that stops
 * further reading, and closes the connection.
 */
#include "library/upload/HttpConnection.h"

#include <QDir>
#include <QFileInfo>
#include <QTcpSocket>
#include <QUrl>

namespace library {

namespace {

constexpr int Ok = 200;
constexpr int BadRequest = 400;
constexpr int Forbidden = 403;
constexpr int Failed = 500;
constexpr char PlainText[] = "text/plain; charset=UTF-8";

struct ContentType {
    const char *ending;
    const char *type;
};
constexpr ContentType ContentTypes[] = {
    {".html", "text/html"},     {".htm", "text/html"},
    {".js", "text/javascript"}, {".css", "text/javascript"},
    {".jpg", "image/jpeg"},     {".jpeg", "image/jpeg"},
    {".png", "image/png"},      {".gif", "image/gif"},
    {".ico", "image/ico"},      {".swf", "application/x-shockwave-flash"}};

} // namespace

HttpConnection::HttpConnection(QTcpSocket &socket, const UploadFolders &folders,
                               std::atomic<int> &uploadCount)
    : QObject(&socket), socket_(socket), folders_(folders), uploadCount_(uploadCount) {
    // A sender that is faster than the disk has to wait.
    constexpr qint64 MostInMemory = 262144;
    socket.setReadBufferSize(MostInMemory);
    connect(&socket, &QTcpSocket::readyRead, this, &HttpConnection::readSoon);
    // The connection is a child of the socket and is deleted with it, and so is the temporary file
    // of an unfinished upload.
    connect(&socket, &QTcpSocket::disconnected, &socket, &QObject::deleteLater);
}

void HttpConnection::endIfStuck() {
    constexpr int MostForHead = 1;
    constexpr int MostInSilence = 4;
    // Bytes set the count back only once the head is known. Without a head the second look aborts,
    // however much has trickled in; with one, the fifth look in a row without bytes.
    if (++looksInVain_ > (head_ ? MostInSilence : MostForHead))
        socket_.abort();
}

// The disk may take its time for each of many small files in a block: other connections come between.
void HttpConnection::readSoon() {
    // Several signals before the queued call runs lead to one read, as the flag falls only when
    // read() starts.
    if (!std::exchange(willRead_, true))
        QMetaObject::invokeMethod(
            this, [this] { read(); }, Qt::QueuedConnection);
}

void HttpConnection::read() {
    constexpr qint64 Block = 2048;
    willRead_ = false;
    const auto bytes = isAnswered_ ? QByteArray() : socket_.read(Block);
    if (bytes.isEmpty())
        return;
    // Tested before readHead() can set the head: that method passes the rest of its block to
    // readBody() itself, so no byte is counted twice.
    if (head_)
        readBody(bytes);
    else
        readHead(bytes);
    if (head_)
        looksInVain_ = 0;
    // This also runs right after the head, so a request of length 0 is answered at once.
    if (head_ && !isAnswered_ && bodySize_ >= head_->contentLength)
        answerRequest();
    // The signal comes for new bytes only, so the rest needs another turn: 5000 waiting bytes take
    // reads of 2048, 2048 and 904.
    if (socket_.bytesAvailable() > 0)
        readSoon();
}

void HttpConnection::readHead(const QByteArray &bytes) {
    constexpr qsizetype Longest = 32768;
    constexpr QByteArrayView EmptyLine = "\r\n\r\n";
    headText_ += bytes;
    // A browser that was told "https" says nothing readable, and waits for an answer of that kind.
    if (headText_.front() < 'A' || headText_.front() > 'Z')
        return socket_.abort();
    const qsizetype end = headText_.indexOf(EmptyLine);
    if (end < 0 && headText_.size() < Longest)
        return;
    head_ = RequestHead::parse(headText_.left(end));
    if (end < 0 || !head_)
        return answer(BadRequest, PlainText, "Bad request");
    if (!head_->isFromOwnPage())
        return answer(Forbidden, PlainText, "Forbidden");
    // Without a boundary there is no reader: the body is merely counted, and a POST ends as
    // "no-file".
    if (!head_->boundary.isEmpty())
        form_.emplace(head_->boundary, static_cast<MultipartReader::Receiver &>(*this));
    if (head_->waitsForAnswer)
        socket_.write("HTTP/1.1 100 Continue\r\n\r\n");
    readBody(headText_.mid(end + EmptyLine.size()));
    headText_.clear();
}

void HttpConnection::readBody(const QByteArray &bytes) {
    // Bytes beyond the announced length are dropped: with a length of 100 and 90 counted, a block
    // of 20 adds 10.
    const qint64 size = std::min<qint64>(bytes.size(), head_->contentLength - bodySize_);
    bodySize_ += size;
    if (form_)
        form_->read(QByteArrayView(bytes).first(size));
}

void HttpConnection::answerRequest() {
    if (head_->method == "GET")
        return sendFile();
    if (head_->method != "POST")
        return answer(Ok, PlainText, "Server Unsurpported operation!");
    // fileEnds() empties the file, so one that is still here never met its closing boundary.
    if (file_ && problem_.isEmpty())
        problem_ = "cut-off"; // the form has no end
    if (!hasFile_)
        problem_ = "no-file";
    file_.reset();
    answer(problem_.isEmpty() ? Ok : Failed, problem_.isEmpty() ? "text/html" : PlainText, problem_);
}

void HttpConnection::sendFile() {
    // Decoding comes before cleaning, so that "%2e%2e" is resolved like ".." and the result is
    // compared with the root as it will be opened.
    const auto path = QUrl::fromPercentEncoding(head_->path == "/" ? "/index.html" : head_->path);
    const auto root = QDir::cleanPath(folders_.documentRoot) + u'/';
    const auto file = QDir::cleanPath(root + path);
    for (const auto &[ending, type] : ContentTypes)
        if (QFile page(file); file.startsWith(root) && file.endsWith(QLatin1String(ending)) &&
                              QFileInfo(file).isFile() && page.open(QIODevice::ReadOnly))
            return answer(Ok, type, page.readAll());
    answer(Ok, PlainText, "Forbidden Access!!!");
}

void HttpConnection::answer(int status, const QByteArray &contentType, const QByteArray &body) {
    isAnswered_ = true;
    const char *reason = status == Ok           ? "OK"
                         : status == BadRequest ? "Bad Request"
                         : status == Forbidden  ? "Forbidden"
                                                : "Internal Server Error";
    socket_.write(
        "HTTP/1.0 " + QByteArray::number(status) + ' ' + reason + "\r\nContent-Type: " + contentType +
        "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\nConnection: close\r\n\r\n" + body);
    // Unlike abort(), this lets the answer go out before the socket closes.
    socket_.disconnectFromHost();
}

void HttpConnection::fileBegins(const QString &name) {
    hasFile_ = true;
    file_.emplace(folders_.uploads, name, head_->contentLength - bodySize_);
    // A file refused from the start isn't counted, though its bytes still come and are ignored.
    if (file_->problem().isEmpty())
        ++uploadCount_;
}

void HttpConnection::fileGoesOn(QByteArrayView bytes) {
    file_->write(bytes);
}

void HttpConnection::fileEnds() {
    file_->finish();
    if (problem_.isEmpty())
        problem_ = file_->problem();
    file_.reset();
}

} // namespace library
