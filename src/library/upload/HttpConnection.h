#pragma once

#include "library/upload/MultipartReader.h"
#include "library/upload/RequestHead.h"
#include "library/upload/UploadedFile.h"
#include "platform/core/Timer.h"

#include <QObject>
#include <atomic>
#include <optional>

class QTcpSocket;

namespace library {

struct UploadFolders {
    QString documentRoot; // the page
    QString uploads;
};

// One request from a browser, from its first byte to the answer;
// then the connection ends. Belongs to the socket.
class HttpConnection : public QObject, private MultipartReader::Receiver {
public:
    HttpConnection(QTcpSocket &socket, const UploadFolders &folders, std::atomic<int> &uploadCount);

    // Called every so often: ends a connection that takes too long over its request's head, or has sent
    // nothing for a while.
    static constexpr Milliseconds BetweenLooks = std::chrono::seconds(15);
    void endIfStuck();

private:
    void readSoon();
    void read();
    void readHead(const QByteArray &bytes);
    void readBody(const QByteArray &bytes);
    void answerRequest();
    void answer(int status, const QByteArray &contentType, const QByteArray &body);
    void sendFile();

    void fileBegins(const QString &name) override;
    void fileGoesOn(QByteArrayView bytes) override;
    void fileEnds() override;

    QTcpSocket &socket_;
    const UploadFolders &folders_;
    std::atomic<int> &uploadCount_;

    QByteArray headText_;
    std::optional<RequestHead> head_;
    std::optional<MultipartReader> form_;
    std::optional<UploadedFile> file_;
    qint64 bodySize_ = 0;
    QByteArray problem_; // of the first file that didn't get there
    bool hasFile_ = false;
    bool isAnswered_ = false;
    bool willRead_ = false;
    int looksInVain_ = 0;
};

} // namespace library
